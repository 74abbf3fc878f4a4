// Colour sliders: an item that is a small dialog in the dialog, with a slider for each component, the model in which these are
// counted, and the palette. The colour itself stands in its texts.

#include <stdlib.h>

#include <string>

#include "core/matter/matter.h"
#include "core/system/alloc.h"
#include "core/system/hardware.h"
#include "core/ui/dialog/draw.h"
#include "core/ui/dialog/event.h"
#include "core/ui/event.h"
#include "core/view/view.h"
#include "platform/gl/gl.h"

// Item numbers in the template dialog, counted from 1.
enum Part { TITLE = 1, SWATCH, MODEL = 4, PALETTE, ALPHA = 19 };
enum ColourModel { RGB, HLS, HSV };

// LABELS and TEXTS run in parallel, one entry for each component of the current model.
static constexpr int TEMPLATE = 100, LABELS[] = {6, 10, 14}, TEXTS[] = {7, 11, 15};

// Who follows the colour hears of it once, when it is complete.
static void writeColour(__VN_Dialog *parts, int model, const VN_RGBA &colour)
{
    // The three components are shown in the given model; alpha is the same in each model and comes
    // straight from the RGB colour.
    VN_RGBA shown = {};
    VN_colorConvert(colour, RGB, &shown, model);
    const struct {
        int item;
        float value;
    } texts[] = {
        {TEXTS[0], shown.red}, {TEXTS[1], shown.green}, {TEXTS[2], shown.blue}, {ALPHA, colour.alpha}};
    for (const auto &text : texts) {
        VN_Scroll *item = vn_dialogItem(parts, text.item);
        if (!item)
            continue;
        // The refresh function of a component text is taken away while it is written and then put
        // back. ALPHA keeps its own and stands last in the list, so its call comes when all the
        // other texts are already new. Moving it forward would show followers a half-written
        // colour.
        const VN_DialogFunc refresh = item->refresh;
        if (text.item != ALPHA)
            item->refresh = nullptr;
        VN_setTexed(parts, text.item, std::to_string(text.value).c_str());
        item->refresh = refresh;
    }
}

void vn_colSlidersInit(VN_Scroll *item)
{
    auto *group = vn_dataOf<VN_StructColSliders>(item);
    // Parts that exist already are kept, so a second call neither replaces nor leaks them. Without
    // the template or memory, subDialog stays null, which the other functions here check for.
    const __VN_Dialog *source = group && !group->subDialog ? VN_dialogGet(TEMPLATE) : nullptr;
    auto *parts = source ? static_cast<__VN_Dialog *>(VN_calloc(1, sizeof(__VN_Dialog))) : nullptr;
    if (!parts)
        return;

    // Whoever draws the item places them first: until they are its own, nothing of them is drawn.
    vn_dialCopy(source, parts);
    // The way back from the parts to their group; vn_refreshLightArea casts it to
    // VN_StructColSliders.
    parts->source = group;
    parts->active = -1;
    if (group->title)
        VN_setItemTitle(parts, TITLE, group->title);
    writeColour(parts, group->colourModel, group->colour);
    group->subDialog = parts;
    VN_SetColSliderRefresh(item, nullptr);
}

// ---- The colour

VN_RGBA vn_colSliderGet(VN_StructColSliders *group)
{
    // The texts hold components of the current model, so they are converted to RGB before they are
    // returned. Without parts the result is all zero.
    VN_RGBA colour = {}, rgb = {};
    __VN_Dialog *parts = group->subDialog;
    if (!parts)
        return rgb;
    colour.red = VN_getTexedFloat(parts, TEXTS[0]);
    colour.green = VN_getTexedFloat(parts, TEXTS[1]);
    colour.blue = VN_getTexedFloat(parts, TEXTS[2]);
    VN_colorConvert(colour, group->colourModel, &rgb, RGB);
    // Alpha skips the conversion, and is 0 for a group that has none.
    rgb.alpha = group->hasAlpha ? VN_getTexedFloat(parts, ALPHA) : 0;
    return rgb;
}

