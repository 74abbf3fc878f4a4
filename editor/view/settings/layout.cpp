// The dialog for the editing aids of a view: grid, rulers, snapping, magnet, camera control, clipping planes

#include <stdio.h>

#include <algorithm>
#include <array>
#include <initializer_list>

#include "core/matter/camera.h"
#include "core/model/view.h"
#include "dialogs/layout.h"
#include "draw/over_picture.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/view/camera_control.h"
#include "editor/view/display_modes.h"
#include "editor/view/fastplay.h"
#include "editor/view/gadgets.h"
#include "editor/view/refresh.h"
#include "editor/view/rulers.h"
#include "editor/view/settings.h"
#include "editor/view/view.h"

using enum dialogs::layout::Item;

// Shows the editing aids of one view in a dialog and writes them to that view or to all views.
// Until the dialog is accepted, the choices live in its items alone, and no view is changed.
// Greying carries the rules: fill greys what the view can't have, clicked ignores greyed items,
// and the apply functions leave the stored value of a greyed item as it was. accept can run for
// several views with the same dialog, so what depends on the kind of a view is tested again there.
static constexpr std::array<int, 3> magnets = {FIRST_MAGNET, FIRST_MAGNET + 1, FIRST_MAGNET + 2};
// The items of a group are numbered in sequence, so an item minus the first of its group is the
// value stored in the grid.
static constexpr std::array<int, 2> magnetTypes = {FIRST_MAGNET_TYPE, FIRST_MAGNET_TYPE + 1};

// Returns the axis that a front, top or right view looks along; null for other views.
static float VN_Vector::*depthAxis(int viewType)
{
    // A pointer to member lets applyClipPlanes pick the coordinate with camera->position.*axis.
    // fill uses it as a yes or no, null being no.
    return viewType == VN_VIEW_FRONT   ? &VN_Vector::z
           : viewType == VN_VIEW_TOP   ? &VN_Vector::y
           : viewType == VN_VIEW_RIGHT ? &VN_Vector::x
                                       : nullptr;
}

static bool canHaveRulers(const __VN_Grafport *view)
{
    const int kind = view->camera->viewType;
    return kind != VN_VIEW_PERSPECTIVE && kind != VN_VIEW_ORTHOGRAPHIC && !vn_isOverPicture(*view);
}

// ---- Filling the dialog ----

static void setNumber(__VN_Dialog *dialog, int item, float value)
{
    char text[64];
    // The longest float has 39 digits before the point; with sign, point and three decimals that
    // makes 44 characters, which fit in 64.
    snprintf(text, sizeof text, "%1.3f", double(value));
    VN_setTexed(dialog, item, text);
}

// Both ends are included, and every item numbered between them is changed too, so the order of the
// items in the dialog's enum matters.
static void setGhosts(__VN_Dialog *dialog, int first, int last, bool ghost)
{
    for (int item = first; item <= last; ++item)
        VN_setStateGhost(dialog, item, ghost);
}

// Settings that the view can't have are greyed, and aren't changed by the dialog.
static void setToggle(__VN_Dialog *dialog, int item, int state, bool possible = true)
{
    // An impossible setting looks off even if 1 is stored. As applyToggle skips greyed items, the
    // stored 1 survives.
    VN_setStateItem(dialog, item, state && possible);
    VN_setStateGhost(dialog, item, !possible);
}

static void showClipPlanes(__VN_Dialog *dialog, VN_Camera *camera)
{
    float from, to;
    VN_getViewClipPlane(camera, &from, &to);
    setNumber(dialog, CLIP_FROM, from);
    setNumber(dialog, CLIP_TO, to);
}

