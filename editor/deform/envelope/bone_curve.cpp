// Sets how bones swell as their joints bend: by a spline that the user picks, or by numbers.

#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <array>
#include <vector>

#include "core/deform/envelope.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/geometry/spline.h"
#include "core/kinematics/actor_command.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "dialogs/joint_deformation_curve.h"
#include "draw/interface_colours.h"
#include "editor/deform/envelope.h"
#include "editor/deform/envelope/selection.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// inner: the curve of the side towards which the joint bends
static envdefcrv &curveOf(const __VN_Model *joint, bool inner)
{
    return inner ? joint->envInfo->innerSwelling : joint->envInfo->outerSwelling;
}

// Call this after each change to a curve. The update starts at the root of the joint's chain, so
// one call is enough even when several joints of that chain were edited.
static void showSwelling(__VN_Model *joint)
{
    vn_envelopRecordsChanged();
    VN_envelopHierUpdate(VN_skeChainRoot(joint));
    vn_refreshContents();
}

// ---- By a spline

static constexpr int SAMPLES = 100;
using Table = std::array<VN_Fcoor2D, SAMPLES>; // x increases; y is between 0 and 1

// Samples the spline into the table. Returns null, or why the spline can't be used.
static const char *sampleSpline(VN_Spline *spline, Table *table)
{
    const char *invalid = "Invalid curve for this operation";
    if (spline->closed)
        return "The curve must not be closed";
    const int segments = VN_splineNbSegment(spline);
    if (segments < 1)
        return "The curve must have at least two points";

    // In splines of the other types, the first and last keys aren't on the curve.
    const bool passesEnds = spline->type == VN_SPLINETYPE_LINEAR || spline->type == VN_SPLINETYPE_BEZIER;
    // With 5 keys, a Bezier spline runs from key 0 to key 4, while the other types run from key 1
    // to key 3.
    const int first = passesEnds ? 0 : 1, last = spline->nbKey - 1 - first;
    // The ends may be drawn in either order: start is the smaller x, and dividing by the width
    // makes x run from 0 to 1.
    const float a = spline->keys[first].position.x, b = spline->keys[last].position.x;
    const float start = std::min(a, b), width = fabsf(b - a);
    // The negated test also rejects NaN. A width of zero would make the division below fail.
    if (!(width > 0))
        return invalid;

    float low = INFINITY, high = -INFINITY;
    for (int i = 0; i < SAMPLES; ++i) {
        VN_Vector point;
        // Dividing by SAMPLES - 1 puts the last sample exactly on the end of the spline. With 3
        // segments, sample 0 is at 0, sample 33 at 1 and sample 99 at 3.
        VN_splineValue(spline, float(segments) * float(i) / float(SAMPLES - 1), &point);
        if (fabsf(point.z) > 0.0001f)
            return "The curve must lie in the XY plane";
        (*table)[i] = {(point.x - start) / width, point.y};
        low = std::min(low, point.y);
        high = std::max(high, point.y);
    }
    // A flat curve has no height that could be scaled to the range 0 to 1.
    if (!(high - low > 0.0001f))
        return invalid;

    // A curve drawn from right to left is turned round. Comparing the first two samples is enough
    // here, because the loop below checks all the others.
    if ((*table)[1].x <= (*table)[0].x)
        std::reverse(table->begin(), table->end());
    // Heights are scaled by the range found above: if low is 2 and high is 6, a y of 3 becomes
    // 0.25. The lowest sample therefore becomes 0 and the highest 1.
    for (int i = 0; i < SAMPLES; ++i) {
        if (i > 0 && !((*table)[i].x > (*table)[i - 1].x))
            return invalid; // the curve turns back
        (*table)[i].y = ((*table)[i].y - low) / (high - low);
    }
    return nullptr;
}

// The samples go into a local table first, so a spline that is refused leaves the curve as it was.
static const char *setFromSpline(envdefcrv *curve, VN_Spline *spline)
{
    Table table;
    if (const char *why = sampleSpline(spline, &table))
        return why;
    // A buffer from an earlier pick is reused, since its size is always the same. It holds x and y
    // by turns, which is how drawGraph reads it.
    if (!curve->points)
        curve->points = static_cast<float *>(VN_malloc(sizeof table));
    if (curve->points)
        memcpy(curve->points, table.data(), sizeof table);
    // An amplitude of 1 appears as 100 in the dialog, so the curve starts at its full height.
    curve->swellAmplitude = 1;
    return nullptr;
}

