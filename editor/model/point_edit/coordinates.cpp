// The dialog that shows and edits the coordinates of a point

#include <algorithm>
#include <string>

#include "core/deform/lattice.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/model/control_points.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scene_valid.h"
#include "core/model/transform/edited_points.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/matrix.h"
#include "core/system/temporary_value.h"
#include "dialogs/point_coordinates.h"
#include "draw/overlay.h"
#include "editor/info_dialog.h"
#include "editor/model/point_edit.h"
#include "editor/model/point_edit/picked_point.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"

namespace
{
using enum dialogs::point_coordinates::Item;

// Holds the state of one open dialog. run() waits for an item, lets apply() or step() work on the
// point or switches inWorld, and then show() rewrites the fields from the point. Numbers that were
// typed but not applied are therefore dropped by NEXT, PREVIOUS and a switch between model and
// world.
struct Editor {
    __VN_Dialog *dialog;
    vn_PickedPoint point;
    bool inWorld = false;
    // Read back from the fields by show() instead of being copied from the position, so it holds
    // the rounded numbers that apply() can compare exactly with a later typed().
    VN_Vector shown = {}; // as the dialog shows the coordinates

    VN_Vector shownPosition() const; // in the model or in the world, as the user chose
    VN_Vector typed() const;
    void show();
    void apply();
    void step(int direction);
    void run();
};
} // namespace

static const char *kindOf(const vn_PickedPoint &point)
{
    if (point.lattice)
        return "LATTICE";
    switch (point.type) {
    case VN_MODELTYPE_MESH:
        return "POLYGON";
    case VN_MODELTYPE_PATCH:
        return "PATCH";
    case VN_MODELTYPE_FACE:
        return "FACE";
    case VN_MODELTYPE_SPLINE:
        return "SPLINE";
    case VN_MODELTYPE_NURBS_CURVE:
        return "NURBS Curve";
    default:
        return "NURBS Surface";
    }
}

// Returns the control point of a NURBS curve or surface. Null: the point has no weight.
static VN_NurbsPoint *weighted(const vn_PickedPoint &point)
{
    // The index of a lattice point counts through the lattice, so it must not be used on the
    // control points of the NURBS geometry.
    if (point.lattice)
        return nullptr;
    return point.curve ? &point.curve->points[point.index]
           : point.type == VN_MODELTYPE_NURBS_SURFACE
               ? &static_cast<VN_NurbsSrf *>(point.geometry)->points[point.index]
               : nullptr;
}

static int countOf(const vn_PickedPoint &point)
{
    // Counts in the units of point.index: a 3 x 4 x 2 lattice has 24 points, and a spline has
    // nbKey keys, not three numbers for each key.
    return point.lattice  ? int(point.lattice->nx) * point.lattice->ny * point.lattice->nz
           : point.spline ? point.spline->nbKey
           : point.curve  ? point.curve->dir.noPoints
                          : vn_nbControlPoints(point.geometry, point.type);
}

static void showNumber(__VN_Dialog *dialog, int item, double value)
{
    char text[64];
    snprintf(text, sizeof text, "%7.5f", value);
    VN_setTexed(dialog, item, text);
}

VN_Vector Editor::shownPosition() const
{
    VN_Vector position = vn_pickedPosition(point);
    if (inWorld)
        VN_vectorMultiplyMatrix(&position, point.model->gmat, &position, /*count=*/1);
    return position;
}

VN_Vector Editor::typed() const
{
    return {VN_getTexedFloat(dialog, X), VN_getTexedFloat(dialog, X + 1), VN_getTexedFloat(dialog, X + 2)};
}

void Editor::show()
{
    const VN_Vector position = shownPosition();
    showNumber(dialog, X, position.x);
    showNumber(dialog, X + 1, position.y);
    showNumber(dialog, X + 2, position.z);
    // Has to come after the three coordinates are written, because it reads the same fields.
    shown = typed();
    const VN_NurbsPoint *control = weighted(point);
    showNumber(dialog, W, control ? control->w : 1);
    VN_setStateGhost(dialog, W, !control);
    VN_setItemTitle(dialog, NUMBER, std::to_string(point.index).c_str());
    VN_setItemTitle(dialog, COUNT, std::to_string(countOf(point)).c_str());
    VN_setStateItem(dialog, IN_MODEL, !inWorld);
    VN_setStateItem(dialog, IN_WORLD, inWorld);
    VN_mdlPnt = point.number;
}

