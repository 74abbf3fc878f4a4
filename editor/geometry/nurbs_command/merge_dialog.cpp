// Merges two NURBS curves, or two surfaces at picked borders, into a new one. The views show it while the user chooses
// how they are joined.

#include <algorithm>
#include <cmath>

#include "core/construction/surface_of_curves.h"
#include "core/deform/point_remap.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "dialogs/merge_nurbs.h"
#include "editor/geometry/curve_pick.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/geometry/nurbs_command/parameter_slider.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/module.h"

namespace
{
using enum dialogs::merge_nurbs::Item; // each way to merge has the number of its item

// Three knot intervals around the joint, or the three parameters of a blend. The same type also
// carries their upper limits.
struct Values {
    double first, middle, last;
};

// Copies of the two shapes in the world. The end of the first one is joined to the start of the second
template <class Shape, class Pointer>
struct Pair {
    // The pair owns the copies, so they can be turned and reversed without touching the models.
    Pointer a, b;
    // The direction in which the shapes are joined: the only one of a curve, and u of a surface.
    static const VN_NurbsDir &along(const Shape &shape);
    Shape *join(int method, Values values) const;
};
using CurvePair = Pair<__VN_NurbsCrv, vn_NurbsCrvPtr>;
using SurfacePair = Pair<VN_NurbsSrf, vn_NurbsSrfPtr>;
} // namespace

template <>
const VN_NurbsDir &CurvePair::along(const __VN_NurbsCrv &curve)
{
    return curve.dir;
}
template <>
const VN_NurbsDir &SurfacePair::along(const VN_NurbsSrf &srf)
{
    return srf.uDir;
}

// LINEAR takes just the middle value and JOIN none. MERGE and MERGE_BY_ALL share the last call and
// differ in the values they are given.
template <>
__VN_NurbsCrv *CurvePair::join(int method, Values values) const
{
    return method == LINEAR  ? VN_nurbsCrvMergeLinear(a.get(), b.get(), values.middle)
           : method == JOIN  ? VN_nurbsCrvMergeJoin(a.get(), b.get())
           : method == BLEND ? VN_nurbsCrvBlend(a.get(), b.get(), values.first, values.middle, values.last)
                             : VN_nurbsCrvMerge(a.get(), b.get(), values.first, values.middle, values.last);
}
// Surfaces are joined along u, so the picked borders must already lie at the u end of a and the u
// start of b.
template <>
VN_NurbsSrf *SurfacePair::join(int method, Values values) const
{
    return method == LINEAR  ? VN_nurbsSrfMergeLinear(a.get(), b.get(), values.middle)
           : method == JOIN  ? VN_nurbsSrfMergeJoin(a.get(), b.get())
           : method == BLEND ? VN_nurbsSrfBlend(a.get(), b.get(), values.first, values.middle, values.last)
                             : VN_nurbsSrfMerge(a.get(), b.get(), values.first, values.middle, values.last);
}

// ---- Ways to merge

static bool isPossible(int method, int order)
{
    // Order 2 allows only LINEAR, order 3 also MERGE, order 4 every way, and higher orders LINEAR
    // and MERGE_BY_ALL.
    return method == LINEAR || (order == 3 && method == MERGE) || order == 4 ||
           (order > 4 && method == MERGE_BY_ALL);
}

// Ensures that one knot interval isn't 0: for odd degrees the middle one, otherwise those at the ends.
static Values withoutZeroInterval(int method, int order, Values values)
{
    constexpr double least = 0.0001;
    if (method == LINEAR || method == MERGE)
        values.middle = std::max(values.middle, least);
    // With 0, 0, 0 typed, order 4 gives 0, 0.0001, 0 and order 5 gives 0.0001, 0, 0.0001. One
    // interval of at least 0.0001 is enough to leave the values as typed.
    if (method == MERGE_BY_ALL && values.first < least && values.middle < least && values.last < least) {
        if (order % 2 == 0)
            values.middle = least;
        else
            values.first = values.last = least;
    }
    return values;
}

static void greyValues(__VN_Dialog *dialog, int method, int order)
{
    // With MERGE_BY_ALL, order 4 offers all three values, order 5 only the ends and order 6 only
    // the middle. MERGE offers the middle. LINEAR and JOIN offer none, so LINEAR works with the
    // middle value that proposeValues wrote.
    const bool usesAll = method == BLEND || (method == MERGE_BY_ALL && order < 5);
    const bool usesEnds = usesAll || (method == MERGE_BY_ALL && order % 2 != 0),
               usesMiddle = usesAll || method == MERGE || (method == MERGE_BY_ALL && order % 2 == 0);
    for (int i = -1; i < 3; ++i) { // a label, the text, arrows and a slider
        VN_setStateGhost(dialog, FIRST_END + i, !usesEnds);
        VN_setStateGhost(dialog, MIDDLE + i, !usesMiddle);
        VN_setStateGhost(dialog, SECOND_END + i, !usesEnds);
    }
}

