// Deletes picked or tagged points; patches and NURBS surfaces lose whole rows.

#include <algorithm>
#include <functional>
#include <vector>

#include "core/deform/point_remap.h"
#include "core/dialog/dialog.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/delete_row_or_column.h"
#include "draw/overlay.h"
#include "editor/geometry/mesh_command.h"
#include "editor/model/commands.h"
#include "editor/model/point_edit.h"
#include "editor/model/point_edit/picked_point.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/module.h"
#include "editor/ui/status.h"

// ---- Rows ----

namespace
{
// The values matter: they are added to the DIRECTIONS item to find the radio button, and are
// passed as they are to the functions that delete rows.
enum Direction : int { ROW, COLUMN }; // of equal V, of equal U

// Rows and columns of a patch or NURBS surface, which number their points differently
struct Rows {
    vn_PickedPoint point;

    // Null stands for a NURBS surface throughout Rows, so a Rows may only be made for a point of
    // one of these two types.
    VN_Patch *patch() const
    {
        return point.type == VN_MODELTYPE_PATCH ? static_cast<VN_Patch *>(point.geometry) : nullptr;
    }
    VN_NurbsSrf *surface() const { return static_cast<VN_NurbsSrf *>(point.geometry); }
    // A patch numbers its points along V first, a surface along U first. With 4 points in that
    // first direction, number 9 lies on row 9 % 4 = 1 and column 9 / 4 = 2 of a patch, but on row
    // 2 and column 1 of a surface.
    int rowOf(int number, Direction direction) const
    {
        if (const VN_Patch *p = patch())
            return direction == ROW ? number % p->vNbPoints : number / p->vNbPoints;
        return direction == ROW ? number / surface()->uDir.noPoints : number % surface()->uDir.noPoints;
    }
    // The inverse of rowOf: gives the first point on a row, since the delete functions take a
    // point and not a row. With 4 points along V, column 3 of a patch starts at point 12.
    int pointOn(int row, Direction direction) const
    {
        if (const VN_Patch *p = patch())
            return direction == ROW ? row : row * p->vNbPoints;
        return direction == ROW ? row * surface()->uDir.noPoints : row;
    }
    // Rows have equal V, so there are as many of them as there are points along V, and as many
    // columns as points along U.
    int count(Direction direction) const
    {
        if (const VN_Patch *p = patch())
            return direction == ROW ? p->vNbPoints : p->uNbPoints;
        return direction == ROW ? surface()->vDir.noPoints : surface()->uDir.noPoints;
    }
    void show(Direction direction, bool on) const;
};
} // namespace

// Also carries the choice from askForDirection to deleteRows. It keeps the last radio button
// pressed even if the user then cancels.
static Direction lastDirection = ROW; // proposed in the next dialog

void Rows::show(Direction direction, bool on) const
{
    // The highlight of a patch lives in global variables, that of a surface in the surface itself.
    if (patch()) {
        VN_patchDelPoint = on;
        VN_mdlGrafnode = point.node;
        VN_patchDirection = direction;
        VN_patchRow = rowOf(point.index, direction);
        // Clears the second and third rows, which askForBezierRows fills in later. A row of the
        // other direction would otherwise stay marked.
        VN_patchRow2 = VN_patchRow3 = -1;
    } else {
        surface()->showPickedRow = on;
        surface()->pickDirection = direction;
        surface()->pickedRow = rowOf(point.index, direction);
    }
}

// Returns false if the user cancels.
static bool askForDirection(const Rows &rows)
{
    using enum dialogs::delete_row_or_column::Item;
    const int radios[] = {DIRECTIONS, DIRECTIONS + 1};
    const bool accepted = vn_runDialog(
        DIALOG,
        [&](__VN_Dialog *dialog) {
            VN_setTitle(dialog, rows.patch() ? "Patch Delete Row/Column" : "NURBS Delete Row/Column");
            vn_chooseRadio(dialog, radios, DIRECTIONS + int(lastDirection));
            rows.show(lastDirection, /*on=*/true);
        },
        [&](__VN_Dialog *dialog, int item) {
            vn_chooseRadio(dialog, radios, item);
            lastDirection = item == DIRECTIONS ? ROW : COLUMN;
            rows.show(lastDirection, /*on=*/true);
        },
        [](__VN_Dialog *) {});
    // After OK the highlight stays on, so that the first row can be seen while the user picks the
    // others. deleteRows turns it off.
    if (!accepted)
        rows.show(lastDirection, /*on=*/false);
    return accepted;
}

