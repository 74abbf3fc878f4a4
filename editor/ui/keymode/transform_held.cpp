// Scales, rotates or translates while the key is held. The mouse buttons choose the axes.

#include "core/system/event.h"
#include "core/system/manipulation.h"
#include "editor/devices/tablet.h"
#include "editor/model/transform.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode/keys.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

// Rests on the modes and the groups listing the transformations in the same order, so one offset
// converts them: VN_KEYMODE_SCALE gives VN_GROUP_SCALE, and the mode after it the next group.
static int groupOf(VN_TSupraMode mode)
{
    return mode - VN_KEYMODE_SCALE + VN_GROUP_SCALE;
}

// Null if there is no active canvas or it lacks the group. The result points into the canvas's own
// array.
static VN_Group *transformGroup(VN_TSupraMode mode)
{
    const VN_Canvas *canvas = VN_activeCanvas;
    for (int i = 0; canvas && i < canvas->groupCount2; ++i)
        if (canvas->groups2[i].id == groupOf(mode))
            return &canvas->groups2[i];
    return nullptr;
}

void vn_chooseTransformation(VN_TSupraMode mode)
{
    VN_groupSelect(VN_activeCanvas, transformGroup(mode), nullptr);
    VN_modeBoxRefresh();
}

// Needs an active canvas, which finding the group has already proved. For axis 1 the flags must
// read off, on, off; a second axis that is on makes it false.
static bool isChosen(int kind, int axis)
{
    const VN_Canvas *canvas = VN_activeCanvas;
    bool isAlone = canvas->transformOn && canvas->transformGroup == kind;
    for (int each = 0; each < 3; ++each)
        isAlone &= (canvas->axes[each] != 0) == (each == axis);
    return isAlone;
}

template <class Condition>
static void waitWhile(Condition condition)
{
    while (condition()) {
        if (VN_tabletActive)
            VN_tabletGetButtonUpEvent();
        irix::pause(0.001);
    }
}

// Pressing the left and the middle button together asks for numbers. The second button may go down a little later, but
// before the pointer moves.
static bool asksNumbers(const VN_Event &press)
{
    // The wait ends once both buttons agree or the pointer leaves the place of the press. Left
    // down and then released alone gives false twice, so the answer is no; a right press ends the
    // wait at the first check.
    bool left = false, middle = false;
    waitWhile([&] {
        left = vn_isPressed(gl::LEFTMOUSE);
        middle = vn_isPressed(gl::MIDDLEMOUSE);
        int x, y;
        VN_getMouse(&x, &y);
        return left != middle && x == press.x && y == press.y;
    });
    return left && middle;
}

void vn_transformAlong(VN_Event *press)
{
    const VN_TSupraMode mode = VN_supraMode;
    VN_Group *group = transformGroup(mode);
    // A group with two controls ignores the right button, since axis 2 is past its end.
    const int axis = press->code == gl::LEFTMOUSE ? 0 : press->code == gl::MIDDLEMOUSE ? 1 : 2;
    if (!group || axis >= group->count)
        return;
    if (!isChosen(groupOf(mode), axis))
        VN_groupSelect(VN_activeCanvas, group, &group->controls[axis]);
    VN_modeBoxRefresh();

    // The handler gets the axis counted from 1, so the left button passes 1.
    if (!asksNumbers(*press))
        return VN_srtHandle(static_cast<__VN_Grafport *>(press->data), VN_glbManip.target, axis + 1);
    vn_dropTypedAhead();
    vn_typeTransformation(groupOf(mode));
    // Both buttons must be up before this returns, as both were down to get here.
    waitWhile([] { return vn_isPressed(gl::LEFTMOUSE) || vn_isPressed(gl::MIDDLEMOUSE); });
}
