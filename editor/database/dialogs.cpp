/*
 * Runs small dialogs around the database: names that are corrected while the user types, and boxes
 * that scroll through texts, besides a display of the free disk space. Each dialog is opened,
 * filled and drawn, then handles events until a closing item comes, and is closed. A text view
 * only borrows its list, so it is emptied before the owner disposes of the list.
 */
#include "editor/database/dialogs.h"

#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "core/database/listnode.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "core/system/textlist.h"
#include "core/system/user.h"
#include "dialogs/file_contents.h"
#include "dialogs/name_prompt.h"
#include "dialogs/scrolling_message_box.h"
#include "editor/database/scenefile.h"
#include "editor/ui/dialog.h"

float vn_dbMShowSpaceLeft(const char *path, __VN_Dialog *dialog, int item)
{
    const int64_t kilobytes = VN_diskSpaceLeft(path);
    if (kilobytes < 0) {
        VN_setItemTitle(dialog, item, "unknown");
        return -1;
    }
    // Counts 1000 kilobytes as a megabyte: 2500 are shown as "2.5 Meg."
    const float megabytes = float(kilobytes) * 0.001f;
    char text[64];
    // With its six digits, %g would turn 1000000 into 1e+06, so numbers from there on are printed
    // in full without decimals.
    snprintf(text, sizeof text, megabytes < 1e6f ? "%g Meg." : "%.0f Meg.", double(megabytes));
    VN_setItemTitle(dialog, item, text);
    return megabytes;
}

void vn_showNamesAsSaved(__VN_Dialog *dialog, int prefixItem, int nameItem)
{
    for (const int item : {prefixItem, nameItem}) {
        const std::string typed = vn_typedText(dialog, item);
        std::string saved = typed;
        // A prefix can't end with some characters that are valid in its middle. As the user may type on, check it with
        // one more.
        char *valid = VN_dbnameCheckValidity(strdup((typed + "_").c_str()), item == prefixItem);
        // Takes at most as many characters as were typed, which leaves out the added "_": for
        // "lamp", "lamp_" is checked and four characters come back. `saved` starts as the typed
        // text, so its length never changes and the cursor position still fits.
        std::copy_n(valid, std::min(strlen(valid), typed.size()), saved.begin());
        free(valid);
        // A field that is already valid isn't set again, so normal typing isn't disturbed.
        if (saved == typed)
            continue;
        int active;
        // Read before the text is replaced, and put back only if the corrected field is the one
        // the user is typing in.
        const int cursor = VN_getTexedCursorLowPos(dialog, &active);
        VN_setTexed(dialog, item, saved.c_str());
        if (active == item)
            VN_setTexedCursorPos(dialog, item, cursor);
    }
}

int vn_dialogGetName(const char *title, char **prefix, char **name)
{
    using enum dialogs::name_prompt::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;
    VN_setDialogTitle(dialog, title);
    VN_setTexed(dialog, PREFIX, *prefix ? *prefix : "");
    VN_setTexed(dialog, NAME, *name ? *name : "");
    VN_dialogDraw(dialog);
    int item;
    do {
        item = VN_dialogGetEvent(dialog);
        // Also runs after the event that closes the dialog, so the names read below are the
        // corrected ones.
        vn_showNamesAsSaved(dialog, PREFIX, NAME);
    } while (item != OK && item != CANCEL);
    // The caller's texts are freed only after OK. Each pointer is cleared before VN_getTexed gets
    // its address, so it never sees a freed text.
    if (item == OK)
        for (const auto &[field, text] : {std::pair(PREFIX, prefix), {NAME, name}}) {
            free(*text);
            *text = nullptr;
            VN_getTexed(dialog, field, text);
        }
    VN_dialogClose(dialog);
    return item == OK;
}

