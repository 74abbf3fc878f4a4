/*
 * Lets the user edit a view's depth cue, if wanted with the view following each change. fill
 * copies the settings from the view to the dialog and apply copies them back; both use a
 * VN_DepthScale, because the view stores depths while the dialog shows distances.
 * VN_dialogDepthcue keeps a copy of the old settings, as the functions write straight into the
 * view, and puts it back if the user cancels.
 */
#include <algorithm>
#include <optional>
#include <stdio.h>
#include <utility>

#include "core/matter/camera.h"
#include "core/matter/material.h"
#include "core/model/view.h"
#include "dialogs/depth_cue.h"
#include "editor/ui/dialog/colour_fields.h"
#include "editor/ui/dialog/follower.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/view/depth_cue.h"
#include "editor/view/display_modes.h"
#include "editor/view/refresh.h"
#include "editor/view/settings.h"

// The dialog for the distances between which the lines of a DEPTH view fade, and for their colour

using enum dialogs::depth_cue::Item;

// In the order of the reference values, which are added to OF_SELECTED to get the item.
static constexpr int ranges[] = {OF_SELECTED, OF_ALL, OF_CAMERA};

static int paintColour(__VN_Dialog *dialog)
{
    // Reads the fields and not the view, so the swatch follows the user's input even when LIVE is
    // off.
    vn_swatchDraw(dialog, SWATCH,
                  {vn_fractionOf(dialog, RED), vn_fractionOf(dialog, GREEN), vn_fractionOf(dialog, BLUE), 0});
    return 1;
}

static void setFloat(__VN_Dialog *dialog, int item, float value)
{
    char text[32];
    snprintf(text, sizeof text, "%g", double(value));
    VN_setTexed(dialog, item, text);
}

static void setLimit(__VN_Dialog *dialog, int item, float value)
{
    char text[32];
    // Four digits are enough for a label: 1234.56 becomes 1235.
    snprintf(text, sizeof text, "%.4g", double(value));
    VN_setItemTitle(dialog, item, text);
}

static void chooseRange(__VN_Dialog *dialog, __VN_Grafport *view, int reference)
{
    // One row for each reference, which is the index and must be 0 to 2. The steps of the arrows
    // grow from row to row.
    static constexpr float steps[][3] = {{0.001f, 0.05f, 0.1f}, {0.01f, 0.5f, 5}, {0.5f, 10, 100}};
    const VN_DepthRange range = vn_depthRange(*view->camera, reference);
    // Written to the view at once, even when LIVE is off. Cancelling undoes it with the rest.
    view->depthCue.dcReference = reference;
    vn_chooseRadio(dialog, ranges, OF_SELECTED + reference);
    for (const int item : {NEAR, FAR})
        VN_setSliderMinMaxf(dialog, item, range.near, range.far);
    for (const int arrows : {NEAR_ARROWS, FAR_ARROWS})
        VN_setSliderStepsFloat(dialog, arrows, steps[reference][0], steps[reference][1], steps[reference][2]);
    setLimit(dialog, NEAR_LIMIT, range.near);
    setLimit(dialog, FAR_LIMIT, range.far);
}

