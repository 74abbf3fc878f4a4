#pragma once

struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// Polygons and edges of a mesh, by the handles that QLN_meshGetPolygons and QLN_meshGetEdges give (mesh.h). Each call
// takes `nb` handles of one mesh, and an array of `nb` values for each thing that it reads or writes. The first
// handle tells which geometry of the model is meant. A bad handle doesn't stop the others: QLN_ERR_SUBELEMENT if some
// are bad, and their `status` tells which; VN_ERR_SUBELEMENTS if all are.

// --- Edges

int QLN_edgeGetVertexIndices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                             int *startVertex, int *endVertex);

// Two polygons for each edge, -1 where there is none
int QLN_edgeGetPolygonIndices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                              int *polygon);

// How many polygons QLN_edgeGetPolygonIndices gives for each edge: 2, or 0 for a bad handle
int QLN_edgeGetNbPolygons(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                          int *nbPolygons);

// --- Polygons

int QLN_polygonGetNormals(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                          QLN_DVector *normal);

// Shades polygons as if they faced in these directions: the normals of their corners change, and are averaged where the
// mesh averages. The normals of the polygons themselves are still computed from their vertices
int QLN_polygonSetNormals(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                          const QLN_DVector *normal);

// Control vertices of polygons: their corners, and the separators before holes. The handles come polygon by polygon,
// nb_vtx[i] of them for polygon i. A polygon that has more or fewer gets the status QLN_ERR_COUNT
int QLN_polygonGetNbCtrlVertices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                 int *nb_vtx);
int QLN_polygonGetCtrlVertices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el1,
                               const int *nb_vtx, QLN_SubElem *sub_el2);
int QLN_polygonGetNbHoles(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                          int *nb_holes);

// The selection of polygons on which the editor's commands work, in all shapes of the model. GetHighlight gives 2 for
// yes
int QLN_polygonGetSelected(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                           short *flags);
int QLN_polygonSetSelected(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                           const short *flags);
int QLN_polygonGetHighlight(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                            short *flags);
int QLN_polygonSetHighlight(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                            const short *flags);
