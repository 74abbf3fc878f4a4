// Parameters that name elements of the scene. The button that fills such a field has a symbol like SELECT.mdl.3, which
// means models in relation group 3.

#include <stdlib.h>
#include <string.h>

#include <charconv>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/sceneelem.h"
#include "core/dialog/items.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/udf.h"
#include "core/matter/udf/element_names.h"
#include "core/system/text.h"
#include "core/system/textlist.h"

// Keeps the names that a user types into a shader's dialog in step with the shader's relations to
// elements of the scene. eachSelection finds the buttons that choose lights or models and have a
// text field, and hands a Selection for each to the caller's work. From there names go one of two
// ways: shown and withGroup read relations back into text, while tie turns text into relations and
// leaves the words that name no element. Two functions apply this to the fields of the open
// dialog, and two others, through changeTexts, to the value list linked at dialog->values.
int32_t vn_cusElementArrayCollapse = 1;

int VN_getSetElementArrayCollapseBool(int set, int value)
{
    if (set)
        vn_cusElementArrayCollapse = value;
    return vn_cusElementArrayCollapse;
}

static constexpr std::string_view selectWord = "SELECT";

int VN_cusReadSelectArrayId(const char *symbol)
{
    // A string_view can't be built from null, so a missing symbol is read as an empty one and
    // gives 1.
    std::string_view rest = symbol ? symbol : "";
    if (!rest.starts_with(selectWord))
        return 1;

    // Drops the text up to the second point: "SELECT.mdl.3" becomes "mdl.3", then "3". With fewer
    // points there is no number.
    for (int points = 0; points < 2; ++points) {
        const size_t point = rest.find('.');
        if (point == rest.npos)
            return 1;
        rest.remove_prefix(point + 1);
    }
    // A further point ends the number, so "3.x" is read as "3".
    rest = rest.substr(0, rest.find('.'));
    int id = 0;
    const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), id);
    // The whole part must be a number: "3a", an empty part, a negative number or one too large for
    // an int gives 1. Group 0 is accepted.
    return error == std::errc() && end == rest.data() + rest.size() && id >= 0 ? id : 1;
}

int VN_cusGetSelectArrayChapter(const char *symbol)
{
    std::string_view rest = symbol ? symbol : "";
    if (!rest.starts_with(selectWord))
        return -1;

    rest.remove_prefix(selectWord.size());
    // Compares only the beginning, so longer chapter words such as ".light" match too.
    return rest.starts_with(".lig") ? chapters::lights : rest.starts_with(".mdl") ? chapters::models : -1;
}

void VN_processStringRelations(__VN_UDF *shader, VN_ElemDict *dict, int chapter, int arrayId,
                               const char *names, int add)
{
    constexpr std::string_view separators = " ,";
    std::string_view rest = names ? names : "";
    while (true) {
        // At the end of the text the search returns npos. The minimum turns it into the remaining
        // length, because remove_prefix must not go beyond the end.
        rest.remove_prefix(std::min(rest.find_first_not_of(separators), rest.size()));
        if (rest.empty())
            return;
        // A copy, because the lookup needs a terminated string and the view runs on into the next
        // names.
        const std::string name(rest.substr(0, rest.find_first_of(separators)));
        rest.remove_prefix(name.size());

        // Words that name no element of this chapter are passed over without a message.
        const int index = VN_getElemId(name.c_str(), dict, chapter);
        __VN_Elem *elem = index < 0 ? nullptr : VN_elemdictGetElem(dict, chapter, index);
        if (elem && add)
            VN_elemdictAddUDFElemRelation(shader, dict, elem, chapter, arrayId);
        else if (elem)
            VN_elemdictRemoveUDFElemRelation(shader, dict, elem, chapter, arrayId);
    }
}

void VN_deleteStringElements(char **names, VN_ElemDict *dict, int chapter, int existing)
{
    VN_filterElemTokens(names, dict, chapter, existing, VN_verifyDatabaseElementName);
}

// Returns the names without the relation group in front of them, as in "!3 lamp".
static const char *withoutGroup(const char *text)
{
    if (!text)
        return "";
    // The result points into the caller's text: "!3 lamp" gives "lamp", and "!3" alone gives the
    // empty end of the string.
    text += strspn(text, " ");
    if (*text == '!') {
        text += strcspn(text, " ");
        text += strspn(text, " ");
    }
    return *text == '#' ? "" : text;
}

// ---- Relations between shaders and the elements that their texts name

namespace
{

using OwnText = std::unique_ptr<char, void (*)(void *)>;

// The elements that a button chooses: their chapter, and their relation group in the shader
class Selection
{
  public:
    // A button of another kind, or for another chapter, gets chapter -1 and field 0, by which
    // eachSelection skips it. The members are initialized in the order of their declaration, so
    // chapter must stay declared before field.
    Selection(const __VN_Dialog *dialog, const VN_Scroll &button, __VN_UDF *tied)
        : chapter(button.type == VN_ITEM_BUTTON ? VN_cusGetSelectArrayChapter(button.symbol) : -1),
          field(chapter < 0 ? 0 : vn_cusFieldOf(dialog, &button)),
          group(VN_cusReadSelectArrayId(button.symbol)), shader(tied)
    {
    }

    // Returns the names of the related elements, followed by the other words of the text.
    OwnText shown(const char *text) const
    {
        char *names = VN_getRelationList(shader, chapter, group);
        VN_strAppendTokens(&names, withoutGroup(text));
        return OwnText(names, free);
    }

