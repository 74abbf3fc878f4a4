// Deleting objects through their nodes. First all other parts of the scene drop their references to an object. The undo
// history keeps what it can restore.

#include <cstdlib>
#include <utility>
#include <vector>

#include "core/anim/dopesheet.h"
#include "core/anim/edited_curves.h"
#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/path.h"
#include "core/channel/setup.h"
#include "core/construction/surface_frame.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/hieranim.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/database/spreadsheet.h"
#include "core/deform/fitting.h"
#include "core/deform/wave.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/particle.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/udf.h"
#include "core/model/current_scene.h"
#include "core/model/edits.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/history/state.h"
#include "core/model/model.h"
#include "core/model/named_selection.h"
#include "core/model/scene_valid.h"
#include "core/model/schematic.h"
#include "core/model/transform.h"
#include "core/opensyst/scene_hooks.h"

// ---- Connections

static void removeFromCurveEditor(__VN_GrafNode *node)
{
    // The curves of a model are handled through the model itself, those of a light through its
    // element in the dictionary. Other kinds of nodes have nothing to do here.
    if (__VN_Model *model = vn_modelOf(node)) {
        VN_modelAFunction(VN_fcvScnglBDelete, model, /*value=*/0);
        return;
    }
    if (!vn_graftypeIsLight(node->type) || !node->data)
        return;

    if (__VN_Elem *elem = vn_elementOf(vn_lightOf(node)))
        VN_elemdictActiveFcvOper(vn_currentDict(), elem, chapters::lights, elem->index, VN_FCVOPER_FUNCTION,
                                 VN_fcvScnglBDelete);
}

// Takes the object out of animation, expressions, channels, constraints, paths and the curve
// editor. It needs the node's data and element, so it has to run before the object is released.
// VN_graflistDeleteGrafnode calls it for the node itself, deleteFollowers for each node of the
// branch below.
void VN_grafnodeCutConnections(__VN_GrafNode *node)
{
    if (!node)
        return;

    int chapter = -1, index = -1;
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, &index);
    // The element of an animation node is the animation itself, which releaseObject disposes of.
    if (elem && node->type != VN_GRAF_ANIMATION) {
        vn_edRemoveSwitchCurves(elem, chapter);
        VN_edRemoveElemAnim(dict, chapter, elem, index, /*remove=*/1);
        VN_edRemoveExpressionsFromArg(dict, elem);
        VN_edRemoveElemExpressions(dict, elem, chapter, index);
    }

    if (VN_chnGetChannelSetup())
        VN_chnGrafNodeDelete(node);
    VN_constraintRelaxFromData(node->data, node->type);
    __VN_Model *model = vn_modelOf(node);
    const bool isCurve =
        model && (model->type == VN_MODELTYPE_SPLINE || model->type == VN_MODELTYPE_NURBS_CURVE);
    // A curve may be the path of something else. Links of the hierarchy don't count as use here,
    // so a curve that merely has a father or children isn't treated as a path.
    if (isCurve && elem && VN_elemdictIsElemUsed(elem, /*ignoreHierarchy=*/1))
        VN_pathDelete(model);
    removeFromCurveEditor(node);
    if (elem && vn_cusHasInstances())
        VN_cusDeleteElement(elem, chapter, index);
}

// The lists of the lights are indexed by the element index of the model. The entry is set to 0 and
// not taken out, so those of other models keep their places. A list may be shorter than the index:
// with selectiveCount 4, a model with index 5 has no entry and nothing is written.
static void leaveSelectiveLights(__VN_Model *model)
{
    const __VN_Elem *elem = vn_elementOf(model);
    for (__VN_Elem *source : vn_relationSources(vn_currentDict(), elem, VN_RELGR_PARAM,
                                                VN_REL_SELECTIVE_MODELS, chapters::lights)) {
        light *lig = vn_lightOf(source);
        if (lig && lig->selectiveList && elem->index < lig->selectiveCount)
            lig->selectiveList[elem->index] = 0;
    }
}

