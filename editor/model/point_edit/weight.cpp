// Dragging changes the weights of NURBS points. Their positions stay the same.

#include <algorithm>
#include <vector>

#include "core/geometry/nurbs.h"
#include "core/model/control_points.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/model/transform/edited_points.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "draw/overlay.h"
#include "editor/model/point_edit.h"
#include "editor/model/point_edit/picked_point.h"
#include "editor/model/transform/step.h"
#include "editor/ui/event.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// The least weight that a drag can set. It stays above zero because setWeight divides by the old
// weight, and positions are found by dividing by it too.
static constexpr double LEAST = 0.001;

namespace
{
// `point` refers to the model's own array, which must stay where it is during the drag. `former`
// is the weight at the start; each pass calculates from it and not from the last result.
struct WeightedPoint {
    VN_NurbsPoint *point;
    double former;
};
} // namespace

// Scales the stored coordinates by the same factor as the weight, so their quotient stays. With x
// = 6 and w = 2 the point lies at 3; weight 4 doubles x to 12, and 12 / 4 is 3 again. The old
// weight must not be zero.
static void setWeight(VN_NurbsPoint *point, double weight)
{
    const double change = weight / point->w;
    point->x *= change;
    point->y *= change;
    point->z *= change;
    point->w = weight;
}

// Returns the model's control points that have weights: the picked one, or all tagged ones.
static std::vector<WeightedPoint> pointsOf(const vn_PickedPoint &picked, int tagged)
{
    // Stays empty for a lattice, and for geometry whose first run isn't rational. `number`
    // continues from run to run to match `picked.control`: after a run of four points, index 1 of
    // the next run has number 5.
    std::vector<WeightedPoint> points;
    vn_PointRun run;
    int number = 0;
    for (int i = 0; !picked.lattice && vn_pointRun(picked.geometry, picked.type, i, &run) && run.rational;
         ++i)
        for (int index = 0; index < run.count; ++index, ++number)
            if (tagged ? vn_isTagged(run, index) : number == picked.control) {
                // The cast relies on rational runs being made of VN_NurbsPoint.
                auto *point = reinterpret_cast<VN_NurbsPoint *>(vn_pointAt(run, index));
                points.push_back({point, point->w});
            }
    return points;
}

// How much a pixel changes the weight, depending on the button
static double rateOf(const HeldButtons &held)
{
    // Ten pixels change the weight by 0.01, 0.5 or 10. If several buttons are held, the left one
    // counts before the middle one.
    return held.left ? 0.001 : held.middle ? 0.05 : 1;
}

// Returns before the undo step is opened if there is nothing to edit. Otherwise it saves the
// points, changes them for as long as a button is held, and settles the geometry once at the end.
void vn_nurbsEditWeight(VN_Event *event, int tagged)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list || list->multiSelect) {
        VN_systemNotice("To edit NURBS weight, ", "you must be in single selection mode.", "");
        return;
    }
    auto *view = static_cast<__VN_Grafport *>(event->data);
    vn_PickedPoint picked;
    // For tagged points, number 0 just serves to fill in the model and its geometry; pointsOf then
    // goes by the tags. If nothing is found, the record may be incomplete and must not reach
    // pointsOf.
    const bool isFound = tagged ? vn_pickedPoint(list->lastSelected, /*number=*/0, &picked)
                                : vn_pickPoint(view, event->x, event->y, /*onlyTagged=*/false, &picked);
    const std::vector<WeightedPoint> points =
        isFound ? pointsOf(picked, tagged) : std::vector<WeightedPoint>();
    if (points.empty()) {
        vn_warnUser(tagged ? "Tagged points must be on a NURBS object."
                           : "Picked point must be on a NURBS object.");
        return;
    }

    const vn_HistoryStep step;
    // Has to come before the first setWeight, so that the former weights are the ones saved.
    vn_savePointsForUndo(picked.node);
    VN_mdlGrafnode = picked.node;
    VN_mdlPnt = tagged ? -1 : picked.number;
    const int all = VN_modelIsMaster(VN_modelRoot(picked.model)) ? VN_REFRESH_ALL : 0;
    // Can be dereferenced because `points` isn't empty here.
    const double highest =
        std::max_element(points.begin(), points.end(), [](const WeightedPoint &a, const WeightedPoint &b) {
            return a.former < b.former;
        })->former;
    {
        const TemporaryValue isShown(VN_mdlDragPoint, 1);
        const Dragging dragging(view);
        // The running total since the start, limited by the highest weight. Former weights 1 and 3
        // let it fall to -2.999, where both points have 0.001. Dragging back by 2.5 makes it
        // -0.499 and gives 0.501 and 2.501, so the difference between the points returns.
        double change = 0;
        int lastX = event->x, lastY = event->y;
        for (HeldButtons held = vn_heldButtons(); held.any(); held = vn_heldButtons()) {
            const int x = int(gl::getvaluator(VN_coordx)), y = int(gl::getvaluator(VN_coordy));
            // Without motion there is nothing to recalculate or redraw, so the pass just waits in
            // gsync.
            if (x == lastX && y == lastY) {
                gl::gsync();
                continue;
            }
            // Stops when even the highest weight has reached the minimum.
            change = std::max(change + (x - lastX + y - lastY) * rateOf(held), LEAST - highest);
            lastX = x;
            lastY = y;
            for (const WeightedPoint &one : points)
                setWeight(one.point, std::max(one.former + change, LEAST));
            const bool isLeast = highest + change <= LEAST;
            if (tagged)
                vn_printMessage(VN_SEVERITY_MODE, "Weight increment: %+5.3f%s", change,
                                isLeast ? "   WARNING: Min. value reached" : "");
            else
                vn_printMessage(VN_SEVERITY_MODE, "Current weight: %5.3f%s", points[0].point->w,
                                isLeast ? "   WARNING: Minimum value reached" : "");
            vn_editedPointsMoved(picked.geometry, picked.type);
            VN_modelTouchGeometry(picked.model);
            vn_refreshForStep(VN_REFRESH_GHOSTED | all);
        }
    }
    // Runs after the block has ended the drag state, and also if the pointer never moved.
    vn_pointsSettled(picked.model);
    VN_modelTouchGeometry(picked.model);
    vn_checkScene();
}