static void writeValue(__VN_Dialog *dialog, int item, double value)
{
    char text[32];
    snprintf(text, sizeof text, "%1.6f", value);
    VN_setTexed(dialog, item, text);
}

// Proposes the intervals and sets their limits.
static Values proposeValues(__VN_Dialog *dialog, int method, const VN_NurbsDir &a, const VN_NurbsDir &b)
{
    // Average length of a knot interval, taken from the end parameter: with end 8, 9 knots and
    // order 4 it is 8 / 4 = 2. The divisor is kept at 1 or more for short knot vectors.
    const auto span = [](const VN_NurbsDir &dir) {
        return dir.end / std::max(dir.noKnots - dir.order - 1, 1);
    };
    // Spans of 2 and 3 average 2.5 and give a range of 2. The lower limit of 1 keeps the sliders
    // usable when the spans are tiny.
    const double range = std::max(std::floor((span(a) + span(b)) / 2), 1.0);
    // The interval third from the end of a and its mirror image at the start of b. Both need at
    // least four knots, otherwise the index would leave the array; with 10 knots the first is
    // knots[7] - knots[6].
    const double end = a.noKnots > 3 ? a.knots[a.noKnots - 3] - a.knots[a.noKnots - 4] : 0,
                 start = b.noKnots > 3 ? b.knots[3] - b.knots[2] : 0;
    const double fraction = method == BLEND ? 0.25 : method == MERGE_BY_ALL ? 0.1 : 0;
    // A blend has a middle value between 0 and 1, whereas the other ways measure it in knot
    // intervals. With a range of 2, MERGE_BY_ALL proposes 0.2 and MERGE 0.5.
    const struct {
        int item;
        double value, limit;
    } fields[] = {{FIRST_END, end * fraction, range},
                  {MIDDLE,
                   method == BLEND          ? 0.5
                   : method == JOIN         ? 0
                   : method == MERGE_BY_ALL ? range / 10
                                            : range / 4,
                   method == BLEND ? 1 : range},
                  {SECOND_END, start * fraction, range}};
    for (const auto &[item, value, limit] : fields) {
        const float step = float(limit) / 10;
        VN_setSliderStepsFloat(dialog, item + 1, step, 2 * step, 5 * step);
        VN_setSliderMinMaxf(dialog, item, 0, float(limit));
        writeValue(dialog, item, value);
    }
    // These are the limits, not the proposed values. The caller clamps later input to them.
    return {fields[0].limit, fields[1].limit, fields[2].limit};
}

// ---- The dialog ----

static bool refuse(const char *line1, const char *line2)
{
    // Returns false so that canMerge can report the problem and leave in one statement.
    VN_dialogRequest(line1, line2, "", "Ok");
    return false;
}

static bool canMerge(const VN_NurbsDir &a, const VN_NurbsDir &b, bool isCurve)
{
    // The checks stop at the first failure, so the user sees one message at a time. For surfaces
    // they concern only the direction of the joint.
    if (a.closed || b.closed)
        return refuse(isCurve ? "Both curves must be open," : "Both surfaces must be open,",
                      "to perform a merge.");
    if (a.order != b.order)
        return refuse(isCurve ? "Both curves must have same degree," : "Both surfaces must have same degree,",
                      "to perform a merge.");
    // As many points as the order is enough: order 4 passes with 4 points.
    if (a.noPoints < a.order || b.noPoints < b.order)
        return refuse(isCurve ? "Both curves must have number" : "Both surfaces must have number",
                      "of points greater than degree + 1");
    return true;
}

