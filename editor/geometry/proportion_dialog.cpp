// The settings of proportional editing. The profile is edited in a graph: it starts at the dragged point, which other
// points follow completely, and ends at the distance beyond which they don't move.

#include <algorithm>
#include <string>

#include "core/deform/proportion.h"
#include "core/dialog/dialog.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/proportional_modelling.h"
#include "draw/interface_colours.h"
#include "editor/geometry/proportion_dialog.h"
#include "editor/model/transform/step.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/menu/commands.h"
#include "platform/gl/gl.h"

// Holds the switch of proportional editing and runs the dialog that changes its settings. The
// dialog works on the copy in edited: dragging, presets and the limit change its curve at once,
// and drawGraph shows it. Only OK with a usable curve copies it back to vn_proportion and turns
// the switch on; Cancel leaves both as they were. The profile holds three pairs of distance and
// weight, the two control points and the end; the start is fixed at distance 0 and weight 1. The
// distances are absolute, so they must be scaled whenever the limit changes.
int32_t VN_editProp;

// The menu toggle and the dialog both go through here, so that the mark of the command can't
// differ from the switch.
static void setProportional(bool on)
{
    VN_editProp = on;
    vn_markCommand("edit in proportion", on);
}

void vn_proportionalToggle()
{
    setProportional(!VN_editProp);
    // With the initial distance, no other point of a primitive follows, which would look like a fault.
    if (VN_editProp && !vn_proportion.byRows)
        vn_printMessage(VN_SEVERITY_MESSAGE, "Points closer than %g follow: see its settings.",
                        double(vn_proportion.limit));
}

// ---- The graph ----

namespace
{
using enum dialogs::proportional_modelling::Item;

// In pixels, in the same coordinates as the area of the dialog item.
struct GraphPoint {
    int x, y;
};

// Converts between the profile and pixels. It refers to the item's area without copying it, so it
// mustn't outlive the dialog.
struct Graph {
    const VN_Scroll &area;
    float limit;

    // A tenth is left free on each side: an area 200 wide has margins of 20 and a graph of 160.
    int marginX() const { return (area.x2 - area.x1) / 10; }
    int marginY() const { return (area.y2 - area.y1) / 10; }
    int width() const { return area.x2 - area.x1 - 2 * marginX(); }
    int height() const { return area.y2 - area.y1 - 2 * marginY(); }
    // With x1 = 100, a width of 160, a margin of 20 and a limit of 2, distance 0.5 lands at 100 +
    // 20 + 40 = 160.
    GraphPoint pointAt(float distance, float weight) const
    {
        return {area.x1 + marginX() + int(distance / limit * float(width())),
                area.y1 + marginY() + int(weight * float(height()))};
    }
    // The inverse of pointAt: 160 gives 40 / 160 * 2 = 0.5 again. Nothing is clamped, so a pixel
    // left of the graph gives a negative distance.
    float distance(int x) const { return float(x - area.x1 - marginX()) / float(width()) * limit; }
    float weight(int y) const { return float(y - area.y1 - marginY()) / float(height()); }
};
} // namespace

// Shared by the functions below, since drawGraph serves as a hook that gets only the dialog.
static VN_ProportionSettings edited;

// Evaluates the profile, a Bezier curve. axis 0: distance, 1: weight; t: from 0 to 1
static float profileAt(int axis, float t)
{
    const float *p = edited.profile, s = 1 - t;
    const float start = axis ? 1.f : 0.f;
    // With the first preset and t = 0.5, the weight is 0.125 + 0.250 + 0.125 + 0, about 0.5, and
    // the distance is about half the limit, so this preset is nearly a straight line.
    return s * s * s * start + 3 * s * s * t * p[axis] + 3 * s * t * t * p[2 + axis] +
           t * t * t * p[4 + axis];
}

static Graph graphOf(__VN_Dialog *dialog)
{
    return {dialog->item(GRAPH), edited.limit};
}

static void drawLine(GraphPoint from, GraphPoint to)
{
    gl::move2i(from.x, from.y);
    gl::draw2i(to.x, to.y);
}