// Returns 0 when a name was given and -1 when cancelled. The question must have a name and at
// least one line, which becomes the title.
int vn_askForName(const vn_Question &question)
{
    const char *const title = *question.lines.begin();
    vn_AskedName &asked = *question.name;
    // With a database, the dialog for saving works on the asked name directly. The plain prompt
    // below serves names without one.
    if (asked.db)
        return vn_dialogAskSaveName(title, &asked) ? 0 : -1;

    char *prefix = strdup(asked.prefix.c_str()), *name = strdup(asked.name.c_str());
    const bool isGiven = vn_dialogGetName(title, &prefix, &name) != 0;
    // On cancel, `asked` keeps its names, since only the local copies went to the dialog.
    if (isGiven)
        asked = {prefix ? prefix : "", name ? name : ""};
    free(prefix);
    free(name);
    return isGiven ? 0 : -1;
}

// ---- Boxes that show a list of texts ----

void VN_scrollingMsgBoxId(VN_Textlist *list, int number, const char *label, const char *title)
{
    using enum dialogs::scrolling_message_box::Item;
    // `number` can be any dialog that has the same LABEL, LINES and EXIT items as the scrolling
    // message box.
    __VN_Dialog *dialog = VN_dialogOpen(number);
    if (!dialog)
        return;
    if (title)
        VN_setDialogTitle(dialog, title);
    VN_setItemTitle(dialog, LABEL, label);
    VN_setTexview(dialog, LINES, list ? list->count : 0, list ? list->entries : nullptr);
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    while (VN_dialogGetEvent(dialog) != EXIT) {
    }
    VN_dialogClose(dialog);
    VN_setTexview(dialog, LINES, 0, nullptr); // the list still belongs to the caller
}

void VN_scrollingMsgBox(VN_Textlist *list, const char *label, const char *title)
{
    VN_scrollingMsgBoxId(list, dialogs::scrolling_message_box::DIALOG, label, title);
}

// Builds a list in which no row is marked as selected, as these boxes only show texts. The caller
// has to dispose of it.
static VN_Textlist *unselected(const std::vector<std::string> &texts)
{
    VN_Textlist *list = vn_textListOf(texts);
    for (int i = 0; i < list->count; ++i)
        list->entries[i].selected = 0;
    return list;
}

int vn_showList(const vn_Question &notice)
{
    VN_Textlist *list = unselected(*notice.list);
    VN_scrollingMsgBox(list, *notice.lines.begin(), "Notice");
    VN_textListDispose(&list);
    return 0;
}

void vn_dialogShowMessages()
{
    using enum dialogs::scrolling_message_box::Item; // file_contents has the same items
    __VN_Dialog *dialog = VN_dialogOpen(dialogs::file_contents::DIALOG);
    if (!dialog)
        return;
    std::vector<std::string> texts;
    std::istringstream messages(vn_messagesOfRun());
    for (std::string line; std::getline(messages, line);)
        texts.push_back(line);
    VN_Textlist *lines = unselected(texts);
    VN_setItemTitle(dialog, LABEL,
                    (std::string("Messages of this run. Those of all are in ") + vn_statusPath()).c_str());
    VN_setTexview(dialog, LINES, lines->count, lines->entries);
    // The count is one past the last row, which brings the newest messages into view.
    VN_textviewSetTopItem(dialog, LINES, lines->count);
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    while (VN_dialogGetEvent(dialog) != EXIT) {
    }
    VN_dialogClose(dialog);
    // The view still points to the entries, so it is emptied before the list is disposed of.
    VN_setTexview(dialog, LINES, 0, nullptr);
    VN_textListDispose(&lines);
}

int VN_dialogShowStatus(const char *path)
{
    VN_Textlist *lines = nullptr;
    // `lines` stays null if there are no contents to show, and the result is then 1 without a
    // dialog.
    VN_dbfileGetContents(path, /*stopAtEnd=*/0, &lines);
    if (!lines)
        return 1;
    // The path goes into the label; with a null title the dialog keeps its own.
    VN_scrollingMsgBoxId(lines, dialogs::file_contents::DIALOG, (std::string("Contents of ") + path).c_str(),
                         nullptr);
    VN_textListDispose(&lines);
    return 0;
}
