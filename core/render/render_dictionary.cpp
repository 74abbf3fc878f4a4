/*
 * Builds a second dictionary from the scene's for rendering, keeps it in step with the scene frame
 * by frame, and takes it down again. Creation copies elements and relations, replaces instances by
 * expanded copies of their masters, applies the editor's preview, and lets models without
 * materials inherit them from their fathers. Two links tie the dictionaries together: a copied
 * element has the same index in both, and a model's `elem` holds the index of the scene model that
 * it stands for. Frame updates follow these links to carry over placement, transforms, borrowed
 * geometry and visibility. Some render elements point to the scene's own model records, so several
 * steps compare records before they write, and disposal frees only marked expansions.
 */
#include "core/render/render_dictionary.h"

#include <stdlib.h>
#include <string.h>

#include <functional>
#include <vector>

#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/duplicate.h"
#include "core/model/graflist.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/render/expanded_instances.h"
#include "core/render/shading/inherited_appearance.h"

void VN_initializePreviewStruct(VN_PreviewStructure *preview)
{
    if (preview)
        *preview = {};
}

// ---- Elements and their models

static int nbModels(const VN_ElemDict *dict)
{
    return dict->chapters[chapters::models].nbElems;
}

// An element whose data was cleared, as vn_disposeExpansions does, is passed over like a deleted
// one.
static __VN_Elem *liveModelElem(VN_ElemDict *dict, int index)
{
    __VN_Elem *elem = vn_elemdictLiveElem(dict, chapters::models, index);
    return elem && elem->data ? elem : nullptr;
}

// Calls apply(element) for the live models that exist now, not for those that it adds.
static void forModels(VN_ElemDict *dict, const std::function<void(__VN_Elem *)> &apply)
{
    const int count = nbModels(dict);
    for (int i = 0; i < count; ++i)
        if (__VN_Elem *elem = liveModelElem(dict, i))
            apply(elem);
}

// The search is given no cursor by its caller, so the list is completed before anything else
// happens. Callers can then recurse or change relations while they walk through it.
static std::vector<__VN_Elem *> sons(VN_ElemDict *dict, __VN_Elem *elem)
{
    std::vector<__VN_Elem *> result;
    for (__VN_Elem *son = VN_elemdictFindSon(dict, elem); son; son = VN_elemdictFindNextSon(dict, elem))
        result.push_back(son);
    return result;
}

// Goes from the render model at `index` through its `elem` to the scene, and returns the scene's
// element if that is an instance. This works for an expanded copy, for a part whose original is
// itself an instance, and for an instance that couldn't be expanded. Null if a dictionary is null
// or either element isn't live.
__VN_Elem *VN_instanceElem(int index, VN_ElemDict *scene, VN_ElemDict *render)
{
    const __VN_Elem *elem = scene && render ? liveModelElem(render, index) : nullptr;
    __VN_Elem *source = elem ? liveModelElem(scene, vn_modelOf(elem)->elem) : nullptr;
    return source && vn_modelOf(source)->role == VN_ALGO_INSTANCE ? source : nullptr;
}

// ---- Instances

static __VN_Model *makeExpansion(__VN_Model *instance, VN_ElemDict *render)
{
    // Without a master, or if the copy fails, the result is null and expand() leaves the instance
    // as it is.
    __VN_Model *master = VN_elemdictModelMasterFromInstance(render, instance);
    __VN_Model *copy =
        master ? VN_modelExpandAllWithoutGeometryAbsolute(master, /*father=*/nullptr, VN_EXPAND_INSTANCES)
               : nullptr;
    if (!copy)
        return nullptr;

    // The copy stands for the scene's instance, not for the master from which its shape comes.
    copy->elem = instance->elem;
    VN_instanceMaterialShare(instance, copy);
    VN_instanceTextureShare(instance, copy);
    VN_expandUpdateTransfo(master, instance, copy);
    return copy;
}

// Parts of an expansion keep the index of their original, so that they can follow it.
static void addParts(VN_ElemDict *render, __VN_Model *father)
{
    for (__VN_Model *son = father->son; son; son = son->brother) {
        // Saved and put back around the call, because the link to the original must survive the
        // part's entry under a new index.
        const int32_t source = son->elem;
        VN_elemdictAddModel(render, son, /*node=*/nullptr, /*rename=*/1);
        son->elem = source;
        addParts(render, son);
    }
}

