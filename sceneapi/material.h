#pragma once

struct QLN_Elem;
struct QLN_Scene;

// Materials and their textures. model.h puts materials on models, polygon_looks.h on polygons.

int QLN_materialCreate(const QLN_Scene *scene, QLN_Elem *element);       // named mat1 and so on
// QLN_ERR_ELEMENT_KIND: no material, if materials are checked
int qln_materialVerify(const QLN_Scene *scene, const QLN_Elem *element);

// --- Its 2D textures, in the order in which they are laid over each other. VN_ERR_ERROR: the texture already belongs
// to a model or material. A removed texture stays in the scene

// QLN_ERR_NO_TEXTURE: the material has no textures. QLN_ERR_COUNT: there are more or fewer, and as many as fit are
// filled in
int QLN_materialRelationGetT2DLocElements(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                          QLN_Elem *textures);
int QLN_materialRelationCreateT2DLoc(const QLN_Scene *scene, const QLN_Elem *material,
                                     const QLN_Elem *texture2D);
int QLN_materialRelationDestroyT2DLoc(const QLN_Scene *scene, const QLN_Elem *material,
                                      const QLN_Elem *texture2D);

// --- Its 3D texture. Several materials and models can share one

int QLN_materialRelationCreateT3DLoc(const QLN_Scene *scene, const QLN_Elem *material,
                                     const QLN_Elem *texture3D); // VN_ERR_ERROR: the material has one
int QLN_materialRelationDestroyT3DLoc(const QLN_Scene *scene, const QLN_Elem *material,
                                      const QLN_Elem *texture3D);
