// Updates what depends on the items that the user moves, at each step of the mouse, without evaluating the whole scene.

#include <optional>

#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/resting.h"
#include "core/construction/live_surface.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/load_steps.h"
#include "core/database/settings.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history/hand_values.h"
#include "core/model/model.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/temporary_value.h"
#include "platform/gl/devices.h"

// --- building the list

static bool cameraMoves; // for building the list again with the same items
// The values that the user had set without keys when the list was built
static std::optional<history::HandValues> valuesBeforeMove;

// Selects the camera and its interest. False: nothing depends on them.
static bool selectCamera(VN_ElemDict *dict)
{
    VN_elemdictSetSelection(dict, VN_SELECTED_NOT);
    __VN_Elem *interest = vn_elementOf(VN_procData->camera);
    if (!interest)
        return false;
    interest->selected = VN_SELECTED_NODE;

    __VN_Elem *camera = VN_elemdictGetElem(dict, chapters::cameras, VN_edGetCamFromCamInt(interest->index));
    if (!camera)
        return false;
    camera->selected = VN_SELECTED_NODE;
    return VN_elemdictIsElemUsed(camera, /*ignoreHierarchy=*/0);
}

int VN_getConstraintUpdateList(int group, int camera)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return 0;

    cameraMoves = camera;
    if (camera)
        return VN_buildLocalUpdateList(group, selectCamera(dict));
    if (!vn_currentGrafList() || !VN_graflistCountSelected(vn_currentGrafList(), /*first=*/nullptr))
        return 0;
    VN_edGetSelectedElements(dict);
    return VN_buildLocalUpdateList(group, /*check=*/1);
}

int VN_buildLocalUpdateList(int group, int check)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return 0;

    // Deformed models use the scene's list to find what constrains their clusters.
    VN_elemdictTopoSort(&VN_RD, dict, &dict->updList, VN_MAKE_LIST, VN_SORT_SCENE);
    VN_elemdictTopoSortSelectedElements(&VN_RD, dict, group, check, VN_MAKE_LIST);
    valuesBeforeMove.emplace();
    VN_sceneConstraintInit(&dict->localUpdList);
    return dict->localUpdList.count > 0;
}

// --- updating

static bool movesPoints(int mode)
{
    return mode == VN_CNSMODE_TAG_SCALING || mode == VN_CNSMODE_TAG_ROTATION ||
           mode == VN_CNSMODE_TAG_TRANSLATION;
}

static bool isCompensated(int mode)
{
    return mode >= VN_CNSMODE_COMPENSATED_SCALING;
}

// Marks surfaces as moved if a curve below them moves, since they are built from these curves.
static void selectSurfacesOfCurves(VN_ElemDict *dict)
{
    const VN_UpdList &list = dict->localUpdList;
    for (int i = 0; i < list.count; ++i) {
        const VN_UpdNode &node = list.nodes[i];
        if (node.relation != VN_REL_EXTRUDED_SURFACE && node.relation != VN_REL_REVOLVED_SURFACE)
            continue;
        __VN_Elem *elem = vn_elementAt(dict, node);
        const __VN_Model *model = vn_modelOf(&node);
        if (!elem || elem->selected || !model || model->type != VN_MODELTYPE_NULL)
            continue;
        for (__VN_Model *son = model->son; son && !elem->selected; son = son->brother)
            if (const __VN_Elem *below = vn_elementOf(son); below && below->selected)
                elem->selected = VN_SELECTED_NODE;
    }
}

// An effector must not pull back a joint that the user turns.
static bool hangsOnSelectedJoint(const __VN_Model *effector)
{
    for (__VN_Model *above = effector->father; above && !vn_modelIsChainRoot(above); above = above->father)
        if (const __VN_Elem *elem = vn_elementOf(above); elem && elem->selected == VN_SELECTED_NODE)
            return true;
    return false;
}