void Editor::apply()
{
    // Starts from the full precision, in the space that the dialog shows. If x is 1.234567 and
    // appears as 1.23457, editing only y leaves x at 1.234567.
    VN_Vector position = shownPosition();
    const VN_Vector wanted = typed();
    // What the user hasn't changed isn't rounded to the digits of the dialog.
    for (int axis = 0; axis < 3; ++axis)
        if ((&wanted.x)[axis] != (&shown.x)[axis])
            (&position.x)[axis] = (&wanted.x)[axis];
    if (inWorld) {
        float toModel[4][4];
        vn_worldToPlacement(point.model->gmat, toModel);
        VN_vectorMultiplyMatrix(&position, toModel, &position, /*count=*/1);
    }
    if (VN_NurbsPoint *control = weighted(point)) {
        const double weight = VN_getTexedFloat(dialog, W);
        // The negated test also rejects NaN, besides zero and negative weights. It returns before
        // the move, so a wrong weight leaves the typed coordinates unapplied as well.
        if (!(weight > 0)) {
            vn_warnUser("wrong w value");
            return;
        }
        control->w = weight; // the position is set again below
    }
    vn_movePicked(point, position);
    vn_pointsSettled(point.model, /*ofLattice=*/point.lattice != nullptr);
    VN_modelTouchGeometry(point.model);
}

// Goes to the next or previous point. A key of a spline counts three numbers; after the last point comes the first.
void Editor::step(int direction)
{
    // Adding count keeps the left side of % from going negative. With 8 points, going back from
    // index 0 gives (0 - 1 + 8) % 8 = 7, and the number of a spline point grows by 7 * 3 = 21.
    const int count = countOf(point), next = (point.index + direction + count) % count;
    vn_pickedPoint(point.node, point.number + (next - point.index) * (point.spline ? 3 : 1), &point);
}

void Editor::run()
{
    const TemporaryValue isShown(VN_mdlDragPoint, 1);
    show();
    VN_dialogDraw(dialog);

    int item = 0;
    // OK applies and ends the loop, APPLY keeps the dialog open. CANCEL only ends the loop: what
    // an earlier APPLY changed stays changed.
    while (item != OK && item != CANCEL) {
        item = VN_dialogGetEvent(dialog);
        if (item == OK || item == APPLY)
            apply();
        else if (item == NEXT || item == PREVIOUS)
            step(item == NEXT ? 1 : -1);
        else if (item == IN_MODEL || item == IN_WORLD)
            inWorld = item == IN_WORLD;
        else
            continue;
        show();
    }
}

void vn_editPointCoordinates(VN_Event *event)
{
    vn_PickedPoint picked;
    if (!vn_pickPoint(static_cast<__VN_Grafport *>(event->data), event->x, event->y, /*onlyTagged=*/false,
                      &picked))
        return;
    const vn_HistoryStep step;
    // Saved once, before either dialog opens, and not again for each APPLY or for the points
    // reached with NEXT and PREVIOUS.
    vn_savePointsForUndo(picked.node);
    if (picked.spline && picked.spline->type == VN_SPLINETYPE_BEZIER) {
        VN_dialogBezierInfo(picked.node, picked.number);
        return;
    }

    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    VN_mdlGrafnode = picked.node;
    // Handle 1 is the key itself, 0 and 2 are the handles beside it, so the dialog edits the key.
    picked.handle = 1;
    Editor editor = {dialog, picked};
    VN_setItemTitle(dialog, KIND, kindOf(picked));
    VN_setItemTitle(dialog, NAME, picked.model->name ? picked.model->name : "");
    editor.run();
    VN_dialogClose(dialog);
    vn_checkScene();
}
