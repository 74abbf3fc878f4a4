#pragma once

struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// Polygons and edges of a mesh, by the handles that QLN_meshGetPolygons and QLN_meshGetEdges give (mesh.h). Each call
// takes `nb` handles of one mesh, with an array of as many values for each thing that it reads or writes. The first
// handle tells which geometry of the model is meant. What a handle names is done for itself: 78 some named nothing, and
// their `status` says so; 113 none did.

// --- Edges

int QLN_edgeGetVertexIndices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                             int *startVertex, int *endVertex);

// two for each edge, -1 at a border
int QLN_edgeGetPolygonIndices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                              int *polygon);

// how many of those the edge has room for: 2, or 0 for a handle that names none
int QLN_edgeGetNbPolygons(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                          int *nbPolygons);

// --- Polygons

int QLN_polygonGetNormals(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                          QLN_DVector *normal);

// Shades polygons as if they looked there: their corners take the normals, averaged where the mesh averages. The polygons'
// own normals stay those of their vertices
int QLN_polygonSetNormals(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                          const QLN_DVector *normal);

// Corners, the separators before holes counted in. Their handles follow each other polygon by polygon, nb_vtx[i] of them
// for polygon i; 75 as the status of a polygon that has more or fewer
int QLN_polygonGetNbCtrlVertices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                 int *nb_vtx);
int QLN_polygonGetCtrlVertices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el1,
                               const int *nb_vtx, QLN_SubElem *sub_el2);
int QLN_polygonGetNbHoles(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                          int *nb_holes);

// What the user works on, in all shapes of the model. GetHighlight gives 2 for yes
int QLN_polygonGetSelected(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                           short *flags);
int QLN_polygonSetSelected(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                           const short *flags);
int QLN_polygonGetHighlight(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                            short *flags);
int QLN_polygonSetHighlight(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                            const short *flags);
