/*
 * Reads and sets the materials of single polygons, and reads and extends the chains of 2D textures
 * behind those materials. The public functions refuse null arguments and then hand a lambda to
 * eachPolygon, which opens the mesh, checks the handles and stores the lambda's result in the
 * status of each handle. The way to a texture runs from the polygon's material number through
 * model->mtrl to the texture2D chain, so there is no texture data per polygon. Where a polygon has
 * several textures, their handles lie in one flat array, which textureStarts divides into a range
 * for each polygon.
 */
#include "sceneapi/polygon_looks.h"

#include <algorithm>
#include <vector>

#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "sceneapi/material.h"
#include "sceneapi/mesh_parts.h"
#include "sceneapi/texture.h"
#include "sceneapi/types.h"
#include "sceneapi/attachment.h"

// The material that a polygon shows. Null if the model doesn't have it, which can happen in damaged files
static __VN_Material *materialOf(const __VN_Model *model, const VN_Mesh *mesh, const QLN_SubElem &polygon)
{
    // Only the material number is checked here, not polygon.index, so this must be called after
    // eachPolygon has verified the handles. In a model with 2 materials, the numbers 0 and 1 give
    // a material, while -1 and 2 give null.
    const int index = mesh->polygons[polygon.index].material;
    return index >= 0 && index < model->nbMtrl ? model->mtrl[index] : nullptr;
}

// Calls work(index, model, mesh) for each polygon that exists. The result is the polygon's status
template <class Work>
static int eachPolygon(const qln_MeshParts &call, const char *noMaterial, Work work)
{
    // A null noMaterial skips the test for materials. QLN_polygonSetMaterials needs that, since it
    // may be giving the model its first material.
    return qln_withMeshOfParts(call, [&](__VN_Elem *, __VN_Model *model, VN_Mesh *mesh) {
        if (noMaterial && (!model->mtrl || model->nbMtrl < 1))
            return VN_error(QLN_ERR_NO_MATERIAL, noMaterial);
        // QLN_ERR_SUBELEMENT doesn't end the call, because the remaining handles can still be
        // worked on. Any other error returns before `work` has changed something.
        const int verified = qln_polygonsVerify(call, mesh, QLN_PART_POLYGON);
        if (verified != 0 && verified != QLN_ERR_SUBELEMENT)
            return verified;

        int nbGood = 0;
        for (int i = 0; i < call.count; ++i) {
            // A handle without a kind is passed over. It keeps the status it has and doesn't count
            // as good, so it still lowers the result of the whole call.
            QLN_SubElem &polygon = call.handles[i];
            if (polygon.kind == QLN_PART_NONE)
                continue;
            polygon.status = work(i, model, mesh);
            // The comparison adds 1 for a success and 0 for a failure. With 3 handles of which one
            // fails, the result below is made from 3 and 2.
            nbGood += polygon.status == 0;
        }
        return qln_subElementsResult(call.function, call.count, nbGood);
    });
}

int QLN_polygonGetMaterials(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                            QLN_Elem *el2)
{
    const char *function = "QLN_polygonGetMaterials():";
    if (const int status =
            qln_refuseNull(function, {{scene, "scn:"}, {el1, "el1:"}, {sub_el, "sub_el:"}, {el2, "el2:"}}))
        return status;

    return eachPolygon({function, scene, el1, nb, sub_el}, "QLN_polygonGetMaterials(): Model has no material",
                       [=](int i, const __VN_Model *model, const VN_Mesh *mesh) {
                           __VN_Material *material = materialOf(model, mesh, sub_el[i]);
                           // In this case el2[i] isn't written and keeps what the caller had in
                           // it, so the polygon's status must be read before the handle is used.
                           if (!material)
                               return int(QLN_ERR_NO_TEXTURE);
                           QLN_elemInit(&el2[i], el1->ed, scene->chapIds.id[VN_CHAP_MATERIALS],
                                        vn_indexOf(vn_elementOf(material)), /*groupid=*/-1);
                           return 0;
                       });
}