// Replaces the instance at `index`, if it is one, and then does the same for its sons. `father` is
// the model that now stands above it, which may itself be a fresh copy.
static void expand(VN_ElemDict *render, int index, __VN_Model *father)
{
    __VN_Elem *elem = liveModelElem(render, index);
    if (!elem)
        return;

    __VN_Model *model = vn_modelOf(elem);
    if (model->role == VN_ALGO_INSTANCE)
        if (__VN_Model *copy = makeExpansion(model, render)) {
            copy->father = father;
            VN_elemdictReplaceModel(render, index, copy, /*rename=*/1);
            // Written again after the replacement, as in addParts, since VN_instanceElem finds the
            // source through it.
            copy->elem = model->elem;
            addParts(render, copy);
            model = copy;
        }

    // The element is fetched again by index, because the replacement may have changed it. Sons get
    // the copy as their father if one was made, otherwise the unchanged model.
    for (const __VN_Elem *son : sons(render, VN_elemdictGetElem(render, chapters::models, index)))
        expand(render, son->index, model);
}

// If a master has several materials, the first one of its instance stays the instance's own.
static void shareMasterMaterials(VN_ElemDict *scene, VN_ElemDict *render)
{
    forModels(render, [=](__VN_Elem *elem) {
        const __VN_Elem *source = VN_instanceElem(elem->index, scene, render);
        __VN_Model *master = source ? VN_elemdictModelMasterFromInstance(scene, vn_modelOf(source)) : nullptr;
        __VN_Model *model = vn_modelOf(elem);
        // If both records are the same, the instance wasn't expanded, and a change here would
        // alter the scene. A master with fewer than two materials has nothing to add.
        if (!master || model == vn_modelOf(source) || model->nbMtrl <= 0 || master->nbMtrl < 2)
            return;

        // An instance with [A] and a master with [B, C] should end as [A, C]: the list is emptied,
        // filled from the master, and A is put back in front. Only the array is freed, not the
        // materials in it.
        __VN_Material *own = model->mtrl[0];
        free(model->mtrl);
        model->mtrl = nullptr;
        model->nbMtrl = 0;
        VN_instanceMaterialShare(master, model);
        if (model->mtrl)
            model->mtrl[0] = own;
    });
}

static void rebuildMaterialRelations(VN_ElemDict *dict, int model, __VN_Material *material)
{
    const int index = VN_dictAddElemData(dict, chapters::materials, material);
    VN_elemdictAddUnCompleteRelation(dict, &VN_RD, chapters::models, chapters::materials, model, index,
                                     VN_REL_MODEL_MATERIAL, /*rule=*/0);
    // The old texture relations go first, because several models may use the same material, and
    // each of them passes through here.
    VN_dictRemoveT2dLocalRelations(dict, VN_elemdictGetElem(dict, chapters::materials, index));
    VN_dictRemoveT3dLclRelation(dict, index);
    if (material->texture2D)
        VN_dictAddT2dLclRelations(dict, index, material->texture2D);
    if (material->texture3D)
        VN_dictAddT3dLclRelation(dict, index, material->texture3D);
}

// Updates the relations of a hierarchy from the materials and textures of its models.
static void rebuildRelations(VN_ElemDict *dict, int index)
{
    __VN_Elem *elem = liveModelElem(dict, index);
    if (!elem)
        return;

    const __VN_Model *model = vn_modelOf(elem);
    // Old relations are removed before new ones are added, so a model that is visited twice, once
    // for an outer instance and once for its own, doesn't collect duplicates.
    VN_dictRemoveMatRelations(dict, index);
    VN_dictRemoveT2dGlobalRelations(dict, elem);
    VN_dictRemoveT3dGlbRelation(dict, index);
    for (int i = 0; model->mtrl && i < model->nbMtrl; ++i)
        rebuildMaterialRelations(dict, index, model->mtrl[i]);
    if (model->txt)
        VN_dictAddT2dGlbRelations(dict, index, model->txt);
    if (model->txt3D)
        VN_dictAddT3dGlbRelation(dict, index, model->txt3D);
    for (const __VN_Elem *son : sons(dict, elem))
        rebuildRelations(dict, son->index);
}