// In a Bezier direction, two handles lie between two keys, so the user picks three rows to delete together. Returns
// none if the user cancels.
static std::vector<int> askForBezierRows(const Rows &rows, Direction direction)
{
    // The row of the clicked point is the first of the three, so two more picks are needed. The
    // rows are returned in the order of picking.
    std::vector<int> chosen = {rows.rowOf(rows.point.index, direction)};
    vn_warnUser("Delete 3 BEZIER rows to maintain patch integrity.");
    VN_statusDisplayMouse("Delete point", "Delete point", "Cancel");
    while (chosen.size() < 3) {
        VN_statusDisplayMessage(chosen.size() == 1 ? "Choose another row... 2 more."
                                                   : "Choose another row... 1 more.",
                                VN_SEVERITY_MODE);
        const VN_Event *event = vn_nextPick();
        if (!event)
            return {};
        vn_PickedPoint picked;
        if (!vn_pickPoint(static_cast<__VN_Grafport *>(event->data), event->x, event->y, /*onlyTagged=*/false,
                          &picked))
            continue;
        // A real row is never negative, so -1 can stand for a point of another object. A click
        // that hits no point doesn't get this far and simply asks again.
        const int row = picked.node == rows.point.node ? rows.rowOf(picked.index, direction) : -1;
        if (row < 0) {
            vn_warnUser("You must choose a row on the same patch.");
        } else if (std::count(chosen.begin(), chosen.end(), row)) {
            // A row given twice would cost a neighbour its place: once row 6 is gone, the old row
            // 7 has number 6 and would be deleted next.
            vn_warnUser("You can't choose the same row.");
        } else {
            chosen.push_back(row);
            (chosen.size() == 2 ? VN_patchRow2 : VN_patchRow3) = row;
        }
    }
    return chosen;
}

static void deleteRows(const Rows &rows)
{
    if (!askForDirection(rows))
        return;
    const Direction direction = lastDirection;
    std::vector<int> numbers = {rows.rowOf(rows.point.index, direction)};
    const VN_Patch *patch = rows.patch();
    // Rows follow each other along V, so deleting a row depends on the V type, and deleting a
    // column on the U type.
    if (patch && (direction == ROW ? patch->vType : patch->uType) == VN_SPLINETYPE_BEZIER) {
        // Three rows go at a time, so 7 rows become 4, which is still a whole segment, while 4
        // would leave a single row.
        if (rows.count(direction) < 5) { // a single segment has 4
            // An empty list means refused or cancelled. The function goes on instead of returning
            // here, so that the highlight and the status messages are still put back below.
            numbers.clear();
            vn_warnUser("Cannot delete more rows.");
        } else {
            numbers = askForBezierRows(rows, direction);
        }
    } else if (!patch) {
        const int order = direction == ROW ? rows.surface()->vDir.order : rows.surface()->uDir.order;
        // One row is deleted, and at least as many as the order must remain: with order 4, a
        // surface of 5 rows can lose one, a surface of 4 can't.
        if (rows.count(direction) <= order) {
            numbers.clear();
            vn_printMessage(VN_SEVERITY_WARNING, "The number of points in %c must be at least %d.",
                            direction == ROW ? 'V' : 'U', order);
        }
    }
    // Done while the geometry is still whole, because show() works out the row from the index of a
    // point that is about to be deleted.
    rows.show(direction, /*on=*/false);
    VN_mdlStatusMessages();
    if (numbers.empty())
        return;

    std::sort(numbers.rbegin(), numbers.rend()); // highest first, so that the remaining numbers stay valid
    // Created only when there is something to delete, and once for all the rows.
    const vn_HistoryStep step;
    for (const int number : numbers) {
        // Deleting rows doesn't change the length of a row, which is the factor in pointOn, so the
        // numbers further down still lead to the right points.
        const int point = rows.pointOn(number, direction);
        vn_changeDefinitions(rows.point.node, [&](void *geometry) {
            const int isDeleted =
                patch ? VN_patchDeleteRow(static_cast<VN_Patch *>(geometry), point, direction, VN_gblIndex)
                      : VN_nurbsSrfDeleteRow(static_cast<VN_NurbsSrf *>(geometry), point, direction);
            if (!isDeleted)
                VN_statusDisplayMessage("Error with Delete Point", VN_SEVERITY_WARNING);
        });
    }
}

