// Which groups and controls of the panel are lit, and the transformation mode, in which the mouse scales, rotates or
// moves the selection along one axis or all three. This mode is on while one of the groups 1 to 3 is lit.

#include <algorithm>

#include "core/system/event.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/keymode.h"

static void setControls(VN_Group *group, int state)
{
    for (int i = 0; i < group->count; ++i)
        group->controls[i].state = state;
}

static void redraw(VN_Group *group)
{
    vn_groupDraw(group, /*front=*/1);
    if (isTransformGroup(group->id))
        VN_refreshAllControls();
}

// ---- Lighting ----

static void activate(VN_Group *group, VN_Control *control, bool keep)
{
    const int state = keep ? VN_CONTROL_KEPT : VN_CONTROL_LIT;
    if (!control) {
        group->state = state;
        setControls(group, state);
    } else {
        control->state = state;
        if (!VN_template.transformOn && control->kind != VN_CONTROL_VALUE)
            group->state = VN_CONTROL_LIT;
        // This has to come after the test above: in a group with a single control, KEPT replaces
        // the LIT that may just have been set, so vn_groupDeactivateCanvas passes over the group.
        if (keep && group->count == 1)
            group->state = VN_CONTROL_KEPT;
    }
    redraw(group);
}

// Switches off one thing, the first match in panel order: a LIT group with all its controls, or a
// single LIT control in a group that is OFF. A KEPT group doesn't match, even if its controls are
// LIT as VN_buttonKeepHilite leaves them, so it survives this call.
void vn_groupDeactivateCanvas(VN_Canvas *canvas, int refresh)
{
    VN_Control *control = nullptr;
    VN_Group *group = findGroup(canvas, PanelOrder::FIRST, [&](VN_Group &each) {
        VN_Control *end = each.controls + each.count;
        // Controls count only while their group is OFF. In a LIT group control stays at end, which
        // is no valid control; that is why the group's own state has to be tested first below,
        // before control is written to.
        control = each.state == VN_CONTROL_OFF
                      ? std::find_if(each.controls, end,
                                     [](const VN_Control &c) { return c.state == VN_CONTROL_LIT; })
                      : end;
        return each.state == VN_CONTROL_LIT || control != end;
    });
    if (group && group->state == VN_CONTROL_LIT) {
        group->state = VN_CONTROL_OFF;
        setControls(group, VN_CONTROL_OFF);
    } else if (group) {
        control->state = VN_CONTROL_OFF;
    }
    if (group)
        vn_groupDraw(group, /*front=*/1);
    if (refresh)
        VN_refreshAllControls();
}

void VN_controlOff(VN_Event *, int refresh)
{
    vn_groupDeactivateCanvas(VN_activeCanvas, refresh);
}

static void setGroup(int id, int groupState, int controlState)
{
    // The search covers the active canvas. An id that isn't on its panel changes nothing.
    if (VN_Group *group = vn_groupFind(id)) {
        group->state = groupState;
        setControls(group, controlState);
        vn_groupDraw(group, /*front=*/1);
    }
}

void VN_buttonKeepHilite(int group)
{
    setGroup(group, VN_CONTROL_KEPT, VN_CONTROL_LIT);
}

void VN_buttonOff(int group)
{
    setGroup(group, VN_CONTROL_OFF, VN_CONTROL_OFF);
}

// ---- The transformation mode ----

void VN_superModeOff(int refresh)
{
    VN_Canvas *canvas = VN_activeCanvas;
    if (!canvas)
        return;
    // Remembered here because the fields are cleared below, while the mode box at the end still
    // depends on the former state. The group has to be switched off before transformGroup becomes
    // 0, or its id would be lost.
    const bool wasOn = canvas->transformOn != 0;
    if (wasOn)
        setGroup(canvas->transformGroup, VN_CONTROL_OFF, VN_CONTROL_OFF);
    canvas->transformOn = canvas->transformGroup = 0;
    std::fill(canvas->axes, canvas->axes + 3, 0);
    if (refresh)
        VN_refreshAllControls();
    if (refresh && wasOn)
        vn_statusDisplayModeBox(); // the upper row of the mode box belongs to the transformation
}

// Returns the axis that is on; -1: none or several
static int onlyAxis(const VN_Canvas *canvas)
{
    // This counts the axes that are off. With {0, 1, 0} two are off, so the index of the remaining
    // one, 1, is returned. {1, 1, 1} has none off and {0, 0, 0} has three, and both give -1.
    if (std::count(canvas->axes, canvas->axes + 3, 0) != 2)
        return -1;
    return int(std::find_if(canvas->axes, canvas->axes + 3, [](bool on) { return on; }) - canvas->axes);
}

