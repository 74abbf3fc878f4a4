// Opens and closes NURBS curves and surfaces. The views show the result while the user chooses the settings.

#include <stdio.h>

#include <algorithm>

#include "core/construction/closing.h"
#include "core/database/settings.h"
#include "core/deform/point_remap.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "dialogs/open_close_curve.h"
#include "dialogs/open_close_surface.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/geometry/nurbs_command/former_shapes.h"
#include "editor/geometry/nurbs_command/parameter_slider.h"
#include "editor/ui/dialog.h"

namespace
{
using enum dialogs::open_close_surface::Item;
// The values double as offsets from the dialog item DIRECTIONS, so their order must match the
// order of those items.
enum Direction : int { U, V, BOTH };

struct Closing {
    int mode = VN_CLOSE_NORMAL, direction = U;
    double last = 0.1, middle = 0.1, first = 0.1; // knot intervals where the ends are joined smoothly

    bool affects(Direction one) const { return direction == BOTH || direction == one; }
};
} // namespace

// True only when an open direction is to be joined by extending its knots. Opening a closed
// direction, and order 2 in whichever mode, take the ordinary way.
static bool isSmooth(const Closing &settings, const VN_NurbsDir &dir)
{
    return settings.mode == VN_CLOSE_SMOOTH && !dir.closed && dir.order != 2;
}

// To be called after the knots were extended, since it takes the range from the first and last
// knot. With 7 points there are 8 knots, and the range ends at knots[7].
static void joinKnots(VN_NurbsDir &dir)
{
    dir.noKnots = dir.noPoints + 1;
    dir.closed = 1;
    dir.start = dir.knots[0];
    dir.end = dir.knots[dir.noKnots - 1];
}

// Takes the settings by value, because it may lengthen intervals for this curve alone without
// changing what the dialog holds.
static void close(__VN_NurbsCrv *curve, Closing settings)
{
    constexpr double negligible = 0.0001, shortest = 0.001;
    VN_NurbsDir &dir = curve->dir;
    if (isSmooth(settings, dir)) {
        // If all three intervals are practically zero, some are raised so that the join has a
        // length: the middle one for an even order such as 4, the two outer ones for an odd order
        // such as 3.
        if (settings.last < negligible && settings.middle < negligible && settings.first < negligible) {
            if (dir.order % 2 == 0)
                settings.middle = shortest;
            else
                settings.last = settings.first = shortest;
        }
        vn_nurbsCrvExtendKnot(curve, curve, dir.order - 1, settings.first, settings.middle, settings.last);
        joinKnots(dir);
    } else {
        VN_nurbsCrvClose(curve, settings.mode);
    }
    // Can't ask isSmooth again, because the direction's closed state has changed by now. Mode and
    // order are still what they were.
    if (settings.mode != VN_CLOSE_NORMAL && dir.order != 2)
        curve->uniformity = VN_KNOTS_NON_UNIFORM;
    // Stores the mode as a bit, which modeOf reads back when the dialog is opened next time.
    curve->curveDraw = 1 << settings.mode;
}

static void closeDirection(__VN_Model *model, VN_NurbsSrf *srf, const Closing &settings, Direction direction)
{
    // Decided for this direction alone, so with BOTH one direction can be extended while the other
    // one is toggled.
    if (!isSmooth(settings, direction == U ? srf->uDir : srf->vDir))
        return vn_nurbsSrfToggleClosed(model, srf, settings.mode, /*inV=*/direction == V);

    // Knots can only be extended in u, so v is swapped with u.
    constexpr double shortest = 0.0001;
    // From here to the second swap, uDir holds what the caller knows as v. Both swaps depend on
    // the same condition, so the surface gets its own directions back.
    if (direction == V)
        vn_nurbsSrfSwapUV(model, srf);
    // Each interval is raised to the minimum on its own, unlike for curves, where only three
    // negligible ones are corrected.
    vn_nurbsSrfExtendKnot(srf, srf, srf->uDir.order - 1, std::max(settings.first, shortest),
                          std::max(settings.middle, shortest), std::max(settings.last, shortest));
    joinKnots(srf->uDir);
    vn_clustersFollow(model);
    if (direction == V)
        vn_nurbsSrfSwapUV(model, srf);
}

static void close(__VN_Model *model, VN_NurbsSrf *srf, const Closing &settings)
{
    for (const Direction direction : {U, V}) {
        if (!settings.affects(direction))
            continue;
        closeDirection(model, srf, settings, direction);
        // Read after closeDirection has swapped back, so uDir and vDir are the caller's u and v
        // again.
        if (settings.mode != VN_CLOSE_NORMAL && (direction == U ? srf->uDir : srf->vDir).order != 2)
            srf->uniformity = VN_KNOTS_NON_UNIFORM;
        (direction == U ? srf->uOption : srf->vOption) = 1 << settings.mode;
    }
}

