/*
 * Passes the speed and bell in vn_mouse to the window system and reads the speed back, converting
 * between fractional factors and sixteenths.
 */
#include "editor/system/mouse_speed.h"

#include <algorithm>

#include "core/database/mouse_settings.h"
#include "core/editor_calls.h"
#include "core/system/status.h"
#include "platform/gl/gl.h"

// The window system takes two integers, the second in sixteenths.
int VN_mouseWarpSet(float threshold, float factor)
{
    // The clamp must precede the cast, which is undefined outside the range of short: a factor of
    // 3000 gives 48000, sent as 32767.
    const auto whole = [](float value) { return short(std::clamp(value, -32768.0f, 32767.0f)); };
    const short values[] = {whole(threshold), whole(factor * 16)};
    if (gl::qcontrol(gl::QC_SETMOUSEWARP, 2, values, 0, nullptr) >= 0)
        return 1;
    VN_displayStatusError("The window system refuses the speed of the mouse");
    return 0;
}

int VN_mouseWarpGet(float *threshold, float *factor)
{
    short values[2];
    // On failure the caller's variables stay unchanged.
    if (gl::qcontrol(gl::QC_GETMOUSEWARP, 0, nullptr, 2, values) < 0)
        return 0;
    *threshold = values[0];
    *factor = values[1] / 16.0f;
    return 1;
}

void vn_useMouseSettings(bool speedToo)
{
    if (speedToo)
        VN_mouseWarpSet(float(vn_mouse.threshold), float(vn_mouse.factor));
    gl::setbell(vn_mouse.bell);
}