// The left button picks a spline for the selected joint, and the middle button removes the picked
// one. Other buttons do nothing.
void vn_envelopGetDefCrv(VN_Event *event, int inner)
{
    const __VN_GrafNode *node = vn_actorSelected();
    if (!node)
        return;
    __VN_Model *joint = vn_modelOf(node);
    if (joint->type != VN_MODELTYPE_JOINT)
        return displayStatusWarning("A joint must be selected.");
    if (!joint->envInfo)
        return displayStatusWarning("The joint must be a part of a skeleton");

    // This must be a reference, because the branches below change the joint's own record.
    envdefcrv &curve = curveOf(joint, inner);
    if (event->code == gl::LEFTMOUSE) {
        const char *noCurve = "You must pick a curve";
        __VN_GrafNode *picked = vn_pickCurve(static_cast<__VN_Grafport *>(event->data));
        const __VN_Model *model = vn_modelOf(picked);
        if (!model || model->type != VN_MODELTYPE_SPLINE || !model->data)
            return displayStatusWarning(noCurve);
        VN_foolDisplay(vn_currentGrafList(), /*bothBuffers=*/1, /*highlight=*/2, picked);
        if (const char *why = setFromSpline(&curve, static_cast<VN_Spline *>(model->data[model->curdef]))) {
            // Redraws because the picked spline was highlighted above and this path never gets to
            // showSwelling.
            vn_refreshContents();
            return displayStatusWarning(why);
        }
    } else if (event->code == gl::MIDDLEMOUSE) {
        // If no curve was picked, the typed numbers are left alone. The pointer must become null
        // after the free, since setFromSpline and the dialog take any other value for a valid
        // table.
        if (curve.points) {
            free(curve.points);
            curve.points = nullptr;
            curve.swellAmplitude = 0;
            curve.mode = 0;
        }
    } else {
        return;
    }
    showSwelling(joint);
    VN_displayStatusMessage("Done");
}

// ---- By numbers

namespace
{
using enum dialogs::joint_deformation_curve::Item;

// The area of a graph, in pixels
struct GraphArea {
    int left, bottom, width, height;

    // Adding 0.5 before floorf rounds to the nearest pixel, below zero too, where a plain cast
    // would round towards zero. With left 20 and width 80, 25 percent gives pixel 40.
    int x(float percent) const { return left + int(floorf(percent * 0.01f * float(width) + 0.5f)); }
    int y(float percent) const { return bottom + int(floorf(percent * 0.01f * float(height) + 0.5f)); }
};
} // namespace

// Kept outside the functions because the drawing callbacks receive only the dialog. It points into
// the joint's own buffer and is set only while askCurve runs.
static const float *drawnTable; // samples of the picked curve in the dialog; null: none

static void drawLabel(int x, int y, const char *text)
{
    gl::cmov2i(x, y);
    gl::charstr(text);
}

// Draws the range on the bone and above it the picked curve, at the height that it will have.
static int drawGraph(__VN_Dialog *dialog)
{
    const VN_Scroll &item = dialog->item(GRAPH);
    const int width = item.x2 - item.x1, height = item.y2 - item.y1;
    // Leaves a tenth of the item free on each side for the labels: an item 200 pixels wide gets a
    // graph 160 wide that begins at 20.
    const GraphArea area = {item.x1 + width / 10, item.y1 + height / 10, width - width / 5,
                            height - height / 5};
    const float start = VN_getTexedFloat(dialog, START), end = VN_getTexedFloat(dialog, END);
    const float amplitude = VN_getTexedFloat(dialog, AMPLITUDE);

    const vn_DialogDrawing drawing(&item);
    gl::color(VN_popupBackgrnd);
    gl::rectf(float(item.x1 + 1), float(item.y1 + 1), float(item.x2 - 1), float(item.y2 - 1));
    gl::color(VN_popupText);
    gl::move2i(area.x(100), area.y(0));
    gl::draw2i(area.x(0), area.y(0));
    gl::draw2i(area.x(0), area.y(100));
    drawLabel(area.x(0) - 15, area.y(0) - 15, "0");
    drawLabel(area.x(100) - 15, area.y(0) - 15, "100");
    drawLabel(area.x(0) - 30, area.y(100) - 10, "100");
    for (const float mark : {start, end})
        gl::rectf(float(area.x(mark) - 2), float(area.y(0) - 2), float(area.x(mark) + 2),
                  float(area.y(0) + 2));

    for (int i = 0; drawnTable && i < SAMPLES; ++i) {
        // The table's x spans the range from start to end. With start 20 and end 60, an x of 0.5
        // is drawn at 40 percent.
        const int x = area.x(start + drawnTable[2 * i] * (end - start));
        // An amplitude above 100 can lift the curve past the top of the item, so its height is cut
        // off there.
        const int y = std::min(area.y(drawnTable[2 * i + 1] * amplitude), item.y2 - 1);
        i == 0 ? gl::move2i(x, y) : gl::draw2i(x, y);
    }
    return 1;
}