static void close(__VN_Model *model, void *geometry, const Closing &settings)
{
    if (model->type == VN_MODELTYPE_NURBS_CURVE)
        close(static_cast<__VN_NurbsCrv *>(geometry), settings);
    else
        close(model, static_cast<VN_NurbsSrf *>(geometry), settings);
}

// ---- The dialog ----

namespace
{
// Holds the state of one run of the dialog. `isCurve` and `preview` are initialised from `model`,
// so `model` must stay declared before them.
struct CloseDialog {
    __VN_Model *model;
    const bool isCurve = model->type == VN_MODELTYPE_NURBS_CURVE;
    vn_ShapePreview preview{model};
    Closing settings;
    __VN_Dialog *dialog = nullptr;

    // A curve has a single direction and returns it for whatever is asked, so callers that go
    // through U and V must leave out V for curves.
    const VN_NurbsDir &directionOf(Direction direction) const
    {
        const auto *srf = static_cast<const VN_NurbsSrf *>(preview.geometry());
        return isCurve          ? static_cast<const __VN_NurbsCrv *>(preview.geometry())->dir
               : direction == U ? srf->uDir
                                : srf->vDir;
    }
    void begin();
    void showChoices();
    void show();
    bool choose(int item);
};
} // namespace

static CloseDialog *running; // callbacks of the toolkit only get the dialog

static int showRunning(__VN_Dialog *)
{
    running->show();
    return 1;
}

// Concerns closed directions only; an open one passes. Order 4 needs at least 6 points, the same
// number that the warning in begin() tells the user.
static bool canOpenLinearly(const VN_NurbsDir &dir)
{
    return !dir.closed || dir.noPoints >= 2 * dir.order - 2;
}

// Linear wins if both bits are set, and an option with neither bit counts as normal.
static int modeOf(int option)
{
    return option & 1 << VN_CLOSE_LINEAR   ? VN_CLOSE_LINEAR
           : option & 1 << VN_CLOSE_SMOOTH ? VN_CLOSE_SMOOTH
                                           : VN_CLOSE_NORMAL;
}

// Reads the three intervals from the dialog each time, so the preview uses what the sliders and
// fields say at that moment.
void CloseDialog::show()
{
    settings.last = VN_getTexedFloat(dialog, LAST);
    settings.middle = VN_getTexedFloat(dialog, MIDDLE);
    settings.first = VN_getTexedFloat(dialog, FIRST);
    preview.show([this](void *geometry) { close(model, geometry, settings); });
    vn_refreshUnderDialog();
}

void CloseDialog::showChoices()
{
    const bool canBeLinear =
        settings.direction == BOTH || canOpenLinearly(directionOf(Direction(settings.direction)));
    // Falls back to normal, so that the mode which is about to be ghosted doesn't stay selected.
    if (!canBeLinear && settings.mode == VN_CLOSE_LINEAR)
        settings.mode = VN_CLOSE_NORMAL;
    VN_setStateGhost(dialog, MODES + int(VN_CLOSE_LINEAR), !canBeLinear);
    // V is left out for curves, where directionOf would return the same direction again. For a
    // surface, one direction that needs the intervals is enough to enable them.
    const bool isAnySmooth = (settings.affects(U) && isSmooth(settings, directionOf(U))) ||
                             (!isCurve && settings.affects(V) && isSmooth(settings, directionOf(V)));
    // Relies on the item numbers: everything from the item before LAST up to MODES belongs to the
    // intervals.
    for (int item = LAST - 1; item < MODES; ++item)
        VN_setStateGhost(dialog, item, !isAnySmooth);
    for (int i = 0; i < 3; ++i) {
        VN_setStateItem(dialog, MODES + i, settings.mode == i);
        if (!isCurve)
            VN_setStateItem(dialog, DIRECTIONS + i, settings.direction == i);
    }
}

