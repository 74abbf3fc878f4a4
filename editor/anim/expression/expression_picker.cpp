/*
 * Works out what to insert at the cursor of a formula: a reference to an element, ending in a dot,
 * or the name of a parameter. Both pickers parse the text before the cursor backwards, word by
 * word, with cutLastWord(), and then show a dialog. The rows for parameters come from
 * parametersOf() or valuesOfEffect(), which also mark what another expression drives, and choose()
 * runs the dialog over them. vn_expParametersOf() takes its names from the same two builders, so
 * they are spelled as the dialog would insert them.
 */
#include "editor/anim/expression/expression_picker.h"
#include "core/anim/expression.h"

#include <algorithm>
#include <stdlib.h>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/anim/expression/expression_element.h"
#include "core/anim/expression/expression_words.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/dialog/dialog.h"
#include "core/model/graflist.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/event.h"
#include "core/system/textlist.h"
#include "dialogs/parameter_picker.h"
#include "editor/database/scenefile.h"
#include "editor/ui/dialog.h"

static constexpr char blanks[] = " \t";

// Strips blanks at the end only. For a text of nothing but blanks, find_last_not_of() returns
// npos, and npos + 1 wraps around to 0, so the result is empty.
static std::string withoutBlanks(const std::string &text)
{
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// Removes the last word from the text and returns it.
static std::string cutLastWord(std::string *text)
{
    *text = withoutBlanks(*text);
    // "2 * camera eye" gives "eye" and leaves "2 * camera ", from which the next call cuts
    // "camera". Without a separator npos + 1 is 0, and the whole text is the word. Dots and
    // minuses aren't separators, so they stay within a word.
    const size_t start = text->find_last_of("+*/,()!=<> \t") + 1;
    const std::string word = text->substr(start);
    text->resize(start);
    return word;
}

// ---- Elements

vn_ExpPicked vn_expPickElement(const std::string &before)
{
    std::string text = before;
    // A negative kind means that the last word names no kind of element. The dialog then gets -1
    // instead of the id of a chapter.
    const int kind = vn_expChapterKind(cutLastWord(&text).c_str());
    if (kind == VN_CHAP_SETUP_CHANNELS)
        return {};
    int chapter = -1, index = -1;
    VN_dialogGetElemInDatabase(kind < 0 ? -1 : VN_cid.id[kind], &chapter, &index);
    const __VN_Elem *elem = index < 0 ? nullptr : VN_elemdictGetElem(vn_currentDict(), chapter, index);
    if (!elem)
        return {};
    // If the user has typed the kind of the element already, it isn't written again.
    return {vn_expElementReference(kind < 0 ? chapter : chapters::models, elem) + "."};
}

// ---- Parameters

namespace
{
// A row of the dialog: the user reads shown, and text goes into the formula. type stays 0 for the
// values of an effect, which aren't filtered by chapter.
struct Choice {
    std::string shown, text;
    bool isTaken; // another expression drives the parameter
    int type = 0; // f-curve type of an element's parameter
};
} // namespace

// Returns the parameter that the user chooses among those that are free; "": none.
static std::string choose(const std::string &title, std::vector<Choice> choices)
{
    using enum dialogs::parameter_picker::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return "";
    // The rows point into the strings of choices, so choices must stay unchanged until the list is
    // emptied below.
    std::vector<__VN_Textnode> rows(choices.size());
    for (size_t i = 0; i < rows.size(); ++i) {
        rows[i].text = choices[i].shown.data();
        rows[i].kind = choices[i].isTaken;
    }
    VN_setTitle(dialog, title.c_str());
    VN_setTexview(dialog, LIST, int(rows.size()), rows.data());
    VN_dialogDraw(dialog);
    std::string chosen;
    // Ends with Cancel, with OK while no row is selected, or once a free row is accepted. OK or a
    // double click on a taken row leaves the dialog open for another choice.
    for (int item = 0; item != CANCEL && chosen.empty();) {
        const VN_Event event = *VN_dialogHandleEvent(dialog);
        item = event.type == VN_EVENT_DIALOG_NONE ? 0 : event.code;
        const int row = VN_getTexviewSel(dialog, LIST);
        const bool accepts = item == OK || (item == LIST && event.type == VN_EVENT_DIALOG_DOUBLE);
        if (accepts && row >= 0 && !choices[size_t(row)].isTaken)
            chosen = choices[size_t(row)].text;
        else if (item == OK && row < 0)
            break;
    }
    VN_dialogClose(dialog);
    // rows is local, so the list must not keep pointers to it after the return.
    VN_setTexview(dialog, LIST, /*count=*/0, /*entries=*/nullptr);
    return chosen;
}

static std::vector<Choice> parametersOf(__VN_Elem *elem, int chapter, bool isTarget)
{
    // The node decides the type if there is one, as it can tell an interest from its camera.
    // Otherwise the chapter decides, and whatever isn't listed counts as a model.
    const VN_GrafType type = elem->grafNode                    ? elem->grafNode->type
                             : chapter == chapters::materials  ? VN_GRAF_MATERIAL
                             : chapter == chapters::textures2D ? VN_GRAF_TEXTURE2D
                             : chapter == chapters::textures3D ? VN_GRAF_TEXTURE3D
                             : chapter == chapters::waves      ? VN_GRAF_WAVE
                                                               : VN_GRAF_MODEL;
    __VN_Model *model = vn_graftypeIsModel(type) ? vn_modelOf(elem) : nullptr;
    VN_Textlist *list = vn_textListOf({});
    VN_fcvBuildList(type == VN_GRAF_CAMERA_INTEREST ? VN_GRAF_CAMERA : type, model, list);

    int nbDriven = 0;
    VN_FcvAccessInfo *access = nullptr;
    // driven and access are parallel arrays with nbDriven entries, one for each parameter that an
    // expression drives. If the parameter is only to be read, they stay null and the count 0, so
    // no row is marked as taken.
    int *driven = isTarget ? VN_getExprFcurveUsed(elem, &nbDriven, /*types=*/nullptr, /*names=*/nullptr,
                                                  &access, /*fcvType=*/-1)
                           : nullptr;
    std::vector<Choice> choices;
    for (int i = 0; i < list->count; ++i) {
        const int fcvType = int(list->entries[i].value);
        const char *name;
        int index;
        VN_fcvAccessListInfo(list, i, &name, &index);
        std::string text = VN_fcvGetNameFromType(fcvType);
        // A name is looked up as a cluster except for shape weights, whose name means something
        // else.
        kluster *cluster =
            name && model && fcvType != VN_FCV_SHAPE_WEIGHTS ? VN_klusterGetByName(model, name) : nullptr;
        if (cluster)
            text += "_" + vn_expClusterWord(cluster);
        // The word consists of type, cluster and index, as far as they exist: type T with cluster
        // word c and index 2 becomes "T_c_2". A negative index adds nothing.
        if (index >= 0)
            text += "_" + std::to_string(index);
        // The type alone doesn't identify a parameter. If the row has an index or a cluster, that
        // must match as well, so an expression on index 1 leaves index 2 of the same type free.
        const auto drives = [&](int entry) {
            return driven[entry] == fcvType && (index < 0 || access[entry].first == index) &&
                   (!cluster || VN_edGetClusterFromModel(elem, access[entry].second) == cluster);
        };
        bool isTaken = false;
        for (int entry = 0; entry < nbDriven; ++entry)
            isTaken |= drives(entry);
        choices.push_back({list->entries[i].text, text, isTaken, fcvType});
    }
    // The arrays belong to this function. Without isTarget they are null, which free() accepts.
    free(driven);
    free(access);
    VN_textListDispose(&list);
    return choices;
}

static std::vector<Choice> valuesOfEffect(__VN_Elem *elem, bool isTarget)
{
    __VN_CustomStatus *module = nullptr;
    const custom_effect_list_struct *effect = VN_cusGetEffectByIcon(vn_modelOf(elem), &module);
    int nbDriven = 0;
    VN_FcvAccessInfo *access = nullptr;
    const char **names = nullptr;
    int *driven = isTarget ? VN_getExprFcurveUsed(elem, &nbDriven, /*types=*/nullptr, &names, &access,
                                                  VN_FCV_CUSTOM_VALUE)
                           : nullptr;
    std::vector<Choice> choices;
    // Without an effect the loop doesn't run and the list stays empty. The walk begins behind the
    // head of the list and leaves out values without a name or with an empty fcv[0]. names may be
    // null here, but then nbDriven is 0 and the searched range is empty.
    for (const custom_value_struct *value = effect ? effect->dialog.values.next : nullptr; value;
         value = value->next)
        if (value->name && value->fcv[0])
            choices.push_back({value->name, vn_expCustomWord(value->name),
                               std::any_of(names, names + nbDriven, [value](const char *name) {
                                   return name && value->name == std::string(name);
                               })});
    free(driven);
    free(access);
    free(names);
    return choices;
}

std::vector<std::string> vn_expParametersOf(__VN_Elem *elem, int chapter)
{
    std::vector<std::string> texts;
    for (const Choice &choice : parametersOf(elem, chapter, /*isTarget=*/false))
        texts.push_back(choice.text);
    // valuesOfEffect() takes the element for a model, so it must not be called for other chapters.
    if (chapter == chapters::models)
        for (const Choice &choice : valuesOfEffect(elem, /*isTarget=*/false))
            texts.push_back(choice.text);
    return texts;
}

vn_ExpPicked vn_expPickParameter(const std::string &before, bool custom, bool isTarget)
{
    std::string text = withoutBlanks(before);
    if (text.empty() || text.back() != '.')
        return {"", "A fcurve will be appended only if preceded by a '.'."};
    // For "2 * camera eye." the dot goes first, then "eye" is cut as the reference and "camera" as
    // the possible kind.
    text.pop_back();
    std::string reference = cutLastWord(&text);
    const int typedKind = vn_expChapterKind(cutLastWord(&text).c_str());
    // A word before the reference that names no kind belongs to the rest of the formula, and the
    // element is taken for a model.
    const int kind = typedKind < 0 ? int(VN_CHAP_MODELS) : typedKind;
    if (kind == VN_CHAP_SETUP_CHANNELS)
        return {};

    VN_ElemDict *dict = vn_currentDict();
    const int chapter = VN_cid.id[kind];
    int index = vn_expFindElement(chapter, reference);
    // A minus can be part of a name or stand for a subtraction, so the text after it is tried, too.
    for (size_t minus; index < 0 && (minus = reference.find('-')) != reference.npos;) {
        // Cutting from the left lets the longest name win: "a-b-c" is tried as a whole, then
        // "b-c", then "c". The loop ends when no minus is left.
        reference.erase(0, minus + 1);
        index = vn_expFindElement(chapter, reference);
    }
    __VN_Elem *elem = index < 0 ? nullptr : vn_elemdictLiveElem(dict, chapter, index);
    if (!elem)
        return {"", "There is no such element."};
    // For other kinds custom has no effect. If the user cancels, both text and message stay empty,
    // so that a caller can tell this from an error.
    if (custom && kind == VN_CHAP_MODELS)
        return {choose("CUSTOM:", valuesOfEffect(elem, isTarget))};
    std::vector<Choice> choices = parametersOf(elem, chapter, isTarget);
    if (kind != VN_CHAP_MODELS) // the parameters of cameras include the fading of the scene
        std::erase_if(choices,
                      [=](const Choice &choice) { return VN_fcvGetChapidFromType(choice.type) != chapter; });
    return {choose(std::string(dict->chapters[chapter].name) + ":", std::move(choices))};
}
