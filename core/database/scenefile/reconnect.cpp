#include "core/database/scenefile/reconnect.h"

#include <string.h>

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/deform/fitting.h"
#include "core/deform/key_series.h"
#include "core/deform/lattice.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"

// The live elements of a chapter that the current load has added.
static std::vector<__VN_Elem *> loadedElements(VN_ElemDict *dict, int chapter)
{
    std::vector<__VN_Elem *> elems;
    const VN_ElemList &list = dict->chapters[chapter];
    for (__VN_Elem *elem : vn_liveElements(list))
        if (elem->isNew == VN_ELEM_LOADING)
            elems.push_back(elem);

    return elems;
}

static __VN_Elem *firstOf(const std::vector<__VN_Elem *> &elems)
{
    return elems.empty() ? nullptr : elems.front();
}

// Clusters and weight curves

void vn_edUpdateClusterPointers(VN_ElemDict *dict)
{
    for (__VN_Elem *elem : loadedElements(dict, chapters::clusters)) {
        const __VN_Elem *owner =
            firstOf(vn_relationSources(dict, elem, VN_RELGR_PARAM, VN_REL_MODEL_CLUSTER, chapters::models));
        if (!owner || !owner->data || !elem->listNode->name)
            continue;

        // The element's name begins with that of the model, unless the user has renamed it.
        __VN_Model *model = vn_modelOf(owner);
        const char *name = elem->listNode->name;
        const size_t modelName = owner->listNode->name ? strlen(owner->listNode->name) : 0;
        kluster *cluster = VN_klusterGetByName(model, name);
        if (!cluster && modelName < strlen(name))
            cluster = VN_klusterGetByName(model, name + modelName);

        // If the model was renamed by the save, its former name comes before that of the cluster.
        for (const char *ending = name; !cluster && *ending; ++ending)
            cluster = VN_klusterGetByName(model, ending);
        elem->data = cluster;
    }
}

void VN_updateWeightFcvNames(__VN_Elem *elem, int group, int relId)
{
    int number = 0;
    for (fcurve *curve = VN_edFindFcv(elem, group, relId); curve;
         curve = VN_edFindNextFcv(elem, group, relId))
        vn_nameWeight(elem, curve, number++);
}

void vn_edUpdateWeightFcvNames(VN_ElemDict *dict)
{
    for (__VN_Elem *elem : loadedElements(dict, chapters::shapes))
        VN_updateWeightFcvNames(elem, VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS);
    for (__VN_Elem *elem : loadedElements(dict, chapters::clusters))
        VN_updateWeightFcvNames(elem, VN_RELGR_GEOM, VN_ATTR_CLUSTER_WEIGHTS);
}

// Shader instances

// Replaces the placeholder in the slot, which was read with the owner, by the element's shader instance.
static void vn_udfConnectElem(const __VN_Elem *elem, __VN_UDF *&slot)
{
    __VN_UDF *instance = vn_shaderOf(elem);
    if (slot == instance)
        return;

    if (instance && slot)
        VN_udfInitializeFromDummy(instance, slot);
    VN_udfDispose(slot);
    slot = instance;
}

static __VN_Elem *shaderOf(VN_ElemDict *dict, __VN_Elem *owner, VN_ChapKind kind)
{
    return firstOf(vn_relationTargets(dict, owner, VN_RELGR_RENDER, VN_REL_SHADER_INSTANCE, VN_cid.id[kind]));
}

static void removeElement(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    VN_elemdictSetDeleteElem(dict, chapter, elem, elem->index);
}

// Connects a shader. If its file couldn't be read, the element is removed from the scene.
static void connectShader(VN_ElemDict *dict, VN_ChapKind kind, __VN_Elem *elem, __VN_UDF *&slot)
{
    vn_udfConnectElem(elem, slot);
    if (elem && !elem->data)
        removeElement(dict, VN_cid.id[kind], elem);
}

// An instance belongs to one owner. If the scene relates it to others, they get copies with elements of their own.
static void connectOwner(VN_ElemDict *dict, VN_ChapKind owners, __VN_Elem *owner, VN_ChapKind kind,
                         __VN_UDF *&slot)
{
    const int from = VN_cid.id[owners], to = VN_cid.id[kind];
    __VN_Elem *shader = shaderOf(dict, owner, kind);
    connectShader(dict, kind, shader, slot);
    if (!slot || !shader ||
        firstOf(vn_relationSources(dict, shader, VN_RELGR_PARAM, VN_REL_SHADER_INSTANCE, /*chapter=*/-1)) ==
            owner)
        return;

    if (__VN_UDF *copy = VN_udfCopy(slot)) {
        VN_elemdictRemoveUncompleteRelPair(dict, &VN_RD, from, to, owner->index, shader->index,
                                           VN_REL_SHADER_INSTANCE);
        copy->chapterId = to;
        slot = copy;
        VN_edAddUDF(owners == VN_CHAP_SCENES ? nullptr : owner->data.object, from, copy);
    }
}