// Whether the user moves a father alone. This gives its sons new values, so that they stay in place.
static bool leavesSonsBehind()
{
    for (const __VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
        if (const __VN_Model *model = node->selected == VN_SELECTED_NODE ? vn_modelOf(node) : nullptr;
            model && model->son && model->type != VN_MODELTYPE_JOINT)
            return true;
    return false;
}

static bool isAnimated(const VN_UpdNode &node)
{
    for (int i = 0; i < node.nbInputs; ++i)
        if (node.inputs[i].chapter == chapters::animation)
            return true;
    return false;
}

// The relation for the path of a camera or light belongs to the element of its interest.
static const __VN_Elem *movedElem(const VN_UpdNode &node)
{
    const int index = node.relation == VN_REL_CAMERA_PATH  ? VN_edGetCamFromCamInt(node.element)
                      : node.relation == VN_REL_LIGHT_PATH ? VN_edGetLigFromLigInt(node.element)
                                                           : node.element;
    return VN_elemdictGetElem(vn_currentDict(), node.chapter, index);
}

static bool isMovedItself(int selected)
{
    return selected == VN_SELECTED_NODE || selected == VN_SELECTED_HEAD;
}

static bool isPathOfCameraOrLight(int relation)
{
    return relation == VN_REL_CAMERA_PATH || relation == VN_REL_INTEREST_PATH ||
           relation == VN_REL_LIGHT_PATH || relation == VN_REL_LIGHT_INTEREST_PATH;
}

// Skips nodes that would overwrite the values that the user changes.
static bool mustBeSkipped(const VN_UpdNode &node, int selected, int mode)
{
    const __VN_Model *model = vn_modelOf(&node);
    const bool keepsItsValues = !VN_glbManip.interactiveFcvUpdate || isMovedItself(selected) ||
                                (model && model->type == VN_MODELTYPE_JOINT) ||
                                (!isPathOfCameraOrLight(node.relation) &&
                                 (node.chapter == chapters::lights || node.chapter == chapters::cameras));
    if (keepsItsValues && node.relation != VN_REL_QUICK_STRETCH && isAnimated(node))
        return true;
    if (selected && movesPoints(mode) && node.group == VN_RELGR_GEOM &&
        node.relation != VN_REL_CLUSTER_CENTRE && node.relation != VN_REL_CLUSTER_CENTRE_MATRIX &&
        node.relation != VN_UPD_END_OF_GEOMETRY)
        return true;
    if (selected && isCompensated(mode) && node.relation == VN_REL_QUICK_STRETCH)
        return true;
    return mode == VN_CNSMODE_ROTATION && model && model->role == VN_ALGO_EFFECTOR &&
           hangsOnSelectedJoint(model);
}

static void update(VN_UpdNode &node, float time, int mode, const VN_Vector *displacement,
                   VN_UpdPostInfo *post)
{
    switch (node.relation) {
    case VN_ATTR_MODEL_ROTATION:
        return;
    case VN_REL_POSITION_LIMIT:
    case VN_REL_ROTATION_LIMIT:
        vn_animModelConstraintUpdate(&node, time, mode);
        return;
    case VN_REL_BOUND_PLANE:
    case VN_REL_PIVOT_PLANE:
        vn_animModelPlaneConstrUpdate(&node, time, mode, displacement);
        return;
    case VN_REL_SYMMETRY_CONSTRAINT:
        vn_animModelSymConstrUpdate(&node, time, mode);
        return;
    case VN_REL_CLUSTER_CENTRE_MATRIX:
        // Only the centre has moved, so the points must stay. The constraint's matrix has been adapted to this.
        if (isCompensated(mode))
            return;
        break;
    default:
        break;
    }
    vn_updNodeUpdate(&node, time, post);
}

void VN_sceneConstrUpdate(int mode, float time, const VN_Vector *displacement)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return;
    const int group = movesPoints(mode) ? VN_RELGR_GEOM : VN_RELGR_TRANSFO;
    if (dict->localUpdList.dirty && !VN_getConstraintUpdateList(group, cameraMoves))
        return;
    VN_edGetSelectedElements(dict);
    if (vn_printedLists.ofSelection)
        VN_updlistDump(dict, &VN_RD, &dict->localUpdList, /*verbose=*/1);
    if (!VN_glbManip.interactiveUpdate)
        return;

    std::optional<history::HandValues> pose = valuesBeforeMove;
    if (valuesBeforeMove && !valuesBeforeMove->isEmpty() && leavesSonsBehind())
        pose.emplace().keepOnly(*valuesBeforeMove);

    const TemporaryValue editing(VN_cusInteractiveEdit, 1);
    selectSurfacesOfCurves(dict);
    VN_UpdList &list = dict->localUpdList;
    vn_updListSetCurrent(&list);
    const TemporaryValue updating(VN_glbAnim.constraintUpdating, 1);
    vn_endEditedRelations(&list);
    vn_exprSetUsersValues(&list);

    // Users make a pose of several moves before they save its keys. It must not go back to its curves
    std::optional<history::HandValues::Override> kept;
    if (pose)
        kept.emplace(*pose);
    VN_UpdPostInfo post = VN_UPDPOST_NONE;
    for (int i = 0; i < list.count; ++i) {
        VN_UpdNode &node = list.nodes[i];
        const __VN_Elem *elem = movedElem(node);
        if (!elem || mustBeSkipped(node, elem->selected, mode))
            continue;
        const bool isUnmoved = !displacement && vn_restIsUnchanged(node);
        update(node, time, mode, displacement, &post);
        // Notes where a plane has placed the model, so that the next update can start again from where the user put it.
        // A model that the user moves starts from its new place.
        if (!isMovedItself(elem->selected) || isUnmoved)
            vn_restNotePosition(node);
    }
    vn_exprNoteShown(&list);

    vn_rememberSurfaces(&list);
    if (VN_glbAnim.envOptim)
        VN_envSkelResetFlag(dict);
}

void vn_updateAfterPlacing()
{
    if (!VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0))
        return;
    // Otherwise the curves below a selected root would undo poses that aren't saved as keys.
    const TemporaryValue withoutCurves(VN_glbManip.interactiveFcvUpdate, 0);
    VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, VN_frameToSec(VN_frameCurrent), /*displacement=*/nullptr);
}
