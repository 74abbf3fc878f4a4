#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
enum VN_ModelType : int32_t;
struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;
struct __VN_Model;

// The points of any model as one list: the vertices of a mesh, the keys of a spline, the control points of patches and
// NURBS. Points of a face run on from the outline to its holes. Clusters, shapes and their keys number the points in
// the same way. Points of patches come along U first, as QLN_patchCreate takes them.
//
// QLN_modelGetNbVertices tells how many there are. QLN_ERR_COUNT: the caller has room for more or fewer, and as many
// as fit are handled.

int QLN_modelGetVertices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                         int count, QLN_DVector *vertices);

// Both handles of a spline key move to the place of its point. VN_ERR_SHAPE_ID: shape 0, which the other shapes are
// blended into, can't be changed
int QLN_modelSetVertices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                         int count, const QLN_DVector *vertices);

// Handles of the points. The corners of a mesh get theirs from polygon.h
int QLN_modelGetCtrlVertices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                             int count, QLN_SubElem *ctrlVertices);

// Whether each point is tagged: one number for each
int QLN_modelGetVerticesTagged(const QLN_Scene *scene, const QLN_Elem *element, int count, int *tagged);
int QLN_modelSetVerticesTagged(const QLN_Scene *scene, const QLN_Elem *element, int count, const int *tagged);

// ---- The triangles that a model is rendered with. Here shapes are numbered from 1: index 0 gives VN_ERR_ELEMENT.
// QLN_ERR_LINES_ONLY: curves have no triangles

int QLN_modelGetNbTriangles(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                            int *count);

// Makes the triangles anew. They stay until the model changes or they are cleared. QLN_ERR_NO_MATERIAL: the model has
// no material
int QLN_modelGetTriangles(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                          int count, QLN_SubElem *triangles);
int QLN_modelGetNbTriVertices(const QLN_Scene *scene, const QLN_Elem *element, int *count);
int QLN_modelGetTriVertices(const QLN_Scene *scene, const QLN_Elem *element, int count,
                            QLN_DVector *vertices);
// Also of models below it and of later siblings
int QLN_modelClearTriangles(const QLN_Scene *scene, const QLN_Elem *element);

// ---- Inside the scene API, with the scene current

// The record of a patch has its points along V first. These convert a point's number in the scene API to that in the
// record, and back; for other geometries both are equal
int qln_pointInRecord(const void *geometry, VN_ModelType type, int point);
int qln_pointFromRecord(const void *geometry, VN_ModelType type, int index);

int qln_modelGetVertices(__VN_Model *model, VN_GeomType which, int index, int count, QLN_DVector *vertices);
int qln_modelSetVertices(__VN_Model *model, VN_GeomType which, int index, int count,
                         const QLN_DVector *vertices);
int qln_modelGetCtrlVerticesByIndices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which,
                                      int index, int count, const int *indices, QLN_SubElem *ctrlVertices);

// Makes texture coordinates for the existing triangles
int qln_makeTextureVertices(const QLN_Scene *scene, __VN_Model *model);
int qln_meshGetCtrlVertices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                            int count, const int *indices, QLN_SubElem *vertices);