// Deletes the controls of a model that moves by its velocity, since they have no other use.
static void deleteSpeedControls(VN_GrafList *list, __VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    for (const __VN_Elem *elem : vn_relationSources(dict, vn_elementOf(model), VN_RELGR_TRANSFO,
                                                    VN_REL_VELOCITY_CONTROL, chapters::models)) {
        __VN_Model *control = vn_modelOf(elem);
        __VN_GrafNode *node = control ? VN_findGlData(list, control, VN_GRAF_MODEL) : nullptr;
        if (!node)
            continue;

        // A control inside a hierarchy is made a root first, so that the counts of its ancestors
        // are right before it is deleted. VN_graflistCutModel demands that the model has already
        // lost its father, hence the order and the saved pointer.
        if (__VN_Model *father = control->father; father && node->type == VN_GRAF_SUBMODEL) {
            VN_modelCutFather(control);
            VN_graflistCutModel(list, node, father);
        }
        VN_graflistDeleteGrafnode(list, node);
    }
}

// Drops what ties other objects to the model, but neither frees the model nor clears the node's
// data, since the history may keep both. It can delete further nodes through deleteSpeedControls,
// even some of the branch that is being deleted, so callers must not rely on a neighbour they
// remembered before the call.
static void releaseModel(VN_GrafList *list, __VN_Model *model, bool withFittings)
{
    VN_modelUnlinkAllWaves(model);
    leaveSelectiveLights(model);
    for (const int relation : vn_madeFromOthers)
        VN_edRelaxRelFromDelModel(model, relation);
    if (withFittings)
        VN_modelRemoveAllFittings(model);

    deleteSpeedControls(list, model);
    if (model->type == VN_MODELTYPE_PATCH)
        VN_patchRemoveFitting(model);
    if (model->nbCus > 0 || model->cusRefs > 0)
        VN_cusDeleteModel(model);
    if (model->role == VN_ALGO_CUS_ICON)
        VN_cusDeleteIcon(model);
}

// A deleted object can't stay the reference for rotating and moving.
static void leaveManipulation(const __VN_GrafNode *node)
{
    if (VN_glbManip.refNode != node)
        return;

    // Modes other than VN_MANIP_REF stay as they are. When moving falls back to dragging, the kind
    // of input has to change with it.
    VN_glbManip.refNode = nullptr;
    if (VN_glbManip.rotateMode == VN_MANIP_REF)
        VN_glbManip.rotateMode = VN_MANIP_ADD;
    if (VN_glbManip.translateMode == VN_MANIP_REF) {
        VN_glbManip.translateMode = VN_MANIP_DRG;
        VN_glbManip.inputKind = VN_INPUT_DRAG;
    }
}

static void releaseLight(light *lig)
{
    if (!lig)
        return;

    // A light without a list skips the loop, whatever its count says.
    for (int i = 0; lig->selectiveList && i < lig->selectiveCount; ++i)
        lig->selectiveList[i] = 0;
    VN_edDisposeLight(lig);
}

// Deletes the object of a node or removes it from the scene. Returns false if the object is still needed and keeps its
// node.
static bool releaseObject(VN_GrafList *list, __VN_GrafNode *node)
{
    // Cases that return true leave node->data in place, so that the history can take the object
    // over with its node. Cases that break have disposed of the object, and the call at the end
    // clears the pointer to it.
    switch (vn_kindOfNode(node->type)) {
    case VN_CHAP_MODELS:
        releaseModel(list, vn_modelOf(node), /*withFittings=*/true);
        leaveManipulation(node);
        return true;

    case VN_CHAP_LIGHTS:
        releaseLight(vn_lightOf(node));
        return true;

    case VN_CHAP_NSELECTIONS:
        if (VN_NamedSelection *selection = vn_selectionOf(node))
            vn_nselectionDispose(selection);
        break;
    case VN_CHAP_WAVES: {
        wave_list_struct *wave = vn_waveOf(node);
        VN_waveDispose(&wave);
        break;
    }
    case VN_CHAP_MATERIALS:
        VN_edDisposeMaterial(vn_materialOf(node), /*freeIt=*/1);
        break;
    case VN_CHAP_TEXTURES2D:
        VN_edDisposeTexture2D(vn_texture2DOf(node));
        break;
    case VN_CHAP_TEXTURES3D:
        VN_edDisposeTexture3D(vn_texture3DOf(node));
        break;
    case VN_CHAP_ANIMATION:
        // vn_graflistDeleteAll sets this flag and deletes the head of the list until the list is
        // empty. If false were returned there, the node would stay at the head and the loop would
        // never end.
        if (vn_schematicNoRefreshFlag)
            return true;
        // The file could not be disposed of and its animation still has an element, so
        // VN_graflistDeleteGrafnode stops and leaves the node in the list.
        if (!VN_edDisposeAnimFile(node) && vn_elementOf(vn_animationOf(node)))
            return false;
        break;
    default:
        return true;
    }

    VN_grafnodeSetData(list, node, /*data=*/nullptr);
    return true;
}