void VN_expandInstances(VN_ElemDict *scene, VN_ElemDict *render)
{
    forModels(render, [render](const __VN_Elem *elem) {
        // Only roots are started here, since expand() descends by itself.
        if (elem->hierLevel == 0)
            expand(render, elem->index, /*father=*/nullptr);
    });
    // The order matters: the hierarchy has to include the new parts before it is walked, and the
    // material lists have to be final before relations are built from them.
    VN_elemdictUpdateHierInfo(render, chapters::models, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);
    shareMasterMaterials(scene, render);
    forModels(render, [=](const __VN_Elem *elem) {
        if (VN_instanceElem(elem->index, scene, render))
            rebuildRelations(render, elem->index);
    });
}

// ---- The object that an editor previews

static void applyPreview(VN_ElemDict *dict, const VN_PreviewStructure &preview)
{
    int model = -1;
    // The model is looked up by its record, so the preview does nothing if the render dictionary
    // doesn't hold that record.
    if (!preview.model || !VN_elemdictGetElemFromData(dict, chapters::models, preview.model, &model))
        return;

    // A function rather than a value, so that the solid texture is added only in the two branches
    // that use it.
    const auto addSolid = [&] { return VN_dictAddElemData(dict, chapters::textures3D, preview.texture3D); };
    // A material goes to the selected models, while the textures go to the previewed model alone.
    if (preview.kind == VN_PREVIEW_MATERIAL)
        VN_dictAttachMaterialToSelectedModels(dict, preview.material);
    else if (preview.kind == VN_PREVIEW_GLOBAL_TEXTURE2D && preview.texture2D)
        VN_dictAttachT2dGlobal(dict, preview.model, preview.texture2D);
    else if (preview.kind == VN_PREVIEW_LOCAL_TEXTURE2D && preview.texture2D)
        VN_dictAttachT2dLocal(dict, preview.model, preview.texture2D);
    else if (preview.kind == VN_PREVIEW_GLOBAL_TEXTURE3D && preview.texture3D)
        VN_dictReplaceT3dGlb(dict, model, addSolid());
    else if (preview.kind == VN_PREVIEW_LOCAL_TEXTURE3D && preview.texture3D)
        VN_dictReplaceT3dLcl(dict, model, addSolid());
}

// ---- Materials

__VN_Elem *vn_renderAddDefaultMaterial(VN_ElemDict *dict, int *index)
{
    // The dictionary's user owns this record; VN_deleteRenderDictionary frees it. If the
    // allocation fails, *index is left untouched.
    __VN_Material *material = VN_materialAllocate();
    if (!material)
        return nullptr;

    snprintf(material->name, sizeof material->name, "%s",
             VN_elemdictGetNewName(dict, chapters::materials, "DEFAULT"));
    material->glId = VN_elemdictAddElem(dict, chapters::materials, vn_dbListNodeNamed(nullptr, "DEFAULT"),
                                        material, /*grafNode=*/nullptr, /*sceneId=*/0, /*dscId=*/0);
    if (index)
        *index = material->glId;
    return VN_elemdictGetElem(dict, chapters::materials, material->glId);
}

static bool hasRelated(VN_ElemDict *dict, const __VN_Elem *elem, VN_RelationType relation, VN_ChapKind kind)
{
    return !vn_relationTargets(dict, elem, VN_RELGR_RENDER, relation, VN_cid.id[kind]).empty();
}

static bool hasMaterial(VN_ElemDict *dict, const __VN_Elem *elem)
{
    return hasRelated(dict, elem, VN_REL_MODEL_MATERIAL, VN_CHAP_MATERIALS);
}

// Warns of pictures that lie by texture coordinates, which the inheriting model lacks
static void warnOfUv(VN_ElemDict *dict, const __VN_Elem *owner, VN_RelationType relation,
                     const __VN_Elem *heir)
{
    if (vn_carriesUv(vn_modelOf(heir)->type))
        return;
    for (const __VN_Elem *elem :
         vn_relationTargets(dict, owner, VN_RELGR_RENDER, relation, chapters::textures2D)) {
        const __VN_LclMap *texture = vn_texture2DOf(elem);
        if (texture && texture->method == VN_T2D_UV)
            VN_printWarnUV(vn_modelOf(heir)->name);
    }
}

