/*
 * Keeps the pointer settings in vn_mouse and passes them on to the window system and to setup
 * files. Reading a section fills vn_mouse token by token and then applies it through
 * vn_useMouseSettings; writing puts out the same four keywords. The speed goes through a pair of
 * functions that convert between fractional factors and sixteenths.
 */
#include "editor/system/mouse_settings.h"

#include <algorithm>
#include <math.h>

#include "core/database/setupfile/setup_sections.h"
#include "core/system/status.h"
#include "core/system/tokens.h"
#include "platform/gl/gl.h"

vn_MouseSettings vn_mouse;

// The window system takes two integers, the second in sixteenths.
int VN_mouseWarpSet(float threshold, float factor)
{
    // Clamps before the cast, as converting a float outside the range of short is undefined. The
    // cast drops fractions: a factor of 1.53 gives 24.48, so 24 sixteenths, which VN_mouseWarpGet
    // returns as 1.5.
    const auto toShort = [](float value) { return short(std::clamp(value, -32768.0f, 32767.0f)); };
    const short values[] = {toShort(threshold), toShort(factor * 16)};
    if (gl::qcontrol(gl::QC_SETMOUSEWARP, /*inCount=*/2, values, /*outCount=*/0, nullptr) >= 0)
        return 1;
    VN_displayStatusError("The window system refuses the speed of the mouse");
    return 0;
}

int VN_mouseWarpGet(float *threshold, float *factor)
{
    short values[2];
    if (gl::qcontrol(gl::QC_GETMOUSEWARP, /*inCount=*/0, nullptr, /*outCount=*/2, values) < 0)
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

// ---- In setup files ----

static bool readWhole(FILE *file, int32_t *value, int least = INT16_MIN, int most = INT16_MAX)
{
    // Without a number, *value keeps its former setting.
    if (!vn_inFvalueNa(file))
        return false;
    *value = int32_t(std::clamp(roundf(vn_fvalue), float(least), float(most)));
    return true;
}

// The display gets its speed only as a whole.
void vn_mouseSettingsRead(FILE *file)
{
    bool hasThreshold = false, hasFactor = false;
    // The first token that is none of these four keywords ends the section.
    while (vn_inToken(file)) {
        if (vn_isToken("DIAL_MOUSE_POS"))
            readWhole(file, &vn_mouse.dialogJump, VN_POINTER_STAYS, VN_POINTER_TO_CENTRE);
        else if (vn_isToken("DIAL_MOUSE_WARP"))
            hasThreshold = readWhole(file, &vn_mouse.threshold);
        else if (vn_isToken("DIAL_MOUSE_DISP"))
            hasFactor = readWhole(file, &vn_mouse.factor);
        else if (vn_isToken("DIAL_MOUSE_BELL"))
            readWhole(file, &vn_mouse.bell, 0, 1);
        else
            break;
    }
    // With just one of the two speed values, vn_mouse changes but the display keeps its speed. The
    // bell is set in either case.
    vn_useMouseSettings(hasThreshold && hasFactor);
}

void vn_mouseSettingsWrite(FILE *file)
{
    vn_writeKeyword(file, "PREFERENCE_MOUSE");
    VN_setIndent(/*change=*/1);
    vn_outNumber(file, "DIAL_MOUSE_POS", vn_mouse.dialogJump);
    vn_outNumber(file, "DIAL_MOUSE_WARP", vn_mouse.threshold);
    vn_outNumber(file, "DIAL_MOUSE_DISP", vn_mouse.factor);
    vn_outNumber(file, "DIAL_MOUSE_BELL", vn_mouse.bell);
    VN_setIndent(/*change=*/-1);
}