static int drawGraph(__VN_Dialog *dialog)
{
    const Graph graph = graphOf(dialog);
    // A named object, so that it lasts until the function returns and spans all the drawing below.
    const vn_DialogDrawing drawing(&graph.area);
    vn_dialogFill(VN_dialogBack, graph.area.x1 + 1, graph.area.y1 + 1, graph.area.x2 - 1, graph.area.y2 - 1);
    vn_dialogColour(VN_dialogDark);
    const GraphPoint origin = graph.pointAt(/*distance=*/0, /*weight=*/0),
                     top = graph.pointAt(/*distance=*/0, /*weight=*/1),
                     end = graph.pointAt(edited.limit, /*weight=*/0);
    drawLine(origin, end);
    drawLine(origin, top);
    const auto write = [](int x, int y, const char *text) {
        gl::cmov2i(x, y);
        gl::charstr(text);
    };
    write(top.x - 30, top.y + 10, "Proportion");
    write(top.x - 30, top.y - 10, "1.0");
    write(top.x - 30, origin.y - 15, "0.0");
    write(end.x - 20, end.y - 15, "limit");

    // The curve begins at t = 0, which is the fixed start, so the loop can begin with 1. Its 99
    // lines end at t = 99 / 99 = 1, exactly on the last handle.
    GraphPoint last = top;
    for (int i = 1; i < 100; ++i) {
        const float t = float(i) / 99;
        const GraphPoint next = graph.pointAt(profileAt(/*axis=*/0, t), profileAt(/*axis=*/1, t));
        drawLine(last, next);
        last = next;
    }
    const float *p = edited.profile;
    // The fixed start gets a square too, though dragHandle doesn't offer it.
    const GraphPoint handles[] = {top, graph.pointAt(p[0], p[1]), graph.pointAt(p[2], p[3]),
                                  graph.pointAt(p[4], p[5])};
    for (const GraphPoint &handle : handles)
        vn_dialogFill(VN_dialogDark, handle.x - 2, handle.y - 2, handle.x + 2, handle.y + 2);
    vn_dialogColour(VN_dialogDark);
    // Each control point is joined to the end of the curve that it pulls on.
    drawLine(handles[0], handles[1]);
    drawLine(handles[2], handles[3]);
    return 1;
}

// Drags a handle of the curve. The end of the curve can only be moved up and down.
static void dragHandle(__VN_Dialog *dialog)
{
    const Graph graph = graphOf(dialog);
    // A handle is caught if it is less than 50 squared pixels away: 7 pixels to the side (49) is
    // near enough, 5 across and 5 up (50) is not. If none is caught, handle stays -1 and the loop
    // below never starts.
    int x, y, nearest = 50, handle = -1; // nearest: a squared distance in pixels
    VN_getMouse(&x, &y);
    for (int i = 0; i < 3; ++i) {
        const GraphPoint point = graph.pointAt(edited.profile[2 * i], edited.profile[2 * i + 1]);
        const int distance = (point.x - x) * (point.x - x) + (point.y - y) * (point.y - y);
        if (distance < nearest) {
            nearest = distance;
            handle = i;
        }
    }
    for (GraphPoint last = {x, y}; handle >= 0 && vn_heldButtons().any();) {
        VN_getMouse(&x, &y);
        // While the mouse rests, the loop waits for the display instead of redrawing the same
        // graph.
        if (x == last.x && y == last.y) {
            gl::gsync();
            continue;
        }
        last = {x, y};
        // Handle 2 is the end of the curve, whose distance must remain equal to edited.limit.
        if (handle < 2)
            edited.profile[2 * handle] = graph.distance(x);
        edited.profile[2 * handle + 1] = graph.weight(y);
        drawGraph(dialog);
    }
}

// Returns whether each distance has a single weight.
static bool isProfile()
{
    // Compares neighbouring samples of the distance; equal ones pass. Control points at 2 and -1
    // times the limit fail: the distance is 0.70 of the limit a third of the way along and 0.30 at
    // two thirds.
    for (int i = 1; i < 100; ++i)
        if (profileAt(/*axis=*/0, float(i) / 99) < profileAt(/*axis=*/0, float(i - 1) / 99))
            return false;
    return true;
}

// The x values are fractions of the limit, the y values weights. The end returns to weight 0, even
// if it was dragged up before.
static void setProfile(float x1, float y1, float x2, float y2)
{
    const float limit = edited.limit, profile[] = {x1 * limit, y1, x2 * limit, y2, limit, 0};
    std::copy_n(profile, 6, edited.profile);
}

