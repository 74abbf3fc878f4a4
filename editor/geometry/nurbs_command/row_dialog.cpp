// Adds rows and columns to a surface, by knots at a parameter of u, v or both. The surface shows the place beforehand.

#include <stdio.h>

#include <algorithm>

#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/model/model.h"
#include "core/system/status.h"
#include "dialogs/add_row_or_column.h"
#include "dialogs/subdivide_surface.h"
#include "draw/geometry.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/geometry/nurbs_command/former_shapes.h"
#include "editor/geometry/nurbs_command/parameter_slider.h"
#include "editor/ui/dialog.h"

using enum dialogs::subdivide_surface::Item;

namespace
{
// The values double as offsets from the item DIRECTIONS and are passed to the surface as
// pickDirection, so their order matters.
enum Direction : int { IN_U, IN_V, IN_BOTH };
}

static int direction = IN_U; // kept for the next time
static VN_NurbsSrf *shown;   // callbacks of the toolkit only get the dialog

// Refresh callback of both fields. It writes both parameters whatever the direction is, and needs
// shown to be set.
static int showLines(__VN_Dialog *dialog)
{
    shown->pickDirection = direction;
    shown->pickU = vn_parameterSliderGet(dialog, shown->uDir, U);
    shown->pickV = vn_parameterSliderGet(dialog, shown->vDir, V);
    vn_refreshUnderDialog();
    return 1;
}

static void chooseDirection(__VN_Dialog *dialog, int chosen)
{
    direction = chosen;
    // IN_BOTH greys neither field; the other two grey the field of the unused direction.
    for (int i = IN_U; i <= IN_BOTH; ++i)
        VN_setStateItem(dialog, DIRECTIONS + i, direction == i);
    for (int i = -1; i < 3; ++i) { // a label, the text, arrows and a slider
        VN_setStateGhost(dialog, U + i, direction == IN_V);
        VN_setStateGhost(dialog, V + i, direction == IN_U);
    }
}

static void showContinuity(__VN_Dialog *dialog)
{
    const int u = shown->uDir.order, v = shown->vDir.order;
    // With order 4 in u and 3 in v, the limit is 2 for u or both and 1 for v. Going from u to v
    // lowers a 2 to 1, and going back leaves it at 1.
    const int largest = (direction == IN_U ? u : direction == IN_V ? v : std::max(u, v)) - 2;
    const int continuity = std::clamp(VN_getTexedLong(dialog, CONTINUITY), 0, largest);
    VN_setSliderMinMaxf(dialog, CONTINUITY, 0, float(largest));
    char text[16];
    snprintf(text, sizeof text, "%d", continuity);
    VN_setTexed(dialog, CONTINUITY, text);
    snprintf(text, sizeof text, "C%d", continuity);
    VN_setItemTitle(dialog, CONTINUITY_LABEL, text);
}

// Starts at the place of the click: the new row or column crosses the clicked line there.
static void startAtPick(__VN_Dialog *dialog, int hit)
{
    // The hit test measures along the clicked line. On a line of constant u this is a value of v,
    // which is why the direction becomes IN_V below.
    int kind = VN_LINE_NONE, curve;
    double parameter = shown->uDir.start;
    VN_nurbsSrfIndHit(shown, hit, /*alongLine=*/1, &kind, &curve, &parameter);
    if (kind == VN_LINE_TRIM || kind == VN_LINE_PROJECTED) {
        displayStatusWarning(kind == VN_LINE_TRIM ? "No adding of rows on a trim curve."
                                                  : "No adding of rows on a projected curve.");
        // Falls back to a row at the start of v, as the parameter along a drawn curve belongs to
        // neither direction.
        kind = VN_LINE_CONSTANT_U;
        parameter = shown->vDir.start;
    }
    direction = kind == VN_LINE_CONSTANT_U ? IN_V : IN_U;
    if (direction == IN_V)
        vn_parameterSliderSet(dialog, shown->vDir, parameter, V);
    else
        vn_parameterSliderSet(dialog, shown->uDir, parameter, U);
}

// Runs one of two dialogs: the one for a click starts at the picked place and has no continuity
// setting, the other starts in the middle with the last direction.
void VN_nurbsSrfAddRowCol(__VN_Model *model, int hit, int atPick)
{
    const bool isSurface = model->type == VN_MODELTYPE_NURBS_SURFACE && model->definition;
    __VN_Dialog *dialog =
        isSurface ? VN_dialogOpen(atPick ? int(dialogs::add_row_or_column::DIALOG) : DIALOG) : nullptr;
    if (!dialog)
        return;

    // Taken before the surface is highlighted, so that the backup doesn't contain the mark.
    vn_FormerShapes former(model);
    shown = static_cast<VN_NurbsSrf *>(model->definition);
    shown->highlighted = 1;
    vn_parameterSliderSet(dialog, shown->uDir, (shown->uDir.start + shown->uDir.end) / 2, U);
    vn_parameterSliderSet(dialog, shown->vDir, (shown->vDir.start + shown->vDir.end) / 2, V);
    if (atPick)
        startAtPick(dialog, hit);
    // Needed even though direction is already set, because it also updates the buttons and greys
    // the fields.
    chooseDirection(dialog, direction);
    constexpr int smoothest = 1000; // more than any order allows, so that one knot is inserted
    if (!atPick) {
        VN_setTexed(dialog, CONTINUITY, "1000");
        showContinuity(dialog);
    }
    // Installed after both fields have been filled, since the callback reads the two of them
    // together.
    for (const int text : {U, V})
        dialog->item(text).refresh = showLines;
    dialog->ownWindow = 1;
    VN_dialogDraw(dialog);
    showLines(dialog);

    int item;
    while ((item = vn_dialogGetItem(dialog)) != DONE && item != CANCEL) {
        if (item >= DIRECTIONS && item <= DIRECTIONS + int(IN_BOTH)) {
            chooseDirection(dialog, item - DIRECTIONS);
            if (!atPick)
                showContinuity(dialog);
            showLines(dialog);
        } else if (item >= CONTINUITY && !atPick) {
            showContinuity(dialog);
        } else if (item == INSERT) {
            const int continuity = atPick ? smoothest : VN_getTexedLong(dialog, CONTINUITY);
            // Both values are read before the first insertion, which may replace the surface that
            // shown points to.
            const double u = vn_parameterSliderGet(dialog, shown->uDir, U),
                         v = vn_parameterSliderGet(dialog, shown->vDir, V);
            // IN_BOTH passes both tests and inserts in u first, then in v.
            if (direction != IN_V)
                vn_subdivideNurbsSurface(model, u, VN_PARAMETER_U, continuity);
            if (direction != IN_U)
                vn_subdivideNurbsSurface(model, v, VN_PARAMETER_V, continuity);
            shown = static_cast<VN_NurbsSrf *>(model->definition); // may have been replaced by a deformation
            // A replaced definition doesn't carry the mark by itself.
            shown->highlighted = 1;
        }
    }
    // The callbacks are removed before shown becomes null, as they dereference it.
    for (const int text : {U, V})
        dialog->item(text).refresh = nullptr;
    // The mark is taken off before finish, because a restore replaces this definition.
    shown->highlighted = 0;
    shown = nullptr;
    VN_dialogClose(dialog);
    former.finish(item == CANCEL);
}
