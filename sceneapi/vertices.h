#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
enum VN_ModelType : int32_t;
struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;
struct __VN_Model;

// The points of a model as one list, whatever its geometry is: the vertices of a mesh, the keys of a spline, the control
// points of patches and NURBS. Those of a face run on from the outline to its holes. Clusters, shapes and their keys count
// points in the same way. Patches have theirs along U first, as QLN_patchCreate takes them.
//
// QLN_modelGetNbVertices tells how many there are. 75: the caller has room for more or fewer, and what fits is done.

int QLN_modelGetVertices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                         int count, QLN_DVector *vertices);

// Handles of spline keys collapse onto their points. Not shape 0, which is what the others are blended into: 27
int QLN_modelSetVertices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                         int count, const QLN_DVector *vertices);

// Handles of them. Mesh corners have them by their polygons
int QLN_modelGetCtrlVertices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                             int count, QLN_SubElem *ctrlVertices);

// Which of them are tagged, one number each
int QLN_modelGetVerticesTagged(const QLN_Scene *scene, const QLN_Elem *element, int count, int *tagged);
int QLN_modelSetVerticesTagged(const QLN_Scene *scene, const QLN_Elem *element, int count, const int *tagged);

// --- The triangles that a model is rendered with. Here shapes count from 1: index 0 gives 13. Curves have none: 81

int QLN_modelGetNbTriangles(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                            int *count);

// Makes them anew. They stay until the model changes or is cleared; 83 it has no material
int QLN_modelGetTriangles(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                          int count, QLN_SubElem *triangles);
int QLN_modelGetNbTriVertices(const QLN_Scene *scene, const QLN_Elem *element, int *count);
int QLN_modelGetTriVertices(const QLN_Scene *scene, const QLN_Elem *element, int count,
                            QLN_DVector *vertices);
int QLN_modelClearTriangles(const QLN_Scene *scene,
                            const QLN_Elem *element); // with the branch, and with later siblings

// --- Inside the scene API, with the scene current

// The record of a patch has its points along V first. From the number here to the one there, and back; other geometries
// have one
int qln_pointInRecord(const void *geometry, VN_ModelType type, int point);
int qln_pointOfRecord(const void *geometry, VN_ModelType type, int place);

int qln_modelGetVertices(__VN_Model *model, VN_GeomType which, int index, int count, QLN_DVector *vertices);
int qln_modelSetVertices(__VN_Model *model, VN_GeomType which, int index, int count,
                         const QLN_DVector *vertices);
int qln_modelGetCtrlVerticesByIndices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which,
                                      int index, int count, const int *indices, QLN_SubElem *ctrlVertices);

int qln_makeTextureVertices(const QLN_Scene *scene, __VN_Model *model); // for the triangles that there are
int qln_meshGetCtrlVertices(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                            int count, const int *indices, QLN_SubElem *vertices);
