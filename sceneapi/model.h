#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
enum VN_ModelType : int32_t;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;
struct VN_Face;
struct __VN_Elem;
struct __VN_Model;

// Models and their geometry. A model has one that it is built from, which may have other shapes, and the one that its
// deformations make of it now: VN_GeomType and the index of a shape tell which is meant.

int QLN_modelVerify(const QLN_Scene *scene, const QLN_Elem *element); // 73 no model, if models are checked
int qln_modelVerify(const QLN_Scene *scene, const QLN_Elem *element); // the same
int qln_modelDataVerify(const QLN_Scene *scene, const QLN_Elem *element, VN_ModelType type,
                        const char *message); // 4 with the message: of another type

int QLN_modelGetType(const QLN_Scene *scene, const QLN_Elem *element, int *type);           // VN_ModelType
int QLN_modelGetAlgorithm(const QLN_Scene *scene, const QLN_Elem *element, int *algorithm); // VN_AlgoType
int QLN_modelGetNbVertices(const QLN_Scene *scene, const QLN_Elem *element, int *count);
int QLN_modelGetMatrix(const QLN_Scene *scene, const QLN_Elem *element, int coordSys,
                       float matrix[4][4]); // 0 local, 1 global, 16 for others

// Which vertices are tagged, one number each
int QLN_modelGetVerticesTagged(const QLN_Scene *scene, const QLN_Elem *element, int count, int *tagged);
int QLN_modelSetVerticesTagged(const QLN_Scene *scene, const QLN_Elem *element, int count, const int *tagged);

// The triangles that it is rendered with, made anew by the second. Here shapes count from 1: index 0 gives 13
int QLN_modelGetNbTriangles(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                            int *count);
int QLN_modelGetTriangles(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                          int count, QLN_SubElem *triangles);

// The 2D textures that it has of its own, not by its materials
int QLN_modelRelationGetT2DGlbElements(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                       QLN_Elem *textures);

// --- Inside the scene API

// A geometry by its type, VN_Mesh and so on; the model's, null for none. Shapes count from 0, unlike those of
// VN_modelGetData
void *QLN_modelGetData(__VN_Model *model, VN_GeomType which, int index);
int qln_modelGetData(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                     __VN_Elem **coreElem, __VN_Model **model, void **data); // 13, not reported: none

// Another geometry for all shapes. With 0 the model owns it, else still the caller; clusters, user data and envelopes
// follow their vertices
int qln_modelEditSubstituteExtended(__VN_Model *model, VN_GeomType which, int index, void *geometry);

int qln_makeTextureVertices(const QLN_Scene *scene, __VN_Model *model); // for the triangles that there are
int qln_meshGetCtrlVertices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                            int count, const int *indices, QLN_SubElem *vertices);

// The number of the first vertex of each curve, in a new array for `free`
int qln_faceAllocHoleIndices(VN_Face *face, int *nbCurves, int **starts);

// --- What QLN_relationCreate does for types that need more than a relation; the type stands behind

int qln_modelRelationCreateCnsPosLim(const QLN_Scene *scene, const QLN_Elem *reference,
                                     const QLN_Elem *model); // VN_REL_POSITION_LIMIT
int qln_modelRelationCreateCnsRotLim(const QLN_Scene *scene, const QLN_Elem *reference,
                                     const QLN_Elem *model); // VN_REL_ROTATION_LIMIT
int qln_modelRelationCreatePath(const QLN_Scene *scene, const QLN_Elem *path,
                                const QLN_Elem *model); // VN_REL_MODEL_PATH
int qln_modelRelationCreateCnsDir(const QLN_Scene *scene, const QLN_Elem *reference,
                                  const QLN_Elem *model); // VN_REL_DIRECTION_CONSTRAINT
int qln_modelRelationCreateCnsTang(const QLN_Scene *scene, const QLN_Elem *reference,
                                   const QLN_Elem *model); // VN_REL_TANGENT_CONSTRAINT
int qln_modelRelationCreateClusterCtr(const QLN_Scene *scene, const QLN_Elem *reference,
                                      const QLN_Elem *cluster,
                                      const QLN_Elem *model); // VN_REL_CLUSTER_CENTRE_MATRIX

// branch 1: with the models below it
int qln_modelRelationCreateSplDeform(const QLN_Scene *scene, const QLN_Elem *curve, const QLN_Elem *model,
                                     int branch); // VN_REL_.._CURVE_FITTING
int qln_modelRelationCreatePtchDeform(const QLN_Scene *scene, const QLN_Elem *surface, const QLN_Elem *model,
                                      int branch); // VN_REL_.._SURFACE_FITTING
int qln_modelRelationDestroyDeform(const QLN_Scene *scene, const QLN_Elem *deformer, const QLN_Elem *model,
                                   int surface, int branch);
