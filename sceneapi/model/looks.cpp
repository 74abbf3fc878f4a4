// Materials and textures on models, and whether a model is deformed

#include <string>

#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/lattice.h"
#include "core/deform/wave.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/qstretch/quick_stretch.h"
#include "sceneapi/model/with_model.h"

// --- what models wear

namespace
{
// A kind of element that models wear
template <class Record>
struct Wear {
    VN_ChapKind chapter;
    const char *argument, *name; // in messages
    const char *complaint;       // about an element of another kind
};
constexpr Wear<__VN_Material> ofMaterials = {VN_CHAP_MATERIALS, "material:", "material",
                                             "Element is not a Material"};
constexpr Wear<__VN_LclMap> ofTextures2D = {VN_CHAP_TEXTURES2D, "texture2D:", "2D texture",
                                            "qln_texture2DVerify(): Element is not a 2D Texture"};
constexpr Wear<__VN_Texture3D> ofTextures3D = {VN_CHAP_TEXTURES3D, "texture3D:", "3D texture",
                                               "qln_texture3DVerify(): Element is not a 3D Texture"};

struct Call {
    const char *function;
    const QLN_Scene *scene;
    const QLN_Elem *element, *worn;

    int refuse(const char *why) const
    {
        return VN_error(VN_ERR_ERROR, (std::string(function) + ": " + why).c_str());
    }
};
} // namespace

// Gives work(model's element, model, what it wears) for two handles, in the scene.
template <class Record, class Work>
static int withWorn(const Call &call, const Wear<Record> &kind, Work work)
{
    if (const int status = qln_refuseNull(
            call.function, {{call.scene, "scn:"}, {call.element, "model:"}, {call.worn, kind.argument}}))
        return status;

    return qln_withModel(call.scene, call.element, [&](__VN_Elem *elem, __VN_Model *model) {
        if (const int status = qln_elementCheck(call.scene, call.worn))
            return status;
        if (call.worn->chapid != call.scene->chapIds.id[kind.chapter])
            return VN_error(QLN_ERR_ELEMENT_KIND, kind.complaint);
        __VN_Elem *wornElem;
        if (const int status = QLN_elemQLN2VANT(call.worn, &wornElem))
            return status;

        auto *worn = static_cast<Record *>(wornElem->data);
        if (!worn || wornElem->deleteState != VN_ELEM_LIVE)
            return call.refuse((std::string("Error retrieving ") + kind.name).c_str());
        return work(elem, model, worn);
    });
}

int QLN_modelRelationCreateMat(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *material)
{
    const Call call = {"QLN_modelRelationCreateMat", scene, element, material};
    return withWorn(call, ofMaterials, [&](__VN_Elem *, __VN_Model *model, __VN_Material *worn) {
        if (model->type == VN_MODELTYPE_METABALL)
            return call.refuse("Metaballs can't have materials");
        if (model->type != VN_MODELTYPE_MESH && model->nbMtrl > 0)
            return call.refuse("Model type only supports one material");

        // For the polygons that are selected, or for those that the client chooses later
        const bool done =
            VN_materialAssociate(model, worn, 0, 0, 4) || VN_materialAssociate(model, worn, 1, 0, 4);
        return done ? 0 : VN_error(VN_ERR_ADD_RELATION_PAIR, call.function, VN_REL_MODEL_MATERIAL);
    });
}

int QLN_modelRelationDestroyMat(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *material)
{
    const Call call = {"QLN_modelRelationDestroyMat", scene, element, material};
    return withWorn(call, ofMaterials, [&](__VN_Elem *, __VN_Model *model, __VN_Material *worn) {
        if (model->nbMtrl > 1 && model->mtrl[0] == worn)
            return call.refuse("Cannot remove global material if model has local materials");
        return VN_materialDisassociate(model, worn, 1, 0)
                   ? 0
                   : VN_error(VN_ERR_REMOVE_RELATION_PAIR,
                              "QLN_modelRelationDestroyMat:", VN_REL_MODEL_MATERIAL);
    });
}

// A texture has one place in one chain.
static bool isWorn(__VN_LclMap *texture)
{
    __VN_Elem *elem = VN_edGetElemFromTexture2D(texture, nullptr);
    return elem &&
           (VN_elemdictFindRelatedElem(vn_currentDict(), elem, 0, VN_RELGR_PARAM, VN_REL_GLOBAL_TEXTURE2D,
                                       VN_cid.id[VN_CHAP_MODELS], nullptr, nullptr) ||
            VN_elemdictFindRelatedElem(vn_currentDict(), elem, 0, VN_RELGR_PARAM, VN_REL_LOCAL_TEXTURE2D,
                                       VN_cid.id[VN_CHAP_MATERIALS], nullptr, nullptr));
}

static const char *whyNoTexture(const __VN_Model *model, const char *metaballs)
{
    if (model->type == VN_MODELTYPE_METABALL)
        return metaballs;
    return model->nbMtrl < 1 ? "Model has no material" : nullptr;
}

