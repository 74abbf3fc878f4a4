/*
 * Collects the curves that the editor's commands work on, finds the key under the pointer and
 * brings curves and views up to date after a change. A command announces its change, which sets a
 * flag shared by the whole editor, then edits keys and has them sorted and their slopes computed.
 * vn_showCurves() finally reads and clears that flag to choose between evaluating the scene and
 * only redrawing curves. During a drag, vn_PointerPath supplies pixels, which
 * vn_curveViewPosition() turns into frames and values.
 */
#include "editor/fcurve_editor/edited_curve.h"

#include <algorithm>
#include <utility>

#include "core/anim/updlist.h"
#include "core/database/sceneelem.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "editor/model/transform/step.h"
#include "editor/ui/event.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

static fcurve *selectedCurve(const __VN_GrafNode *node)
{
    return node->type == VN_GRAF_FCURVE && node->selected ? vn_curveOf(node) : nullptr;
}

// Returns each curve once, as the curve of an effect can have several nodes.
static std::vector<fcurve *> curvesOfEditor(bool onlySelected)
{
    std::vector<fcurve *> curves;
    for (const __VN_GrafNode *node : vn_nodes(VN_scngl)) {
        fcurve *fcv = vn_curveOf(node);
        if (node->type == VN_GRAF_FCURVE && fcv && (node->selected || !onlySelected) &&
            std::find(curves.begin(), curves.end(), fcv) == curves.end())
            curves.push_back(fcv);
    }
    return curves;
}

std::vector<fcurve *> vn_editedCurves()
{
    return curvesOfEditor(/*onlySelected=*/false);
}

std::vector<fcurve *> vn_selectedCurves()
{
    return curvesOfEditor(/*onlySelected=*/true);
}

std::vector<fcurve *> vn_curvesToChange()
{
    std::vector<fcurve *> curves = vn_selectedCurves();
    if (curves.empty())
        displayStatusWarning("An f-curve must be selected.");
    return curves;
}

// ---- Before and after a change

static bool isSceneOutdated = false; // curves have changed since the scene was last evaluated

void vn_curvesWillChange(const std::vector<fcurve *> &curves)
{
    // An earlier change stays noted when this is called again, and an empty list notes nothing.
    isSceneOutdated |= !curves.empty();
}

void vn_keysChanged(fcurve *fcv)
{
    // Sorting comes first, since automatic slopes depend on which keys are neighbours.
    VN_fcurveSortKeys(fcv);
    VN_fcurveDefaultSlope(fcv);
    VN_fcvMinMaxValue(fcv);
    vn_fcurveSetChanged(fcv);
}

// This does not mark the scene as outdated, so callers announce the change with
// vn_curvesWillChange() themselves.
bool vn_replaceKeys(fcurve *fcv, const std::vector<VN_Fcvkey> &keys)
{
    if (!vn_fcurveSetKeys(fcv, keys.data(), int(keys.size())))
        return false;
    vn_keysChanged(fcv);
    return true;
}

void vn_showCurves()
{
    // The flag is cleared as it is read, so a second call without a new change only redraws.
    if (std::exchange(isSceneOutdated, false)) {
        VN_sceneRefresh();
    } else {
        vn_refreshFcurves();
    }
    vn_refreshDopeSheets();
}

// ---- The pointer

bool vn_isCurveView(const VN_Event *event)
{
    const auto *view = static_cast<const __VN_Grafport *>(event->data);
    return view && view->camera && view->camera->viewType == VN_VIEW_FCURVES;
}

vn_PickedKey vn_pickKey(const VN_Event *event, vn_PickRange reach)
{
    constexpr int PARTS = 3;
    auto *view = static_cast<__VN_Grafport *>(event->data);
    const VN_GrafList *list = vn_viewGrafList(view);
    vn_PickedKey picked;
    int usualHitSize, nearest = int(reach);
    VN_getHitSize(&usualHitSize);
    for (__VN_GrafNode *node : vn_nodes(list)) {
        fcurve *curve = selectedCurve(node);
        if (!curve)
            continue;
        // Each hit narrows the reach for the curves that follow, so the last hit is the nearest
        // one.
        VN_setHitSize(nearest);
        int distance;
        const int point = vn_hitCurvePoint(view, node, event->x, event->y, &distance);
        if (point < 0)
            continue;
        nearest = distance;
        // Points are numbered by threes, in the order of vn_KeyPart: point 7 is key 2, part 1, its
        // left handle.
        picked = {curve, point / PARTS, vn_KeyPart(point % PARTS)};
    }
    // The hit size is a setting outside this function, so it must be put back for other picking.
    VN_setHitSize(usualHitSize);
    return picked;
}

bool vn_curveViewPosition(__VN_Grafport *view, int x, int y, bool onGrid, VN_Vector *position)
{
    // The grid is taken off the view during the conversion, so that the position is not moved onto
    // it, and put back below.
    VN_GridDef *grid = onGrid ? nullptr : std::exchange(view->grid, nullptr);
    VN_Vector inWorld = {};
    const bool isThere = VN_screenToWorld(view, x, y, &inWorld) == 0;
    if (!onGrid)
        view->grid = grid;
    if (isThere)
        *position = inWorld;
    return isThere;
}

// Starting from the place of the press means that a click without motion yields no position and so
// changes nothing.
vn_PointerPath::vn_PointerPath(const VN_Event *press) : lastX(press->x), lastY(press->y) {}

bool vn_PointerPath::next(int *x, int *y)
{
    while (vn_heldButtons().any()) {
        *x = int(gl::getvaluator(VN_coordx));
        *y = int(gl::getvaluator(VN_coordy));
        if (*x != lastX || *y != lastY) {
            lastX = *x;
            lastY = *y;
            return true;
        }
        gl::gsync();
    }
    return false;
}