// Fills the gaps of an element from its father, then goes on to its sons. The father is complete
// by then, so what it inherited itself is passed on as well. Material, picture and solid texture
// are judged separately: a model with its own picture can still take its father's material.
static void inherit(VN_ElemDict *dict, __VN_Elem *elem, __VN_Elem *father)
{
    // -1 means that no source is recorded. Otherwise it is the index of the ancestor where the
    // chain began: if model 3 has a material, and 5 below it and 7 below that have neither
    // materials nor global textures, both get 3.
    elem->mtrlSource = -1;
    if (father) {
        const bool hasPicture = hasRelated(dict, elem, VN_REL_GLOBAL_TEXTURE2D, VN_CHAP_TEXTURES2D);
        const bool hasSolid = hasRelated(dict, elem, VN_REL_GLOBAL_TEXTURE3D, VN_CHAP_TEXTURES3D);
        if (!hasMaterial(dict, elem) && hasMaterial(dict, father)) {
            // With a global texture of its own the model still copies the material relation below,
            // but records no source, so its sons name this model instead.
            if (!hasPicture && !hasSolid)
                elem->mtrlSource = father->mtrlSource == -1 ? father->index : father->mtrlSource;
            for (const __VN_Elem *material : vn_relationTargets(dict, father, VN_RELGR_RENDER,
                                                                VN_REL_MODEL_MATERIAL, chapters::materials))
                warnOfUv(dict, material, VN_REL_LOCAL_TEXTURE2D, elem);
            VN_dictCopyMaterialRel(dict, father, elem);
        }
        if (!hasPicture && hasRelated(dict, father, VN_REL_GLOBAL_TEXTURE2D, VN_CHAP_TEXTURES2D)) {
            warnOfUv(dict, father, VN_REL_GLOBAL_TEXTURE2D, elem);
            VN_dictCopyTexture2dRel(dict, father, elem);
        }
        if (!hasSolid && hasRelated(dict, father, VN_REL_GLOBAL_TEXTURE3D, VN_CHAP_TEXTURES3D))
            VN_dictCopyTexture3dRel(dict, father, elem);
    }
    for (__VN_Elem *son : sons(dict, elem))
        if (son->deleteState == VN_ELEM_LIVE && son->data)
            inherit(dict, son, elem);
}

void VN_propagateMaterial(VN_ElemDict *dict, int defaultMaterial)
{
    forModels(dict, [=](__VN_Elem *elem) {
        if (elem->hierLevel >= 1)
            return;
        // A root has no father to inherit from, so it gets the default material directly;
        // inherit() then hands it down to live sons without one.
        if (!hasMaterial(dict, elem))
            VN_elemdictAddUnCompleteRelation(dict, &VN_RD, chapters::models, chapters::materials, elem->index,
                                             defaultMaterial, VN_REL_MODEL_MATERIAL, /*rule=*/0);
        inherit(dict, elem, /*father=*/nullptr);
    });
}

// ---- Creation

__VN_Elem *VN_createRenderDictionary(VN_ElemDict *scene, VN_ElemDict *render, int expand, int addDefault)
{
    if (!scene || !render)
        return nullptr;

    VN_edGetElementsGrafNodeInfo(scene);
    VN_ChapIds chapters; // the same ids as in the scene
    VN_elemdictInit(render);
    VN_elemdictLoadChapters(render, &chapters, /*isScene=*/0);
    VN_elemdictCopyElements(scene, render);
    VN_elemdictCopyRenderRelations(scene, render, &VN_RD);
    // Expansion precedes the preview and the default material, so that the parts of instances take
    // part in inheritance too.
    if (expand)
        VN_expandInstances(scene, render);
    VN_edGetElementsGrafNodeInfo(render);

    VN_database.root = nullptr;
    applyPreview(render, VN_prevStruct);

    __VN_Elem *material = nullptr;
    if (addDefault) {
        int index = -1;
        material = vn_renderAddDefaultMaterial(render, &index);
        // On failure the material is null and nothing is propagated. The element returned at the
        // end has to be given back to VN_deleteRenderDictionary.
        if (material)
            VN_propagateMaterial(render, index);
    }
    vn_renderUpdateInstanceHiddenAndSelect(scene, render);
    return material;
}