// ---- One point ----

void vn_mdlDeletePoint(VN_Event *event)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    vn_PickedPoint picked;
    if (!vn_pickPoint(view, event->x, event->y, /*onlyTagged=*/false, &picked))
        return;
    // Comes before the switch, because the type is that of the model and not of the lattice.
    if (picked.lattice) {
        VN_dialogRequest("You can't change the geometry", "of an object", "that has a lattice.", "Ok");
        return;
    }
    switch (picked.type) {
    case VN_MODELTYPE_PATCH:
    case VN_MODELTYPE_NURBS_SURFACE:
        deleteRows({picked});
        break;
    case VN_MODELTYPE_SPLINE:
        // Takes the index, which counts keys, and not the number, which counts three for each key.
        // Clicking a handle thus deletes the key it belongs to.
        vn_changeDefinitions(picked.node, [&](void *geometry) {
            VN_splineDeletePoint(static_cast<VN_Spline *>(geometry), picked.index);
        });
        break;
    case VN_MODELTYPE_FACE:
        vn_changeDefinitions(picked.node, [&](void *geometry) {
            VN_faceDeletePoint(static_cast<VN_Face *>(geometry), picked.number);
        });
        break;
    case VN_MODELTYPE_NURBS_CURVE:
        vn_changeDefinitions(picked.node, [&](void *geometry) {
            VN_nurbsCrvDeletePoint(static_cast<__VN_NurbsCrv *>(geometry), picked.index);
        });
        break;
    default:
        // The mesh command gets the click and not the picked point. The pick above only makes sure
        // that a point was hit and that it has no lattice.
        VN_rmvVrtFromMesh(view, event->x, event->y);
    }
}

// ---- What is tagged or selected ----

// Returns how many definitions of the model lost points.
static int deleteFrom(__VN_GrafNode *node, bool tagged)
{
    int deletedCount = 0;
    const VN_ModelType type = vn_modelOf(node)->type;
    vn_changeDefinitions(node, [&](void *geometry) {
        // The last branch takes whatever is left for a NURBS curve, so callers must keep patches
        // and surfaces away. Only the mesh function is told whether tagged or selected parts are
        // meant.
        deletedCount +=
            type == VN_MODELTYPE_MESH ? VN_meshDeletePolygonSelected(static_cast<VN_Mesh *>(geometry), tagged)
            : type == VN_MODELTYPE_FACE   ? VN_faceDeleteSelection(static_cast<VN_Face *>(geometry))
            : type == VN_MODELTYPE_SPLINE ? VN_splineDeleteSelection(static_cast<VN_Spline *>(geometry))
                                          : VN_crvDeleteTagPoints(static_cast<__VN_NurbsCrv *>(geometry));
    });
    return deletedCount;
}

void VN_mdlDeleteSelection(int target, int expected)
{
    // Points are deleted only if the target is the expected one. Otherwise the command applies to
    // the selected objects as a whole.
    if (target != expected) {
        VN_deleteSelection(/*noQuestions=*/0);
        return;
    }
    const bool tagged = target == VN_MANIP_TAG;
    const vn_HistoryStep step;
    bool isFound = false;
    int deletedCount = 0;
    for (__VN_GrafNode *node : vn_selectedModels(VN_WALK_ALL)) {
        __VN_Model *model = vn_modelOf(node);
        if (tagged && !VN_objectIsTagged(model))
            continue;
        // Set before the type is known, so a patch or surface gets its own warning and not also
        // the one about missing tagged points at the end.
        isFound = true;
        switch (model->type) {
        case VN_MODELTYPE_PATCH:
            vn_warnUser("Tagged points on a patch cannot be deleted");
            break;
        case VN_MODELTYPE_NURBS_SURFACE:
            vn_warnUser("Tagged points on a surface cannot be deleted");
            break;
        case VN_MODELTYPE_MESH:
            if (const int polygons = deleteFrom(node, tagged))
                deletedCount += polygons;
            else
                vn_warnUser("There are no tagged polygons...");
            break;
        case VN_MODELTYPE_FACE:
        case VN_MODELTYPE_SPLINE:
        case VN_MODELTYPE_NURBS_CURVE:
            deletedCount += deleteFrom(node, tagged);
            break;
        default:
            break;
        }
    }
    if (!isFound)
        vn_warnUser("There are no tagged points...");
}
