// Materials and textures on models, and whether a model is deformed

#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/wave.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/model.h"
#include "core/qstretch/quick_stretch.h"
#include "sceneapi/model/with_model.h"
#include "sceneapi/attachment.h"

// --- materials and textures of models

// Calls work(model's element, model, material or texture) for two handles, with the scene made current.
template <class Record, class Work>
static int withAttachment(const qln_AttachmentCall &call, const qln_AttachmentKind<Record> &kind, Work work)
{
    // All six functions that create or remove a relation come through here, so their lambdas hold
    // only the rules that belong to one kind of attachment.
    return qln_withAttachment<__VN_Model>(call, qln_elemGetModel, "model:", kind, work);
}

// Attaches a material by one of two routes. A refusal comes before either is tried, so it leaves
// the model's materials as they were.
int QLN_modelRelationCreateMat(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *material)
{
    const qln_AttachmentCall call = {"QLN_modelRelationCreateMat", scene, element, material};
    return withAttachment(
        call, qln_materialKind, [&](__VN_Elem *, __VN_Model *model, __VN_Material *attached) {
            if (model->type == VN_MODELTYPE_METABALL)
                return call.refuse("Metaballs can't have materials");
            // Only meshes may hold several materials. A NURBS surface with nbMtrl 0 goes on, with
            // 1 it is refused, while a mesh with 3 may still get a fourth.
            if (model->type != VN_MODELTYPE_MESH && model->nbMtrl > 0)
                return call.refuse("Model type only supports one material");

            // The new material is for the selected polygons, or for those that the client chooses later
            const bool isAttached =
                VN_materialAssociate(model, attached, /*force=*/0, /*askProjection=*/0, VN_T2D_UV) ||
                vn_modelAddMaterial(model, attached);
            // The second route runs only if VN_materialAssociate returned 0, so a material is
            // never added by both. The relation error means that both failed.
            return isAttached ? 0 : VN_error(VN_ERR_ADD_RELATION_PAIR, call.function, VN_REL_MODEL_MATERIAL);
        });
}

int QLN_modelRelationDestroyMat(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *material)
{
    const qln_AttachmentCall call = {"QLN_modelRelationDestroyMat", scene, element, material};
    return withAttachment(
        call, qln_materialKind, [&](__VN_Elem *, __VN_Model *model, __VN_Material *attached) {
            // mtrl[0] is the global material and the later entries are the local ones. With nbMtrl
            // 3, mtrl[0] is refused but mtrl[2] goes on; with nbMtrl 1 even mtrl[0] may be
            // removed, as no local material depends on it.
            if (model->nbMtrl > 1 && model->mtrl[0] == attached)
                return call.refuse("Cannot remove global material if model has local materials");
            // The core call returns nonzero for success, the opposite of this interface, where 0
            // is success.
            return VN_materialDisassociate(model, attached, /*relax=*/1, /*askReset=*/0)
                       ? 0
                       : VN_error(VN_ERR_REMOVE_RELATION_PAIR,
                                  "QLN_modelRelationDestroyMat:", VN_REL_MODEL_MATERIAL);
        });
}

// Returns the reason for refusing a texture, or null if the model may have one. The caller
// supplies the text for metaballs because it differs between 2D and 3D; that test comes first, so
// a metaball without material gets the metaball message.
static const char *whyNoTexture(const __VN_Model *model, const char *metaballs)
{
    if (model->type == VN_MODELTYPE_METABALL)
        return metaballs;
    return model->nbMtrl < 1 ? "Model has no material" : nullptr;
}

// Adds a texture to the model's list of global 2D textures. Both refusals come before the first
// change, so a refused call leaves the list and the image map elements alone.
int QLN_modelRelationCreateT2DGlb(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *texture2D)
{
    const qln_AttachmentCall call = {"QLN_modelRelationCreateT2DGlb", scene, element, texture2D};
    return withAttachment(call, qln_texture2DKind,
                          [&](__VN_Elem *elem, __VN_Model *model, __VN_LclMap *texture) {
                              if (const char *why = whyNoTexture(model, "Metaballs can't have 2D textures"))
                                  return call.refuse(why);
                              // A texture that is in use must be detached before it can go to a
                              // model, even if it is this same model.
                              if (qln_textureIsUsed(texture))
                                  return call.refuse("2D Texture already in use");

                              VN_globalMapListDelete();
                              // The current dictionary is that of the caller's scene, because
                              // withAttachment has made the scene current before this runs.
                              VN_deleteImageMapElems(vn_currentDict());
                              // Linking gets the addresses of the list's fields, not their values,
                              // so that it can update them. QLN_modelRelationGetT2DGlbElements
                              // starts from model->txt, which must therefore stay the head of the
                              // list.
                              vn_textureLink(&model->txt, &model->gTxt, &model->nbTxt, texture);
                              VN_edModelSetGTexture2D(model, texture);
                              // Model, texture and element each carry their own mark of a change,
                              // so a new step that alters the textures has to set all three.
                              vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
                              VN_texture2DSetDirty(texture);
                              elem->dirty = 1;
                              return 0;
                          });
}

