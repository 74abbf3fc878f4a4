// Titles, states, visibility and number ranges of dialog items

#include <algorithm>
#include <stdlib.h>
#include <string.h>

#include "core/dialog/colour_fields.h"
#include "core/dialog/field.h"
#include "core/dialog/items.h"
#include "core/system/text.h"

// Item numbers count from 1: with three items, 1 to 3 give an item and 0 or 4 give null. A null
// dialog or one without items also gives null, so callers need to test only the result.
VN_Scroll *vn_dialogItem(const __VN_Dialog *dialog, int item)
{
    return dialog && dialog->items && item >= 1 && item <= dialog->nitems ? &dialog->item(item) : nullptr;
}

// A dialog has window -1 from vn_dialogRead until a window is stored in it. A null dialog counts
// as closed.
bool vn_isOpen(const __VN_Dialog *dialog)
{
    return dialog && dialog->window != -1;
}

// ---- Titles

static void setTitle(char **title, const char *text)
{
    // The copy is made before the old title is freed, because `text` may point into that old
    // title. Null is stored as an empty title.
    char *copy = stringCopy(text ? text : "");
    free(*title);
    *title = copy;
}

void VN_setTitle(__VN_Dialog *dialog, const char *title)
{
    if (dialog)
        setTitle(&dialog->title, title);
}

void VN_setDialogTitle(__VN_Dialog *dialog, const char *title)
{
    VN_setTitle(dialog, title);
}

// A title that is too long for the dialog loses its beginning, since the end of a path says more.
static const char *fittingEnd(const __VN_Dialog *dialog, const VN_Scroll *item, const char *title)
{
    // Uses VN_texwidth, since the current window may have another font.
    const size_t length = strlen(title);
    // How far the title would reach past the dialog's right edge. For x1 10, 30 characters of
    // width 8 and x2 200, that is 10 + 240 - 200 = 50. Then 50 / 8 + 3 = 9 characters are cut, and
    // the remaining 21 end at 178.
    const int excess = item->x1 + int(length) * VN_texwidth - dialog->x2;
    // The test of the width also keeps the division below from dividing by zero.
    if (excess <= 0 || VN_texwidth <= 0)
        return title;
    constexpr size_t margin = 3;
    const size_t cut = size_t(excess / VN_texwidth) + margin;
    // The result points into `title` and isn't a copy. The limit stops at the terminating zero, so
    // a title without room becomes empty.
    return title + std::min(cut, length);
}

void VN_setItemTitle(__VN_Dialog *dialog, int item, const char *title)
{
    // Only the stored title changes here; nothing is drawn.
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    auto *data = vn_dataOf<VN_TitleData>(scroll);
    if (!data)
        return;
    setTitle(&data->title, fittingEnd(dialog, scroll, title ? title : ""));
}

// The caller gets a new string and must free it. It is empty, not null, if the item has no title,
// and it may be the shortened form that VN_setItemTitle stored.
void VN_getItemTitle(__VN_Dialog *dialog, int item, char **title)
{
    const auto *data = vn_dataOf<VN_TitleData>(dialog, item);
    *title = stringCopy(data && data->title ? data->title : "");
}

void VN_setItemTitleGhost(__VN_Dialog *dialog, int item, const char *title, int ghost)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    // `scroll` isn't tested by itself: the code relies on getting no data for a null item.
    const auto *data = vn_dataOf<VN_TitleData>(scroll);
    if (!data || (scroll->state == ghost && vn_textsEqual(data->title, title)))
        return;
    scroll->state = ghost ? VN_STATE_GHOSTED : VN_STATE_ACTIVE;
    VN_setItemTitle(dialog, item, title);
}

// ---- States

static int32_t *stateOf(const VN_Scroll *item)
{
    // Gives a place inside the item's data, so that reading and writing share one lookup. This is
    // the state of a check box or radio button, not the item's own `state`, which says whether it
    // is active or ghosted.
    if (auto *box = vn_dataOf<VN_CheckData>(item))
        return &box->state;
    auto *radio = vn_dataOf<VN_RadioData>(item);
    return radio ? &radio->state : nullptr;
}

void VN_setStateItem(__VN_Dialog *dialog, int item, int state)
{
    // Writes this item alone. Choosing a radio button here doesn't clear the others of its group.
    if (int32_t *value = stateOf(vn_dialogItem(dialog, item)))
        *value = state;
}

void VN_getStateItem(__VN_Dialog *dialog, int item, int *state)
{
    const int32_t *value = stateOf(vn_dialogItem(dialog, item));
    *state = value ? *value : 0;
}