static void fill(__VN_Dialog *dialog, __VN_Grafport *view)
{
    const VN_GridDef &grid = *view->grid;
    const int kind = view->camera->viewType;
    const bool isPerspective = kind == VN_VIEW_PERSPECTIVE, isCurves = kind == VN_VIEW_FCURVES,
               looksAlongAxis = depthAxis(kind),
               hasGrid = isPerspective || isCurves || !vn_isOverPicture(*view);

    // Positions 1000 to 1003 give the titles C, A, D and B, so 1002 is "Layout D". Other positions
    // keep the dialog's own title, as they would index past the array.
    if (view->position >= VN_FIRST_POSITION && view->position <= VN_FIRST_POSITION + 3)
        VN_setTitle(dialog, std::array{"Layout C", "Layout A", "Layout D",
                                       "Layout B"}[view->position - VN_FIRST_POSITION]);
    setToggle(dialog, GRID, grid.showGrid, hasGrid);
    setToggle(dialog, AXES, grid.showAxis, hasGrid && !isCurves);
    setToggle(dialog, RULERS, grid.showRulers, canHaveRulers(view));
    setToggle(dialog, FIELD, grid.showField, isPerspective);
    VN_setStateGhost(dialog, ALL_VIEWS, isPerspective);
    for (int i = 0; i < 3; ++i) {
        // Perspective views can't snap, but their steps and spacings stay editable.
        setToggle(dialog, FIRST_SNAP + i, grid.snap[i], !isPerspective);
        setNumber(dialog, FIRST_STEP + i, grid.snapStep[i]);
        setNumber(dialog, FIRST_SPACING + i, grid.spacing[i]);
    }

    vn_chooseRadio(dialog, magnets, FIRST_MAGNET + grid.magnet);
    vn_chooseRadio(dialog, magnetTypes, FIRST_MAGNET_TYPE + grid.magnetType);
    setGhosts(dialog, magnets.front(), magnets.back(), isCurves);
    // The type has no use without a magnet, so it is greyed for value 0; clicked keeps the same
    // rule when a magnet is chosen.
    setGhosts(dialog, magnetTypes.front(), magnetTypes.back(), isCurves || !grid.magnet);
    setToggle(dialog, FAST_PLAY, view->fastPlay.on, !isCurves);

    const bool hasControl = looksAlongAxis && view->ctrlCam->shown;
    setToggle(dialog, CONTROL, hasControl, looksAlongAxis);
    setNumber(dialog, CONTROL_STEP, view->ctrlCam->step);
    setGhosts(dialog, CONTROL_STEP, LAST_OF_CONTROL, !hasControl);

    VN_setItemTitle(dialog, CLIP_TITLE,
                    kind == VN_VIEW_FRONT   ? "Clipping Planes in Z:"
                    : kind == VN_VIEW_TOP   ? "Clipping Planes in Y:"
                    : kind == VN_VIEW_RIGHT ? "Clipping Planes in X:"
                                            : "Clipping Planes:");
    // The range includes CLIP_FROM, whose greying applyClipPlanes tests.
    setGhosts(dialog, CLIP_TITLE, CLIP_TO, !looksAlongAxis);
    showClipPlanes(dialog, view->camera);
}

static bool isGreyed(__VN_Dialog *dialog, int item)
{
    return VN_getStateGhost(dialog, item) == VN_STATE_GHOSTED;
}

static void clicked(__VN_Dialog *dialog, const __VN_Grafport *view, int item)
{
    const bool isPerspective = view->camera->mode != VN_CAMERA_ORTHOGRAPHIC;
    if (isGreyed(dialog, item))
        return;
    if ((item >= FIRST_SNAP && item < FIRST_SNAP + 3) || item == GRID || item == AXES || item == FAST_PLAY ||
        (item == RULERS && !isPerspective) || (item == FIELD && isPerspective)) {
        vn_flipItem(dialog, item);
    } else if (item == CONTROL) {
        // vn_flipItem gives the new state, so the control's fields are greyed when it is switched
        // off.
        setGhosts(dialog, CONTROL_STEP, LAST_OF_CONTROL, !vn_flipItem(dialog, CONTROL));
    } else if (item >= magnets.front() && item <= magnets.back()) {
        vn_chooseRadio(dialog, magnets, item);
        setGhosts(dialog, magnetTypes.front(), magnetTypes.back(), item == FIRST_MAGNET);
    } else if (item == magnetTypes.front() || item == magnetTypes.back()) {
        vn_chooseRadio(dialog, magnetTypes, item);
    } else if (item == CLIP_DEFAULT) {
        // The defaults go into a temporary camera and from there into the two fields. The view's
        // camera changes only when the dialog is accepted.
        VN_Camera plain = {};
        if (VN_camGetDefaultFromId(view->camera->viewType, &plain))
            showClipPlanes(dialog, &plain);
    }
}

// ---- Applying the settings ----

static void applyToggle(__VN_Dialog *dialog, int item, int32_t *state)
{
    if (!isGreyed(dialog, item))
        *state = vn_itemIsOn(dialog, item);
}

// Zero and negative lengths are ignored, and the old value stays.
static void applyLength(__VN_Dialog *dialog, int item, float *length)
{
    const float typed = VN_getTexedFloat(dialog, item);
    if (typed > 0 && !isGreyed(dialog, item))
        *length = typed;
}

static void applyFastPlay(__VN_Dialog *dialog, __VN_Grafport *view)
{
    const int kind = view->camera->viewType, before = view->fastPlay.on;
    if (kind < VN_VIEW_FRONT || kind > VN_VIEW_PERSPECTIVE)
        return;
    applyToggle(dialog, FAST_PLAY, &view->fastPlay.on);
    // Going from on to off deletes what fast play holds for the view. Without the earlier state,
    // views where it was off already would be treated the same.
    if (before && !view->fastPlay.on)
        VN_fastPlayDeleteAll(view);
    VN_fastPlaySet(view->fastPlay.on);
}