// Hands the whole removal to one core call. Its result is nonzero for success and is turned round
// into 0 here.
int QLN_modelRelationDestroyT2DGlb(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *texture2D)
{
    const qln_AttachmentCall call = {"QLN_modelRelationDestroyT2DGlb", scene, element, texture2D};
    return withAttachment(call, qln_texture2DKind, [&](__VN_Elem *, __VN_Model *model, __VN_LclMap *texture) {
        return VN_texture2Dgdisassociate(model, texture, VN_ACCEPT_MISSING)
                   ? 0
                   : VN_error(VN_ERR_REMOVE_RELATION_PAIR,
                              "QLN_modelRelationDestroyT2DGlb:", VN_REL_GLOBAL_TEXTURE2D);
    });
}

// Sets the model's only slot for a 3D texture and marks everything concerned. The two textures are
// separate because on removal the slot becomes null while the texture that left must still be
// marked; on creation both are the same.
static void changeTexture3D(__VN_Elem *elem, __VN_Model *model, __VN_Texture3D *attached,
                            __VN_Texture3D *changed)
{
    model->txt3D = attached;
    vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
    VN_texture3DSetDirty(changed);
    elem->dirty = 1;
}

int QLN_modelRelationCreateT3DGlb(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *texture3D)
{
    const qln_AttachmentCall call = {"QLN_modelRelationCreateT3DGlb", scene, element, texture3D};
    return withAttachment(call, qln_texture3DKind,
                          [&](__VN_Elem *elem, __VN_Model *model, __VN_Texture3D *texture) {
                              if (const char *why = whyNoTexture(model, "Metaballs can't have 3D textures"))
                                  return call.refuse(why);
                              // There is one slot and not a list as for 2D textures, so replacing
                              // a texture takes a destroy call first. Giving the same texture
                              // twice is refused too.
                              if (model->txt3D)
                                  return call.refuse("Model already has a 3D global texture");

                              // This runs while txt3D is still null; changeTexture3D fills the
                              // slot afterwards.
                              VN_edModelSetGTexture3D(model, texture);
                              changeTexture3D(elem, model, texture, texture);
                              return 0;
                          });
}

int QLN_modelRelationDestroyT3DGlb(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *texture3D)
{
    const qln_AttachmentCall call = {"QLN_modelRelationDestroyT3DGlb", scene, element, texture3D};
    return withAttachment(call, qln_texture3DKind,
                          [&](__VN_Elem *elem, __VN_Model *model, __VN_Texture3D *texture) {
                              // A model without a 3D texture ends here as well, since its null
                              // slot differs from the given texture.
                              if (model->txt3D != texture)
                                  return VN_error(VN_ERR_REMOVE_RELATION_PAIR,
                                                  "QLN_modelRelationDestroyT3DGlb:", VN_REL_GLOBAL_TEXTURE3D);

                              // The texture is still in the slot during this call. Only then does
                              // changeTexture3D empty it.
                              VN_edModelRelaxGTexture3D(model, texture);
                              changeTexture3D(elem, model, nullptr, texture);
                              return 0;
                          });
}

// The array must not be null, whatever the count. The count itself isn't checked here but passed
// on to qln_listTextures.
int QLN_modelRelationGetT2DGlbElements(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                       QLN_Elem *textures)
{
    if (const int status = qln_refuseNull("QLN_modelRelationGetT2DGlbElements():",
                                          {{scene, "scn:"}, {element, "el:"}, {textures, "textures:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, const __VN_Model *model) {
        // A model without global textures gives an error, not an empty result, so callers have to
        // expect this code for ordinary models.
        if (!model->txt)
            return VN_error(QLN_ERR_NO_MODEL_TEXTURE, "Model has no global textures");

        return qln_listTextures(scene, element, model->txt, count, textures);
    });
}

// --- whether a model is deformed

static bool hasOwnDeformation(__VN_Model *model)
{
    // One of these signs is enough. A latdep that points back to the model itself doesn't count,
    // and neither does the first shape: nbdef 1 is a plain model, nbdef 3 means two further
    // shapes.
    return vn_modelHasDeformer(model) || VN_envelopActive(model) || VN_quickStretchActive(model) ||
           (model->latdep && model->latdep != model) || model->nbdef > 1;
}

int QLN_modelIsDeformed(const QLN_Scene *scene, const QLN_Elem *element, int *native, int *custom)
{
    if (const int status =
            qln_refuseNull("QLN_modelIsDeformed",
                           {{scene, "scn:"}, {element, "el:"}, {native, "native:"}, {custom, "custom:"}}))
        return status;

    // The two answers are independent, so both can be 1 for one model. The second asks only
    // whether the element has a first relation of this kind, in the dictionary of the current
    // scene.
    return qln_withModel(scene, element, [&](__VN_Elem *elem, __VN_Model *model) {
        *native = hasOwnDeformation(model);
        *custom = VN_elemdictGetRelation(vn_currentDict(), elem, VN_REL_CUSTOM_EFFECT, /*chapter=*/-1,
                                         /*n=*/0) != nullptr;
        return 0;
    });
}
