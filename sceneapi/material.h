#pragma once

struct QLN_Elem;
struct QLN_Scene;

int qln_materialVerify(const QLN_Scene *scene, const QLN_Elem *element); // 73 none, if materials are checked

// Its 2D textures. 75 there are more or fewer; what fits is filled in
int QLN_materialRelationGetT2DLocElements(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                          QLN_Elem *textures);
