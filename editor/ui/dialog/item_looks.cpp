// Finds out whether an item has to be drawn again.

#include "core/dialog/field.h"
#include "core/dialog/items.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"

// Reduces an item to a text and a list of numbers that stand for its present appearance, so that
// two results can be compared. vn_itemLooks tries the kinds of item data one after the other and
// returns at the first that fits.
static std::string textOf(const char *text)
{
    return text ? text : "";
}

vn_ItemLooks vn_itemLooks(const __VN_Dialog *dialog, int item, bool isActive)
{
    const VN_Scroll *scroll = vn_dialogItem(dialog, item);
    const double state = scroll->state;
    if (const auto *box = vn_dataOf<VN_CheckData>(scroll))
        return {textOf(box->title), {state, double(box->state), double(box->frame)}};
    if (const auto *radio = vn_dataOf<VN_RadioData>(scroll))
        return {textOf(radio->title), {state, double(radio->state)}};
    if (const auto *title = vn_dataOf<VN_TitleData>(scroll)) {
        // The mark depends on which text is active, so the looks of a button can change although
        // its own data stay the same.
        const bool isMarked = item == dialog->defaultItem && vn_dialogReturnConfirms(dialog);
        return {textOf(title->title), {state, double(isMarked)}};
    }
    if (const auto *area = vn_dataOf<VN_AreaData>(scroll))
        return {"", {state, double(area->shown)}};
    if (vn_dataOf<VN_PopupData>(scroll))
        return {vn_dialogPopupLabel(scroll), {state}};
    if (const auto *edit = vn_dataOf<VN_TextEdit>(scroll)) {
        const VN_Scroll *slider = vn_dialogItem(dialog, edit->linkedSlider);
        // The cursor and the selection count as 0 while the text is inactive, so changing them
        // there makes no difference.
        return {textOf(edit->text),
                {state, double(edit->firstVisible), double(edit->frame), double(isActive),
                 double(isActive ? edit->cursor : 0), double(isActive ? edit->selectionEnd : 0),
                 double(edit->min), double(edit->max), double(slider ? slider->state : 0)}};
    }
    // Other kinds of items differ only by their state.
    return {"", {state}};
}
