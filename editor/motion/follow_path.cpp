// Puts objects on paths that the user picks.

#include <algorithm>

#include "core/anim/fcurve.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/reldict.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/model/schematic.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/matter/pick_command.h"
#include "editor/motion/commands.h"
#include "editor/motion/paths.h"
#include "editor/ui/message_field.h"
#include "editor/ui/module/client.h"
#include "editor/view/pick.h"

// Puts selected objects on picked curves, either as a path or as a trajectory with a timing of its
// own, and replaces, retimes or shows such paths. Helpers such as this one tell the user what is
// wrong themselves, so their callers just return. For paths, a cycle can be found only once the
// new path is set, so the commands remember the former one and put it back if needed.
bool vn_refusesSeveral()
{
    if (VN_graflistCountSelected(vn_currentGrafList(), nullptr) < 2)
        return false;
    VN_dialogRequest("This button does not work when", "many items are selected.", "Please select only one.",
                     "Ok");
    return true;
}

static __VN_GrafNode *onlySelected()
{
    __VN_GrafNode *node = nullptr;
    if (vn_refusesSeveral())
        return nullptr;
    // The count also fills in the node, so with one selected object that node becomes the result.
    if (!VN_graflistCountSelected(vn_currentGrafList(), &node))
        displayStatusWarning("An item must be selected.");
    return node;
}

static __VN_GrafNode *pickCurve(VN_Event *event)
{
    __VN_GrafNode *node = vn_pickCurve(static_cast<__VN_Grafport *>(event->data));
    const __VN_Model *model = vn_modelOf(node);
    if (model && (vn_pathSpline(model) || vn_pathNurbs(model)))
        return node;
    // Reached both when nothing was picked and when the picked node has neither a spline nor a
    // NURBS curve.
    vn_statusNothingPicked("curve");
    return nullptr;
}

// Tests the relations as they are now, so call it after the new path is set. It only reports; the
// caller must undo the change if it returns true.
static bool refusesCycle()
{
    if (!VN_elemdictCheckCycle(&VN_RD, vn_currentDict()))
        return false;
    VN_dialogRequest("Setting this path would cause a cycle.", "Path not set.", "", "Ok");
    return true;
}

// ---- Putting one object on a path

static bool canBePath(const __VN_GrafNode *node, const __VN_GrafNode *curve)
{
    if (node != curve)
        return true;
    VN_displayStatusError("A model cannot be its own path.");
    return false;
}

void vn_pickPath(VN_Event *event)
{
    __VN_GrafNode *node = onlySelected();
    if (node && node->type == VN_GRAF_SUN)
        return displayStatusWarning("Sun cannot be assigned to a path.");
    __VN_GrafNode *curve = node ? pickCurve(event) : nullptr;
    if (!curve || !canBePath(node, curve))
        return;

    vn_flashNodes({curve});
    // The former path is copied out first, because the call below can overwrite the slot.
    __VN_Model **path = vn_pathSlot(node->data, node->type), *former = path ? *path : nullptr;
    vn_itemSetPathTiming(node->data, node->type, vn_modelOf(curve), /*putOn=*/1);
    // An unchanged slot can't bring a new cycle. Without a former path there is nothing to put
    // back, so the object is taken off the path altogether.
    if (path && *path != former && refusesCycle()) {
        if (former)
            vn_itemSetPath(node->data, node->type, former);
        else
            vn_itemResetPath(node);
    }
    VN_schemSetDefaultColor(node);
    VN_sceneRefresh();
}

void vn_pickTrajectory(VN_Event *event)
{
    __VN_GrafNode *node = onlySelected();
    if (node && !vn_modelOf(node))
        return VN_displayStatusError("Trajectories apply to models only.");
    __VN_GrafNode *curve = node ? pickCurve(event) : nullptr;
    if (!curve || !canBePath(node, curve))
        return;

    vn_flashNodes({curve});
    // Opens a dialog for the first frame; if the user doesn't confirm it, the model keeps its
    // translation.
    vn_replaceAnyTranslationByExplPath(vn_modelOf(node), vn_modelOf(curve), /*ask=*/1);
    VN_schemSetDefaultColor(node);
    VN_sceneRefresh();
}

// ---- Replacing the paths of all selected objects

// Returns false if the object has no path yet, or is the curve itself.
static bool replacePath(__VN_GrafNode *node, __VN_Model *curve)
{
    const VN_PathItem item = vn_pathItem(node->data, node->type);
    fcurve *pathCurve = item ? vn_pathItemCurve(item, item.kind->path) : nullptr;
    if (!pathCurve || item.model == curve)
        return false;

    __VN_Model *former = *item.path;
    vn_itemPutOnPath(node->data, node->type, curve);
    if (refusesCycle()) {
        vn_itemSetPath(node->data, node->type, former);
        return true; // refusesCycle() has told the user
    }
    // Comes after the cycle test, so that a refused path leaves the key links untouched. If the
    // same curve was picked again, the links still fit and stay.
    if (vn_hasPathKeys(pathCurve) && former != curve)
        vn_fcurveSetKeyType(pathCurve, VN_KEY_FREE); // linked keys refer to points of the former path
    VN_schemSetDefaultColor(node);
    return true;
}

void vn_replacePath(VN_Event *event)
{
    vn_endMode();
    __VN_GrafNode *curve = pickCurve(event);
    if (!curve)
        return;

    vn_flashNodes({curve});
    bool allHadPaths = true;
    // The &= calls replacePath() for each object, even after one has failed; a short-circuiting &&
    // would skip the rest.
    for (__VN_GrafNode *node : vn_selectedNodes())
        allHadPaths &= replacePath(node, vn_modelOf(curve));
    VN_sceneRefresh();
    if (!allHadPaths)
        VN_displayStatusError("At least one item doesn't have a valid path");
}

// ---- Commands without picking

void vn_pathTiming()
{
    if (!VN_graflistCountSelected(vn_currentGrafList(), nullptr))
        return VN_displayStatusError("Select an item on a path first");
    if (const __VN_GrafNode *node = onlySelected()) {
        vn_itemSetPathTiming(node->data, node->type, nullptr, /*putOn=*/0);
        VN_sceneRefresh();
    }
}

void vn_showPathOfSelected(int display)
{
    // A null node was already reported by onlySelected() and gets no second message.
    if (const __VN_GrafNode *node = onlySelected(); node && !vn_itemShowPath(node->data, node->type, display))
        VN_displayStatusError("No path translation exists for the selected item.");
    VN_sceneRefresh();
}

void vn_translationsToTrajectories()
{
    bool hasModel = false, hasConverted = false;
    for (const __VN_GrafNode *node : vn_selectedNodes())
        if (__VN_Model *model = vn_modelOf(node)) {
            hasModel = true;
            hasConverted |= vn_explPosFcvConvertToExplPath(model) != nullptr;
        }
    // One converted model is enough for success; models that couldn't be converted are then passed
    // over in silence.
    if (!hasConverted)
        return VN_displayStatusError(hasModel ? "No model with explicit translation selected"
                                              : "A model must be selected.");
    VN_sceneRefresh();
}
