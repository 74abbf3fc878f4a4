// Converts a path with its path curve to curves of the position, and back.

#include "core/anim/path.h"

#include <algorithm>

#include "core/anim/edited_curves.h"
#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve/frame_keys.h"
#include "core/anim/path/path_item.h"
#include "core/anim/plot_run.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/resting.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/geometry/spline.h"
#include "core/kinematics/constraint.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

// --- explicit curves

VN_PositionCurves vn_positionCurves(const VN_PathItem &item)
{
    VN_PositionCurves axes = {};
    if (!item)
        return axes;
    VN_getFcvTriplet(item.elem, &axes.x, &axes.y, &axes.z, VN_RELGR_TRANSFO, item.kind->translation);
    // Formulas still add to the path
    axes.own = vn_placeOf(item) - vn_exprAdded(item.elem, item.kind->firstAxis);
    return axes;
}

VN_Vector VN_PositionCurves::at(int frame) const
{
    return {x ? VN_fcurveFrameValue(x, frame) : own.x, y ? VN_fcurveFrameValue(y, frame) : own.y,
            z ? VN_fcurveFrameValue(z, frame) : own.z};
}

bool vn_setPositionCurves(const VN_PathItem &item, int firstFrame, const std::vector<VN_Vector> &points)
{
    const int lastFrame = firstFrame + int(points.size()) - 1;
    int axis = 0;
    for (float VN_Vector::*field : {&VN_Vector::x, &VN_Vector::y, &VN_Vector::z}) {
        fcurve *fcv = points.empty() ? nullptr : vn_pathItemAddCurve(item, item.kind->firstAxis + axis++);
        const auto value = [&](int frame) { return points[size_t(frame - firstFrame)].*field; };
        if (!fcv || !vn_fcurveReplaceKeys(
                        fcv, vn_frameKeys(firstFrame, lastFrame, VN_KEY_FREE, VN_INTERP_LINEAR, value))) {
            vn_pathItemRemoveCurves(item, item.kind->translation);
            return false;
        }
    }
    return true;
}

// The frames from the first to the last key of these curves. False: there are no keys
static bool frameRange(const VN_PositionCurves &axes, int *first, int *last)
{
    bool found = false;
    for (const fcurve *fcv : {axes.x, axes.y, axes.z}) {
        if (!fcv || fcv->nbKeys <= 0)
            continue;
        const int start = VN_fkeyFrame(fcv->keys), end = VN_fkeyFrame(fcv->keys + fcv->nbKeys - 1);
        *first = found ? std::min(*first, start) : start;
        *last = found ? std::max(*last, end) : end;
        found = true;
    }
    return found;
}

static void showInEditor(const VN_PathItem &item, std::initializer_list<fcurve *> curves)
{
    const VN_DbListNode *names = item.elem->listNode;
    int first = 1;
    for (fcurve *fcv : curves) {
        VN_fcvScnglAdd(fcv, names && names->name ? names->name : "", first);
        first = 0;
    }
}

// --- from the path to explicit curves

namespace
{
// The movement of an item that is taken off its path
struct ItemMovement {
    __VN_GrafNode *node; // null: an explicit path, for which only the model is known
    VN_PathItem item;
    int first, last;               // frames in which the path moves the item
    std::vector<VN_Vector> points; // positions in all frames that were evaluated
};
} // namespace

// Drops frames at both ends in which the item rests. Keys may be needed before or after those of the path curve, since
// the father and the path may move too.
static void leaveOutPauses(ItemMovement &movement, int from)
{
    const std::vector<VN_Vector> &points = movement.points;
    size_t first = 0, last = points.size() - 1;
    while (first < size_t(movement.first - from) && vn_isSamePosition(points[first + 1], points.front()))
        ++first;
    while (last > size_t(movement.last - from) && vn_isSamePosition(points[last - 1], points.back()))
        --last;
    movement.first = from + int(first);
    movement.points = {points.begin() + ptrdiff_t(first), points.begin() + ptrdiff_t(last) + 1};
}

// Evaluates the scene at each frame to get the positions. False: the user has stopped it
static bool evaluatePositions(std::vector<ItemMovement> &movements)
{
    if (movements.empty())
        return true;
    std::vector<const __VN_Elem *> elems;
    for (const ItemMovement &movement : movements)
        elems.push_back(movement.item.elem);
    auto [from, to] = vn_framesOf(elems);
    for (const ItemMovement &movement : movements) {
        from = std::min(from, movement.first);
        to = std::max(to, movement.last);
    }

    VN_PlotRun run(VN_PLOT_NONE, "Following the paths... Please wait");
    for (int frame = from; frame <= to; ++frame) {
        if (!run.evaluate(float(frame), float(from), float(to)))
            return false;
        for (ItemMovement &movement : movements)
            movement.points.push_back(vn_placeOf(movement.item) -
                                      vn_exprAdded(movement.item.elem, movement.item.kind->firstAxis));
    }
    for (ItemMovement &movement : movements)
        leaveOutPauses(movement, from);
    return true;
}

// Keeps the path in the scene, but cuts it from the hierarchy of its former item, unless other elements need it there.
static void cutPath(const VN_PathItem &item, __VN_Model *path)
{
    VN_GrafList *list = vn_currentGrafList();
    if (list && path->father && item.model && item.model->father && !vn_modelIsEffector(item.model) &&
        !VN_elemdictIsElemUsed(vn_elementOf(path), /*ignoreHierarchy=*/1))
        VN_modelCut(VN_findGlData(list, path, VN_GRAF_MODEL), /*reason=*/nullptr);
}