static void vn_udfConnectMaterials(VN_ElemDict *dict)
{
    for (__VN_Elem *elem : loadedElements(dict, chapters::materials)) {
        __VN_Material *material = vn_materialOf(elem);
        if (!material)
            continue;
        const struct {
            VN_ChapKind kind;
            __VN_UDF *&slot;
        } slots[] = {{VN_CHAP_MATERIAL_SHADERS, material->materialShader},
                     {VN_CHAP_VOLUME_SHADERS, material->volumeShader},
                     {VN_CHAP_SHADOW_SHADERS, material->shadowShader}};
        for (const auto &[kind, slot] : slots)
            connectOwner(dict, VN_CHAP_MATERIALS, elem, kind, slot);
    }
}

int connectUdfToChapterElems(VN_ElemDict *dict, int chapter)
{
    const bool isLight = chapter == chapters::lights, isMap = chapter == chapters::textures2D;
    if (!isLight && !isMap && chapter != chapters::textures3D) {
        vn_printMessage(VN_SEVERITY_ERROR, "connectUdfToChapterElems: Unknown chapter");
        return 0;
    }

    const VN_ChapKind owners = isLight ? VN_CHAP_LIGHTS : isMap ? VN_CHAP_TEXTURES2D : VN_CHAP_TEXTURES3D;
    for (__VN_Elem *elem : loadedElements(dict, chapter)) {
        if (!elem->data || (isLight && elem->hierLevel != 0))
            continue;

        VN_ChapKind kind = isLight ? VN_CHAP_LIGHT_SHADERS
                           : isMap ? VN_CHAP_TEXTURE2D_SHADERS
                                   : VN_CHAP_TEXTURE3D_SHADERS;
        if (isMap && !shaderOf(dict, elem, kind))
            kind = VN_CHAP_ENVIRON_SHADERS; // the shader of a reflection map
        if (!shaderOf(dict, elem, kind))
            continue;
        __VN_UDF *&slot = isLight ? vn_lightOf(elem)->shader
                          : isMap ? vn_texture2DOf(elem)->shader
                                  : vn_texture3DOf(elem)->udf;
        connectOwner(dict, owners, elem, kind, slot);
    }
    return 1;
}

static bool hasSameName(const __VN_UDF *a, const __VN_UDF *b)
{
    return a && b && a->name && b->name && strcmp(a->name, b->name) == 0;
}

// Connects the scene's own shaders by their names. Placeholders without an element and elements without a placeholder
// are removed.
static void vn_udfConnectNamedList(__VN_UDF ***shaders, int32_t *count, int chapter, VN_ElemDict *dict)
{
    std::vector<bool> connected(*count);
    for (__VN_Elem *elem : loadedElements(dict, chapter)) {
        __VN_UDF *instance = vn_shaderOf(elem);
        int index = 0;
        while (index < *count && (connected[index] || !hasSameName((*shaders)[index], instance)))
            ++index;

        if (index < *count) {
            vn_udfConnectElem(elem, (*shaders)[index]);
            connected[index] = true;
        } else {
            VN_udfDispose(instance);
            removeElement(dict, chapter, elem);
        }
    }

    for (int i = 0; i < *count; ++i)
        if (!connected[i]) {
            VN_udfDispose((*shaders)[i]);
            (*shaders)[i] = nullptr;
        }
    VN_udflistCompact(shaders, count);
}

static void vn_udfConnectScene(VN_ElemDict *dict)
{
    __VN_Elem *scene = VN_elemdictGetElemFromScene(dict, nullptr);
    if (!scene || scene->deleteState != VN_ELEM_LIVE)
        return;

    VN_MentalRay &settings = VN_defaultControl.tracer;
    vn_udfConnectNamedList(&settings.mroutshd, &settings.mrnotshd, chapters::outputShaders, dict);
    vn_udfConnectNamedList(&settings.mrlenshd, &settings.mrnlnshd, chapters::cameraShaders, dict);
    connectOwner(dict, VN_CHAP_SCENES, scene, VN_CHAP_VOLUME_SHADERS, settings.mratmshd);
}

void vn_edUpdateUdfPointers(VN_ElemDict *dict, int wholeScene)
{
    vn_udfConnectMaterials(dict);
    for (const VN_ChapKind kind : {VN_CHAP_LIGHTS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D})
        connectUdfToChapterElems(dict, VN_cid.id[kind]);
    if (wholeScene)
        vn_udfConnectScene(dict);
}

// Models

// Whether other scenes have changed the file of a shared chain, and perhaps its pose, since the description was written
static bool isChangedByOthers(VN_ElemDict *dict, const __VN_Elem *end)
{
    const __VN_Elem *root = vn_elemdictLiveElem(dict, chapters::models, end->hierRoot);
    return end->shared && end->sharedFileDigest != 0 && root &&
           end->sharedFileDigest != root->sharedFileDigest;
}

static void place(__VN_Model *model, const VN_Vector &scaling, const VN_Vector &rotation,
                  const VN_Vector &translation)
{
    const TemporaryValue changed(model->changed); // it is in the description, so it needn't be saved
    VN_modelSetState(model, &scaling, &rotation, &translation);
}

