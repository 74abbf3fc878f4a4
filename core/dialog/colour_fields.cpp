/*
 * Moves a colour between a record, which holds RGB, and the text edits of a dialog, which show it
 * in a chosen colour model. Setting converts from RGB and writes the texts; getting parses them
 * and converts back. Storing into a record compares first, because the texts are rounded. A change
 * of model reads the texts by the old model and writes them by the new one, so the number of the
 * model has to match what the texts hold whenever they are read.
 */
#include "core/dialog/colour_fields.h"

#include <math.h>

#include <string>

#include "core/dialog/items.h"
#include "core/system/colour_models.h"
#include "core/system/temporary_value.h"

void vn_colourFieldsSet(__VN_Dialog *dialog, const vn_ColourFields &fields, int model, const VN_RGBA &colour)
{
    VN_RGBA shown = {};
    VN_colorConvert(colour, VN_COLOUR_RGB, &shown, model);
    // In any model the three components travel in the members red, green and blue; for HLS these
    // are hue, lightness and saturation.
    const float values[] = {shown.red, shown.green, shown.blue};
    // Only the last value calls its refresh function: all fields have their new values then.
    if (VN_Scroll *item = vn_dialogItem(dialog, fields.alpha)) {
        // VN_setTexed calls no refresh function while this one is null. The old value returns at
        // the end of the block.
        const TemporaryValue refresh(item->refresh, nullptr);
        // Alpha isn't part of any model, so it is written without conversion, and before the
        // others, so that the last refresh finds it. Six decimals are written: 0.1234567 becomes
        // 0.123457.
        VN_setTexed(dialog, fields.alpha, std::to_string(colour.alpha).c_str());
    }
    for (int i = 0; i < 3; ++i) {
        VN_Scroll *item = vn_dialogItem(dialog, fields.values[i]);
        if (!item)
            continue;
        const TemporaryValue refresh(item->refresh, i < 2 ? nullptr : item->refresh);
        VN_setTexed(dialog, fields.values[i], std::to_string(values[i]).c_str());
    }
}

VN_RGBA vn_colourFieldsGet(__VN_Dialog *dialog, const vn_ColourFields &fields, int model)
{
    const VN_RGBA typed = {VN_getTexedFloat(dialog, fields.values[0]),
                           VN_getTexedFloat(dialog, fields.values[1]),
                           VN_getTexedFloat(dialog, fields.values[2]), 0};
    // The result relies on the conversion leaving the alpha of its target alone.
    VN_RGBA colour = {0, 0, 0, fields.alpha ? VN_getTexedFloat(dialog, fields.alpha) : 0};
    VN_colorConvert(typed, model, &colour, VN_COLOUR_RGB);
    return colour;
}

void vn_colourFieldsTake(__VN_Dialog *dialog, const vn_ColourFields &fields, int model, VN_RGBA *colour)
{
    const VN_RGBA typed = vn_colourFieldsGet(dialog, fields, model);
    // Six decimals can be off by 0.0000005, and converting between models adds rounding. A stored
    // 0.3333333 shown as 0.333333 differs by about 0.0000003 and counts as unchanged.
    const auto isOther = [](float a, float b) { return fabsf(a - b) > 4e-6f; };
    // One changed component replaces all three, since in HLS or HSV a single text can affect red,
    // green and blue together.
    if (isOther(colour->red, typed.red) || isOther(colour->green, typed.green) ||
        isOther(colour->blue, typed.blue))
        *colour = {typed.red, typed.green, typed.blue, colour->alpha};
    if (fields.alpha && isOther(colour->alpha, typed.alpha))
        colour->alpha = typed.alpha;
}

void vn_colourFieldsShowLabels(__VN_Dialog *dialog, const vn_ColourFields &fields, int model)
{
    // In the order of vn_ColourModel, which is also the index. For model 1 the labels are H, L and
    // S, and the button says HLS, or HLSA with an alpha field.
    static constexpr const char *names[] = {"RGB", "HLS", "HSV"};
    for (int i = 0; i < 3; ++i)
        VN_setItemTitle(dialog, fields.labels[i], std::string(1, names[model][i]).c_str());
    VN_setItemTitle(dialog, fields.model, (std::string(names[model]) + (fields.alpha ? "A" : "")).c_str());
}

void vn_colourFieldsNext(__VN_Dialog *dialog, const vn_ColourFields &fields, int32_t *model)
{
    // Must happen while `model` still describes the texts.
    const VN_RGBA colour = vn_colourFieldsGet(dialog, fields, *model);
    *model = (*model + 1) % 3; // before the colour is set: refresh functions use the new model
    vn_colourFieldsShowLabels(dialog, fields, *model);
    vn_colourFieldsSet(dialog, fields, *model, colour);
}

VN_RGBA vn_colourOfSliders(const VN_StructColSliders *group)
{
    VN_RGBA colour = vn_colourFieldsGet(group->subDialog, *group->fields, group->colourModel);
    // The sub-dialog may have an alpha text even when the item has no alpha; it is ignored then.
    if (!group->hasAlpha)
        colour.alpha = 0;
    return colour;
}
