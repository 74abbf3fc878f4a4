// Intersects a spline with a plane across an axis. The result is a list of points, or a new spline with keys there.

#include <algorithm>
#include <stdlib.h>

#include "core/deform/cluster.h"
#include "core/deform/point_remap.h"
#include "core/geometry/spline.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/matrix.h"
#include "core/system/progress.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/textlist.h"
#include "core/system/vector_operators.h"
#include "dialogs/intersection_points.h"
#include "dialogs/plane_intersection.h"
#include "editor/info_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/module.h"

// Cuts the selected spline with a plane at a given position on the X, Y or Z axis.
// VN_intersectionInfo() checks the selection, asks for the plane, and works on a copy of the curve
// moved into the world. It then either lists the points in a dialog or turns the copy into a new
// model, which gets the clusters of the source. The chosen axis and position are kept in static
// variables, which askForPlane() sets before the cut reads them.
static __VN_Model *selectedSpline()
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return nullptr;
    if (list->multiSelect) {
        VN_systemNotice("To make intersection,", "you must be in single selection mode.", "");
        return nullptr;
    }
    __VN_Model *model = vn_modelOf(list->lastSelected);
    if (model && model->type == VN_MODELTYPE_SPLINE && model->definition)
        return model;
    displayStatusWarning(model && model->type == VN_MODELTYPE_NURBS_CURVE
                             ? "NURBS intersection are not supported in this version."
                             : "A curve must be selected.");
    return nullptr;
}

// The user's last answers. The dialog's fields keep the positions, and this is the one of the chosen plane.
static int crossedAxis = VN_CROSS_Z; // VN_CrossedAxis
static float planePosition;

// The axis changes with each click, so it is remembered even if the dialog is then cancelled,
// while the position is read only on acceptance. Axis, radio button and field share one offset:
// offset 2 means FIRST_PLANE + 2 and FIRST_VALUE + 2.
static bool askForPlane()
{
    using enum dialogs::plane_intersection::Item;
    static constexpr int planes[] = {FIRST_PLANE, FIRST_PLANE + 1, FIRST_PLANE + 2};
    return vn_runDialog(
        DIALOG, [](__VN_Dialog *dialog) { vn_chooseRadio(dialog, planes, FIRST_PLANE + crossedAxis); },
        [](__VN_Dialog *dialog, int item) {
            if (item < FIRST_PLANE || item > FIRST_PLANE + 2)
                return;
            crossedAxis = item - FIRST_PLANE;
            vn_chooseRadio(dialog, planes, item);
        },
        [](__VN_Dialog *dialog) { planePosition = VN_getTexedFloat(dialog, FIRST_VALUE + crossedAxis); });
}

static void showList(VN_IntersectionList *intersections)
{
    using enum dialogs::intersection_points::Item;
    if (__VN_Dialog *dialog = VN_dialogOpen(DIALOG)) {
        VN_setTexview(dialog, LIST, intersections->count, intersections->entries);
        VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
        while (VN_dialogGetEvent(dialog) != OK) {
        }
        // The view was given the entries themselves, which the caller frees after this, so they
        // are taken out first.
        VN_setTexview(dialog, LIST, 0, nullptr);
        VN_dialogClose(dialog);
    }
}

// Frees the text of each entry, then the array, then the list. Null is accepted, as when no
// intersection was found.
static void release(VN_IntersectionList *intersections)
{
    for (int i = 0; intersections && i < intersections->count; ++i)
        free(intersections->entries[i].text);
    if (intersections)
        free(intersections->entries);
    free(intersections);
}

// Gives the clusters of the source to the new spline, which has the same keys, with others between them.
static void copyClusters(__VN_Model *source, __VN_Model *made)
{
    const auto &from = *static_cast<const VN_Spline *>(source->definition);
    const auto &to = *static_cast<const VN_Spline *>(made->data[0]);
    VN_klusterListAssignToModel(
        made, VN_modelklusterListDuplicate(source, /*applyMatrix=*/0, /*makesElement=*/1, /*withAnim=*/1));
    int *newIndexes = VN_indexModifAllocate(source, VN_IMODIF_REMOVED); // by the source's keys
    if (!newIndexes)
        return;
    // Both splines have their keys in the same order, so each search starts behind the last match.
    // Two keys at one place thus get different new indexes. With one key inserted between the
    // first two, the old keys 0, 1, 2 become 0, 2, 3. A key without a match keeps its initial
    // entry and doesn't move the start.
    int next = 0;
    for (int i = 0; i < from.nbKey; ++i) {
        VN_Vector position;
        // The new spline was made from world positions, so the source's keys must be taken there
        // before comparing.
        VN_vectorMultiplyMatrix(&from.keys[i].position, source->gmat, &position, /*count=*/1);
        // The tolerance grows with the distance from the origin, as float errors do: 0.0001 up to
        // a length of 1, and 0.05 at a length of 500.
        for (int j = next; j < to.nbKey; ++j)
            if (length(to.keys[j].position - position) < 1e-4f * std::max(1.0f, length(position))) {
                newIndexes[i] = j;
                next = j + 1;
                break;
            }
    }
    VN_indexModifPropagate(made, &newIndexes, /*withClusterElements=*/1);
}

// Returns 0 if there is no usable spline or the dialog was cancelled, and 1 once the work has
// begun, even if nothing was found.
int VN_intersectionInfo(int insert)
{
    __VN_Model *source = selectedSpline();
    if (!source || !askForPlane())
        return 0;

    vn_statusWork("Making intersection, please wait...");
    // The copy is moved, converted and cut, so the source keeps its definition.
    VN_Spline *curve = VN_splineCopy(static_cast<VN_Spline *>(source->definition));
    if (!curve)
        return 1;
    VN_splineMultiplyDefinition(curve, source->gmat); // the plane is in the world
    // New keys would bend these kinds of curves.
    if (insert && (curve->type == VN_SPLINETYPE_BSPLINE || curve->type == VN_SPLINETYPE_CARDINAL))
        if (VN_Spline *bezier = VN_splineConvertToBezier(curve)) {
            // The converted curve takes the place of the copy. If the conversion gives nothing,
            // the work goes on with the unconverted copy.
            VN_splineDispose(&curve);
            curve = bezier;
        }
    // Only the chosen axis gets the position, the others get 0. When inserting, this same curve
    // becomes the definition of the new model below.
    VN_IntersectionList *intersections = VN_intersectionPerform(
        curve, crossedAxis, crossedAxis == VN_CROSS_X ? planePosition : 0,
        crossedAxis == VN_CROSS_Y ? planePosition : 0, crossedAxis == VN_CROSS_Z ? planePosition : 0, insert);
    if (!intersections) {
        displayStatusWarning("No intersection found.");
    } else if (!insert) {
        showList(intersections);
    } else {
        __VN_Model *made = VN_modelAllocate("spline");
        VN_modelAddDefinition(made, VN_MODELTYPE_SPLINE, curve);
        // The model now holds the curve, so it must not be disposed of at the end.
        curve = nullptr;
        if (source->klusters)
            copyClusters(source, made);
        vn_unselectAll();
        if (__VN_GrafNode *node =
                VN_graflistAddData(vn_currentGrafList(), made, VN_GRAF_MODEL, VN_ADD_SELECTED))
            vn_grafnodeSaveHistoryAdd(node);
        VN_clusterModelUpdate(made);
        vn_checkScene();
    }
    release(intersections);
    if (curve)
        VN_splineDispose(&curve);
    VN_mdlStatusMessages();
    return 1;
}
