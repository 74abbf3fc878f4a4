/*
 * Reads and writes the mouse preferences as pairs of keyword and number, all kept in the global
 * vn_mouse, and passes them on for use after reading.
 */
#include "core/database/mouse_settings.h"

#include <algorithm>
#include <math.h>

#include "core/database/setupfile/setup_sections.h"
#include "core/editor_calls.h"
#include "core/system/tokens.h"

vn_MouseSettings vn_mouse;

// ---- In setup files ----

static bool readWhole(FILE *file, int32_t *value, int least = INT16_MIN, int most = INT16_MAX)
{
    // Rounding and clamping come before the cast, so the number surely fits: 40000 becomes 32767,
    // and for the bell 2.6 becomes 1. If no number follows, the old value stays.
    if (!vn_inFvalueNa(file))
        return false;
    *value = int32_t(std::clamp(roundf(vn_fvalue), float(least), float(most)));
    return true;
}

// The display gets its speed only as a whole.
void vn_mouseSettingsRead(FILE *file)
{
    bool hasThreshold = false, hasFactor = false;
    // The first unknown token ends the section, and it has been consumed by then.
    while (vn_inToken(file)) {
        if (vn_isToken("DIAL_MOUSE_POS"))
            readWhole(file, &vn_mouse.dialogPlace, VN_POINTER_STAYS, VN_POINTER_TO_CENTRE);
        else if (vn_isToken("DIAL_MOUSE_WARP"))
            hasThreshold = readWhole(file, &vn_mouse.threshold);
        else if (vn_isToken("DIAL_MOUSE_DISP"))
            hasFactor = readWhole(file, &vn_mouse.factor);
        else if (vn_isToken("DIAL_MOUSE_BELL"))
            readWhole(file, &vn_mouse.bell, 0, 1);
        else
            break;
    }
    // Values left from earlier don't count: both numbers must have been read in this call.
    vn_useMouseSettings(hasThreshold && hasFactor);
}

void vn_mouseSettingsWrite(FILE *file)
{
    vn_outKeyword(file, "PREFERENCE_MOUSE");
    // Must be matched by the -1 below, or later sections would be indented too.
    VN_setIndent(1);
    vn_outNumber(file, "DIAL_MOUSE_POS", vn_mouse.dialogPlace);
    vn_outNumber(file, "DIAL_MOUSE_WARP", vn_mouse.threshold);
    vn_outNumber(file, "DIAL_MOUSE_DISP", vn_mouse.factor);
    vn_outNumber(file, "DIAL_MOUSE_BELL", vn_mouse.bell);
    VN_setIndent(-1);
}