// ---- Deleting a node

// The nodes that count this one in nbSub: all ancestors of a sub-model that wasn't cut before.
static std::vector<__VN_GrafNode *> countingAncestors(__VN_GrafNode *node)
{
    std::vector<__VN_GrafNode *> ancestors;
    // Climbs until it has passed a node that isn't a sub-model. With A above B above C, node C
    // gives B and A, while A gives an empty list.
    while ((node = node->type == VN_GRAF_SUBMODEL ? vn_graflistFindParent(node) : nullptr))
        ancestors.push_back(node);

    return ancestors;
}

// Removes the parent relations of a whole hierarchy before its first element is deleted. One by one, each element would
// be searched for among its brothers, and would become the root of those below it.
static void cutElements(const __VN_GrafNode *node)
{
    // A branch is the node and the nbSub nodes right behind it, so the count runs down to 0
    // inclusive: nbSub 2 visits three nodes.
    for (int left = node->nbSub; node && left >= 0; --left, node = node->next)
        if (const __VN_Elem *elem = vn_elementOf(vn_modelOf(node)))
            VN_elemdictRemoveBackwardRelId(vn_currentDict(), chapters::models, elem->index,
                                           VN_REL_PARENT_LINK, /*serial=*/-1);
}

// Ends the effects whose icons are in the branch. Otherwise they would end with their models and take their icons out
// of the branch, which would come back without them.
static void endEffects(const __VN_GrafNode *node)
{
    for (int left = node->nbSub; node && left >= 0; --left, node = node->next)
        if (__VN_Model *model = vn_modelOf(node); model && model->role == VN_ALGO_CUS_ICON)
            VN_cusDeleteIcon(model);
}

// Takes the node directly behind `node` again and again until nbSub is 0, and so holds no pointer
// to a later node while objects are released. Each dropped follower is taken off the count of the
// node and of all its ancestors: with 3 followers, an ancestor that counted 5 is left with 2.
static void deleteFollowers(VN_GrafList *list, __VN_GrafNode *node,
                            const std::vector<__VN_GrafNode *> &ancestors)
{
    while (node->nbSub > 0 && node->next) {
        __VN_GrafNode *follower = node->next;
        VN_grafnodeCutConnections(follower);
        if (follower->type == VN_GRAF_SPOT)
            VN_grafnodeSetData(list, follower, /*data=*/nullptr); // released together with its interest
        else if (__VN_Model *model = vn_modelOf(follower))
            releaseModel(list, model, /*withFittings=*/false);
        // Tested before the drop and the counting, so that a node that left in another way isn't
        // dropped or subtracted a second time.
        if (node->next != follower)
            continue; // the follower was already deleted with another object

        vn_graflistDropGrafnode(list, follower);
        --node->nbSub;
        for (__VN_GrafNode *ancestor : ancestors)
            --ancestor->nbSub;
    }
}

