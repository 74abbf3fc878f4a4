#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// Polygon meshes as wholes. The caller describes a mesh by its vertices, the number of corners of each polygon, and the
// vertex at each corner, polygon by polygon. The vertex -1 separates the outline of a polygon from its holes.

// QLN_ERR_ELEMENT_KIND: no mesh, if models are checked
int qln_meshVerify(const QLN_Scene *scene, const QLN_Elem *el);

int QLN_meshCreate(const QLN_Scene *scene, int nVertices, const QLN_DVector *pvecVertices, int nPolygons,
                   const int *pnCtrlVertices, const int *piCtrlVertexIndices, QLN_Elem *pelmMsh);

// Gives an existing mesh and all its shapes another geometry. Clusters and user data follow their points, whose former
// places are those of the rest geometry, or of the one that is named
int QLN_meshEdit(const QLN_Scene *scene, const QLN_Elem *pelmMsh, int nVertices,
                 const QLN_DVector *pvecVertices, int nPolygons, const int *pnCtrlVertices,
                 const int *piCtrlVertexIndices);
int QLN_meshEditExtended(const QLN_Scene *scene, const QLN_Elem *pelmMsh, VN_GeomType geom, int index,
                         int nVertices, const QLN_DVector *pvecVertices, int nPolygons,
                         const int *pnCtrlVertices, const int *piCtrlVertexIndices);

// How the normals at corners are made: from the polygon alone, averaged by the crease angle, or not at all, so that
// they stay as they are
enum : int { QLN_NORMALS_FACETED, QLN_NORMALS_CREASED, QLN_NORMALS_KEPT };
int QLN_meshSetNormalsFlag(const QLN_Scene *scene, const QLN_Elem *el, int flag);
int QLN_meshGetNormalsFlag(const QLN_Scene *scene, const QLN_Elem *el, int *flag);
int QLN_meshComputeNormals(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index);

// Handles of all polygons, numbered from 0, or of all edges, numbered from 1. QLN_ERR_COUNT: there are more or fewer,
// and as many as fit are filled in
int QLN_meshGetPolygons(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index,
                        int nbPolygons, QLN_SubElem *sub_el);
int QLN_meshGetEdges(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index, int nbEdges,
                     QLN_SubElem *sub_el);

int QLN_meshGetNbPolygons(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_meshGetNbEdges(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_meshGetNbVertices(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_meshGetVolume(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_meshGetSurfaceArea(const QLN_Scene *scene, const QLN_Elem *element, float *value);

// Whether deformations turn the existing normals at the corners instead of making new ones
int QLN_meshGetProcessNormals(const QLN_Scene *scene, const QLN_Elem *element, short *value);
int QLN_meshSetProcessNormals(const QLN_Scene *scene, const QLN_Elem *element, short value);

// The crease angle in degrees: edges that bend more are hard
int QLN_meshGetDiscontinuityAngle(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_meshSetDiscontinuityAngle(const QLN_Scene *scene, const QLN_Elem *element, float value);