// ---- Frame by frame

void VN_transferInstLocalTransforms(VN_ElemDict *scene, VN_ElemDict *render)
{
    forModels(render, [=](__VN_Elem *elem) {
        __VN_Model *model = vn_modelOf(elem);
        __VN_Model *source = vn_modelOf(liveModelElem(scene, model->elem));
        // If the render dictionary holds the scene's own record, there is nothing to copy.
        if (!source || source == model)
            return;

        // Only local values are copied; VN_propagateTransform combines them down the hierarchy
        // afterwards.
        model->scal = source->scal;
        model->vrot = source->vrot;
        model->trans = source->trans;
        memcpy(model->lmat, source->lmat, sizeof model->lmat);

        const __VN_Elem *instance = VN_instanceElem(elem->index, scene, render);
        // An instance borrows the shape of its master, and a part that of its original. A plain
        // model, which has the same index in both dictionaries, borrows nothing: model 4 with
        // `elem` 4 gets null, while part 12 with `elem` 4 takes the geometry of model 4.
        const __VN_Model *shape = instance ? VN_elemdictModelMasterFromInstance(scene, vn_modelOf(instance))
                                  : elem->index == model->elem ? nullptr
                                                               : source;
        if (shape)
            vn_borrowGeometry(shape, model);
    });
}

void VN_propagateTransform(VN_ElemDict *dict, __VN_Elem *elem)
{
    // Only a root is updated here. For any other element the caller must have updated it already,
    // as the loop below does before it recurses, because each son is computed from its father's
    // state.
    if (elem->hierLevel == 0)
        VN_modelUpdateSonState(nullptr, vn_modelOf(elem), VN_MODEL_ALONE);
    for (__VN_Elem *son : sons(dict, elem)) {
        if (!son->data)
            continue;
        VN_modelUpdateSonState(vn_modelOf(elem), vn_modelOf(son), VN_MODEL_ALONE);
        VN_propagateTransform(dict, son);
    }
}

void VN_updateInstTransforms(VN_ElemDict *scene, VN_ElemDict *render)
{
    VN_transferInstLocalTransforms(scene, render);
    forModels(render, [render](__VN_Elem *elem) {
        if (elem->hierLevel == 0)
            VN_propagateTransform(render, elem);
    });
}

// Overwrites the selection of everything below the element with the element's own.
void VN_propagateSelectFlag(VN_ElemDict *dict, __VN_Elem *elem)
{
    for (__VN_Elem *son : sons(dict, elem)) {
        son->selState = elem->selState;
        VN_propagateSelectFlag(dict, son);
    }
}

static bool isShown(VN_ElemDict *scene, const __VN_Model *model)
{
    const __VN_Elem *elem = liveModelElem(scene, model->elem);
    // A model without a live element in the scene counts as shown. Either flag is enough, so
    // ghosted models are shown too.
    return !elem || elem->dispState & (VN_SHOW_GHOSTED | VN_SHOW_VISIBLE);
}

// Sets the visibility of the parts of an expansion below `part`; `source` is the model of the scene that the part
// stands for. Sons of the instance itself are the scene's own models, and keep their visibility
static void showParts(VN_ElemDict *scene, VN_ElemDict *render, __VN_Elem *part, const __VN_Model *source,
                      vn_InstanceSight sight, int32_t state)
{
    for (__VN_Elem *son : sons(render, part)) {
        const __VN_Elem *elem = liveModelElem(scene, vn_modelOf(son)->elem);
        if (son->index == vn_modelOf(son)->elem || !elem)
            continue;
        __VN_Model *model = vn_modelOf(elem), *father = model->father;
        vn_InstanceSight here = sight;
        if (father && father != source) // the part is an instance, and this son comes from its master
            here = {(part->dispState & (VN_SHOW_GHOSTED | VN_SHOW_VISIBLE)) != 0,
                    isShown(scene, father) ? nullptr : father};
        // Shown parts take the state of the outermost instance. The state is set before the
        // recursion because the next level reads it as part->dispState. Sons of a hidden part are
        // still visited, and each is decided separately.
        son->dispState = here.shows(model, isShown(scene, model)) ? state : int32_t(VN_SHOW_HIDDEN);
        showParts(scene, render, son, model, here, state);
    }
}