// Tells whether VN_graflistDeleteGrafnode may hand the node to the undo history. The icon of an
// effect qualifies only while the history is active or records. A spot is represented by its
// interest, which comes first and takes the light with it. Materials and waves are missing because
// VN_graflistDeleteNode saves them itself.
static bool canComeBack(const __VN_GrafNode *node, int32_t role)
{
    if (vn_graftypeIsModel(node->type))
        return role != VN_ALGO_CUS_ICON || VN_historyActive || history::records();

    return node->type == VN_GRAF_SPOT_INTEREST || node->type == VN_GRAF_POINT ||
           node->type == VN_GRAF_INFINITE || node->type == VN_GRAF_SUN;
}

// Frees the icon of an effect that was deleted without undo. The node stays, since loops may be at it.
static void disposeIcon(__VN_GrafNode *node)
{
    // Comes first, while the node still has its data.
    VN_edGrafNodeSetDeleteFlag(node, /*del=*/1, /*other=*/nullptr, /*freeSlot=*/1);
    // The pointer is fetched and cleared in one step, so the node, which lives on, never points to
    // a freed model.
    auto *icon = static_cast<__VN_Model *>(std::exchange(node->data, nullptr));
    VN_modelDispose(&icon, VN_WITHOUT_BROTHERS);
}

// Deletes a node and its whole branch. The order matters: ties are saved for undo before anything
// is cut, connections go while the object still exists, the followers go while the node still
// stands in front of them, and only then does the node itself leave the list.
void VN_graflistDeleteGrafnode(VN_GrafList *list, __VN_GrafNode *node)
{
    if (!list || !node)
        return;

    __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, /*chapter=*/nullptr, /*index=*/nullptr);
    const __VN_Model *model = vn_modelOf(node);
    // Read before the object is released, since the role is needed again at the end.
    const int32_t role = model ? model->role : 0;
    if (canComeBack(node, role))
        vn_grafnodeSaveHistoryTies(node);
    vn_schematicCloseGap(elem, /*slides=*/true);

    endEffects(node);
    VN_grafnodeCutConnections(node);
    if (!releaseObject(list, node))
        return;

    VN_modelCutFather(vn_modelOf(node)); // also when the history keeps the model
    // Must come before deleteFollowers, which brings nbSub down to 0; the walk would then see only
    // the first node.
    cutElements(node);
    const std::vector<__VN_GrafNode *> ancestors = countingAncestors(node);
    deleteFollowers(list, node, ancestors);
    // The followers are already subtracted, so only the node itself is left to count off. An
    // ancestor with nbSub 5 loses 3 for three followers and 1 here, and keeps 1.
    for (__VN_GrafNode *ancestor : ancestors)
        --ancestor->nbSub;
    VN_graflistRemoveGrafnode(list, node);

    // Outside of an active history, a node that can come back goes to the history and any other is
    // dropped. While the history is active nothing new is saved, and the node is dropped unless
    // its element still refers to it.
    if (!VN_historyActive && canComeBack(node, role))
        VN_grafnodeSaveHistoryDelete(node);
    else if (!VN_historyActive || !elem || elem->grafNode != node)
        vn_graflistDropGrafnode(list, node);
    if (role == VN_ALGO_CUS_ICON && !canComeBack(node, role))
        disposeIcon(node);

    vn_dopeRequest(VN_DOPE_ALL_NEW);
    // Whoever set the flag has to compute the boxes afterwards, as deleteModel does.
    if (!vn_schematicNoRefreshFlag)
        VN_schemComputeHierarchiesBBox(vn_currentDict());
}

// ---- Deleting by the rules of hierarchies