static bool leaveExplicitPath(const ItemMovement &movement)
{
    if (!vn_setPositionCurves(movement.item, movement.first, movement.points)) {
        displayStatusWarning("Incomplete conversion");
        return false;
    }
    VN_elemdictRemoveRelationId(vn_currentDict(), &VN_RD, movement.item.index, VN_REL_EXPLICIT_PATH);
    return true;
}

static void leavePath(const ItemMovement &movement)
{
    const VN_PathItem &item = movement.item;
    if (!vn_setPositionCurves(item, movement.first, movement.points))
        return;

    const VN_PositionCurves axes = vn_positionCurves(item);
    showInEditor(item, {axes.x, axes.y, axes.z});
    __VN_Model *path = *item.path;
    vn_itemResetPath(movement.node);
    *item.path = nullptr;
    cutPath(item, path);
}

static constexpr const char *NO_PATH = "No path animation on this item..";

// Returns null if the movement was added, else the reason for the refusal
static const char *addExplicitMovement(__VN_Model *model, std::vector<ItemMovement> *movements)
{
    const VN_PathItem item = vn_pathItem(model, VN_GRAF_MODEL);
    VN_ARelation *relation = vn_explicitPathRelation(item.elem);
    const int points = vn_pathPoints(vn_explicitPath(item.elem));
    if (vn_positionCurves(item).any())
        return "Item already has explicit pos animation..";
    if (!relation || points < 1)
        return NO_PATH;

    const int first = vn_getExplPathFirstFrameFromRelation(relation);
    movements->push_back({nullptr, item, first, first + points - 1, {}});
    return nullptr;
}

int vn_explPathToExplPosFcv(__VN_Model *model)
{
    std::vector<ItemMovement> movements;
    if (const char *reason = addExplicitMovement(model, &movements)) {
        VN_displayStatusError(reason);
        return 0;
    }
    return evaluatePositions(movements) && leaveExplicitPath(movements.front());
}

void vn_motionPathToExplicit()
{
    const std::vector<__VN_GrafNode *> nodes = vn_selectedPathItems();
    std::vector<ItemMovement> movements;
    const char *reason = nodes.empty() ? nullptr : NO_PATH;
    for (__VN_GrafNode *node : nodes) {
        const VN_PathItem item = vn_pathItem(node->data, node->type);
        const fcurve *pathCurve = vn_pathItemCurve(item, item.kind->path);
        if (!pathCurve && item.kind->path == VN_REL_MODEL_PATH)
            reason = addExplicitMovement(item.model, &movements);
        else if (pathCurve && *item.path && !vn_positionCurves(item).any() && pathCurve->nbKeys > 0)
            movements.push_back({node,
                                 item,
                                 VN_fkeyFrame(pathCurve->keys),
                                 VN_fkeyFrame(pathCurve->keys + pathCurve->nbKeys - 1),
                                 {}});
    }

    if (movements.empty() && reason) // in a whole figure often only the root has a path
        return VN_displayStatusError(reason);
    if (!evaluatePositions(movements))
        return;
    for (const ItemMovement &movement : movements)
        movement.node ? leavePath(movement) : void(leaveExplicitPath(movement));
    for (__VN_GrafNode *node : nodes)
        if (const VN_PathItem item = vn_pathItem(node->data, node->type);
            item.kind->path == VN_REL_MODEL_PATH)
            vn_tanConstrUpdTanData(item.elem);
}

// --- and back

// False: there are no curves that could become a path
static bool curvesToPath(const __VN_GrafNode *node)
{
    const VN_PathItem item = vn_pathItem(node->data, node->type);
    VN_PositionCurves axes = vn_positionCurves(item);
    // A model on a plane reaches it from the position that the user gave it. On explicit paths planes don't move a
    // model, so its position on the plane is kept.
    if (item.model && !vn_movesByGoal(item.model))
        axes.own += vn_usersTranslation(vn_currentDict(), item.model) - item.model->trans;
    int first = 0, last = 0;
    if (vn_pathItemCurve(item, item.kind->path) || !frameRange(axes, &first, &last) || last <= first)
        return false;

    std::vector<VN_Vector> points;
    for (int frame = first; frame <= last; ++frame)
        points.push_back(axes.at(frame));
    __VN_Model *path = vn_pathOfPoints(item.model, points);
    if (!path)
        return true;

    vn_itemSetPath(item.record, node->type, path);
    fcurve *pathCurve = vn_pathItemAddCurve(item, item.kind->curveType);
    if (!pathCurve)
        return true;
    vn_pathItemRemoveCurves(item, item.kind->translation);

    VN_Spline *spline = vn_pathSpline(path);
    const double total = VN_splineLength(spline);
    const auto percent = [=](int frame) {
        const double distance = VN_splineFactorToDistance(spline, float(frame - first));
        return total > 0.0 ? float(distance / total * 100.0) : 0.0f;
    };
    vn_fcurveReplaceKeys(pathCurve, vn_frameKeys(first, last, VN_KEY_FREE, VN_INTERP_LINEAR, percent));
    showInEditor(item, {pathCurve});
    return true;
}

void vn_motionExplicitToPath()
{
    bool isAnyConverted = false;
    for (const __VN_GrafNode *node : vn_selectedPathItems())
        isAnyConverted |= curvesToPath(node);
    if (!isAnyConverted)
        VN_displayStatusError("A path needs translation keys at several frames.");
}
