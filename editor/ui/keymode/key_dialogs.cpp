// The dialogs in which the user changes held keys and quick keys.

#include "editor/ui/keymode/keys.h"

#include <stdio.h>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/held_keys.h"
#include "dialogs/key_entry.h"
#include "dialogs/quick_keys.h"
#include "editor/ui/dialog.h"
#include "editor/ui/text_rows.h"

// the items of both dialogs; LAST restores the factory keys, or deletes a quick key
using enum dialogs::quick_keys::Item;

// Shows the held keys and the quick keys in two list dialogs, where the user can change them,
// restore the factory settings or delete a quick key. Both dialogs share runList, which waits for
// events and calls back: show builds the rows, and act carries out a button for the chosen row.
// Each dialog keeps a vector that leads from a row to the mode or quick key behind it, and show
// refills it along with the texts, so the two must stay in step. Choosing the keys themselves is
// left to vn_getKeyDialog.
static constexpr size_t LABEL_WIDTH = 40;

// Cuts or pads the label to 40 characters, so the keys start at the same position in each row:
// "Zoom" gets 36 spaces, then " : " and the keys. An empty label gets spaces for the colon too,
// which makes the row read as a continuation of the one above.
static std::string listRow(const std::string &label, const char *keys)
{
    std::string row = label.substr(0, LABEL_WIDTH);
    row.resize(LABEL_WIDTH, ' ');
    return row + (label.empty() ? "   " : " : ") + keys;
}

// Runs the dialog of a list: the user selects a row, and a button acts on it. A double click stands for the first
// button. act(button, row) returns true if the list has changed, and show() then returns its new rows.
template <class Show, class Act>
static void runList(__VN_Dialog *dialog, vn_TextRows &rows, bool lastNeedsRow, Show show, Act act)
{
    const auto ghostButtons = [&] {
        const bool isNoneChosen = rows.chosen() < 0;
        VN_setStateGhost(dialog, CHANGE, isNoneChosen);
        // Restoring the factory keys works without a row, so LAST is ghosted only in the dialog
        // where it deletes one.
        if (lastNeedsRow)
            VN_setStateGhost(dialog, LAST, isNoneChosen);
    };

    rows.set(show());
    ghostButtons();
    VN_dialogDraw(dialog);
    while (const VN_Event *event = VN_dialogHandleEvent(dialog)) {
        if (event->type == VN_EVENT_DIALOG_NONE)
            continue;
        int item = event->code;
        if (item == EXIT)
            break;
        // From here on a double click takes the path of the button, including the test for a
        // chosen row.
        if (item == LIST && event->type == VN_EVENT_DIALOG_DOUBLE)
            item = CHANGE;
        const int row = rows.chosen();
        // chosen() is negative without a selection, so this keeps act from using -1 as an index.
        // With lastNeedsRow false, LAST may pass a negative row, and act must not use it then.
        if ((item == CHANGE && row >= 0) || (item == LAST && (row >= 0 || !lastNeedsRow))) {
            if (act(item, row))
                rows.set(show());
        } else if (item != LIST) {
            // A plain click in the list doesn't come here but goes on to ghostButtons, because it
            // may have changed the selection.
            continue;
        }
        ghostButtons();
    }
}

// ---- Held keys ----

static void changeHeldKey(VN_HeldMode *mode, int sequence)
{
    // Works on a copy, because vn_getKeyDialog writes the chosen keys back even when the user
    // cancels.
    _VN_supraKeysequence keys = mode->sequences[sequence];
    std::string text;
    const int answer = vn_getKeyDialog(mode->description, &keys, &text, /*forQuickKey=*/false);
    // The text stays empty if the dialog couldn't be opened, so this test covers the answer 0 as
    // well.
    if (answer == dialogs::key_entry::CANCEL || text.empty())
        return;

    mode->sequences[sequence] = keys;
    snprintf(mode->keyTexts[sequence], sizeof mode->keyTexts[sequence], "%s", text.c_str());
    if (answer == dialogs::key_entry::OK_AND_SAVE)
        vn_userKeysSaveAtHome();
}