// The children of the model still need it, so only its geometry is deleted.
static void makeNull(__VN_GrafNode *node, __VN_Model *model)
{
    // Such a model with children is left entirely unchanged.
    if (model->type == VN_MODELTYPE_META_SYSTEM)
        return;

    // The deformers, shapes and geometry are saved first, because the steps below destroy them.
    // The node keeps its place, its type and its children, and only loses its selection.
    vn_modelSaveHistoryDeformers(node);
    vn_modelSaveHistoryShapes(model);
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
    VN_modelResetGeomRelatedAnim(vn_currentDict(), model);
    VN_modelTouchGeometry(model);
    VN_modelDynaInfoDispose(model, VN_DELETE_SIMULATED_KEYS);
    VN_modelDeleteDefinition(model, VN_ALL_DEFINITIONS);
    VN_subelUserDataDispose(&model->vrtUserKl, &model->vrtUserData);
    VN_subelUserDataDispose(&model->polUserKl, &model->polUserData);
    node->selected = VN_SELECTED_NOT;
    VN_updateGnFunc(node);
}

// Makes the model a root before it is deleted. The model must have a father. The father is kept in
// a variable because VN_modelCutFather removes the link, and the list still needs it to correct
// the counts.
static void cutFromHierarchy(VN_GrafList *list, __VN_GrafNode *node, __VN_Model *model)
{
    __VN_Model *father = model->father;
    // Lives until the function returns, so it spans the whole cut.
    const vn_KeepSurfaceFrames frames(model);
    VN_modelSaveHistoryParenting(node, VN_findGlData(list, father, VN_GRAF_MODEL), VN_SAVE_CUT);
    vn_modelMarkHierarchyChanged(model);
    // Has to happen while the model still hangs below its father.
    if (VN_hrchCpst)
        VN_modelCompensateCuttingMatrix(model, father);

    int chapter = -1;
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, /*index=*/nullptr);
    // The root of the tree that the model is about to leave; looked up now, since after the cut
    // the element no longer belongs to that tree.
    __VN_Elem *root = elem ? VN_elemdictGetElem(dict, chapter, elem->hierRoot) : nullptr;
    VN_modelCutFather(model);
    VN_graflistCutModel(list, node, father);
    if (root && !vn_schematicNoRefreshFlag) {
        // Lays out the remaining tree once, then holds back further refreshes during the deletion.
        // deleteModel restores the flag.
        VN_schematicHierOperation(nullptr, dict, root, chapter, VN_SCHEMATIC_LINKED);
        VN_schematicNoRefresh(1);
    }
}

static void deleteModel(VN_GrafList *list, __VN_GrafNode *node, __VN_Model *model)
{
    // cutFromHierarchy may raise the flag. VN_graflistDeleteGrafnode then leaves out the boxes, so
    // they are computed at the end, unless the caller had already set the flag.
    const int32_t noRefresh = vn_schematicNoRefreshFlag;
    if (model->father)
        cutFromHierarchy(list, node, model);

    VN_graflistDeleteGrafnode(list, node);
    VN_schematicNoRefresh(noRefresh);
    if (!noRefresh)
        VN_schemComputeHierarchiesBBox(vn_currentDict());
}

// The choice made by deleteBranch matters only for a model with children: 0 empties the model and
// keeps them, any other value deletes them as well. Other objects are deleted in either case.
void VN_graflistDeleteNode(VN_GrafList *list, __VN_GrafNode *node, int deleteBranch)
{
    if (!list || !node)
        return;
    if (node->type == VN_GRAF_MATERIAL) {
        // If the check refuses, the material stays and nothing is saved.
        if (!VN_materialDeleteCheck(node))
            return;
        vn_materialSaveHistoryDelete(vn_materialOf(node));
    } else if (node->type == VN_GRAF_WAVE) {
        vn_waveSaveHistoryDelete(node);
    }

    __VN_Model *model = vn_modelOf(node);
    if (model && model->son && !deleteBranch)
        makeNull(node, model);
    else if (model)
        deleteModel(list, node, model);
    else if (node->type == VN_GRAF_SPOT && node->prev && node->prev->type == VN_GRAF_SPOT_INTEREST)
        VN_graflistDeleteGrafnode(list, node->prev); // also deletes the light
    else
        VN_graflistDeleteGrafnode(list, node);
}

void VN_graflistDeleteSelection(VN_GrafList *list, __VN_GrafNode *node)
{
    // A model selected as the head of a branch goes with the branch. With any other selection, a
    // model that has children only loses its geometry.
    if (node)
        VN_graflistDeleteNode(list, node, node->selected == VN_SELECTED_HEAD);
    vn_checkScene();
}