// Needs the dialog to be open, and must run before the first show(), which reads the intervals
// back from the fields filled here.
void CloseDialog::begin()
{
    // If u of a surface is closed, v sets the slider range, as only open directions use the
    // intervals. The maximum is the range's end divided by its number of spans: end 5, 10 knots
    // and order 4 give 5 / 5 = 1. The lower limit of 1 avoids dividing by zero.
    const VN_NurbsDir &u = directionOf(U), &longest = u.closed && !isCurve ? directionOf(V) : u;
    for (const int text : {LAST, MIDDLE, FIRST}) {
        VN_setSliderMinMaxf(dialog, text, 0,
                            float(longest.end / std::max(1, longest.noKnots - longest.order - 1)));
        VN_setTexed(dialog, text, "0.100000");
    }
    if (isCurve) {
        settings.mode = modeOf(static_cast<const __VN_NurbsCrv *>(preview.geometry())->curveDraw);
    } else {
        // Directions with capped ends can't be closed.
        const auto *srf = static_cast<const VN_NurbsSrf *>(preview.geometry());
        const bool isCappedU = srf->uStartCap || srf->uEndCap, isCappedV = srf->vStartCap || srf->vEndCap;
        settings.mode = modeOf(srf->uOption);
        // Starts with a direction that isn't ghosted below; callers don't get here with caps in
        // both.
        settings.direction = isCappedU ? V : U;
        VN_setStateGhost(dialog, DIRECTIONS + int(U), isCappedU);
        VN_setStateGhost(dialog, DIRECTIONS + int(V), isCappedV);
        VN_setStateGhost(dialog, DIRECTIONS + int(BOTH), isCappedU || isCappedV);
    }
    // A curve is checked only once, since V would repeat the same warning.
    for (const Direction direction : {U, V})
        if (const VN_NurbsDir &dir = directionOf(direction);
            !canOpenLinearly(dir) && !(isCurve && direction == V))
            vn_printMessage(VN_SEVERITY_WARNING, "To open it linearly%s it needs at least %d points.",
                            isCurve          ? ""
                            : direction == U ? " in U"
                                             : " in V",
                            2 * dir.order - 2);
    showChoices();
}

// Returns true only if the item changed a setting, which tells the caller to compute the preview
// again.
bool CloseDialog::choose(int item)
{
    if (item >= MODES && item <= MODES + int(VN_CLOSE_LINEAR))
        settings.mode = item - MODES;
    else if (item >= DIRECTIONS && item <= DIRECTIONS + int(BOTH))
        settings.direction = item - DIRECTIONS;
    else
        return false;
    showChoices();
    return true;
}

// Applies the settings for good, through the same close() as the preview, so the result matches
// what was shown.
static void closeAll(__VN_Model *model, const Closing &settings)
{
    vn_changeDefinitions(VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL),
                         [&](void *geometry) { close(model, geometry, settings); });
}

static bool askAndClose(__VN_Model *model, int dialogNumber)
{
    __VN_Dialog *dialog = VN_dialogOpen(dialogNumber);
    if (!dialog)
        return false;
    CloseDialog closing = {.model = model, .settings = {}, .dialog = dialog};
    int item;
    {
        const TemporaryValue edges(VN_shwEdg, 1);
        // Must be set before the refresh callbacks are installed, because showRunning uses it
        // without a check.
        running = &closing;
        closing.begin();
        for (const int text : {LAST, MIDDLE, FIRST})
            dialog->item(text).refresh = showRunning;
        dialog->ownWindow = 1;
        VN_dialogDraw(dialog);
        // Shows the initial settings at once, before the user has touched anything.
        closing.show();

        while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL)
            if (closing.choose(item))
                closing.show();
        // The callbacks are removed before `running` becomes null, so that none of them can run
        // without a dialog state.
        for (const int text : {LAST, MIDDLE, FIRST})
            dialog->item(text).refresh = nullptr;
        VN_dialogClose(dialog);
        running = nullptr;
    }
    // The former shapes must be back before closeAll. Otherwise it would work on shapes that the
    // preview has already closed, and toggle them open again. After a cancel this is all that's
    // left to do.
    closing.preview.restore();
    if (item == OK)
        closeAll(model, closing.settings);
    return item == OK;
}

int VN_dialogNurbsCrvClose(__VN_Model *model)
{
    // Order 2 has no smooth join, so such a curve is toggled directly with the default settings
    // and without a dialog.
    if (static_cast<const __VN_NurbsCrv *>(model->definition)->dir.order != 2)
        return askAndClose(model, dialogs::open_close_curve::DIALOG);
    closeAll(model, {}); // there is only one way to do it
    return 0;
}

int VN_dialogNurbsSrfClose(__VN_Model *model)
{
    const auto *srf = static_cast<const VN_NurbsSrf *>(model->definition);
    if (srf->noTrims) {
        vn_warnUser("You cannot Open/Close a trimmed NURBS surface.");
        return 0;
    }
    const bool isCappedU = srf->uStartCap || srf->uEndCap, isCappedV = srf->vStartCap || srf->vEndCap;
    // With one capped direction the dialog still offers the other one. With caps in both, every
    // direction would be ghosted, so it isn't opened at all.
    if (isCappedU && isCappedV) {
        vn_warnUser("Surfaces capped in U and V can't be opened or closed.");
        return 0;
    }
    return askAndClose(model, DIALOG);
}
