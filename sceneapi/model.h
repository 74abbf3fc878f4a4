#pragma once

#include <stdint.h>

#include "sceneapi/types.h"

enum VN_CoordSys : int32_t;
enum VN_GeomType : int32_t;
enum VN_ModelType : int32_t;
struct QLN_Elem;
struct QLN_Scene;
struct VN_Face;
struct __VN_Elem;
struct __VN_Model;

using QLN_CoordSys = VN_CoordSys;
using QLN_GeomType = VN_GeomType;

// Models: their hierarchy, their place, and their materials and textures. All functions take a scene and the element of
// a model in it. Other headers for models:
//
//     model_properties.h  type, visibility, physical properties, and the curves that animate them
//     vertices.h          points and triangles of any geometry
//     mesh.h              polygon meshes
//     shape.h             shape animation, cluster.h and lattice.h
//     constraint.h        limits, paths, deformations by curves and surfaces
//     chain.h             skeletons
//
// A model has its rest geometry, which may have further shapes, and its current geometry, which its deformations make
// of them. VN_GeomType and the index of a shape tell which one a function works on.

// QLN_ERR_ELEMENT_KIND: no model, if models are checked
int QLN_modelVerify(const QLN_Scene *scene, const QLN_Elem *element);

// --- Hierarchy. A model without parent is a root

int QLN_modelGetRoot(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *root);     // a root gives itself
// QLN_ERR_ROOT: the model is a root
int QLN_modelGetParent(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *parent);

// Children, without those further below, and siblings. QLN_ERR_COUNT: there are more or fewer, and as many as fit are
// filled in
int QLN_modelGetNbChildren(const QLN_Scene *scene, const QLN_Elem *element, int *count);
int QLN_modelGetChildren(const QLN_Scene *scene, const QLN_Elem *element, int count, QLN_Elem *children);
int QLN_modelGetNbSiblings(const QLN_Scene *scene, const QLN_Elem *element, int *count);
int QLN_modelGetSiblings(const QLN_Scene *scene, const QLN_Elem *element, int count, QLN_Elem *siblings);

// SetParent makes a root the last child of `parent`. CutParent makes a child a root. Both keep the model's place in the
// world, but not its keys: from the next update on, they are relative to the new parent
int QLN_modelSetParent(const QLN_Scene *scene, const QLN_Elem *child, const QLN_Elem *parent);
int QLN_modelCutParent(const QLN_Scene *scene, const QLN_Elem *child);
int QLN_modelDestroyBranch(const QLN_Scene *scene, const QLN_Elem *element); // with all models below it

// --- Place. Angles are degrees about X, then Y, then Z. coordSys is a QLN_CoordSys: relative to the parent, or in the
// world. withGeometry 0 moves only the centre, and the points stay; branch 0 leaves the children where they are. Errors
// of vn_TransformRefusal: this model can't be transformed that way, and the message tells why

int QLN_modelGetScaling(const QLN_Scene *scene, const QLN_Elem *element, int coordSys, float *x, float *y,
                        float *z);
int QLN_modelGetRotation(const QLN_Scene *scene, const QLN_Elem *element, int coordSys, float *x, float *y,
                         float *z);
int QLN_modelGetTranslation(const QLN_Scene *scene, const QLN_Elem *element, int coordSys, float *x, float *y,
                            float *z);
int QLN_modelSetScaling(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                        int coordSys, QLN_Vector scaling); // a factor of 0 becomes -0.0001
int QLN_modelSetRotation(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                         int coordSys, QLN_Vector angles);
int QLN_modelSetTranslation(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                            int coordSys, QLN_Vector translation);

// Relative to the present place: local rotations and translations go along the model's own axes
int QLN_modelAddScaling(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                        QLN_Vector factors);
int QLN_modelAddRotation(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                         int coordSys, QLN_Vector angles);
int QLN_modelAddTranslation(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                            int coordSys, QLN_Vector offset);

// Matrices are for row vectors, with the translation in row 3
int QLN_modelGetMatrix(const QLN_Scene *scene, const QLN_Elem *element, int coordSys, float matrix[4][4]);
int QLN_modelSetMatrix(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                       int coordSys, const float matrix[4][4]);
int QLN_modelAddMatrix(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                       int coordSys, const float matrix[4][4]);

// From the axes of the model's deformed geometry to the world
int QLN_modelGetDeformationMatrix(const QLN_Scene *scene, const QLN_Elem *element, float matrix[4][4]);
int QLN_modelInvert(const QLN_Scene *scene, const QLN_Elem *element); // turns the surfaces inside out

// native: whether shapes or the system's own deformations deform it; custom: whether effects do
int QLN_modelIsDeformed(const QLN_Scene *scene, const QLN_Elem *element, int *native, int *custom);

// --- Materials and textures. The first material is for the whole model; only meshes have more, for some of their
// polygons. Textures belong to materials, except global ones, which lie on the whole model and need a material there.
// Removed materials and textures stay in the scene

int QLN_modelRelationCreateMat(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *material);
int QLN_modelRelationDestroyMat(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *material);
int QLN_modelRelationCreateT2DGlb(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *texture2D);
int QLN_modelRelationDestroyT2DGlb(const QLN_Scene *scene, const QLN_Elem *element,
                                   const QLN_Elem *texture2D);
int QLN_modelRelationCreateT3DGlb(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *texture3D);
int QLN_modelRelationDestroyT3DGlb(const QLN_Scene *scene, const QLN_Elem *element,
                                   const QLN_Elem *texture3D);
int QLN_modelRelationGetT2DGlbElements(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                       QLN_Elem *textures); // QLN_ERR_NO_MODEL_TEXTURE: there are none

// --- Inside the scene API

int qln_modelVerify(const QLN_Scene *scene, const QLN_Elem *element); // the same as QLN_modelVerify

// Whether the element is a live model, checked whatever the verification flags say. The scene is current
int qln_modelCheck(const QLN_Scene *scene, const QLN_Elem *element);
int qln_modelDataVerify(const QLN_Scene *scene, const QLN_Elem *element, VN_ModelType type,
                        const char *message); // VN_ERR_ERROR, with the message: a model of another type

// The geometry as the record of its type, such as VN_Mesh; null if there is none. It belongs to the model. Shapes are
// numbered from 0, unlike those of VN_modelGetData
void *QLN_modelGetData(__VN_Model *model, VN_GeomType which, int index);
// VN_ERR_ELEMENT, without a message: there is none
int qln_modelGetData(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                     __VN_Elem **coreElem, __VN_Model **model, void **data);

// Gives all shapes another geometry. Clusters, user data and envelopes follow their vertices. If this returns 0, the
// model owns the geometry; else the caller still does
int qln_modelEditSubstituteExtended(__VN_Model *model, VN_GeomType which, int index, void *geometry);

// The number of the first vertex of each curve, in a new array that the caller frees
int qln_faceAllocHoleIndices(VN_Face *face, int *nbCurves, int **starts);