    // Relates the shader to the elements in the text and to no others. Returns the text to keep: the words that name no
    // element.
    std::string tie(const char *text) const
    {
        VN_ElemDict *dict = vn_currentDict();
        // The old relations are listed and removed first, so an element whose name the user has
        // deleted from the text loses its relation.
        const OwnText former(VN_getRelationList(shader, chapter, group), free);
        VN_processStringRelations(shader, dict, chapter, group, former.get(), VN_UNRELATE_NAMES);
        char *names = stringCopy(withoutGroup(text));
        // With the flag at 0 the old relations are still removed, but the names stay in the text
        // and no new relations are made.
        if (vn_cusElementArrayCollapse) {
            // Must come before the deletion, which takes these names out of the text. In group 3,
            // if only lamp is a model, "lamp foo" relates lamp and leaves "!3 foo".
            VN_processStringRelations(shader, dict, chapter, group, names, VN_RELATE_NAMES);
            VN_deleteStringElements(&names, dict, chapter, VN_DROP_MATCHES);
        }
        // Takes ownership only now, because the deletion may have replaced the pointer.
        const OwnText rest(names, free);
        return "!" + std::to_string(group) + " " + (names ? names : "");
    }

    std::string withGroup(const char *text) const
    {
        // Changes no relations; it just writes them out, as in "!3 lamp foo".
        const OwnText names = shown(text);
        return "!" + std::to_string(group) + " " + (names ? names.get() : "");
    }

    const int chapter, field; // field: the text item; 0: none

  private:
    const int group;
    __VN_UDF *shader;
};

// Calls work(selection) for each button that chooses elements for a text field.
template <class Work>
void eachSelection(const VN_CustomDialog *dialog, __VN_UDF *shader, Work work)
{
    // A shader that isn't an element yet has no place in the relations, so nothing is done for it.
    if (!dialog || !dialog->dialog || !shader || shader->elemIndex < 0 || !vn_currentDict())
        return;
    for (int i = 0; i < dialog->dialog->nitems; ++i)
        if (const Selection selection(dialog->dialog, dialog->dialog->items[i], shader); selection.field)
            work(selection);
}

} // namespace

void vn_cusShowElementNames(VN_CustomDialog *dialog, __VN_UDF *shader)
{
    eachSelection(dialog, shader, [dialog](const Selection &selection) {
        const auto *edit = vn_dataOf<VN_TextEdit>(dialog->dialog, selection.field);
        const OwnText names = selection.shown(edit->text);
        VN_setTexed(dialog->dialog, selection.field, names ? names.get() : "");
    });
}

void vn_cusTieElementNames(VN_CustomDialog *dialog, __VN_UDF *shader)
{
    // Afterwards the field holds the group mark and the leftover words, such as "!3 foo";
    // vn_cusShowElementNames takes the mark off again.
    eachSelection(dialog, shader, [dialog](const Selection &selection) {
        const auto *edit = vn_dataOf<VN_TextEdit>(dialog->dialog, selection.field);
        VN_setTexed(dialog->dialog, selection.field, selection.tie(edit->text).c_str());
    });
}

// Replaces each text that names elements by the result of change(selection, text).
template <class Change>
static void changeTexts(VN_CustomDialog *dialog, __VN_UDF *shader, Change change)
{
    eachSelection(dialog, shader, [&](const Selection &selection) {
        // Works on stored values, not on open fields. An instance's values must therefore be
        // linked here first, as vn_LentValues does.
        for (custom_value_struct *value = dialog->values.next; value; value = value->next)
            if (value->item == selection.field && value->type == VN_CUSTOM_TEXT)
                VN_strSet(&value->text, change(selection, value->text).c_str());
    });
}

void vn_cusDialogAttachArrayElements(VN_CustomDialog *dialog, __VN_UDF *shader)
{
    changeTexts(dialog, shader, [](const Selection &selection, const char *text) {
        // tie removes the relations that its text doesn't name, so shown first adds the names of
        // the existing ones. A shader related to lamp with the text "door" thus ends up related to
        // both.
        return selection.tie(selection.shown(text).get());
    });
}

void vn_cusNameElements(VN_CustomDialog *dialog, __VN_UDF *shader)
{
    changeTexts(dialog, shader,
                [](const Selection &selection, const char *text) { return selection.withGroup(text); });
}

void vn_cusShowChosen(__VN_Dialog *dialog, const VN_Scroll *button, const VN_Textlist &chosen)
{
    const int field = vn_cusFieldOf(dialog, button);
    char *names = nullptr;
    for (int i = 0; i < chosen.count; ++i)
        if (chosen.entries[i].selected)
            VN_strAppendTokens(&names, chosen.entries[i].text);
    char *others = stringCopy(withoutGroup(vn_dataOf<VN_TextEdit>(dialog, field)->text));
    // Names of existing elements go, so that a row no longer selected disappears from the field.
    // With lamp selected, "door foo" becomes "lamp foo" if door is an element. Relations aren't
    // touched here; vn_cusTieElementNames makes them.
    VN_deleteStringElements(&others, vn_currentDict(), VN_cusGetSelectArrayChapter(button->symbol),
                            VN_DROP_MATCHES);
    VN_strAppendTokens(&names, others ? others : "");
    VN_setTexed(dialog, field, names ? names : "");
    free(others);
    free(names);
}