// Returns the new model, or null if cancelled.
template <class Shape, class Pointer>
static __VN_Model *merge(const Pair<Shape, Pointer> &pair, VN_ModelType type)
{
    // Both are references into the copies of the pair, so the pair has to outlive the dialog.
    const VN_NurbsDir &a = pair.along(*pair.a), &b = pair.along(*pair.b);
    if (!canMerge(a, b, type == VN_MODELTYPE_NURBS_CURVE))
        return nullptr;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return nullptr;

    // Captured by reference in compute, which thus uses the limits of the latest choice. They are
    // zero until choose has run, and compute before that would clamp all the fields to 0.
    Values limits = {};
    const auto compute = [&](int method) -> void * {
        const auto readValue = [=](int item, double limit) {
            const double typed = VN_getTexedFloat(dialog, item), fitting = std::clamp(typed, 0.0, limit);
            // Written back only when out of range, so the field shows what is used: 5 with a limit
            // of 2 becomes 2.
            if (fitting != typed)
                writeValue(dialog, item, fitting);
            return fitting;
        };
        const Values typed = {readValue(FIRST_END, limits.first), readValue(MIDDLE, limits.middle),
                              readValue(SECOND_END, limits.last)};
        // The least interval is applied after reading and not written back, so a field can show 0
        // while 0.0001 is used.
        return pair.join(method, withoutZeroInterval(method, a.order, typed));
    };
    // The first choice has to be one that isPossible allows for the order, since its item would be
    // greyed otherwise.
    int method = a.order == 2 ? LINEAR : a.order == 3 ? MERGE : MERGE_BY_ALL;
    // Choosing a way, even the current one again, replaces typed values by new proposals, because
    // the fields change their meaning and limits with it.
    const auto choose = [&](int chosen) {
        method = chosen;
        for (int item = LINEAR; item <= BLEND; ++item) {
            VN_setStateItem(dialog, item, item == method);
            VN_setStateGhost(dialog, item, !isPossible(item, a.order));
        }
        greyValues(dialog, method, a.order);
        limits = proposeValues(dialog, method, a, b);
    };
    choose(method);
    VN_GrafList *list = vn_currentGrafList();
    // Remembered because the first preview unselects everything.
    __VN_GrafNode *selected = list->lastSelected, *node = nullptr;
    const auto show = [&] {
        void *merged = compute(method);
        // A failed join leaves the previous preview in the views.
        if (!merged)
            return;
        // The first result creates a node; later ones only replace its definition, so the scene
        // holds one merged model however often the values change.
        if (node) {
            VN_modelSubstituteIDefinition(vn_modelOf(node), /*index=*/0, merged);
            VN_modelTouchGeometry(vn_modelOf(node));
        } else {
            vn_unselectAll();
            node = VN_graflistAddData(list, VN_modelGetNode(merged, type, "smerge"), VN_GRAF_MODEL,
                                      VN_ADD_SELECTED);
        }
        vn_refreshUnderDialog();
    };
    dialog->ownWindow = 1;
    VN_dialogDraw(dialog);
    show();

    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL) {
        if (item >= LINEAR && item <= BLEND)
            choose(item);
        // Any event other than OK and CANCEL recomputes the shape, including a change of the way
        // to merge.
        show();
    }
    VN_dialogClose(dialog);
    // On Cancel without any preview the selection was never touched, so there is nothing to delete
    // or select again.
    if (item == OK || !node)
        return vn_modelOf(node);
    VN_graflistDeleteGrafnode(list, node);
    if (selected)
        VN_selectGrafnode(list, selected, VN_ONLY_NODE);
    return nullptr;
}

// Called after Cancel as well, with merged null: the warning is then left out but the scene is
// still checked.
static void finishMerge(const __VN_Model *first, const __VN_Model *second, const __VN_Model *merged)
{
    if (merged && (vn_modelHasNumberedData(first) || vn_modelHasNumberedData(second)))
        displayStatusWarning("Cannot copy clusters.");
    vn_checkScene();
}

void vn_dialogNurbsCrvMerge(__VN_Model *model)
{
    const __VN_Model *other;
    // Asks again after a pick of another type and ends at a NURBS curve or when the pick returns
    // null.
    do {
        other = VN_splineGet();
    } while (other && other->type != VN_MODELTYPE_NURBS_CURVE);
    // The pair is a temporary that lives until the whole expression is done, hence throughout the
    // dialog. Its copies are in world space, as the two models can have different matrices.
    if (other)
        finishMerge(
            model, other,
            merge(CurvePair{vn_worldNurbsCrv(model), vn_worldNurbsCrv(other)}, VN_MODELTYPE_NURBS_CURVE));
    VN_mdlStatusMessages();
}

// ---- Surfaces ----

// Reverses or swaps the directions of a surface, so that the picked border becomes `to`. A border at an end of V runs
// along U.
static void turnBorderTo(VN_NurbsSrf *srf, vn_NurbsBorder border, vn_NurbsBorder to)
{
    // For a border at the start of V that must become the end of U, V is reversed first and then
    // swapped with U. The reversal comes before the swap, so it refers to the old direction.
    const bool inV = border == VN_BORDER_V_START || border == VN_BORDER_V_END,
               isEnd = border == VN_BORDER_U_END || border == VN_BORDER_V_END;
    if (isEnd != (to == VN_BORDER_U_END))
        VN_nurbsSrfInverse(srf, !inV, inV);
    if (inV)
        VN_nurbsSrfSwapUV(srf);
}

