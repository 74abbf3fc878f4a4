/*
 * Turns the margins of a partial render from fractions of the picture into whole pixels, derives
 * the size of the part between them, and limits margins that a user enters. The conversion
 * overwrites the margins it reads and keeps the part at least one pixel wide and high. The two
 * tests share one template, which corrects the value in place and tells the user.
 */
#include "core/render/subregion.h"

#include <stdio.h>

#include <algorithm>

#include "core/matter/render/rencontrol.h"
#include "core/system/errors.h"
#include "core/system/status.h"

static int rounded(float value)
{
    return int(value + 0.5f);
}

void VN_updateSubregionValues(VN_RenControl *control)
{
    const auto toPixels = [](float *margin, int size) { *margin = float(rounded(*margin * float(size))); };
    toPixels(&control->lftsfo, control->xres);
    toPixels(&control->rgtsfo, control->xres);
    toPixels(&control->topsfo, control->yres);
    toPixels(&control->botsfo, control->yres);

    const int width = int(control->xres - control->rgtsfo - control->lftsfo);
    const int height = int(control->yres - control->topsfo - control->botsfo);
    control->sfoxres = int16_t(std::max(width, 1));
    control->sfoyres = int16_t(std::max(height, 1));
    if (width > 0 && height > 0)
        return;
    vn_printMessage(VN_SEVERITY_WARNING, " Current image resolution is (%d x %d). Using (%d x %d).", width,
                    height, control->sfoxres, control->sfoyres);
    // Keeps the one-pixel part inside the picture: with `xres` 640 and a left margin of 700,
    // `sfoxres` is 1 and the margin becomes 639.
    control->lftsfo = std::clamp(control->lftsfo, 0.0f, float(control->xres - control->sfoxres));
    control->botsfo = std::clamp(control->botsfo, 0.0f, float(control->yres - control->sfoyres));
}

// ---- Values that the user enters

template <class Value>
static bool clip(Value *value, Value limit, const char *above)
{
    if (*value >= 0 && *value <= limit)
        return false;

    // NaN fails each comparison here, so it counts as below and becomes 0.
    const bool isBelow = !(*value > limit);
    *value = isBelow ? 0 : limit;
    VN_statusDisplayMessage(isBelow ? "Value has been clipped to 0" : above, VN_SEVERITY_WARNING);
    return true;
}

int vn_testSubregionPctValue(float *value)
{
    return clip(value, 100.0f, "Value has been clipped to 100");
}

int vn_testSubregionPixValue(int *value, int limit)
{
    return clip(value, limit, "Value has been clipped to the image resolution");
}