void VN_setStateControl(__VN_Dialog *dialog, int item, VN_StateControl state)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    // Values outside the range are ignored. The test needs VN_STATE_ACTIVE to stay the lowest
    // state and VN_STATE_STIPPLED the highest.
    if (scroll && state >= VN_STATE_ACTIVE && state <= VN_STATE_STIPPLED)
        scroll->state = state;
}

VN_StateControl VN_getStateControl(__VN_Dialog *dialog, int item)
{
    const VN_Scroll *scroll = vn_dialogItem(dialog, item);
    // A missing item can't be told from an active one.
    return scroll ? scroll->state : VN_STATE_ACTIVE;
}

void VN_setStateGhost(__VN_Dialog *dialog, int item, int ghost)
{
    VN_setStateControl(dialog, item, ghost ? VN_STATE_GHOSTED : VN_STATE_ACTIVE);
}

int VN_getStateGhost(__VN_Dialog *dialog, int item)
{
    return VN_getStateControl(dialog, item);
}

void VN_setGrafVisible(__VN_Dialog *dialog, int item, int shown)
{
    // This flag belongs to the area's data and is separate from the `visible` of the item.
    if (auto *area = vn_dataOf<VN_AreaData>(dialog, item))
        area->shown = shown;
}

int VN_getGrafVisible(__VN_Dialog *dialog, int item)
{
    const auto *area = vn_dataOf<VN_AreaData>(dialog, item);
    return area ? area->shown : 0;
}

// ---- Ranges and steps of numbers

static void setRange(const __VN_Dialog *dialog, VN_SliderData *slider, int field, float min, float max)
{
    // Slider and text edit have their own copies of the limits, so both are written. If `field`
    // isn't a text edit, only the slider changes. The present value isn't moved into the new
    // range.
    slider->min = min;
    slider->max = max;
    if (auto *edit = vn_dataOf<VN_TextEdit>(dialog, field)) {
        edit->min = min;
        edit->max = max;
    }
}

void VN_scrollSetInterval(__VN_Dialog *dialog, int index, float min, float max)
{
    // `index` counts from 0, unlike the item numbers of the functions around it. The slider leads
    // to its text edit.
    if (auto *slider = vn_dataOf<VN_SliderData>(dialog, index + 1))
        setRange(dialog, slider, slider->textItem, min, max);
}

void VN_setSliderMinMaxf(__VN_Dialog *dialog, int item, float min, float max)
{
    const auto *edit = vn_dataOf<VN_TextEdit>(dialog, item);
    // Here the text edit leads to its slider. Without a linked slider, neither range changes.
    if (auto *slider = edit ? vn_dataOf<VN_SliderData>(dialog, edit->linkedSlider) : nullptr)
        setRange(dialog, slider, item, min, max);
}

void VN_setSliderMinMaxi(__VN_Dialog *dialog, int item, int min, int max)
{
    // A float holds whole numbers exactly up to 16777216; larger limits may be rounded, so
    // 16777217 becomes 16777216.
    VN_setSliderMinMaxf(dialog, item, float(min), float(max));
}

void VN_setSliderStepsFloat(__VN_Dialog *dialog, int item, float left, float middle, float right)
{
    if (auto *arrows = vn_dataOf<VN_ArrowData>(dialog, item)) {
        arrows->steps[0] = left;
        arrows->steps[1] = middle;
        arrows->steps[2] = right;
    }
}

void VN_getTuningStepsFloat(__VN_Dialog *dialog, int item, float *left, float *middle, float *right)
{
    // If the item has no arrows, the three results stay untouched, so the caller should set them
    // beforehand.
    if (const auto *arrows = vn_dataOf<VN_ArrowData>(dialog, item)) {
        *left = arrows->steps[0];
        *middle = arrows->steps[1];
        *right = arrows->steps[2];
    }
}

// ---- Colours

VN_RGBA VN_getColor(__VN_Dialog *dialog, int item)
{
    const auto *group = vn_dataOf<VN_StructColSliders>(dialog, item);
    // While the dialog is open, the texts may be newer than the stored colour, so they are read
    // instead. An item that isn't a colour gives zeros.
    return !group                                  ? VN_RGBA{}
           : vn_isOpen(dialog) && group->subDialog ? vn_colourOfSliders(group)
                                                   : group->colour;
}

void VN_setColor(__VN_Dialog *dialog, int item, VN_RGBA colour)
{
    auto *group = vn_dataOf<VN_StructColSliders>(dialog, item);
    if (!group)
        return;
    // Stored even when there are texts to update, since VN_getColor returns this value when the
    // dialog is closed. `fields` must be set whenever `subDialog` is.
    group->colour = colour;
    if (group->subDialog)
        vn_colourFieldsSet(group->subDialog, *group->fields, group->colourModel, colour);
}