// ---- Emptying a scene

// Deletes roots with their hierarchies. Each node is looked up again, since deleting one root may delete others.
static void deleteModels(VN_GrafList *list)
{
    std::vector<void *> models;
    // Sub-models go with their roots. A sub-model that was cut loose during a pass has become a
    // root itself and is found by the next one, so the end is reached only when a pass finds no
    // root.
    do {
        models.clear();
        for (const __VN_GrafNode *node : vn_nodes(list))
            if (node->type == VN_GRAF_MODEL)
                models.push_back(node->data);
        for (void *model : models)
            if (__VN_GrafNode *node = VN_findGlData(list, model, VN_GRAF_MODEL))
                VN_graflistDeleteGrafnode(list, node);
    } while (!models.empty());
}

static void restoreCamera(VN_GrafList *list, VN_Camera *camera)
{
    if (!camera)
        return;

    // The paths belonged to the scene that was just deleted.
    camera->positionPath = nullptr;
    camera->interestPath = nullptr;
    __VN_GrafNode *interest = VN_graflistAddData(list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    if (!interest)
        return;
    interest->display = VN_SHOW_HIDDEN;
    // VN_graflistAddData returns the first of two nodes, and the second stands right behind it.
    // Both are hidden.
    interest->next->display = VN_SHOW_HIDDEN;
}

void vn_graflistDeleteAll(VN_GrafList *list)
{
    if (!list)
        return;

    const int32_t noRefresh = vn_schematicNoRefreshFlag;
    VN_schematicNoRefresh(1);
    // Puts all deletions into one undo step. It is closed below only if it was opened here, so a
    // cluster of the caller stays open.
    const int opened = VN_historyOpenCluster();
    deleteModels(list);
    while (list->first)
        VN_graflistDeleteGrafnode(list, list->first);
    // Both would point to nodes that are gone. Dropped nodes are freed only now, when no loop of
    // the deletion can still be at one of them.
    list->lastSelected = nullptr;
    list->materials = nullptr;
    vn_graflistFreeDropped(list);
    if (opened)
        VN_historyCloseCluster();
    VN_schematicNoRefresh(noRefresh);

    vn_countEdit();
    VN_globalMapListDelete();
    // The camera belongs to the program and not to the scene, so it gets new nodes in the empty
    // list.
    restoreCamera(list, VN_procData->camera);
}

// Materials, textures and lights are freed later than their shaders, and those in the undo history much later.
static void removeShaders(VN_ElemDict *dict)
{
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::materials]))
        VN_edMaterialRemoveShader(vn_materialOf(elem));
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::textures2D]))
        VN_edTexture2DRemoveShader(vn_texture2DOf(elem));
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::textures3D]))
        VN_edTexture3DRemoveShader(vn_texture3DOf(elem));
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::lights]))
        VN_edLightRemoveShader(vn_lightOf(elem));
    VN_edCameraRemoveShader(dict);
    VN_edOutputRemoveShader(dict);
    VN_edAtmosphereRemoveShader(dict);
}

static void disposeHierAnim(VN_HierAnim *anim)
{
    // Releases the contents first and then the record, which must come from malloc.
    VN_hieranimDispose(anim);
    free(anim);
}