static void placeAsDescribed(VN_ElemDict *dict, __VN_Elem *elem, __VN_Model *model)
{
    const int32_t described = std::exchange(elem->hasSrt, 0);
    const float *v = elem->srt;
    if (described == vn_srtIsGoal) {
        if (vn_modelIsEffector(model) && !isChangedByOthers(dict, elem))
            VN_invKinSetGoal(model, {v[0], v[1], v[2]});
        return;
    }
    if (described)
        place(model, {v[0], v[1], v[2]}, {v[3], v[4], v[5]}, {v[6], v[7], v[8]});
}

static bool isDriven(VN_ElemDict *dict, __VN_Elem *elem)
{
    return VN_elemdictRelationCheck(dict, elem, VN_FORWARD, VN_REL_EXPRESSION_LINK, /*chapter=*/-1) != 0;
}

static bool isMovedByOthers(VN_ElemDict *dict, __VN_Elem *elem)
{
    const VN_Relations &ties = elem->forward;
    return (ties.nbGroups > VN_RELGR_TRANSFO && ties.groups[VN_RELGR_TRANSFO].nbRels > 0) ||
           isDriven(dict, elem);
}

// The user of another scene may have put a shared model elsewhere. Only axes with keys stay as in its file here
static void placeBesideKeys(__VN_Elem *elem, __VN_Model *model)
{
    constexpr std::array keyed = {VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_ROTATION, VN_ATTR_MODEL_TRANSLATION};
    for (const VN_ARelation &relation : vn_relations(elem->forward.groups[VN_RELGR_TRANSFO]))
        if (std::ranges::count(keyed, relation.id) == 0)
            return; // a path or constraint sets the place
    VN_Vector state[] = {model->scal, model->vrot, model->trans};
    for (size_t i = 0; i < keyed.size(); ++i) {
        fcurve *curves[3];
        VN_getFcvTriplet(elem, &curves[0], &curves[1], &curves[2], VN_RELGR_TRANSFO, keyed[i]);
        for (int axis = 0; axis < 3; ++axis)
            if (!curves[axis])
                vn_axis(state[i], axis) = elem->srt[3 * i + size_t(axis)];
    }
    place(model, state[0], state[1], state[2]);
}

// Places root models as in the description, which is newer than the models' files. If time has moved a chain since its
// file was saved, its ends must stay where they are now. So the chain first gets its place in the file, where its bends
// are right, and the ends are held from there, unless the description has their goals.
void vn_edUpdateRootModelSRT(VN_ElemDict *dict)
{
    for (__VN_Elem *elem : loadedElements(dict, chapters::models)) {
        __VN_Model *model = vn_modelOf(elem);
        if (!model || elem->hierLevel > 0)
            continue;
        if (!isMovedByOthers(dict, elem))
            placeAsDescribed(dict, elem, model);
        else if (elem->shared && elem->hasSrt && !isDriven(dict, elem))
            placeBesideKeys(elem, model);
        vn_invKinHoldEnds(model, VN_frameToSec(VN_frameCurrent));
        placeAsDescribed(dict, elem, model);
    }
    for (__VN_Elem *elem : loadedElements(dict, chapters::models)) // below them, too: some rest on a plane
        if (elem->data)
            placeAsDescribed(dict, elem, vn_modelOf(elem));
}

static void touchDeformers(__VN_Model *model)
{
    if (model->nbNodeLat > 0)
        VN_latticeTouch(model, /*branch=*/0);
    if (model->nbBranchLat > 0)
        VN_latticeTouch(model, /*branch=*/1);

    if (model->branchSplFit) {
        VN_fittingUpdateMatrix(model->branchSplFit);
        VN_splineFitTouch(model, /*branch=*/1);
    }
    if (model->nodeSplFit) {
        VN_fittingUpdateMatrix(model->nodeSplFit);
        VN_splineFitTouch(model, /*branch=*/0);
    }
    if (model->nodePtchFit) {
        VN_pfittingUpdateMatrix(model->nodePtchFit);
        VN_patchFitTouch(model, /*branch=*/0);
    }
    if (model->branchPtchFit) {
        VN_pfittingUpdateMatrix(model->branchPtchFit);
        VN_patchFitTouch(model, /*branch=*/1);
    }
}

void vn_treeUpdateDeformers(__VN_Model *root)
{
    VN_modelUpdateDependency(root, nullptr);
    touchDeformers(root);
    for (__VN_Model *model = VN_modelNextSon(root, nullptr); model; model = VN_modelNextSon(root, model))
        touchDeformers(model);
}

void VN_modelUpdateDep()
{
    __VN_GrafNode *node = nullptr;
    while (VN_nextGrafnode(vn_currentGrafList(), &node))
        if (node->type == VN_GRAF_MODEL && node->data)
            vn_treeUpdateDeformers(VN_modelRoot(vn_modelOf(node)));
}