// Returns false if a second click switches the transformation off. If only one axis is on, a click on the group
// switches to all three.
static bool staysOn(const VN_Canvas *canvas, const VN_Group *group, const VN_Control *control)
{
    if (!canvas->transformOn || canvas->transformGroup != group->id)
        return true;
    // With axis 1 on, a click on control 1 returns false, a click on control 2 returns true and so
    // changes the axis, and a click on the group returns true for all three. With all three on,
    // axis is -1: a click on any control narrows to it, and a click on the group returns false.
    const int axis = onlyAxis(canvas);
    return control ? axis != control->id : axis >= 0;
}

void VN_groupSelect(VN_Canvas *canvas, VN_Group *group, VN_Control *control)
{
    if (!canvas || !group)
        return;
    // An ordinary group doesn't touch transformOn or the axes, so the transformation mode stays on
    // while such a group is used.
    if (!isTransformGroup(group->id)) {
        vn_groupDeactivateCanvas(canvas, /*refresh=*/1);
        return activate(group, control, /*keep=*/false);
    }

    // This has to be asked before VN_superModeOff, which clears the group and the axes that the
    // answer depends on.
    const bool on = staysOn(canvas, group, control);
    if (canvas->transformOn)
        VN_superModeOff(/*refresh=*/1);
    if (!on)
        return;
    canvas->transformOn = 1;
    canvas->transformGroup = group->id;
    // A click on the group itself has no control and turns on all three axes. Otherwise the
    // control's id is the axis: id 2 gives {0, 0, 1}.
    for (int axis = 0; axis < 3; ++axis)
        canvas->axes[axis] = !control || control->id == axis;
    // The ordinary lighting has to go before the new one is set, since activate can leave the
    // group LIT, and this call would then switch it off again.
    vn_groupDeactivateCanvas(canvas, /*refresh=*/1);
    activate(group, control, /*keep=*/true);
}

// ---- Held keys ----

static VN_Group *groupInPanel(int id, int side)
{
    VN_Canvas *canvas = VN_activeCanvas;
    if (!canvas)
        return nullptr;
    // Side 0 means groups1 here, whereas zone 0 in vn_groupFindIt means groups2.
    VN_Group *groups = side == 0 ? canvas->groups1 : canvas->groups2;
    VN_Group *end = groups + (side == 0 ? canvas->groupCount1 : canvas->groupCount2);
    VN_Group *match = std::find_if(groups, end, [&](const VN_Group &group) { return group.id == id; });
    return match != end ? match : nullptr;
}

// Holding a key adds to KEPT and releasing it takes only that part away: KEPT becomes
// KEPT_AND_BY_KEY and then KEPT again. Any other state becomes BY_KEY and then OFF, so a LIT group
// isn't lit again after the release. Repeated calls with the same value of held change nothing
// more.
static void showHeld(VN_Group *group, bool held)
{
    if (held)
        group->state = group->state == VN_CONTROL_KEPT || group->state == VN_CONTROL_KEPT_AND_BY_KEY
                           ? VN_CONTROL_KEPT_AND_BY_KEY
                           : VN_CONTROL_BY_KEY;
    else
        group->state = group->state == VN_CONTROL_KEPT_AND_BY_KEY || group->state == VN_CONTROL_KEPT
                           ? VN_CONTROL_KEPT
                           : VN_CONTROL_OFF;
    if (group->count > 0)
        group->controls[0].state = group->state;
}

void VN_activeSupraMode(int group, int side)
{
    if (VN_Group *panelGroup = groupInPanel(group, side)) {
        showHeld(panelGroup, /*held=*/true);
        redraw(panelGroup);
    }
}

void VN_deactiveSupraMode(int group, int side)
{
    if (VN_Group *panelGroup = groupInPanel(group, side)) {
        showHeld(panelGroup, /*held=*/false);
        redraw(panelGroup);
    }
    // The mode ends even if the group isn't on the panel, for example after a change of page while
    // the key was held.
    VN_supraMode = VN_KEYMODE_NIL;
}

void VN_controlInit(VN_Canvas *canvas, int front)
{
    if (!canvas)
        return;
    // The state is derived anew from VN_supraMode before drawing, because the key may have been
    // pressed or released while another canvas was active.
    for (int i = 0; i < canvas->groupCount2; ++i)
        if (canvas->groups2[i].id == VN_GROUP_SELECT)
            showHeld(&canvas->groups2[i], VN_supraMode == VN_KEYMODE_SELECT);
    // The function returns false for each group, so the search never stops early and serves as a
    // loop over the panel.
    findGroup(canvas, PanelOrder::FIRST, [&](VN_Group &group) {
        vn_groupDraw(&group, front);
        return false;
    });
    VN_refreshAllControls();
}