static int indexOf(const __VN_Model *model, const __VN_Material *material)
{
    // Compares addresses, not contents. Without materials the loop doesn't run, so mtrl may then
    // be null.
    for (int i = 0; i < model->nbMtrl; ++i)
        if (model->mtrl[i] == material)
            return i;
    return -1;
}

int QLN_polygonSetMaterials(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                            const QLN_Elem *el2)
{
    const char *function = "QLN_polygonSetMaterials():";
    if (const int status =
            qln_refuseNull(function, {{scene, "scn:"}, {el1, "el1:"}, {sub_el, "sub_el:"}, {el2, "el2:"}}))
        return status;

    // Collected over all polygons, so that the message after the loop comes once and not for each
    // bad handle.
    bool hasBadMaterial = false;
    const int status = eachPolygon(
        {function, scene, el1, nb, sub_el}, nullptr, [&](int i, __VN_Model *model, const VN_Mesh *) {
            __VN_Elem *elem;
            __VN_Material *material;
            // The handle is resolved before anything is changed, so a polygon with a bad material
            // keeps its old one.
            if (qln_elemGetMaterial(scene, &el2[i], &elem, &material)) {
                hasBadMaterial = true;
                return int(QLN_ERR_NO_TEXTURE);
            }
            // A material is added if the model lacks it. When two polygons get the same new
            // material, the first adds it and the second finds it, so the model has it once.
            if (indexOf(model, material) < 0 && !vn_modelAddMaterial(model, material))
                return VN_error(VN_ERR_ADD_RELATION_PAIR, "QLN_polygonSetMaterials", VN_REL_MODEL_MATERIAL);

            // All shapes have the same polygons.
            const int index = indexOf(model, material);
            // Polygons store a number and not a pointer, so the number must go into each mesh of
            // the model, or the shapes would show different materials. The test of nbPolygons
            // guards the write in each of these meshes, since eachPolygon opened just one of them.
            int iterator = 0;
            while (void *definition = VN_modelNextDefGet(model, &iterator)) {
                auto *mesh = static_cast<VN_Mesh *>(definition);
                if (sub_el[i].index < mesh->nbPolygons)
                    mesh->polygons[sub_el[i].index].material = int16_t(index);
            }
            // With several polygons, the material of the last one that succeeded stays the current
            // one.
            model->curMtrl = index;
            vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
            return 0;
        });
    if (hasBadMaterial)
        VN_error(QLN_ERR_NO_TEXTURE,
                 "QLN_polygonSetMaterials(): Bad material supplied for one or more polygons.");
    return status;
}

// --- textures

static std::vector<__VN_LclMap *> texturesOf(const __VN_Material *material)
{
    // The copy lets putFirst take textures out and link them again while it goes through the list,
    // which would upset a walk along `next`. A null material gives an empty list.
    std::vector<__VN_LclMap *> result;
    for (__VN_LclMap *texture = material ? material->texture2D : nullptr; texture; texture = texture->next)
        result.push_back(texture);
    return result;
}

int QLN_polygonGetNbTexture2D(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                              int *nb_t2d)
{
    const char *function = "QLN_polygonGetNbTexture2D():";
    if (const int status = qln_refuseNull(
            function, {{scene, "scn:"}, {el1, "el1:"}, {sub_el, "sub_el:"}, {nb_t2d, "nb_t2d:"}}))
        return status;

    // The counts are set before the polygons are visited, so those that are passed over, and calls
    // that fail later, leave 0 and not old values. A negative nb writes nothing.
    std::fill_n(nb_t2d, std::max(nb, 0), 0);
    return eachPolygon({function, scene, el1, nb, sub_el},
                       "QLN_polygonGetNbTexture2D(): Model has no material",
                       [=](int i, const __VN_Model *model, const VN_Mesh *mesh) {
                           nb_t2d[i] = int(texturesOf(materialOf(model, mesh, sub_el[i])).size());
                           return 0;
                       });
}

