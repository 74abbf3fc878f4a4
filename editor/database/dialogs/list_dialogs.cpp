// Dialogs that set how database lists are shown, and search in them

#include <algorithm>
#include <memory>
#include <stdio.h>
#include <string.h>
#include <string>
#include <strings.h>

#include "core/database/dbdir/manager_messages.h"
#include "core/database/elemdict.h"
#include "core/database/list_settings.h"
#include "core/database/listnode.h"
#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/opensyst/custom_dso.h"
#include "core/system/alloc.h"
#include "core/system/textlist.h"
#include "dialogs/list_display_options.h"
#include "dialogs/scrolling_message_box.h"
#include "dialogs/search_in_a_list.h"
#include "editor/database/dialogs.h"
#include "editor/database/dialogs/pane.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/dialog.h"
#include "editor/ui/spreadsheet.h"

using std::string;

// ---- Options

void vn_dbEditListOptions(VN_DbPane &pane)
{
    using enum dialogs::list_display_options::Item;
    // These tables serve both to show the settings and to change them, so a new order or column
    // needs one more row here and an item in the dialog.
    static constexpr struct {
        int item;
        VN_ElmPart key;
    } orders[] = {{BY_FULL_NAME, VN_ELM_FULL_NAME},      {BY_NAME, VN_ELM_NAME},
                  {BY_VERSION, VN_ELM_MAJOR_VERSION},    {BY_DATE, VN_ELM_TIME},
                  {DIRECTORIES_FIRST, VN_ELM_DIRS_LAST}, {BY_SIZE, VN_ELM_SIZE}};
    static constexpr struct {
        int item;
        VN_ListColumn column;
    } columns[] = {{SHOW_DATE, VN_LIST_DATE}, {SHOW_SIZE, VN_LIST_SIZE}};

    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    // A reference into the dictionary: each press changes the real settings at once, and so Escape
    // has to put them back. Outside files have no chapter of their own, hence -1.
    VN_ListSettings &list = *vn_dbListSettings(pane.dict, pane.showsFiles() ? -1 : pane.chapter);
    const bool isFiles = pane.showsFiles(), isNarrow = pane.mode == VN_DBMODE_EXCHANGE;
    VN_setStateGhost(dialog, BY_FULL_NAME, isFiles);
    VN_setStateGhost(dialog, BY_VERSION, isFiles);
    VN_setStateGhost(dialog, DIRECTORIES_FIRST, !isFiles);
    // The exchange dialog keeps its narrow layout, which leaves no choice of details or of an
    // extra column.
    VN_setStateGhost(dialog, DETAILS, isNarrow);
    VN_setStateGhost(dialog, LAST_VERSIONS, isFiles || !pane.showsDisk());
    for (const auto &choice : columns)
        VN_setStateGhost(dialog, choice.item, isNarrow);

    // Sets all buttons from the settings instead of following single presses. Choosing another
    // order thus also switches off the button of the former one.
    const auto showSettings = [&] {
        for (const auto &order : orders)
            VN_setStateItem(dialog, order.item, list.listSortKey == order.key);
        for (const auto &choice : columns)
            VN_setStateItem(dialog, choice.item, list.listInfoColumn == choice.column);
        VN_setStateItem(dialog, ASCENDING, list.listSortAscending);
        VN_setStateItem(dialog, DESCENDING, !list.listSortAscending);
        VN_setStateItem(dialog, DETAILS, list.listLayout == VN_LIST_FULL);
        VN_setStateItem(dialog, LAST_VERSIONS, list.listLastVersionsOnly);
        VN_setStateItem(dialog, SEQUENCES, list.listGroupSequences);
        VN_setStateItem(dialog, ICONS, pane.dict->list.listShowIcons);
    };
    showSettings();
    VN_dialogDraw(dialog);
    // Kept for Escape. Showing icons is always stored in dict->list, even when the other settings
    // come from elsewhere, so it needs a copy of its own.
    const VN_ListSettings before = list;
    const int32_t showedIcons = pane.dict->list.listShowIcons;
    // Leaves on OK only, and vn_dialogEscaped tells afterwards whether the user really agreed. The
    // buttons are refreshed after each press, before the next event is awaited.
    for (int item; (item = VN_dialogGetEvent(dialog)) != OK; showSettings()) {
        for (const auto &order : orders)
            if (order.item == item)
                list.listSortKey = order.key;
        for (const auto &choice : columns)
            if (choice.item == item)
                list.listInfoColumn = choice.column;
        if (item == ASCENDING || item == DESCENDING)
            list.listSortAscending = item == ASCENDING;
        // Switches between the full and the wide layout; a narrow one would become full, but the
        // button is ghosted in the exchange dialog.
        if (item == DETAILS)
            list.listLayout = list.listLayout == VN_LIST_FULL ? VN_LIST_WIDE : VN_LIST_FULL;
        if (item == LAST_VERSIONS)
            list.listLastVersionsOnly = !list.listLastVersionsOnly;
        if (item == ICONS)
            pane.dict->list.listShowIcons = !pane.dict->list.listShowIcons;
        if (item == SEQUENCES)
            list.listGroupSequences = !list.listGroupSequences;
    }
    if (vn_dialogEscaped) {
        list = before;
        pane.dict->list.listShowIcons = showedIcons;
    }
    VN_dialogClose(dialog);
    // show() builds the rows anew, perhaps in another order, so the selection is first noted in
    // the elements. This is needed after Escape too, as the rows are rebuilt either way.
    pane.selectElementsOfRows();
    pane.show(/*readsAgain=*/false);
}

