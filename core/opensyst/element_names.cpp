// Parameters that name elements of the scene. The button behind such a field has a symbol like SELECT.mdl.3: models, and
// their group of relations.

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <charconv>
#include <string>
#include <string_view>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/matter/udf.h"
#include "core/opensyst/custom_dialog.h"
#include "core/system/text.h"
#include "core/ui/dialog.h"

// When this is nonzero, vn_cusDialogAttachArrayElements ties the names in the fields to the shader
// as relations. When it is 0, the names stay in the text only, and the group's earlier relations
// are still removed.
int32_t vn_cusElementArrayCollapse = 1;

// Returns the setting as it is after the call; value is ignored if set is 0.
int VN_getSetElementArrayCollapseBool(int set, int value)
{
    if (set)
        vn_cusElementArrayCollapse = value;
    return vn_cusElementArrayCollapse;
}

static constexpr std::string_view selectWord = "SELECT";

// Reads the part after the second point, up to a third one if it exists: "SELECT.mdl.3" gives 3.
// Null, other words and "SELECT.mdl" give 1, so callers can't tell a missing number from group 1.
int VN_cusReadSelectArrayId(const char *symbol)
{
    std::string_view rest = symbol ? symbol : "";
    if (!rest.starts_with(selectWord))
        return 1;

    for (int points = 0; points < 2; ++points) {
        const size_t point = rest.find('.');
        if (point == rest.npos)
            return 1;
        rest.remove_prefix(point + 1);
    }
    rest = rest.substr(0, rest.find('.'));
    int id = 0;
    const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), id);
    // from_chars accepts a minus sign and stops at the first character that is no digit, hence the
    // extra checks: "-2", "3a" and numbers too large for int all give 1.
    return error == std::errc() && end == rest.data() + rest.size() && id >= 0 ? id : 1;
}

// -1 makes vn_cusDialogAttachArrayElements pass over the item.
int VN_cusGetSelectArrayChapter(const char *symbol)
{
    std::string_view rest = symbol ? symbol : "";
    if (!rest.starts_with(selectWord))
        return -1;

    rest.remove_prefix(selectWord.size());
    return rest.starts_with(".lig")   ? VN_cid.id[VN_CHAP_LIGHTS]
           : rest.starts_with(".mdl") ? VN_cid.id[VN_CHAP_MODELS]
                                      : -1;
}

// Splits at spaces and commas, so "lamp, cube" is two names. Names that aren't found in the
// chapter are skipped without a message.
void VN_processStringRelations(__VN_UDF *shader, VN_ElemDict *dict, int chapter, int arrayId, const char *names,
                               int add)
{
    constexpr std::string_view separators = " ,";
    std::string_view rest = names ? names : "";
    while (true) {
        // If only separators are left, the search returns npos; min limits that to the size, since
        // remove_prefix must not go past the end.
        rest.remove_prefix(std::min(rest.find_first_not_of(separators), rest.size()));
        if (rest.empty())
            return;
        const std::string name(rest.substr(0, rest.find_first_of(separators)));
        rest.remove_prefix(name.size());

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

// The text field that a button fills: they have the button's number in common.
static custom_value_struct *valueBehind(const VN_CustomDialog *dialog, const VN_Scroll &button)
{
    for (custom_value_struct *value = dialog->values.next; value; value = value->next) {
        if (value->type != VN_CUSTOM_TEXT || value->item < 1 || value->item > dialog->dialog->nitems)
            continue;
        // Values count items from 1, the array from 0. The range check above must come first.
        const VN_Scroll &item = dialog->dialog->items[value->item - 1];
        if (item.type == VN_ITEM_TEXTEDIT && item.data &&
            static_cast<VN_TextEdit *>(item.data)->browser == button.number)
            return value;
    }
    return nullptr;
}

// The text begins with the group that its names were tied in: "!3 lamp".
static const char *withoutGroup(const char *text)
{
    if (!text)
        return "";
    text += strspn(text, " ");
    if (*text == '!') {
        text += strcspn(text, " ");
        text += strspn(text, " ");
    }
    // The result points into text, so it must be used before the text is replaced. A leading #
    // means no names.
    return *text == '#' ? "" : text;
}

void vn_cusDialogAttachArrayElements(VN_CustomDialog *dialog, __VN_UDF *shader)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dialog || !dialog->dialog || !shader || shader->elemIndex < 0 || !dict)
        return;

    for (int i = 0; i < dialog->dialog->nitems; ++i) {
        const VN_Scroll &button = dialog->dialog->items[i];
        const int chapter = button.type == VN_ITEM_BUTTON ? VN_cusGetSelectArrayChapter(button.symbol) : -1;
        custom_value_struct *value = chapter < 0 ? nullptr : valueBehind(dialog, button);
        if (!value)
            continue;

        const int group = VN_cusReadSelectArrayId(button.symbol);
        char *names = VN_getRelationList(shader, chapter, group);
        // The old relations go first, but their names are kept: with "cube" tied and "!3 lamp" in
        // the field, names then holds both, and both are tied again below.
        VN_processStringRelations(shader, dict, chapter, group, names, 0);
        VN_strAppendTokens(&names, withoutGroup(value->text));
        if (names && vn_cusElementArrayCollapse) {
            VN_processStringRelations(shader, dict, chapter, group, names, 1);
            VN_deleteStringElements(&names, dict, chapter, 1);
        }
        // The group is written even if there are no names. withoutGroup takes it off at the next
        // call, so "!3" never becomes a name.
        VN_strSet(&value->text, ("!" + std::to_string(group) + " " + (names ? names : "")).c_str());
        free(names);
    }
}