// The places in the list of handles where the textures of each polygon begin
static std::vector<size_t> textureStarts(int nb, const int *counts)
{
    // The result has nb + 1 entries, and the last is the total. Counts of 2, 0 and 3 give 0, 2, 2,
    // 5: polygon 0 has places 0 and 1, polygon 1 has none, and polygon 2 has places 2 to 4.
    // Negative counts are taken as 0, which keeps the starts from going backwards.
    std::vector<size_t> starts(1, 0);
    for (int i = 0; i < nb; ++i)
        starts.push_back(starts.back() + size_t(std::max(counts[i], 0)));
    return starts;
}

int QLN_polygonGetTexture2D(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                            const int *nb_t2d, QLN_Elem *el2)
{
    const char *function = "QLN_polygonGetTexture2D():";
    if (const int status = qln_refuseNull(
            function,
            {{scene, "scn:"}, {el1, "el1:"}, {sub_el, "sub_el:"}, {nb_t2d, "nb_t2d:"}, {el2, "el2:"}}))
        return status;

    // el2 must have room for the sum of all counts. Each place first gets a handle with elemid -1,
    // which remains where a polygon fails or has fewer textures than its count.
    const std::vector<size_t> starts = textureStarts(nb, nb_t2d);
    for (size_t i = 0; i < starts.back(); ++i)
        QLN_elemInit(&el2[i], el1->ed, /*wantedChapter=*/-1, /*elemid=*/-1, /*groupid=*/-1);
    bool miscounted = false;
    const int status = eachPolygon(
        {function, scene, el1, nb, sub_el}, "QLN_polygonGetTexture2D(): Model has no material",
        [&](int i, const __VN_Model *model, const VN_Mesh *mesh) {
            const std::vector<__VN_LclMap *> ownTextures = texturesOf(materialOf(model, mesh, sub_el[i]));
            // With room for 3 and 2 textures, two handles are written and the third stays at -1.
            // With room for 1 and 2 textures, just the first is written. Both cases give
            // QLN_ERR_COUNT, and neither touches the range of the next polygon.
            const size_t room = starts[size_t(i) + 1] - starts[size_t(i)];
            for (size_t j = 0; j < std::min(room, ownTextures.size()); ++j)
                QLN_elemInit(&el2[starts[size_t(i)] + j], el1->ed, scene->chapIds.id[VN_CHAP_TEXTURES2D],
                             vn_indexOf(vn_elementOf(ownTextures[j])), /*groupid=*/-1);
            miscounted |= room != ownTextures.size();
            return room == ownTextures.size() ? 0 : int(QLN_ERR_COUNT);
        });
    if (miscounted)
        VN_error(QLN_ERR_COUNT,
                 "QLN_polygonGetTexture2D(): Incorrect texture count given for one or more polygons.");
    return status;
}

// Puts the texture first. All others are taken out and added again behind it, since scenes are saved in the order of
// the relations.
static void putFirst(__VN_Material *material, const __VN_LclMap *texture)
{
    // Moving the others in their old order keeps that order. With T added at the end of A, B, C,
    // the chain goes from A B C T through B C T A and C T A B to T A B C.
    for (__VN_LclMap *other : texturesOf(material)) {
        if (other == texture)
            continue;
        VN_texture2Dldisassociate(material, other, VN_ACCEPT_MISSING);
        vn_textureLink(&material->texture2D, &material->lastTexture2D, &material->nbTexture2D, other);
        VN_edModelSetLTexture2D(material, other);
    }
}

