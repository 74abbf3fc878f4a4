#include "editor/ui/dialog/colour_fields.h"

#include <math.h>

#include <string>
#include <utility>

#include "core/dialog/items.h"
#include "core/editor_calls.h"
#include "core/model/view.h"
#include "core/system/colour_models.h"
#include "draw/boxes.h"
#include "editor/palette/palette_dialog.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "platform/gl/gl.h"

void vn_colourFieldsSet(__VN_Dialog *dialog, const vn_ColourFields &fields, int model, const VN_RGBA &colour)
{
    VN_RGBA shown = {};
    VN_colorConvert(colour, VN_COLOUR_RGB, &shown, model);
    const float values[] = {shown.red, shown.green, shown.blue};
    if (VN_Scroll *item = vn_dialogItem(dialog, fields.alpha)) {
        const VN_DialogFunc refresh = std::exchange(item->refresh, nullptr);
        VN_setTexed(dialog, fields.alpha, std::to_string(colour.alpha).c_str());
        item->refresh = refresh;
    }
    for (int i = 0; i < 3; ++i) {
        VN_Scroll *item = vn_dialogItem(dialog, fields.values[i]);
        if (!item)
            continue;
        const VN_DialogFunc refresh = item->refresh;
        if (i < 2)
            item->refresh = nullptr;
        VN_setTexed(dialog, fields.values[i], std::to_string(values[i]).c_str());
        item->refresh = refresh;
    }
}

VN_RGBA vn_colourFieldsGet(__VN_Dialog *dialog, const vn_ColourFields &fields, int model)
{
    const VN_RGBA typed = {VN_getTexedFloat(dialog, fields.values[0]),
                           VN_getTexedFloat(dialog, fields.values[1]),
                           VN_getTexedFloat(dialog, fields.values[2]), 0};
    VN_RGBA colour = {0, 0, 0, fields.alpha ? VN_getTexedFloat(dialog, fields.alpha) : 0};
    VN_colorConvert(typed, model, &colour, VN_COLOUR_RGB);
    return colour;
}

void vn_colourFieldsTake(__VN_Dialog *dialog, const vn_ColourFields &fields, int model, VN_RGBA *colour)
{
    const VN_RGBA typed = vn_colourFieldsGet(dialog, fields, model);
    const auto isOther = [](float a, float b) { return fabsf(a - b) > 4e-6f; };
    if (isOther(colour->red, typed.red) || isOther(colour->green, typed.green) ||
        isOther(colour->blue, typed.blue))
        *colour = {typed.red, typed.green, typed.blue, colour->alpha};
    if (fields.alpha && isOther(colour->alpha, typed.alpha))
        colour->alpha = typed.alpha;
}

void vn_colourFieldsName(__VN_Dialog *dialog, const vn_ColourFields &fields, int model)
{
    static constexpr const char *names[] = {"RGB", "HLS", "HSV"};
    for (int i = 0; i < 3; ++i)
        VN_setItemTitle(dialog, fields.labels[i], std::string(1, names[model][i]).c_str());
    VN_setItemTitle(dialog, fields.model, (std::string(names[model]) + (fields.alpha ? "A" : "")).c_str());
}

void vn_colourFieldsNext(__VN_Dialog *dialog, const vn_ColourFields &fields, int32_t *model)
{
    const VN_RGBA colour = vn_colourFieldsGet(dialog, fields, *model);
    *model = (*model + 1) % 3; // before the colour is set: refresh functions use the new model
    vn_colourFieldsName(dialog, fields, *model);
    vn_colourFieldsSet(dialog, fields, *model, colour);
}

void vn_colourFieldsPick(__VN_Dialog *dialog, const vn_ColourFields &fields, int model)
{
    const VN_RGBA chosen = VN_dialogPalettes(vn_colourFieldsGet(dialog, fields, model), VN_COLOUR_RGB);
    VN_dialDraw(dialog, 0);
    vn_colourFieldsSet(dialog, fields, model, chosen);
}

vn_UseRgbMode::vn_UseRgbMode() : active(VN_rgbActive), mode(VN_rgbmode)
{
    VN_rgbActive = VN_rgbmode = 1;
}

vn_UseRgbMode::~vn_UseRgbMode()
{
    VN_rgbActive = active;
    VN_rgbmode = mode;
}

void vn_swatchDraw(__VN_Dialog *dialog, int item, const VN_RGBA &colour)
{
    const VN_Scroll *swatch = vn_dialogItem(dialog, item);
    if (!swatch || !swatch->visible || !vn_dialogOfItem(swatch)) // the dialog isn't shown yet
        return;
    const vn_DialogDrawing drawing(swatch);
    if (!VN_rgbmode)
        return;
    gl::c3f(&colour.red);
    VN_sboxfi(swatch->x1 + 1, swatch->y1 + 1, swatch->x2 - 1, swatch->y2 - 1);
}
