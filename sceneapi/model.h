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

// Models: how they hang together, where they stand and what they wear. All calls take a scene and the element of a model
// in it. Beside this header:
//
//     model_properties.h  type, visibility, physical properties, and the curves that animate them
//     vertices.h          points and triangles of any geometry
//     mesh.h              polygon meshes
//     shape.h             shape animation, cluster.h and lattice.h
//     constraint.h        limits, paths, deformations by curves and surfaces
//     chain.h             skeletons
//
// A model has one geometry that it is built from, which may have other shapes, and the one that its deformations make of
// it now: VN_GeomType and the index of a shape tell which is meant.

int QLN_modelVerify(const QLN_Scene *scene, const QLN_Elem *element); // 73 no model, if models are checked

// --- Hierarchy. A model without parent is a root

int QLN_modelGetRoot(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *root);     // of a root itself
int QLN_modelGetParent(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *parent); // 74 a root

// Direct children, and the other children of the parent. 75: there are more or fewer, and as many as fit are filled
int QLN_modelGetNbChildren(const QLN_Scene *scene, const QLN_Elem *element, int *count);
int QLN_modelGetChildren(const QLN_Scene *scene, const QLN_Elem *element, int count, QLN_Elem *children);
int QLN_modelGetNbSiblings(const QLN_Scene *scene, const QLN_Elem *element, int *count);
int QLN_modelGetSiblings(const QLN_Scene *scene, const QLN_Elem *element, int count, QLN_Elem *siblings);

// A root becomes the last child, a child a root. Both keep their place in the world
int QLN_modelSetParent(const QLN_Scene *scene, const QLN_Elem *child, const QLN_Elem *parent);
int QLN_modelCutParent(const QLN_Scene *scene, const QLN_Elem *child);
int QLN_modelDestroyBranch(const QLN_Scene *scene, const QLN_Elem *element); // with all models below it

// --- Placement. Angles are degrees about X, then Y, then Z; coordSys is a QLN_CoordSys: by the parent, or in the world.
// withGeometry 0: only the centre moves, the points stay. branch 0: the children stay. 100 to 112: this model can't be
// transformed that way, and the message tells why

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

// From where it is: local turns and moves go along its own axes
int QLN_modelAddScaling(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                        QLN_Vector factors);
int QLN_modelAddRotation(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                         int coordSys, QLN_Vector angles);
int QLN_modelAddTranslation(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                            int coordSys, QLN_Vector offset);

// Matrices are for row vectors, the translation in row 3
int QLN_modelGetMatrix(const QLN_Scene *scene, const QLN_Elem *element, int coordSys, float matrix[4][4]);
int QLN_modelSetMatrix(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                       int coordSys, const float matrix[4][4]);
int QLN_modelAddMatrix(const QLN_Scene *scene, const QLN_Elem *element, int withGeometry, int branch,
                       int coordSys, const float matrix[4][4]);

// From the space of its deformed geometry into the world
int QLN_modelGetDeformationMatrix(const QLN_Scene *scene, const QLN_Elem *element, float matrix[4][4]);
int QLN_modelInvert(const QLN_Scene *scene, const QLN_Elem *element); // turns its geometry inside out

// native: by the system's deformers or shapes; custom: by effects
int QLN_modelIsDeformed(const QLN_Scene *scene, const QLN_Elem *element, int *native, int *custom);

// --- Looks. The first material is that of the whole model; only meshes have more, for some of their polygons. Textures
// belong to materials, but for the global ones, which lie on the whole model and need a material there. What is taken off
// stays in the scene

int QLN_modelRelationCreateMat(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *material);
int QLN_modelRelationDestroyMat(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *material);
int QLN_modelRelationCreateT2DGlb(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *texture2D);
int QLN_modelRelationDestroyT2DGlb(const QLN_Scene *scene, const QLN_Elem *element,
                                   const QLN_Elem *texture2D);
int QLN_modelRelationCreateT3DGlb(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *texture3D);
int QLN_modelRelationDestroyT3DGlb(const QLN_Scene *scene, const QLN_Elem *element,
                                   const QLN_Elem *texture3D);
int QLN_modelRelationGetT2DGlbElements(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                       QLN_Elem *textures); // 84 there are none

// --- Inside the scene API

int qln_modelVerify(const QLN_Scene *scene, const QLN_Elem *element); // QLN_modelVerify

// Whether it is a model that lives, asked whatever is checked. The scene is current
int qln_modelCheck(const QLN_Scene *scene, const QLN_Elem *element);
int qln_modelDataVerify(const QLN_Scene *scene, const QLN_Elem *element, VN_ModelType type,
                        const char *message); // 4 with the message: of another type

// A geometry by its type, VN_Mesh and so on; the model's, null for none. Shapes count from 0, unlike those of
// VN_modelGetData
void *QLN_modelGetData(__VN_Model *model, VN_GeomType which, int index);
int qln_modelGetData(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                     __VN_Elem **coreElem, __VN_Model **model, void **data); // 13, not reported: none

// Another geometry for all shapes. With 0 the model owns it, else still the caller; clusters, user data and envelopes
// follow their vertices
int qln_modelEditSubstituteExtended(__VN_Model *model, VN_GeomType which, int index, void *geometry);

// The number of the first vertex of each curve, in a new array for `free`
int qln_faceAllocHoleIndices(VN_Face *face, int *nbCurves, int **starts);