void vn_renderUpdateInstanceHiddenAndSelect(VN_ElemDict *scene, VN_ElemDict *render)
{
    const int nbSceneModels = nbModels(scene);
    forModels(render, [=](__VN_Elem *elem) {
        const __VN_Elem *instance = VN_instanceElem(elem->index, scene, render);
        // Parts created by expansion are skipped here, since showParts reaches them from the
        // instance above. With 10 models in the scene, instance 4 is handled even inside a
        // hierarchy, but part 12 at level 2 isn't.
        if ((elem->hierLevel != 0 && elem->index >= nbSceneModels) || !instance)
            return;
        showParts(scene, render, elem, vn_modelOf(instance), {}, elem->dispState);
        VN_propagateSelectFlag(render, elem);
    });
}

static void copyDisplay(VN_ElemDict *scene, VN_ElemDict *render, int chapter)
{
    // Counts the scene's elements only, so indices added by expansion aren't touched.
    const int count = scene->chapters[chapter].nbElems;
    for (int i = 0; i < count; ++i) {
        const __VN_Elem *from = vn_elemdictLiveElem(scene, chapter, i);
        __VN_Elem *to = vn_elemdictLiveElem(render, chapter, i);
        if (from && to)
            VN_elemCopyPlacement(from, to);
    }
}

void VN_renderSceneUpdate(float time, VN_Camera *camera, VN_ElemDict *scene, VN_ElemDict *render)
{
    // The scene is brought to `time` first, because everything below copies from it. Transforms
    // and visibility follow once the placements have been copied.
    VN_sceneUpdateItems(time, /*unused=*/1, camera, /*copyBack=*/1);

    copyDisplay(scene, render, chapters::models);
    forModels(render, [=](__VN_Elem *elem) {
        const __VN_Elem *instance =
            elem->index >= nbModels(scene) ? VN_instanceElem(elem->index, scene, render) : nullptr;
        if (instance)
            VN_elemCopyPlacement(instance, elem);
    });
    copyDisplay(scene, render, chapters::lights);

    VN_updateInstTransforms(scene, render);
    vn_renderUpdateInstanceHiddenAndSelect(scene, render);
}

// ---- The end. Instances that couldn't be expanded are the scene's own records, and aren't freed.

static bool isExpansion(const __VN_Model *model)
{
    return model->flags & VN_MARK_SHARES_GEOMETRY;
}

// Works in two passes. The first clears every expansion's element and notes the topmost models;
// the second disposes of these. Disposing at once would free sons that later elements still point
// to, and the test of model->father could read a freed record.
void vn_disposeExpansions(VN_ElemDict *render)
{
    std::vector<__VN_Model *> tops;
    forModels(render, [&tops](__VN_Elem *elem) {
        __VN_Model *model = vn_modelOf(elem);
        if (!isExpansion(model))
            return;
        elem->data = nullptr;
        // A model is a top if nothing above it is an expansion; its father may be null or one of
        // the scene's own models.
        if (!model->father || !isExpansion(model->father))
            tops.push_back(model);
    });
    for (__VN_Model *top : tops) {
        top->father = top->brother = nullptr; // its father doesn't list it as a son
        VN_instanceDispose(&top, VN_WITHOUT_BROTHERS);
    }
}

void VN_deleteRenderDictionary(VN_ElemDict *scene, VN_ElemDict *render, __VN_Elem *defaultMaterial,
                               int expanded)
{
    if (!scene || !render)
        return;

    // The expansions are found through the dictionary's elements, so they go before the dictionary
    // does. `expanded` should match the `expand` given at creation.
    if (expanded)
        vn_disposeExpansions(render);
    if (defaultMaterial) {
        free(defaultMaterial->data);
        // Cleared so that the dictionary's disposal doesn't meet a pointer to freed memory.
        defaultMaterial->data = nullptr;
    }
    VN_elemdictDispose(render, /*keepSelectedNodes=*/0);
}