void vn_colSliderSet(VN_StructColSliders *group, VN_RGBA colour)
{
    // Without parts there are no texts to write; VN_setColor keeps the colour in the group as
    // well, from where vn_colSlidersInit shows it later.
    if (group->subDialog)
        writeColour(group->subDialog, group->colourModel, colour);
}

VN_RGBA VN_getColor(__VN_Dialog *dialog, int item)
{
    auto *group = vn_dataOf<VN_StructColSliders>(dialog, item);
    // While the dialog is open the texts are current, since moving a slider doesn't change
    // group->colour here. Otherwise the stored colour is the answer.
    return !group                                  ? VN_RGBA{}
           : vn_isOpen(dialog) && group->subDialog ? vn_colSliderGet(group)
                                                   : group->colour;
}

void VN_setColor(__VN_Dialog *dialog, int item, VN_RGBA colour)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    auto *group = vn_dataOf<VN_StructColSliders>(scroll);
    if (!group)
        return;
    // Stored as well as shown, so that VN_getColor gives the same colour when the dialog is
    // closed.
    group->colour = colour;
    vn_colSliderSet(group, colour);
    vn_dialogRedraw(dialog, scroll);
}

// The pop-up planes have no colours to show it in.
int vn_refreshLightArea(__VN_Dialog *parts)
{
    const VN_Scroll *swatch = vn_dialogItem(parts, SWATCH);
    if (!swatch || !swatch->visible || !parts->source)
        return 1;
    const vn_DialogDrawing drawing(swatch);
    if (VN_rgbmode) {
        const VN_RGBA colour = vn_colSliderGet(static_cast<VN_StructColSliders *>(parts->source));
        // c3f reads three floats from this address, so red, green and blue must stay adjacent and
        // in this order in VN_RGBA.
        gl::c3f(&colour.red);
        // One pixel smaller on each side, which leaves the border of the swatch.
        VN_sboxfi(swatch->x1 + 1, swatch->y1 + 1, swatch->x2 - 1, swatch->y2 - 1);
    }
    return 1;
}

// ---- Events

static void takeNextModel(VN_StructColSliders *group)
{
    static constexpr const char *names[] = {"RGB", "HLS", "HSV"};
    // Must be read before the model changes, because the texts are still counted in the old one;
    // read later, the same numbers would mean another colour.
    const VN_RGBA colour = vn_colSliderGet(group);
    // Goes round in the order of ColourModel, 0, 1, 2 and back to 0; names has to keep that order.
    group->colourModel = (group->colourModel + 1) % 3;
    const char *name = names[group->colourModel];
    // Each label gets one letter of the model's name: HLS gives H, L and S.
    for (int i = 0; i < 3; ++i)
        VN_setItemTitle(group->subDialog, LABELS[i], std::string(1, name[i]).c_str());
    VN_setItemTitle(group->subDialog, MODEL, name);
    vn_colSliderSet(group, colour);
}

void vn_colSlidersHandle(__VN_Dialog *dialog, VN_Event *event, int item, int isPress)
{
    auto *group = vn_dataOf<VN_StructColSliders>(dialog, item);
    if (!group || !group->subDialog)
        return;

    // The parts work on a copy, so the caller's event stays unchanged. Its type is set to
    // VN_EVENT_DIALOG_NONE first, and if it still is that afterwards, no part has answered and
    // there is nothing to do.
    VN_Event inner = *event;
    inner.type = VN_EVENT_DIALOG_NONE;
    isPress ? vn_dialogPress(group->subDialog, &inner, event->device)
            : vn_dialogRelease(group->subDialog, &inner);
    if (inner.type == VN_EVENT_DIALOG_NONE)
        return;
    if (inner.code == MODEL)
        takeNextModel(group);
    // The palette gets and returns RGB whatever model is shown; vn_colSliderSet converts the
    // answer back for the texts.
    if (inner.code == PALETTE)
        vn_colSliderSet(group, VN_dialogPalettes(vn_colSliderGet(group), RGB));
}
