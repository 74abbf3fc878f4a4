#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// Materials and textures of single polygons, by their handles (mesh.h). A texture belongs to the polygon's material, so it
// comes to all polygons that have it. Calls do what they can: 78 some polygons failed, and their `status` says why; 113 all
// did.

int QLN_polygonGetMaterials(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                            QLN_Elem *el2); // 83 the model has none
int QLN_polygonSetMaterials(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                            const QLN_Elem *el2);

// Handles of textures follow each other polygon by polygon, nb_t2d[i] of them for polygon i; 75 as the status of a polygon
// that has more or fewer. Set adds them behind those that there are
int QLN_polygonGetNbTexture2D(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                              int *nb_t2d);
int QLN_polygonGetTexture2D(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                            const int *nb_t2d, QLN_Elem *el2);
int QLN_polygonSetTexture2D(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                            const int *nb_t2d, const QLN_Elem *el2);

// One for each polygon, before all others
int QLN_polygonSetTexture2D_UV(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                               const QLN_Elem *el2);
