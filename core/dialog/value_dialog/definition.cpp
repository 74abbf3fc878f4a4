// Reads the definition of an effect's or shader's dialog, with a value for each named item.

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/dialog/value_dialog.h"
#include "core/system/alloc.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

namespace
{

// Reads the next word. Returns false at the end of the file, and before a line that begins another section, which isn't
// consumed.
bool nextWord(FILE *file, std::string *word)
{
    int c = getc(file);
    while (c != EOF && isspace(c))
        c = getc(file);
    // getc has already moved past the first character of the word: if that is at offset 40, ftell
    // gives 41 and start is 40. At the end of the file the word is empty, and start isn't used.
    const long start = ftell(file) - 1;
    for (word->clear(); c != EOF && !isspace(c); c = getc(file))
        *word += char(c);
    // Leaves the blank or line break after the word unread. readExclusive relies on this when it
    // skips the rest of the line that holds "_EXCLUSIVE".
    if (c != EOF)
        ungetc(c, file);

    // Any other word with a leading underscore counts as the start of a section that belongs to
    // another reader. A symbol must therefore not begin with an underscore, as it would end the
    // reading.
    static constexpr std::string_view own[] = {"_BROWSER", "_SYMBOLS", "_EXCLUSIVE", "_END"};
    if (!word->starts_with('_') || std::find(std::begin(own), std::end(own), *word) != std::end(own))
        return !word->empty();
    // Goes back to the start of the word, so that the next reader finds the section's name. This
    // needs a file that can seek, not a pipe.
    fseek(file, start, SEEK_SET);
    return false;
}

// Returns null if there is no item of that number. Items count from 1.
VN_Scroll *itemAt(__VN_Dialog *dialog, const std::string &number)
{
    // atoi gives 0 for a word that isn't a number, and the range check then rejects it.
    const int item = atoi(number.c_str());
    return item >= 1 && item <= dialog->nitems ? &dialog->item(item) : nullptr;
}

// Calls apply(first, second) for each pair of words up to _END.
template <class Apply>
void forEachPair(FILE *file, const Apply &apply)
{
    // Pairs are made of words, whatever lines they are on: "size 4 colour 7 _END" calls
    // apply("size", "4") and apply("colour", "7"). A first word without a second is dropped.
    std::string first, second;
    while (nextWord(file, &first) && first != "_END" && nextWord(file, &second) && second != "_END")
        apply(first, second);
}

// Expects a zeroed value, as addValue passes it, because some cases set only the type.
void setInitialValue(custom_value_struct *value, const VN_Scroll &item)
{
    // Stays like this for items without data and for types not listed below. Such a value still
    // has its name and its place in the list.
    value->type = VN_CUSTOM_NONE;
    if (!item.data)
        return;

    switch (item.type) {
    case VN_ITEM_LABEL:
        value->type = VN_CUSTOM_TEXT;
        value->text = stringCopy(static_cast<VN_TitleData *>(item.data)->title);
        break;
    case VN_ITEM_CHECKBOX:
        value->type = VN_CUSTOM_STATE;
        value->state = int16_t(static_cast<VN_CheckData *>(item.data)->state);
        break;
    case VN_ITEM_RADIO:
        value->type = VN_CUSTOM_STATE;
        value->state = int16_t(static_cast<VN_RadioData *>(item.data)->state);
        break;
    case VN_ITEM_POPUP:
        // The number isn't set here, so it starts as the 0 from VN_calloc.
        value->type = VN_CUSTOM_INTEGER;
        break;
    case VN_ITEM_TEXTEDIT: {
        const auto *edit = static_cast<VN_TextEdit *>(item.data);
        const int type = edit->fieldType;
        if (type == VN_FIELD_TEXT) {
            value->type = VN_CUSTOM_TEXT;
            value->text = stringCopy(edit->text);
        } else if (type == VN_FIELD_FLOAT || type == VN_FIELD_FLOAT_FROM0 || type == VN_FIELD_FLOAT_PLAIN) {
            value->type = VN_CUSTOM_FLOAT;
            value->fvalue = vn_textToFloat(edit->text);
        } else {
            // All other field types count as integers. atoi stops at the first character that
            // doesn't fit, so "3.7" gives 3.
            value->type = VN_CUSTOM_INTEGER;
            value->ivalue = atoi(edit->text);
        }
        break;
    }
    case VN_ITEM_COLSLIDERS: {
        const VN_RGBA &colour = static_cast<VN_StructColSliders *>(item.data)->colour;
        const float channels[] = {colour.red, colour.green, colour.blue, colour.alpha};
        value->type = VN_CUSTOM_COLOUR;
        std::copy(channels, channels + 4, value->color);
        break;
    }
    default:
        break;
    }
}

void addValue(VN_CustomDialog *dialog, const std::string &symbol, VN_Scroll *item)
{
    auto *value = static_cast<custom_value_struct *>(VN_calloc(1, sizeof(custom_value_struct)));
    if (!value)
        return;

    VN_strSet(&item->symbol, symbol.c_str());
    value->name = stringCopy(symbol.c_str());
    // The distance from the first item is an index from 0, while item numbers count from 1:
    // items[3] gets number 4. So `item` must point into this dialog's own array.
    value->item = int32_t(item - dialog->dialog->items) + 1;
    setInitialValue(value, *item);
    // Starting at the sentinel makes an empty list no special case. Appending at the end keeps the
    // values in the order of the file.
    custom_value_struct *last = &dialog->values;
    while (last->next)
        last = last->next;
    last->next = value;
}

// Reads the groups of radio buttons. Each line lists the items of a group.
void readExclusive(FILE *file, __VN_Dialog *dialog)
{
    for (int c = getc(file); c != '\n' && c != EOF;)
        c = getc(file);

    std::vector<int16_t> group;
    std::string word;
    // Reads single characters instead of calling nextWord, because here the end of a line matters:
    // it closes a group.
    for (int c = getc(file);; c = getc(file)) {
        if (c != EOF && !isspace(c)) {
            word += char(c);
            continue;
        }
        // Returns before the group is handled, so numbers on the same line before "_END" have no
        // effect.
        if (word == "_END")
            return;
        if (!word.empty())
            group.push_back(int16_t(atoi(word.c_str())));
        word.clear();
        // The end of the file closes a group as well, so a last line without a line break still
        // counts.
        if (c != '\n' && c != EOF)
            continue;

        // Each button stores the others of its line: for "4 5 6", item 4 gets 5 and 6, item 5 gets
        // 4 and 6, each with groupCount 2. Numbers that aren't radio buttons get no group
        // themselves, but stay in the groups of the others.
        for (const int16_t number : group) {
            VN_Scroll *item = itemAt(dialog, std::to_string(number));
            if (!item || item->type != VN_ITEM_RADIO || !item->data)
                continue;
            auto *radio = static_cast<VN_RadioData *>(item->data);
            // A button listed on several lines keeps the group of the last one.
            free(radio->group);
            radio->group = static_cast<int16_t *>(VN_calloc(unsigned(group.size()), sizeof(int16_t)));
            if (radio->group)
                radio->groupCount = int32_t(
                    std::remove_copy(group.begin(), group.end(), radio->group, number) - radio->group);
        }
        group.clear();
        if (c == EOF)
            return;
    }
}

} // namespace

