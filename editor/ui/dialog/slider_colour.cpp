// Colour sliders: an item that contains a small dialog, with a slider for each component, the colour model, and the
// palette. The texts of this dialog hold the colour.

#include "core/dialog/items.h"
#include "core/system/alloc.h"
#include "core/system/event.h"
#include "dialogs/colour_sliders.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/colour_fields.h"
#include "editor/ui/dialog/event.h"
#include "platform/gl/gl.h"

using enum dialogs::colour_sliders::Item;

static constexpr vn_ColourFields
    FIELDS = {{RED_LABEL, GREEN_LABEL, BLUE_LABEL}, {RED, GREEN, BLUE}, MODEL, SWATCH},
    WITH_ALPHA = {{RED_LABEL, GREEN_LABEL, BLUE_LABEL}, {RED, GREEN, BLUE}, MODEL, SWATCH, ALPHA};

void vn_colSlidersInit(VN_Scroll *item)
{
    auto *group = vn_dataOf<VN_StructColSliders>(item);
    const __VN_Dialog *source = group && !group->subDialog ? VN_dialogGet(DIALOG) : nullptr;
    auto *subDialog = source ? static_cast<__VN_Dialog *>(VN_calloc(1, sizeof(__VN_Dialog))) : nullptr;
    if (!subDialog)
        return;

    // The copied items are positioned by the drawing of the item, and must not be drawn before group->subDialog is set.
    vn_dialCopy(source, subDialog);
    subDialog->source = group;
    subDialog->active = -1;
    group->fields = &WITH_ALPHA;
    if (group->title)
        VN_setItemTitle(subDialog, TITLE, group->title);
    vn_colourFieldsSet(subDialog, WITH_ALPHA, group->colourModel, group->colour);
    group->subDialog = subDialog;
    VN_SetColSliderRefresh(item, /*refresh=*/nullptr);
}

// Paints the swatch; only in RGB mode, since the pop-up planes lack the colours.
int vn_refreshLightArea(__VN_Dialog *subDialog)
{
    if (subDialog->source)
        vn_swatchDraw(subDialog, SWATCH,
                      vn_colourOfSliders(static_cast<VN_StructColSliders *>(subDialog->source)));
    return 1;
}

// ---- Events

void vn_colSlidersHandle(__VN_Dialog *dialog, VN_Event *event, int item, int isPress)
{
    auto *group = vn_dataOf<VN_StructColSliders>(dialog, item);
    if (!group || !group->subDialog)
        return;

    VN_Event inner = *event;
    inner.type = VN_EVENT_DIALOG_NONE;
    isPress ? vn_dialogPress(group->subDialog, &inner, event->device)
            : vn_dialogRelease(group->subDialog, &inner);
    if (inner.type == VN_EVENT_DIALOG_NONE)
        return;
    if (inner.code == MODEL)
        vn_colourFieldsNext(group->subDialog, FIELDS, &group->colourModel);
    if (inner.code == PALETTE)
        vn_colourFieldsPick(group->subDialog, FIELDS, group->colourModel);
}
