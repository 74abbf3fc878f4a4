// Scale, rotate, translate while their key is held: the mouse buttons choose the axes.

#include "core/editor_calls.h"
#include "editor/devices/tablet.h"
#include "editor/model/transform.h"
#include "editor/ui/canvas.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode/keys.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

template <class Condition>
static void waitWhile(Condition condition)
{
    while (condition()) {
        if (VN_tabletActive)
            VN_tabletGetButtonUpEvent();
        irix::pause(0.001);
    }
}

static VN_Group *transformGroup(VN_TSupraMode mode)
{
    const VN_Canvas *canvas = VN_activeCanvas;
    for (int i = 0; canvas && i < canvas->groupCount2; ++i)
        if (canvas->groups2[i].id == mode - VN_KEYMODE_SCALE + 1)
            return &canvas->groups2[i];
    return nullptr;
}

void vn_transformWhileHeld(VN_TSupraMode mode)
{
    VN_Group *group = transformGroup(mode);
    if (!group)
        return;
    const auto chooseAxis = [group](int axis) {
        VN_groupSelect(VN_activeCanvas, group, axis < group->count ? &group->controls[axis] : nullptr);
    };

    VN_groupSelect(VN_activeCanvas, group, nullptr);
    VN_modeBoxRefresh();
    waitWhile([=] {
        if (!VN_isSupraModeValid(mode))
            return false;
        const bool left = vn_isPressed(gl::LEFTMOUSE), middle = vn_isPressed(gl::MIDDLEMOUSE);
        if (left && middle) {
            chooseAxis(0);
            vn_dropTypedAhead();
            vn_typeTransformation(mode - VN_KEYMODE_SCALE + 1);
            waitWhile([] { return vn_isPressed(gl::LEFTMOUSE) || vn_isPressed(gl::MIDDLEMOUSE); });
        } else if (left || middle || vn_isPressed(gl::RIGHTMOUSE)) {
            chooseAxis(left ? 0 : middle ? 1 : 2);
            VN_modeBoxRefresh();
            waitWhile([=] {
                return left     ? vn_isPressed(gl::LEFTMOUSE) && !vn_isPressed(gl::MIDDLEMOUSE)
                       : middle ? vn_isPressed(gl::MIDDLEMOUSE) && !vn_isPressed(gl::LEFTMOUSE)
                                : vn_isPressed(gl::RIGHTMOUSE);
            });
        }
        return true;
    });
    VN_modeBoxRefresh();
}