// The layout must come first, since the sections after it refer to its items by number. If there
// is no memory for the record, nothing is read from the file.
void vn_cusDialogRead(FILE *file, VN_CustomDialog *dialog)
{
    auto *record = static_cast<__VN_Dialog *>(VN_calloc(1, sizeof(__VN_Dialog)));
    if (!record)
        return;
    vn_dialogRead(file, record);
    record->number = 100;
    ++record->active; // the file counts from 0
    // Set before the sections are read, because addValue finds the items through it.
    dialog->dialog = record;
    for (int i = 0; i < record->nitems; ++i) {
        VN_Scroll &item = record->items[i];
        if (item.type == VN_ITEM_COLSLIDERS)
            record->rgb = 1;
        // -1 means that no button belongs to the field. The _BROWSER section replaces it for the
        // fields it lists.
        if (item.type == VN_ITEM_TEXTEDIT && item.data)
            static_cast<VN_TextEdit *>(item.data)->browser = -1;
    }

    std::string section;
    while (nextWord(file, &section)) {
        // The button comes first, then its field: "3 5" stores 3 in text field 5, where
        // vn_cusFieldOf looks for it.
        if (section == "_BROWSER")
            forEachPair(file, [record](const std::string &button, const std::string &number) {
                VN_Scroll *item = itemAt(record, number);
                if (item && item->type == VN_ITEM_TEXTEDIT && item->data)
                    static_cast<VN_TextEdit *>(item->data)->browser = atoi(button.c_str());
            });
        if (section == "_SYMBOLS")
            forEachPair(file, [dialog, record](const std::string &symbol, const std::string &number) {
                if (VN_Scroll *item = itemAt(record, number))
                    addValue(dialog, symbol, item);
            });
        // Ends the whole reading, so this section has to be the last: _BROWSER or _SYMBOLS after
        // it would stay unread.
        if (section == "_EXCLUSIVE")
            return readExclusive(file, record);
    }
}

// ---- Buttons that fill a text field

bool vn_cusBeginsWith(const VN_Scroll *item, const char *symbol)
{
    // Compares only as many characters as `symbol` has: "file" fits an item named "file2", but
    // "file2" doesn't fit "file".
    return item && item->symbol && strncmp(item->symbol, symbol, strlen(symbol)) == 0;
}

// The link is stored in the field, not in the button, so this looks through all items. If several
// fields name the same button, the one with the lowest number is returned.
int vn_cusFieldOf(const __VN_Dialog *dialog, const VN_Scroll *button)
{
    for (int i = 1; i <= dialog->nitems; ++i)
        if (const auto *edit = vn_dataOf<VN_TextEdit>(dialog, i); edit && edit->browser == button->number)
            return i;
    return 0;
}