static void applyRulers(__VN_Dialog *dialog, __VN_Grafport *view)
{
    const int before = view->grid->showRulers;
    applyToggle(dialog, RULERS, &view->grid->showRulers);
    if (view->grid->showRulers == before)
        return;

    // The state has just changed, so !before is the new one: if the rulers were shown, before is 1
    // and both become inactive.
    VN_rulerSetActive(view->vertRuler, !before);
    VN_rulerSetActive(view->horizRuler, !before);
    // Without an open window there is nothing to open again, and the new flags are enough.
    if (!view->visible || view->glWindow == -1)
        return;
    // The view's window must be opened again, as its size changes.
    const VN_DisplayType display = view->displayType, other = view->altDisplayType;
    // Going to wire and back to the old mode opens the window anew. Both modes are copied first
    // because the toggles change them, and the alternative one is put back at the end.
    VN_dispModeToggle(view, VN_DISPLAY_WIRE);
    VN_dispModeToggle(view, display);
    view->altDisplayType = other;
}

static void applyClipPlanes(__VN_Dialog *dialog, VN_Camera *camera)
{
    float VN_Vector::*const axis = depthAxis(camera->viewType);
    // The axis is that of this view, but the greying is that of the view the dialog was opened
    // for. Both must allow the change.
    if (!axis || isGreyed(dialog, CLIP_FROM))
        return;
    constexpr float leastDepth = 0.1f;
    // The two depths may be typed in either order. The braces make minmax return copies, so no
    // reference to the temporary values is left behind.
    const auto [low, high] =
        std::minmax({VN_getTexedFloat(dialog, CLIP_FROM), VN_getTexedFloat(dialog, CLIP_TO)});
    // The fields hold world coordinates, the camera distances from its position, looking towards
    // lower values. At position 100, planes from -50 to 50 give near 50 and far 150.
    const float near = camera->position.*axis - high, far = camera->position.*axis - low;
    // Planes that are equal or closer than 0.1 are dropped, and the camera keeps its old ones.
    if (near + leastDepth < far) {
        camera->nearPlane = near;
        camera->farPlane = far;
    }
}

// isOwn is true for the view that the dialog was opened for.
static void accept(__VN_Dialog *dialog, __VN_Grafport *view, bool isOwn)
{
    VN_GridDef *grid = view->grid;
    applyFastPlay(dialog, view);
    for (int i = 0; i < 3; ++i) {
        applyToggle(dialog, FIRST_SNAP + i, &grid->snap[i]);
        applyLength(dialog, FIRST_STEP + i, &grid->snapStep[i]);
        applyLength(dialog, FIRST_SPACING + i, &grid->spacing[i]);
    }
    for (const int item : magnets)
        if (vn_itemIsOn(dialog, item) && !isGreyed(dialog, item))
            grid->magnet = item - FIRST_MAGNET;
    // The second button alone decides: on stores 1, off stores 0.
    applyToggle(dialog, magnetTypes.back(), &grid->magnetType);
    applyToggle(dialog, GRID, &grid->showGrid);
    applyToggle(dialog, AXES, &grid->showAxis);
    applyToggle(dialog, FIELD, &grid->showField);

    if (!isGreyed(dialog, CONTROL))
        VN_ctrlCamToggle(view, vn_itemIsOn(dialog, CONTROL));
    applyLength(dialog, CONTROL_STEP, &view->ctrlCam->step);
    // canHaveRulers is asked for each view, as the greying in the dialog only tells about the
    // first one.
    if (canHaveRulers(view) && (isOwn || vn_showsScene(view))) // dope sheets have names there
        applyRulers(dialog, view);
    applyClipPlanes(dialog, view->camera);
    VN_windowGadjet(view, VN_PART_NONE, /*frontBuffer=*/1);
}

void vn_dialogLayout(__VN_Grafport *view)
{
    bool toAll = false;
    const bool accepted = vn_runDialog(
        DIALOG, [=](__VN_Dialog *dialog) { fill(dialog, view); },
        [&](__VN_Dialog *dialog, int item) {
            // Each click sets this anew, so all views are changed only if ALL_VIEWS was the last
            // item clicked.
            toAll = item == ALL_VIEWS;
            clicked(dialog, view, item);
        },
        [&](__VN_Dialog *dialog) {
            // Starts from null and walks through the views; without toAll, just the dialog's own
            // view is written.
            for (__VN_Grafport *each = nullptr; VN_windowGetNext(&each);)
                if (toAll || each == view)
                    accept(dialog, each, each == view);
        },
        ALL_VIEWS);
    if (accepted)
        vn_refreshViews();
}