// ---- The dialog ----

// Changes the distance at which the profile ends. The curve keeps its shape.
static void readLimit(__VN_Dialog *dialog)
{
    float limit = VN_getTexedFloat(dialog, LIMIT);
    // Written with ! so that a NaN is replaced too. The limit is a divisor here and in the graph,
    // so it must not be 0. The field is rewritten to show the value that is used.
    if (!(limit >= 0.0001f)) {
        limit = 0.01f;
        VN_setTexed(dialog, LIMIT, "0.010000");
    }
    // Must come before edited.limit changes, as it needs the old one: from limit 2 to 3, a
    // distance of 0.5 becomes 0.75. The weights at the odd indexes stay.
    for (const int x : {0, 2, 4})
        edited.profile[x] *= limit / edited.limit;
    edited.limit = limit;
}

static void greyGrid(__VN_Dialog *dialog)
{
    for (const int item : {RECTANGLE, ELLIPSE, HALF_LABEL, HALF_U, HALF_U_ARROWS, U_LABEL, HALF_V,
                           HALF_V_ARROWS, V_LABEL, U_POINTS, V_POINTS})
        VN_setStateGhost(dialog, item, !vn_itemIsOn(dialog, GRID));
}

void vn_dialogProportional()
{
    using enum dialogs::proportional_modelling::Item;
    // Two control points each, as x1, y1, x2, y2 for setProfile.
    static constexpr float presets[][4] = {
        {0.333f, 0.666f, 0.666f, 0.333f}, {0.13f, 0.5f, 0.15f, 0}, {0.29f, 1, 0.36f, 0}};
    edited = vn_proportion;
    // The fields point into edited. Two buttons on one variable form a choice, where the last
    // number is the value each stands for. The limit isn't among them, because a change must also
    // scale the curve.
    const vn_RecordField fields[] = {{RECTANGLE, &edited.elliptic, VN_CHOICE, 0},
                                     {ELLIPSE, &edited.elliptic, VN_CHOICE, 1},
                                     {CONNECTED, &edited.connected},
                                     {WORLD, &edited.inWorld, VN_CHOICE, 1},
                                     {MODEL, &edited.inWorld, VN_CHOICE, 0},
                                     {GRID, &edited.byRows},
                                     {HALF_U, &edited.nbU},
                                     {HALF_V, &edited.nbV},
                                     {TAGGED_ONLY, &edited.taggedOnly}};
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    vn_recordShow(dialog, fields);
    VN_setTexed(dialog, LIMIT, std::to_string(edited.limit).c_str());
    greyGrid(dialog);
    dialog->changeHook = drawGraph;
    VN_dialogDraw(dialog);

    int item = 0;
    while (item != CANCEL) {
        item = VN_dialogGetEvent(dialog);
        // Also on OK, so that a limit typed just before it counts, and before isProfile judges the
        // curve.
        if (item == LIMIT || item == OK)
            readLimit(dialog);
        if (item == GRAPH)
            dragHandle(dialog);
        // The preset buttons must have three consecutive numbers, in the order of the table.
        if (item >= PRESETS && item < PRESETS + 3) {
            const float *preset = presets[item - PRESETS];
            setProfile(preset[0], preset[1], preset[2], preset[3]);
        }
        if (item == OK && isProfile())
            break;
        // Reached only if the curve turns back: the dialog then stays open with the user's curve,
        // to be corrected.
        if (item == OK)
            VN_dialogRequest("The curve should always", "be increasing.", " ", "Ok");
        vn_recordClick(dialog, fields, item);
        greyGrid(dialog);
        if (item == OK)
            VN_dialogDraw(dialog);
        else
            drawGraph(dialog);
    }
    if (item == OK) {
        vn_recordStore(dialog, fields);
        // After vn_recordStore, which would otherwise put back a typed 0 or negative count.
        edited.nbU = std::max(edited.nbU, 1);
        edited.nbV = std::max(edited.nbV, 1);
        vn_proportion = edited;
        setProportional(true);
    }
    // The hook is taken off before the dialog is closed, so that it can't be called for a closed
    // dialog.
    dialog->changeHook = nullptr;
    VN_dialogClose(dialog);
}