static int addTexture(const QLN_Scene *scene, const QLN_Elem *model, __VN_Material *material,
                      const QLN_Elem *texture, bool atHead)
{
    // The polygon leads to a material record, but the calls below take handles, so a handle for
    // the material is built from its chapter and number.
    QLN_Elem owner;
    QLN_elemInit(&owner, scene->dictIndex, scene->chapIds.id[VN_CHAP_MATERIALS],
                 vn_indexOf(vn_elementOf(material)), /*groupid=*/-1);

    const qln_AttachmentCall call = {"polygonSetTexture2D():", scene, &owner, texture};
    return qln_withAttachment<__VN_Material>(
        call, qln_elemGetMaterial, "el1:", qln_texture2DKind,
        [&](__VN_Elem *, __VN_Material *, __VN_LclMap *record) {
            // A texture that the material already has is neither linked twice nor moved, even with
            // atHead. This is common when several polygons share a material and get the same
            // texture.
            if (!vn_textureChainHolds(material->texture2D, record)) {
                __VN_LclMap *current = material->lastTexture2D;
                if (const int status = QLN_materialRelationCreateT2DLoc(scene, &owner, texture))
                    return status;
                // The validation runs with the texture already linked. If it fails, the link has
                // to be taken back and lastTexture2D set to the value noted before the link.
                if (const int status = qln_textureValidate(scene, texture, model)) {
                    VN_texture2Dldisassociate(material, record, VN_ACCEPT_MISSING);
                    material->lastTexture2D = current;
                    return status;
                }
                if (atHead)
                    putFirst(material, record);
            }
            material->lastTexture2D = record;
            return 0;
        });
}

static int setTextures(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                       const int *nb_t2d, const QLN_Elem *el2, bool atHead)
{
    const std::vector<size_t> starts = textureStarts(nb, nb_t2d);
    return eachPolygon({"polygonSetTexture2D():", scene, el1, nb, sub_el},
                       "polygonSetTexture2D(): Model has no material",
                       [&](int i, const __VN_Model *model, const VN_Mesh *mesh) {
                           __VN_Material *material = materialOf(model, mesh, sub_el[i]);
                           if (!material)
                               return VN_error(QLN_ERR_NO_TEXTURE, "Polygon has bad material");
                           int status = 0;
                           // The first texture that fails ends the work on this polygon, and its
                           // error becomes the polygon's status. If place 3 of the range 2 to 4
                           // fails, the texture from place 2 stays on the material and place 4
                           // isn't tried.
                           for (size_t k = starts[size_t(i)]; k < starts[size_t(i) + 1] && status == 0; ++k)
                               status = addTexture(scene, el1, material, &el2[k], atHead);
                           return status;
                       });
}

int QLN_polygonSetTexture2D(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                            const int *nb_t2d, const QLN_Elem *el2)
{
    const int status = qln_refuseNull(
        "QLN_polygonSetTexture2D():",
        {{scene, "scn:"}, {el1, "el1:"}, {sub_el, "sub_el:"}, {nb_t2d, "nb_t2d:"}, {el2, "el2:"}});
    return status ? status : setTextures(scene, el1, nb, sub_el, nb_t2d, el2, /*atHead=*/false);
}

int QLN_polygonSetTexture2D_UV(const QLN_Scene *scene, const QLN_Elem *el1, int nb, QLN_SubElem *sub_el,
                               const QLN_Elem *el2)
{
    if (const int status =
            qln_refuseNull("QLN_polygonSetTexture2D_UV():",
                           {{scene, "scn:"}, {el1, "el1:"}, {sub_el, "sub_el:"}, {el2, "el2:"}}))
        return status;
    // A count of 1 for each polygon gives the starts 0, 1, 2 and so on, so el2[i] belongs to
    // polygon i. A negative nb becomes 0 here, since as a size it would be huge. If two polygons
    // share a material but get different new textures, the later one ends up in front.
    const std::vector<int> ones(size_t(std::max(nb, 0)), 1);
    return setTextures(scene, el1, nb, sub_el, ones.data(), el2, /*atHead=*/true);
}
