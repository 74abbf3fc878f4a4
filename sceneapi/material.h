#pragma once

struct QLN_Elem;
struct QLN_Scene;

// Materials and the textures that belong to them. model.h puts materials on models, polygon_looks.h on polygons.

int QLN_materialCreate(const QLN_Scene *scene, QLN_Elem *element);       // named mat1 and so on
int qln_materialVerify(const QLN_Scene *scene, const QLN_Elem *element); // 73 none, if materials are checked

// --- Its 2D textures, in the order in which they are laid over each other. One that a model or a material has can't be
// added: 4. What is taken off stays in the scene

// 79 it has none; 75 there are more or fewer, and what fits is filled in
int QLN_materialRelationGetT2DLocElements(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                          QLN_Elem *textures);
int QLN_materialRelationCreateT2DLoc(const QLN_Scene *scene, const QLN_Elem *material,
                                     const QLN_Elem *texture2D);
int QLN_materialRelationDestroyT2DLoc(const QLN_Scene *scene, const QLN_Elem *material,
                                      const QLN_Elem *texture2D);

// --- Its 3D texture, which several materials and models may have

int QLN_materialRelationCreateT3DLoc(const QLN_Scene *scene, const QLN_Elem *material,
                                     const QLN_Elem *texture3D); // 4: it has one
int QLN_materialRelationDestroyT3DLoc(const QLN_Scene *scene, const QLN_Elem *material,
                                      const QLN_Elem *texture3D);
