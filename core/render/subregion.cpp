#include "core/render/subregion.h"

#include <stdio.h>

#include <algorithm>
#include <utility>

#include "core/dialog/dialog.h"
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
    control->lftsfo = std::clamp(control->lftsfo, 0.0f, float(control->xres - control->sfoxres));
    control->botsfo = std::clamp(control->botsfo, 0.0f, float(control->yres - control->sfoyres));
}

// ---- Fields of dialogs

template <class Value>
static int clip(Value *value, Value limit, const char *above)
{
    if (*value >= 0 && *value <= limit)
        return 0;

    const bool isBelow = !(*value > limit);
    *value = isBelow ? 0 : limit;
    VN_statusDisplayMessage(isBelow ? "Value has been clipped to 0" : above, VN_SEVERITY_WARNING);
    return 1;
}

int vn_testSubregionPctValue(float *value)
{
    return clip(value, 100.0f, "Value has been clipped to 100");
}

int vn_testSubregionPixValue(int *value, int limit)
{
    return clip(value, limit, "Value has been clipped to the image resolution");
}

// Item numbers: in pixels, and in percent
enum Field { X_START = 30, Y_START, X_END, Y_END, X_START_PCT = 35, Y_START_PCT, X_END_PCT, Y_END_PCT };

static void show(__VN_Dialog *dialog, int item, int pixels)
{
    char text[32];
    snprintf(text, sizeof text, "%d", pixels);
    VN_setTexed(dialog, item, text);
}

static void showPercent(__VN_Dialog *dialog, int item, float fraction)
{
    char text[64];
    snprintf(text, sizeof text, "%1.6f", double(fraction * 100));
    VN_setTexed(dialog, item, text);
}

static int pixels(__VN_Dialog *dialog, int item, int limit)
{
    int value = 0;
    VN_getInt(dialog, item, &value);
    if (vn_testSubregionPixValue(&value, limit))
        show(dialog, item, value);
    return value;
}

void vn_subregionPixFieldsUpdate(__VN_Dialog *dialog, int width, int height)
{
    width = std::max(width, 1);
    height = std::max(height, 1);
    VN_RenControl &control = VN_defaultControl;
    control.lftsfo = float(pixels(dialog, X_START, width)) / float(width);
    control.rgtsfo = 1 - float(pixels(dialog, X_END, width)) / float(width);
    control.botsfo = float(pixels(dialog, Y_START, height)) / float(height);
    control.topsfo = 1 - float(pixels(dialog, Y_END, height)) / float(height);

    showPercent(dialog, X_START_PCT, control.lftsfo);
    showPercent(dialog, X_END_PCT, 1 - control.rgtsfo);
    showPercent(dialog, Y_START_PCT, control.botsfo);
    showPercent(dialog, Y_END_PCT, 1 - control.topsfo);
}

static float percent(__VN_Dialog *dialog, int item)
{
    float value = VN_getTexedFloat(dialog, item);
    if (vn_testSubregionPctValue(&value))
        showPercent(dialog, item, value / 100);
    return value;
}

static void order(__VN_Dialog *dialog, float *start, float *end, int startItem, int endItem,
                  const char *message)
{
    if (*start <= *end)
        return;
    std::swap(*start, *end);
    showPercent(dialog, startItem, *start / 100);
    showPercent(dialog, endItem, *end / 100);
    VN_statusDisplayMessage(message, VN_SEVERITY_WARNING);
}

void vn_subregionPctFieldsUpdate(__VN_Dialog *dialog, int width, int height, int checkOrder)
{
    float left = percent(dialog, X_START_PCT), right = percent(dialog, X_END_PCT),
          low = percent(dialog, Y_START_PCT), high = percent(dialog, Y_END_PCT);
    if (checkOrder) {
        order(dialog, &left, &right, X_START_PCT, X_END_PCT, "Left and Right values have been switched");
        order(dialog, &low, &high, Y_START_PCT, Y_END_PCT, "Bottom and Top values have been switched");
    }

    VN_RenControl &control = VN_defaultControl;
    control.lftsfo = left / 100;
    control.rgtsfo = (100 - right) / 100;
    control.botsfo = low / 100;
    control.topsfo = (100 - high) / 100;
    show(dialog, X_START, rounded(control.lftsfo * float(width)));
    show(dialog, X_END, rounded(float(width) * (1 - control.rgtsfo)));
    show(dialog, Y_START, rounded(control.botsfo * float(height)));
    show(dialog, Y_END, rounded(float(height) * (1 - control.topsfo)));
}