int QLN_modelRelationCreateT2DGlb(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *texture2D)
{
    const Call call = {"QLN_modelRelationCreateT2DGlb", scene, element, texture2D};
    return withWorn(call, ofTextures2D, [&](__VN_Elem *elem, __VN_Model *model, __VN_LclMap *texture) {
        if (const char *why = whyNoTexture(model, "Metaballs can't have 2D textures"))
            return call.refuse(why);
        if (isWorn(texture))
            return call.refuse("2D Texture already in use");

        VN_globalMapListDelete();
        VN_deleteImageMapElems(vn_currentDict());
        vn_textureLink(&model->txt, &model->gTxt, &model->nbTxt, texture);
        VN_edModelSetGTexture2D(model, texture);
        vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
        VN_texture2DSetDirty(texture);
        elem->dirty = 1;
        return 0;
    });
}

int QLN_modelRelationDestroyT2DGlb(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *texture2D)
{
    const Call call = {"QLN_modelRelationDestroyT2DGlb", scene, element, texture2D};
    return withWorn(call, ofTextures2D, [&](__VN_Elem *, __VN_Model *model, __VN_LclMap *texture) {
        return VN_texture2Dgdisassociate(model, texture, 0)
                   ? 0
                   : VN_error(VN_ERR_REMOVE_RELATION_PAIR,
                              "QLN_modelRelationDestroyT2DGlb:", VN_REL_GLOBAL_TEXTURE2D);
    });
}

static void changeTexture3D(__VN_Elem *elem, __VN_Model *model, __VN_Texture3D *worn, __VN_Texture3D *changed)
{
    model->txt3D = worn;
    vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
    VN_texture3DSetDirty(changed);
    elem->dirty = 1;
}

int QLN_modelRelationCreateT3DGlb(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *texture3D)
{
    const Call call = {"QLN_modelRelationCreateT3DGlb", scene, element, texture3D};
    return withWorn(call, ofTextures3D, [&](__VN_Elem *elem, __VN_Model *model, __VN_Texture3D *texture) {
        if (const char *why = whyNoTexture(model, "Metaballs can't have 3D textures"))
            return call.refuse(why);
        if (model->txt3D)
            return call.refuse("Model already has a 3D global texture");

        VN_edModelSetGTexture3D(model, texture);
        changeTexture3D(elem, model, texture, texture);
        return 0;
    });
}

int QLN_modelRelationDestroyT3DGlb(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *texture3D)
{
    const Call call = {"QLN_modelRelationDestroyT3DGlb", scene, element, texture3D};
    return withWorn(call, ofTextures3D, [&](__VN_Elem *elem, __VN_Model *model, __VN_Texture3D *texture) {
        if (model->txt3D != texture)
            return VN_error(VN_ERR_REMOVE_RELATION_PAIR,
                            "QLN_modelRelationDestroyT3DGlb:", VN_REL_GLOBAL_TEXTURE3D);

        VN_edModelRelaxGTexture3D(model, texture);
        changeTexture3D(elem, model, nullptr, texture);
        return 0;
    });
}

int QLN_modelRelationGetT2DGlbElements(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                       QLN_Elem *textures)
{
    if (const int status = qln_refuseNull("QLN_modelRelationGetT2DGlbElements():",
                                          {{scene, "scn:"}, {element, "el:"}, {textures, "textures:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, const __VN_Model *model) {
        if (!model->txt)
            return VN_error(84, "Model has no global textures");

        int found = 0;
        for (__VN_LclMap *texture = model->txt; texture; texture = texture->next, ++found) {
            if (found >= count)
                continue;
            int index = -1;
            VN_edGetElemFromTexture2D(texture, &index);
            QLN_elemInit(&textures[found], element->ed, scene->chapIds.id[VN_CHAP_TEXTURES2D], index, -1);
        }
        return found == count ? 0 : VN_error(QLN_ERR_COUNT, "Incorrect texture count given");
    });
}

// --- deformed or not

static bool hasOwnDeformation(__VN_Model *model)
{
    return vn_modelHasDeformer(model) || VN_envelopActive(model) || VN_quickStretchActive(model) ||
           (model->latdep && model->latdep != model) || model->nbdef > 1;
}

int QLN_modelIsDeformed(const QLN_Scene *scene, const QLN_Elem *element, int *native, int *custom)
{
    if (const int status =
            qln_refuseNull("QLN_modelIsDeformed",
                           {{scene, "scn:"}, {element, "el:"}, {native, "native:"}, {custom, "custom:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *elem, __VN_Model *model) {
        *native = hasOwnDeformation(model);
        *custom = VN_elemdictGetRelation(vn_currentDict(), elem, VN_REL_CUSTOM_EFFECT, -1, 0) != nullptr;
        return 0;
    });
}
