// The dialogs of the system, found by their numbers. Readers of screen layouts add to them; the records never move.

#include <string.h>

#include "core/dialog/dialog.h"
#include "core/system/alloc.h"
#include "core/system/text.h"

// Never destroyed, since code that runs at the end of the process may still look for a dialog.
std::deque<__VN_Dialog> &VN_systemDialog = *new std::deque<__VN_Dialog>;
int32_t VN_systemNbdial = 0;

// Searches in the order in which the dialogs were added, so the first one is found if two have the
// same number.
__VN_Dialog *VN_dialogGet(int number)
{
    for (__VN_Dialog &dialog : VN_systemDialog)
        if (dialog.number == number)
            return &dialog;
    return nullptr;
}

// Copies the struct only: pointers in it still lead to the source's memory until the caller
// replaces them. item.data must not be null. Returns null if there is no memory.
template <class Data> static Data *copyOf(const VN_Scroll &item)
{
    auto *copy = static_cast<Data *>(VN_calloc(1, sizeof(Data)));
    if (copy)
        *copy = *static_cast<const Data *>(item.data);
    return copy;
}

// Gives the copy a title of its own, so that changing or freeing one title leaves the other alone.
// Data must have a member `title`.
template <class Data> static void *copyWithTitle(const VN_Scroll &item)
{
    Data *copy = copyOf<Data>(item);
    if (copy)
        copy->title = stringCopy(copy->title);
    return copy;
}

// Besides the title, a radio button has an array with the numbers of the other buttons in its
// group, which needs a copy, too.
static void *copyRadio(const VN_Scroll &item)
{
    auto *copy = static_cast<VN_RadioData *>(copyWithTitle<VN_RadioData>(item));
    if (!copy || !copy->group)
        return copy;

    // groupCount counts entries, not bytes: 3 entries of 16 bits take 6 bytes.
    const size_t bytes = size_t(copy->groupCount) * sizeof(int16_t);
    auto *group = static_cast<int16_t *>(VN_malloc(unsigned(bytes)));
    if (group)
        memcpy(group, copy->group, bytes);
    else
        copy->groupCount = 0;
    // Assigned even if it is null, since the copy would otherwise keep the source's array. The
    // count is 0 in that case.
    copy->group = group;
    return copy;
}

static void *copyTextEdit(const VN_Scroll &item)
{
    auto *copy = copyOf<VN_TextEdit>(item);
    if (copy)
        copy->text = stringCopy(copy->text);
    return copy;
}

static void *copyData(const VN_Scroll &item)
{
    // The type tells which struct is behind the untyped pointer, so each case must name the struct
    // that belongs to it. Structs with texts or arrays get a deep copy, the others a flat one.
    switch (item.type) {
    case VN_ITEM_LABEL:
    case VN_ITEM_BUTTON:
    case VN_ITEM_SHADOW_BUTTON:
        return copyWithTitle<VN_TitleData>(item);
    case VN_ITEM_CHECKBOX:
        return copyWithTitle<VN_CheckData>(item);
    case VN_ITEM_RADIO:
        return copyRadio(item);
    case VN_ITEM_TEXTEDIT:
        return copyTextEdit(item);
    case VN_ITEM_AREA:
        return copyOf<VN_AreaData>(item);
    case VN_ITEM_HSLIDER:
    case VN_ITEM_VSLIDER:
        return copyOf<VN_SliderData>(item);
    case VN_ITEM_ARROWS:
        return copyOf<VN_ArrowData>(item);
    default:
        return item.data; // shared with the source: lists, popup menus and colour sliders
    }
}

// Overwrites the target without freeing anything in it, so the target must not own memory yet. The
// copy also takes over the number of the source.
void vn_dialCopy(const __VN_Dialog *source, __VN_Dialog *target)
{
    *target = *source;
    target->title = stringCopy(source->title);
    target->items = static_cast<VN_Scroll *>(VN_calloc(unsigned(source->nitems), sizeof(VN_Scroll)));
    // The assignment above has copied the source's count. Without items it must become 0, or the
    // loop below would write through null.
    if (!target->items)
        target->nitems = 0;

    for (int i = 0; i < target->nitems; ++i) {
        const VN_Scroll &item = source->items[i];
        target->items[i] = item;
        // The copying functions read through item.data, so items without data skip them and keep
        // the null.
        if (item.data)
            target->items[i].data = copyData(item);
        if (item.symbol)
            target->items[i].symbol = stringCopy(item.symbol);
    }
}