// If the start is moved behind the end, the end follows.
static int startChanged(__VN_Dialog *dialog)
{
    // Equal values may stay in the fields, as typedCurve moves them apart later. The text is
    // copied rather than the number, so the end reads just as the start was typed.
    if (VN_getTexedFloat(dialog, START) > VN_getTexedFloat(dialog, END))
        VN_setTexed(dialog, END, vn_typedText(dialog, START).c_str());
    return drawGraph(dialog);
}

// The mirror of startChanged: an end moved before the start pulls the start along.
static int endChanged(__VN_Dialog *dialog)
{
    if (VN_getTexedFloat(dialog, START) > VN_getTexedFloat(dialog, END))
        VN_setTexed(dialog, START, vn_typedText(dialog, END).c_str());
    return drawGraph(dialog);
}

// Amplitude and factor matter only with a picked curve or a profile other than 0. The two items
// that follow AMPLITUDE are ghosted together with it.
static void ghostUnused(__VN_Dialog *dialog, int profile)
{
    for (const int item : {int(AMPLITUDE), AMPLITUDE + 1, AMPLITUDE + 2, int(FACTOR)})
        VN_setStateGhost(dialog, item, !drawnTable && profile == 0);
}

static void chooseProfile(__VN_Dialog *dialog, int item, void *data)
{
    auto *profile = static_cast<vn_Choice *>(data);
    const int former = profile->chosen;
    if (!profile->handleClick(dialog, item) || profile->chosen == former)
        return;
    ghostUnused(dialog, profile->chosen);
    // Each change to another profile than 0 replaces the typed amplitude with 100. Clicking the
    // current profile again returns above and keeps it.
    if (profile->chosen != 0)
        vn_showNumber(dialog, AMPLITUDE, 100);
}

static envdefcrv typedCurve(__VN_Dialog *dialog, int profile)
{
    constexpr float least = 0.001f;
    envdefcrv curve = {};
    // Keeps the start below the end: if both are typed as 50, the start becomes 49.999. The
    // result's points stay null, so the caller must fill them in.
    const float end = std::clamp(VN_getTexedFloat(dialog, END), least, 100.0f);
    const float start = std::min(VN_getTexedFloat(dialog, START), end - least);
    curve.mode = profile;
    curve.swellStart = start * 0.01f;
    curve.swellEnd = end * 0.01f;
    curve.swellAmplitude = VN_getTexedFloat(dialog, AMPLITUDE) * 0.01f;
    curve.swellFactor = VN_getTexedFloat(dialog, FACTOR);
    return curve;
}

// Returns false if cancelled.
static bool askCurve(envdefcrv *curve)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;

    // One table serves to fill the fields, attach their callbacks and detach them again. The
    // factor has no callback because the graph doesn't show it.
    const struct {
        int item;
        float value;
        VN_DialogFunc changed;
    } fields[] = {{START, curve->swellStart * 100, startChanged},
                  {END, curve->swellEnd * 100, endChanged},
                  {AMPLITUDE, curve->swellAmplitude * 100, drawGraph},
                  {FACTOR, curve->swellFactor, nullptr}};
    for (const auto &field : fields)
        vn_showNumber(dialog, field.item, double(field.value));
    // Must be set before ghostUnused and the first drawing, as both read it.
    drawnTable = curve->points;
    vn_Choice profile = {PROFILE, 3, std::clamp(int(curve->mode), 0, 2)};
    profile.show(dialog);
    for (int i = 0; i < profile.count; ++i) // a picked curve replaces the built-in profiles
        VN_setStateGhost(dialog, PROFILE + i, drawnTable != nullptr);
    ghostUnused(dialog, profile.chosen);

    dialog->changeHook = drawGraph;
    for (const auto &field : fields)
        dialog->item(field.item).refresh = field.changed;
    const bool isAccepted = vn_askDialog(dialog, OK, CANCEL, chooseProfile, &profile);
    dialog->changeHook = nullptr;
    for (const auto &field : fields)
        dialog->item(field.item).refresh = nullptr;
    // The buffer belongs to a joint and can be freed by a later command, so the pointer isn't
    // kept.
    drawnTable = nullptr;
    if (isAccepted)
        *curve = typedCurve(dialog, profile.chosen);
    return isAccepted;
}

void vn_envelopDefCrvPrm(int inner)
{
    const __VN_GrafNode *node = vn_actorSelected();
    const std::vector<__VN_Model *> joints = node ? vn_jointsToEdit(node) : std::vector<__VN_Model *>();
    if (joints.empty())
        return;
    // The dialog shows the first joint's values and works on a copy, so cancelling changes no
    // joint.
    envdefcrv edited = curveOf(joints.front(), inner);
    if (!askCurve(&edited))
        return;
    for (const __VN_Model *joint : joints) {
        envdefcrv &curve = curveOf(joint, inner);
        // Each joint keeps its own table. If the pointer were copied, two joints would share one
        // buffer and it could be freed twice.
        edited.points = curve.points;
        curve = edited;
    }
    showSwelling(joints.front());
}