static void fill(__VN_Dialog *dialog, __VN_Grafport *view)
{
    // Comes first, because it may correct the values that are read below through the reference
    // cue.
    VN_depthcueValidateNearFar(view);
    const VN_DepthCue &cue = view->depthCue;
    const VN_DepthScale scale(*view->camera);
    const bool isPerspective = view->camera->mode != VN_CAMERA_ORTHOGRAPHIC;
    VN_setItemTitle(dialog, ORIGIN, isPerspective ? "Perspective Camera" : "World Origin");

    for (int i = VN_DEPTH_SELECTED; i <= VN_DEPTH_CAMERA; ++i)
        VN_setStateGhost(dialog, OF_SELECTED + i, !vn_depthRange(*view->camera, i).valid());
    // The stored reference may have no valid range now, for instance when nothing is selected, so
    // a valid one is chosen instead.
    chooseRange(dialog, view, vn_validDepthReference(*view->camera, cue.dcReference));

    // A reversed fade is stored as far below near. The fields show the smaller depth as NEAR all
    // the same, and SWAP holds the direction: near 900 and far 200 show 200, 900 and SWAP on.
    const bool swapped = cue.dcFar < cue.dcNear;
    setFloat(dialog, NEAR, scale.distanceOf(std::min(cue.dcNear, cue.dcFar)));
    setFloat(dialog, FAR, scale.distanceOf(std::max(cue.dcNear, cue.dcFar)));
    setFloat(dialog, RED, float(cue.dcRed) / 255);
    setFloat(dialog, GREEN, float(cue.dcGreen) / 255);
    setFloat(dialog, BLUE, float(cue.dcBlue) / 255);
    VN_setStateItem(dialog, SWAP, swapped);
    VN_setStateItem(dialog, SMOOTH, cue.dcAntialias);
}

static void apply(__VN_Dialog *dialog, __VN_Grafport *view)
{
    VN_DepthCue &cue = view->depthCue;
    const VN_DepthScale scale(*view->camera);
    cue.dcNear = scale.depthAt(VN_getTexedFloat(dialog, NEAR));
    // Keeps far at least 1 beyond near, so the two are never equal. This compares the unswapped
    // values, so the swap must come after it: two depths of 500 become 500 and 501, or 501 and 500
    // with SWAP.
    cue.dcFar = std::max(scale.depthAt(VN_getTexedFloat(dialog, FAR)), cue.dcNear + 1);
    if (vn_itemIsOn(dialog, SWAP))
        std::swap(cue.dcNear, cue.dcFar);
    // Fractions are cut, not rounded: 0.5 gives 127.
    cue.dcRed = int(vn_fractionOf(dialog, RED) * 255);
    cue.dcGreen = int(vn_fractionOf(dialog, GREEN) * 255);
    cue.dcBlue = int(vn_fractionOf(dialog, BLUE) * 255);
    cue.dcAntialias = vn_itemIsOn(dialog, SMOOTH);
    VN_displaySetHardAliasing(view, cue.dcAntialias);
}

static void refresh(__VN_Grafport *view)
{
    VN_refreshSystem(view, /*list=*/nullptr, VN_REFRESH_CLEAR | VN_REFRESH_GHOSTED | VN_REFRESH_SWAP);
}

int VN_dialogDepthcue(__VN_Grafport *view)
{
    // A full copy, taken before fill, which may already change the view.
    const VN_DepthCue before = view->depthCue;
    const vn_UseRgbMode inRgb;
    // Declared out here because it must outlive the setup function that creates it: it needs the
    // open dialog, and is used as long as that runs.
    std::optional<vn_DialogFollower> follower;
    const bool accepted = vn_runDialog(
        DIALOG,
        [&](__VN_Dialog *dialog) {
            fill(dialog, view);
            follower.emplace(dialog, paintColour);
            for (const int colour : {RED, GREEN, BLUE})
                follower->follow(colour);
        },
        [=](__VN_Dialog *dialog, int item) {
            // Items not named here, such as the fields and sliders, go straight on to the live
            // update.
            if (item >= OF_SELECTED && item < OF_SELECTED + 3)
                chooseRange(dialog, view, item - OF_SELECTED);
            else if (item == LIVE || item == SMOOTH || item == SWAP)
                vn_flipItem(dialog, item);
            // Tested after the flip, so switching LIVE on applies at once all that was changed
            // before.
            if (!vn_itemIsOn(dialog, LIVE))
                return;
            apply(dialog, view);
            refresh(view);
        },
        [=](__VN_Dialog *dialog) { apply(dialog, view); });
    if (!accepted) {
        view->depthCue = before;
        // Antialiasing is also set outside the depth cue, so restoring the copy alone wouldn't
        // undo it.
        VN_displaySetHardAliasing(view, before.dcAntialias);
    }
    return 1; // the view may have been drawn with other settings
}