static void disposeData(__VN_Elem *elem, VN_ChapKind kind)
{
    if (!elem->data)
        return;

    switch (kind) {
    case VN_CHAP_ANIMATION:
        // In this chapter, elements at level 1 and below are curves, and an element at level 0 is
        // the animation that holds them.
        if (elem->hierLevel >= 1) {
            fcurve *curve = vn_curveOf(elem);
            VN_fcurveRemove(&curve);
            break;
        }
        // Clears the node's pointer before the animation is freed. The node itself stays until
        // vn_graflistDeleteAll.
        VN_grafnodeSetData(vn_currentGrafList(), elem->grafNode, /*data=*/nullptr);
        disposeHierAnim(vn_animationOf(elem));
        break;
    case VN_CHAP_STRUCT_KEYS:
        disposeHierAnim(vn_animationOf(elem));
        break;
    case VN_CHAP_EXPRESSIONS:
        if (elem->hierLevel == 0)
            break; // stands for their file; a save that left it out marks it here
        VN_expressDataDispose(vn_expressionOf(elem));
        free(elem->data);
        break;
    default:
        if (!vn_isShaderChapter(kind))
            return; // freed by the objects that own them
        VN_udfDispose(vn_shaderOf(elem));
    }
    // With the pointer cleared, a second call returns at once. Kinds that returned above keep
    // theirs.
    elem->data = nullptr;
}

// Whether the objects of a kind are deleted through the graph list.
static bool leavesThroughList(VN_ChapKind kind)
{
    // VN_sceneDeleteAllNotInHistory skips these chapters in both of its loops and leaves them to
    // vn_graflistDeleteAll, which can save them for undo.
    return kind == VN_CHAP_MODELS || kind == VN_CHAP_MATERIALS || kind == VN_CHAP_TEXTURES2D ||
           kind == VN_CHAP_TEXTURES3D || kind == VN_CHAP_WAVES || kind == VN_CHAP_LIGHTS;
}

// Frees materials that were merged into others. Their elements are deleted and have no node, so neither the list nor
// the undo history frees them.
static void disposeMergedMaterials(const VN_ElemList &materials)
{
    for (int i = 0; i < materials.nbElems; ++i) {
        __VN_Elem *elem = materials.elems[i];
        __VN_Material *material = vn_materialOf(elem);
        // Passes over materials that are still alive, have a node or count deleted users.
        if (elem->deleteState != VN_ELEM_DELETED || elem->grafNode || !material || material->deletedUsers > 0)
            continue;
        elem->data = nullptr;
        // VN_materialDispose gets the address of `material` and may change it, so the record to
        // free is remembered here.
        __VN_Material *record = material;
        // Its textures and shaders have elements of their own, and are freed with these.
        vn_materialCopyTextureLinks(/*source=*/nullptr, material);
        material->materialShader = material->volumeShader = material->shadowShader = nullptr;
        VN_materialDispose(nullptr, &material);
        free(record);
    }
}

// Empties the scene in two ways: chapters outside the graph list are disposed of directly and
// can't be undone, while the objects of the list go through vn_graflistDeleteAll. Shaders are
// removed first, while their owners still have their data.
void VN_sceneDeleteAllNotInHistory()
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return;

    removeShaders(dict);
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        const VN_ChapKind kind = vn_chapterKind(chapter);
        if (leavesThroughList(kind))
            continue;
        // All data of a chapter is disposed of before its first element is marked as deleted.
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
            disposeData(elem, kind);
        }
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
            VN_elemdictSetDeleteElem(dict, chapter, elem, elem->index);
        }
    }
    // Runs only when all these chapters are marked, so no element is freed while another chapter
    // is still being emptied.
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        if (!leavesThroughList(vn_chapterKind(chapter)))
            VN_elemlistDisposeElements(&dict->chapters[chapter], /*keepSelectedNodes=*/0);

    if (vn_vantChn)
        vn_chnReset(*vn_vantChn);
    VN_particleSetupReset();
    vn_savedState(dict).unread.remove(dict, /*onlyNew=*/false);
    // A copy, because forgetting the saved state discards the original; it is put back right
    // after.
    const vn_RenderedFrames wholeFilm = vn_savedState(dict).wholeFilm; // the render settings stay, too
    vn_savedStateForget(dict);
    vn_savedState(dict).wholeFilm = wholeFilm;

    disposeMergedMaterials(dict->chapters[chapters::materials]);
    vn_graflistDeleteAll(vn_currentGrafList());
    // Needs the emptied dictionary, so it follows all deletions.
    VN_elemdictCreateDefaultDsc(dict);
    VN_sprdAllContentDispose();
    vn_checkScene();
}