// Undoes turnBorderTo for the first surface, whose border was brought to the end of U: same steps
// in opposite order, with a reversal only for borders that were at a start. The merged surface
// thus gets the directions of the first one.
static void turnBack(VN_NurbsSrf *srf, vn_NurbsBorder border)
{
    const bool inV = border == VN_BORDER_V_START || border == VN_BORDER_V_END;
    if (inV)
        VN_nurbsSrfSwapUV(srf);
    if (border == VN_BORDER_U_START || border == VN_BORDER_V_START)
        VN_nurbsSrfInverse(srf, !inV, inV);
}

// Reverses the border of the second surface if it runs against that of the first one, or the surface between them would
// cross itself.
static void turnToFit(const VN_NurbsSrf &first, VN_NurbsSrf *second)
{
    const auto parameterAt = [](const VN_NurbsDir &dir, double fraction) {
        return dir.start + fraction * (dir.end - dir.start);
    };
    // Eight steps give nine samples, as both ends are included.
    constexpr int steps = 8;
    const auto distanceFrom = [&](double start, bool isTurned) {
        double sum = 0;
        for (int i = 0; i <= steps; ++i) {
            const double fraction = double(i) / steps,
                         parameter = start + (isTurned ? 1 - fraction : fraction);
            // Wraps around a closed border: start 0.75 and fraction 0.5 give 1.25, which becomes
            // 0.25. A sum of exactly 1 stays at the end.
            const double other = parameterAt(second->vDir, parameter > 1 ? parameter - 1 : parameter);
            sum += length(VN_nurbsSrfValue(second, second->uDir.start, other) -
                          VN_nurbsSrfValue(&first, first.uDir.end, parameterAt(first.vDir, fraction)));
        }
        return sum;
    };
    const bool isRound = first.vDir.closed && second->vDir.closed; // closed borders can start anywhere
    // The shifted start serves only to judge the sense fairly; the surface is reversed if need be,
    // but its start isn't moved.
    const auto distance = [&](bool isTurned) {
        double least = distanceFrom(0, isTurned);
        for (int i = 1; isRound && i < steps; ++i)
            least = std::min(least, distanceFrom(double(i) / steps, isTurned));
        return least;
    };
    constexpr double clearlyShorter = 0.9999; // if both ways are about equally good, nothing is reversed
    // Sums of 99.995 turned and 100 unturned leave the surface alone, because the limit is 99.99;
    // a turned sum of 90 reverses it.
    if (distance(true) < clearlyShorter * distance(false))
        VN_nurbsSrfInverse(second, /*inU=*/0, /*inV=*/1);
}

static vn_NurbsSrfPtr worldSurface(const __VN_Model *model)
{
    // Works on a copy, since the steps before merging reverse and swap directions.
    vn_NurbsSrfPtr copy(VN_nurbsSrfCopy(static_cast<const VN_NurbsSrf *>(model->definition)));
    VN_nurbsSrfApplyMatrix(copy.get(), model->latdep->gmat);
    return copy;
}

void vn_dialogBlendNurbsSrf(__VN_Model *first, vn_NurbsBorder ofFirst, __VN_Model *second,
                            vn_NurbsBorder ofSecond)
{
    const SurfacePair pair = {worldSurface(first), worldSurface(second)};
    if (pair.a->noTrims || pair.b->noTrims)
        displayStatusWarning("Trim curves ignored when merging trimmed surfaces");
    turnBorderTo(pair.a.get(), ofFirst, VN_BORDER_U_END);
    turnBorderTo(pair.b.get(), ofSecond, VN_BORDER_U_START);
    // Needs both borders in place, so it follows the two turns. The surfaces are made compatible
    // in v only after this last reversal, which can still change the v direction of the second
    // one.
    turnToFit(*pair.a, pair.b.get());
    VN_NurbsSrf *both[] = {pair.a.get(), pair.b.get()};
    VN_nurbsSrfMakeCompatible(both, /*count=*/2, VN_NURBS_V);
    __VN_Model *merged = merge(pair, VN_MODELTYPE_NURBS_SURFACE);
    if (merged) {
        turnBack(static_cast<VN_NurbsSrf *>(merged->definition), ofFirst);
        // Needed again because turnBack changed the definition after the preview was made.
        VN_modelTouchGeometry(merged);
        vn_copyLooks(vn_looksOf(first), merged, VN_LOOKS_BY_CORNERS);
    }
    finishMerge(first, second, merged);
}
