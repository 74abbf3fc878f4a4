#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_GeomType : int32_t;
enum VN_ModelType : int32_t;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;
struct VN_Face;
struct __VN_Elem;
struct __VN_Model;

// 0 a model of the scene, or checks are off
int QLN_modelVerify(const QLN_Scene *scene, const QLN_Elem *element);
int qln_modelVerify(const QLN_Scene *scene, const QLN_Elem *element); // the same, inside the API

// 4 with the message for another type
int qln_modelDataVerify(const QLN_Scene *scene, const QLN_Elem *element, VN_ModelType type,
                        const char *message);

// geometry by type, the model's; null none; shapes from 0 (VN_modelGetData from 1)
void *QLN_modelGetData(__VN_Model *model, VN_GeomType which, int index);

// 13 without a message when there is none
int qln_modelGetData(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                     __VN_Elem **coreElem, __VN_Model **model, void **data);
int QLN_modelGetType(const QLN_Scene *scene, const QLN_Elem *element, int *type);           // VN_ModelType
int QLN_modelGetAlgorithm(const QLN_Scene *scene, const QLN_Elem *element, int *algorithm); // VN_AlgoType
int QLN_modelGetNbVertices(const QLN_Scene *scene, const QLN_Elem *element, int *count);

// 0 local, 1 global, 16 for others
int QLN_modelGetMatrix(const QLN_Scene *scene, const QLN_Elem *element, int coordSys, float matrix[4][4]);

// 0 or 1 a vertex
int QLN_modelGetVerticesTagged(const QLN_Scene *scene, const QLN_Elem *element, int count, int *tagged);
int QLN_modelSetVerticesTagged(const QLN_Scene *scene, const QLN_Elem *element, int count, const int *tagged);

// here shapes count from 1: index 0 gives 13
int QLN_modelGetNbTriangles(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                            int *count);

// triangulates anew, fills the caller's count handles
int QLN_modelGetTriangles(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                          int count, QLN_SubElem *triangles);

// texture pairs of that triangulation anew
int qln_makeTextureVertices(const QLN_Scene *scene, __VN_Model *model);

// new array, `free`: number of each curve's first vertex
int qln_faceAllocHoleIndices(VN_Face *face, int *nbCurves, int **starts);
int qln_meshGetCtrlVertices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                            int count, const int *indices, QLN_SubElem *vertices);

// the model's own 2D textures
int QLN_modelRelationGetT2DGlbElements(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                       QLN_Elem *textures);

// on 0 the model owns the geometry, else still the caller; clusters, user data and envelopes follow their vertices
int qln_modelEditSubstituteExtended(__VN_Model *model, VN_GeomType which, int index, void *geometry);

// relation 102; QLN_relationCreate calls these nine
int qln_modelRelationCreateCnsPosLim(const QLN_Scene *scene, const QLN_Elem *reference,
                                     const QLN_Elem *model);

// 103
int qln_modelRelationCreateCnsRotLim(const QLN_Scene *scene, const QLN_Elem *reference,
                                     const QLN_Elem *model);

// 116
int qln_modelRelationCreateCnsDir(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model);

// 124
int qln_modelRelationCreateCnsTang(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model);

// 247
int qln_modelRelationCreateClusterCtr(const QLN_Scene *scene, const QLN_Elem *reference,
                                      const QLN_Elem *cluster, const QLN_Elem *model);

// 112
int qln_modelRelationCreatePath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *model);

// 220, 221 of a branch
int qln_modelRelationCreateSplDeform(const QLN_Scene *scene, const QLN_Elem *curve, const QLN_Elem *model,
                                     int branch);

// 230, 231
int qln_modelRelationCreatePtchDeform(const QLN_Scene *scene, const QLN_Elem *surface, const QLN_Elem *model,
                                      int branch);

// these four
int qln_modelRelationDestroyDeform(const QLN_Scene *scene, const QLN_Elem *deformer, const QLN_Elem *model,
                                   int surface, int branch);
