#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// Polygon meshes as wholes. The caller describes one by its vertices, the number of corners of each polygon, and the
// vertex at each corner, polygon after polygon. A corner -1 stands between the outline of a polygon and its holes.

int qln_meshVerify(const QLN_Scene *scene, const QLN_Elem *el); // 73 no mesh, if models are checked

int QLN_meshCreate(const QLN_Scene *scene, int nVertices, const QLN_DVector *pvecVertices, int nPolygons,
                   const int *pnCtrlVertices, const int *piCtrlVertexIndices, QLN_Elem *pelmMsh);

// Another geometry for a mesh that there is: for its rest geometry, or for the one that is named
int QLN_meshEdit(const QLN_Scene *scene, const QLN_Elem *pelmMsh, int nVertices,
                 const QLN_DVector *pvecVertices, int nPolygons, const int *pnCtrlVertices,
                 const int *piCtrlVertexIndices);
int QLN_meshEditExtended(const QLN_Scene *scene, const QLN_Elem *pelmMsh, VN_GeomType geom, int index,
                         int nVertices, const QLN_DVector *pvecVertices, int nPolygons,
                         const int *pnCtrlVertices, const int *piCtrlVertexIndices);

// Where the normals at the corners come from: 0 from the polygon (faceted), 1 averaged by the crease angle, 2 left as
// they are
int QLN_meshSetNormalsFlag(const QLN_Scene *scene, const QLN_Elem *el, int flag);
int QLN_meshGetNormalsFlag(const QLN_Scene *scene, const QLN_Elem *el, int *flag);
int QLN_meshComputeNormals(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index);

// Handles of all polygons, from 0, and of all edges, from 1. 75: there are more or fewer, and as many as fit are filled
int QLN_meshGetPolygons(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index,
                        int nbPolygons, QLN_SubElem *sub_el);
int QLN_meshGetEdges(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index, int nbEdges,
                     QLN_SubElem *sub_el);

int QLN_meshGetNbPolygons(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_meshGetNbEdges(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_meshGetNbVertices(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_meshGetVolume(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_meshGetSurfaceArea(const QLN_Scene *scene, const QLN_Elem *element, float *value);

// Whether deformations turn the normals at the corners, in place of making new ones
int QLN_meshGetProcessNormals(const QLN_Scene *scene, const QLN_Elem *element, short *value);
int QLN_meshSetProcessNormals(const QLN_Scene *scene, const QLN_Elem *element, short value);

// Edges that bend more are hard; degrees
int QLN_meshGetDiscontinuityAngle(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_meshSetDiscontinuityAngle(const QLN_Scene *scene, const QLN_Elem *element, float value);
