/*
 * Keeps two sets of text fields and the margins in VN_defaultControl in step. An update reads one
 * set, corrects values that fail their test, stores the margins as fractions of the picture, and
 * rewrites the other set. The fields count from the left and bottom edges, whereas rgtsfo and
 * topsfo are measured from the opposite ones, hence the subtractions from 1 or 100.
 */
#include "editor/render/subregion_fields.h"

#include <stdio.h>

#include <string>
#include <utility>

#include "core/dialog/dialog.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/subregion.h"
#include "core/system/errors.h"
#include "core/system/status.h"

static void show(__VN_Dialog *dialog, int item, int pixels)
{
    VN_setTexed(dialog, item, std::to_string(pixels).c_str());
}

// Takes a fraction, not a percentage: 0.25 is shown as 25.000000. Callers that hold percentages
// divide by 100 first.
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
    // The test may change the value; the field is then rewritten so that it shows what is used.
    if (vn_testSubregionPixValue(&value, limit))
        show(dialog, item, value);
    return value;
}

static void showPercents(__VN_Dialog *dialog, const vn_SubregionItems::Ends &items)
{
    const VN_RenControl &control = VN_defaultControl;
    showPercent(dialog, items.left, control.lftsfo);
    showPercent(dialog, items.right, 1 - control.rgtsfo);
    showPercent(dialog, items.bottom, control.botsfo);
    showPercent(dialog, items.top, 1 - control.topsfo);
}

bool vn_isSubregionPixelField(const vn_SubregionItems &items, int item)
{
    const auto &[left, bottom, right, top] = items.pixels;
    return item == left || item == bottom || item == right || item == top;
}

void vn_subregionPixFieldsUpdate(__VN_Dialog *dialog, const vn_SubregionItems &items, int width, int height)
{
    // A picture without a size would cause divisions by zero below.
    width = std::max(width, 1);
    height = std::max(height, 1);
    VN_RenControl &control = VN_defaultControl;
    control.lftsfo = float(pixels(dialog, items.pixels.left, width)) / float(width);
    // With a width of 640, 480 as the right edge gives a margin of 1 - 0.75 = 0.25.
    control.rgtsfo = 1 - float(pixels(dialog, items.pixels.right, width)) / float(width);
    control.botsfo = float(pixels(dialog, items.pixels.bottom, height)) / float(height);
    control.topsfo = 1 - float(pixels(dialog, items.pixels.top, height)) / float(height);
    showPercents(dialog, items.percents);
}

static float percent(__VN_Dialog *dialog, int item)
{
    float value = VN_getTexedFloat(dialog, item);
    if (vn_testSubregionPctValue(&value))
        showPercent(dialog, item, value / 100);
    return value;
}

static void exchangeIfReversed(__VN_Dialog *dialog, float *start, float *end, int startItem, int endItem,
                               const char *message)
{
    if (*start <= *end)
        return;
    // Left 80 and right 20 become 20 and 80. The fields are rewritten too, so that they agree with
    // the margins stored afterwards.
    std::swap(*start, *end);
    showPercent(dialog, startItem, *start / 100);
    showPercent(dialog, endItem, *end / 100);
    VN_statusDisplayMessage(message, VN_SEVERITY_WARNING);
}

void vn_subregionPctFieldsUpdate(__VN_Dialog *dialog, const vn_SubregionItems &items, int width, int height,
                                 int checkOrder)
{
    const vn_SubregionItems::Ends &fields = items.percents;
    float left = percent(dialog, fields.left), right = percent(dialog, fields.right),
          low = percent(dialog, fields.bottom), high = percent(dialog, fields.top);
    if (checkOrder) {
        exchangeIfReversed(dialog, &left, &right, fields.left, fields.right,
                           "Left and Right values have been switched");
        exchangeIfReversed(dialog, &low, &high, fields.bottom, fields.top,
                           "Bottom and Top values have been switched");
    }

    VN_RenControl &control = VN_defaultControl;
    control.lftsfo = left / 100;
    control.rgtsfo = (100 - right) / 100;
    control.botsfo = low / 100;
    control.topsfo = (100 - high) / 100;
    // Adding a half rounds to the nearest pixel for values of 0 or more, as int() cuts off towards
    // zero.
    const auto rounded = [](float value) { return int(value + 0.5f); };
    show(dialog, items.pixels.left, rounded(control.lftsfo * float(width)));
    show(dialog, items.pixels.right, rounded(float(width) * (1 - control.rgtsfo)));
    show(dialog, items.pixels.bottom, rounded(control.botsfo * float(height)));
    show(dialog, items.pixels.top, rounded(float(height) * (1 - control.topsfo)));
}

void vn_subregionFieldsShow(__VN_Dialog *dialog, const vn_SubregionItems &items, int width, int height)
{
    // The percentages must be shown first, since the update reads them back from the fields to
    // work out the pixels. The margins thereby pass through text with six decimals.
    showPercents(dialog, items.percents);
    vn_subregionPctFieldsUpdate(dialog, items, width, height, /*checkOrder=*/0);
}