// ---- Search

namespace
{
struct Search {
    string text;
    bool isWhole, isCaseSensitive, inPrefix;

    // With the text "car", the name "Car01" matches only if neither whole names nor the same case
    // are asked for. A node without the wanted name never matches.
    bool matches(const VN_DbListNode *node, bool isFile) const
    {
        // Files are searched by their full name, so the choice between prefix and name has no
        // effect on them.
        const char *name = isFile ? node->fullName : inPrefix ? node->prefix : node->name;
        if (!name)
            return false;
        if (isWhole)
            return isCaseSensitive ? text == name : strcasecmp(name, text.c_str()) == 0;
        return (isCaseSensitive ? strstr(name, text.c_str()) : strcasestr(name, text.c_str())) != nullptr;
    }
};
} // namespace

// Selects the matching rows instead of the former selection. Returns false if none match.
static bool selectMatches(VN_DbPane &pane, const Search &search, int start, bool findsAll)
{
    // Row numbers, not values. Collecting them first leaves the former selection untouched when
    // nothing is found.
    std::vector<int> matches;
    for (int i = start; i < pane.rows->count && (matches.empty() || findsAll); ++i) {
        const int index = int(pane.rows->entries[i].value);
        // Negative values stand for rows without an element, such as the parent folder. The pane
        // must show a list here; the exchange dialog ghosts FIND when it has none.
        if (index >= 0 && search.matches(pane.list()->elems[index]->listNode, pane.showsFiles()))
            matches.push_back(i);
    }
    if (matches.empty())
        return false;
    pane.selectRows(/*selected=*/false);
    for (const int row : matches)
        pane.rows->entries[row].selected = 1;
    // Leaves two rows above the first match for context: a match in row 10 puts row 8 on top, one
    // in row 1 puts row 0 there.
    pane.redraw(std::max(matches[0] - 2, 0));
    return true;
}

// Stays open until something is found or the user cancels, so a text can be corrected and tried
// again. The search runs on the rows as they are shown, without reading the disk.
void vn_dbListSearch(VN_DbPane &pane)
{
    using enum dialogs::search_in_a_list::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    const auto *view = vn_dataOf<VN_TextView>(pane.dialog, pane.items.list);
    const auto isOn = [&](int item) {
        int state = 0;
        VN_getStateItem(dialog, item, &state);
        return state != 0;
    };
    // Selecting all matches makes sense only where the list allows more than one selected row.
    VN_setStateGhost(dialog, ALL, !view || !view->multiSelect);
    VN_setItemTitle(dialog, MESSAGE, "");
    VN_dialogDraw(dialog);

    for (int item; (item = VN_dialogGetEvent(dialog)) != CANCEL;) {
        if (item == EXACT || item == WHOLE)
            VN_setStateItem(dialog, item, !isOn(item));
        // PREFIX and NAME exclude each other, so pressing one switches the other off.
        if (item == PREFIX || item == NAME) {
            VN_setStateItem(dialog, PREFIX, item == PREFIX);
            VN_setStateItem(dialog, NAME, item == NAME);
        }
        // Only FIRST, NEXT and ALL search. Other items clear the old message, which no longer fits
        // the changed input.
        if (item != FIRST && item != NEXT && item != ALL) {
            if (item > 0)
                VN_setItemTitle(dialog, MESSAGE, "");
            continue;
        }

        char *text = nullptr;
        VN_getTexed(dialog, TEXT, &text);
        // The text handed out by the dialog must be freed, also when the loop is left by the break
        // below.
        const std::unique_ptr<char, void (*)(void *)> owner(text, free);
        // The values follow the order of the fields in Search: EXACT stands for case sensitive,
        // WHOLE for the whole name.
        const Search search = {text ? text : "", isOn(WHOLE), isOn(EXACT), isOn(PREFIX)};
        const int selected = VN_getTexviewSel(pane.dialog, pane.items.list);
        // NEXT goes on behind the selected row and does not wrap around: with row 7 selected, it
        // starts at row 8. An empty text is turned down first, because it would be found in any
        // name.
        if (!search.text.empty() && selectMatches(pane, search, item == NEXT ? selected + 1 : 0, item == ALL))
            break;
        VN_setItemTitle(dialog, MESSAGE, "String not found.");
    }
    VN_dialogClose(dialog);
}

void VN_dbMListElems(VN_ElemDict *dict, VN_ElemList *list, int sentence, const char *chapter,
                     const char *title)
{
    if (!(VN_cusDsoGetRefreshFlag() & 1)) // the running effect allows no lists
        return;

    // The format has one place for the chapter's name. After a refused move in the exchange
    // dialog, this gives "Not done!" and the name of the left list.
    const char *format = sentence == VN_DBM_ALL_STILL_USED
                             ? "Not done! These scenes still refer to the selected %s"
                         : sentence == VN_DBM_LIST_UNUSED ? "The following %s are unused"
                                                          : "The following scenes refer to the selected %s";
    // A sentence that is too long for the shared line is cut, not written past its end.
    snprintf(vn_dbMLine, sizeof vn_dbMLine, format, chapter);
    VN_Textlist *lines = nullptr;
    // The list is a loose collection and not a chapter of the dictionary, hence -1. The rows made
    // here belong to this function and are disposed of below.
    vn_dbListPrepareElementsList(dict, list, /*chapterId=*/-1, /*withParent=*/0, &lines, /*flat=*/1);
    VN_scrollingMsgBoxId(lines, dialogs::scrolling_message_box::DIALOG, vn_dbMLine, title);
    VN_textListDispose(&lines);
}