void VN_supraDialog()
{
    struct Row {
        int mode, sequence;
    };

    VN_HeldMode *modes = VN_getSupraKeyStruct();
    __VN_Dialog *dialog = modes ? VN_dialogOpen(dialogs::held_keys::DIALOG) : nullptr;
    if (!dialog)
        return;

    std::vector<Row> shown;
    const auto show = [&] {
        std::vector<std::string> texts;
        shown.clear();
        // Modes numbered below VN_KEYMODE_SELECT get no row, so their keys can't be changed here.
        for (int mode = VN_KEYMODE_SELECT; mode < VN_KEYMODE_COUNT; ++mode) {
            for (int sequence = 0; sequence < VN_SEQUENCES_OF_MODE; ++sequence) {
                const char *keys = modes[mode].keyTexts[sequence];
                if (!*keys && sequence > 0) // a mode without keys has one row, where it can get some
                    continue;
                shown.push_back({mode, sequence});
                // Only the first sequence carries the description; a mode with two sequences takes
                // two rows, the second without a label.
                texts.push_back(listRow(sequence == 0 ? modes[mode].description : "", keys));
            }
        }
        return texts;
    };
    const auto act = [&](int item, int row) {
        if (item == CHANGE)
            changeHeldKey(&modes[shown[row].mode], shown[row].sequence);
        else if (VN_systemWarning("This will bring back the factory settings", "for the Supra Keys",
                                  "Please Confirm:") == 1)
            VN_defaultSupraKeys();
        // Also true when the user cancelled, which merely builds the same rows again.
        return true;
    };
    {
        // The inner block ends the life of rows before the dialog it belongs to is closed.
        vn_TextRows rows(dialog, LIST);
        runList(dialog, rows, /*lastNeedsRow=*/false, show, act);
    }
    VN_dialogClose(dialog);
    vn_supraSetMenuShortcuts();
}

// ---- Quick keys ----

static bool deleteQuickKey(int key, const std::string &description)
{
    const std::string question = "Removal of quick key " + description;
    if (VN_systemWarning(question.c_str(), "Please Confirm:", "") != 1)
        return false;

    // Other quick keys for the same entry show their keys again afterwards.
    vn_quickKeyShow(*vn_quickKey(key), "");
    // Must follow the call above: deleting invalidates pointers into the table, and
    // vn_quickKeyShow still needs the record.
    vn_quickKeyDelete(key);
    vn_supraSetMenuShortcuts();
    return true;
}

void VN_QuickDialog()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog) {
        VN_statusDisplayMessage("Problem with Info/Quick Keys dialog. Cannot continue.", VN_SEVERITY_WARNING);
        return;
    }

    std::vector<int> shown;
    std::vector<std::string> texts;
    const auto show = [&] {
        shown.clear();
        texts.clear();
        for (int key = 0; key < vn_quickKeyCount(); ++key) {
            // Skipped keys make row and key numbers differ: if key 1 of 0, 1 and 2 has no text,
            // row 1 stands for key 2.
            if (!*VN_getKeyDescription(key))
                continue;
            shown.push_back(key);
            texts.push_back(listRow(VN_getQuickDescription(key), VN_getKeyDescription(key)));
        }
        return texts;
    };
    const auto act = [&](int item, int row) {
        // The row is valid for both buttons, since runList is called with lastNeedsRow true.
        const int key = shown[row];
        const std::string description = texts[row].substr(0, LABEL_WIDTH);
        if (item == LAST)
            return deleteQuickKey(key, description);
        // The recorded action is passed on unchanged, so that only the keys are chosen anew.
        const VN_DirectKey &record = *vn_quickKey(key);
        return vn_quickKeyEdit(key, description,
                               {record.type, record.menuId, record.menuSelection, record.x, record.y,
                                record.custom, record.group});
    };
    {
        vn_TextRows rows(dialog, LIST);
        runList(dialog, rows, /*lastNeedsRow=*/true, show, act);
    }
    VN_dialogClose(dialog);
}
