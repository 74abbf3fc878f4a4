#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// Materials and textures of single polygons, by their handles (mesh.h). A texture belongs to the polygon's material,
// so all polygons with that material get it. A polygon that fails doesn't stop the others: QLN_ERR_SUBELEMENT if some
// fail, and their `status` tells why; VN_ERR_SUBELEMENTS if all do.

int QLN_polygonGetMaterials(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                            QLN_Elem *el2); // QLN_ERR_NO_MATERIAL: the model has no material
int QLN_polygonSetMaterials(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                            const QLN_Elem *el2);

// The handles of textures come polygon by polygon, nb_t2d[i] of them for polygon i. A polygon that has more or fewer
// gets the status QLN_ERR_COUNT. Set adds textures behind the existing ones
int QLN_polygonGetNbTexture2D(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                              int *nb_t2d);
int QLN_polygonGetTexture2D(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                            const int *nb_t2d, QLN_Elem *el2);
int QLN_polygonSetTexture2D(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                            const int *nb_t2d, const QLN_Elem *el2);

// Gives each polygon one texture, in front of all others
int QLN_polygonSetTexture2D_UV(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                               const QLN_Elem *el2);
