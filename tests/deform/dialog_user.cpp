/*
 * Replaces the dialog and picking functions of the user interface with ones that follow a script
 * in `dialogUser`. Opening a dialog takes its list of actions, each request for an event plays one
 * of them, and the texts and lists that the code writes are kept for the test to compare. All
 * dialogs share one object and one queue of actions, so they must be run one after another.
 */
#include "tests/deform/dialog_user.h"

#include <string.h>

#include "core/model/module.h"
#include "core/ui/dialog.h"
#include "core/ui/event.h"
#include "core/ui/textlist.h"

DialogUser dialogUser;

static __VN_Dialog openDialog;
static std::deque<DialogUser::Action> actions;
static int clickedRow;

__VN_Dialog *VN_dialogOpen(int)
{
    if (dialogUser.dialogs.empty())
        return nullptr;
    // Also drops actions that an earlier dialog left over.
    actions = dialogUser.dialogs.front();
    dialogUser.dialogs.pop_front();
    return &openDialog;
}
void VN_dialogDraw(__VN_Dialog *) {}
void VN_dialogClose(__VN_Dialog *) {}

int VN_dialogGetEvent(__VN_Dialog *)
{
    // Recorded before the action is played, so each entry shows the lists as the user would see
    // them when acting.
    dialogUser.seen.push_back(dialogUser.lists);
    // Throwing gets out of an event loop that would otherwise wait for ever.
    if (actions.empty())
        throw std::string("the script ends before its dialog");
    const DialogUser::Action action = actions.front();
    actions.pop_front();
    // 0 means that nothing is typed.
    if (action.typedInto)
        dialogUser.texts[action.typedInto] = action.typed;
    clickedRow = action.row;
    return action.item;
}

// ---- Items

void VN_setItemTitle(__VN_Dialog *, int item, const char *title)
{
    dialogUser.texts[item] = title;
}
void VN_setStateItem(__VN_Dialog *, int item, int state)
{
    dialogUser.texts[item] = std::to_string(state);
}
void VN_setTexed(__VN_Dialog *, int item, const char *text)
{
    dialogUser.texts[item] = text;
}
void VN_getTexed(__VN_Dialog *, int item, char **text)
{
    *text = strdup(dialogUser.texts[item].c_str());
}

// ---- Lists

static std::map<int, int> counts;

// Writes the list as one line, with "-" before entries that have a kind and brackets round
// selected ones, such as "a, [-b]". The length comes from the latest VN_setTexview() for the item.
void VN_setTexViewList(__VN_Dialog *, int item, __VN_Textnode *entries)
{
    std::string &all = dialogUser.lists[item];
    all.clear();
    for (int i = 0; i < counts[item]; ++i) {
        const std::string text = (entries[i].kind ? "-" : "") + std::string(entries[i].text);
        all += (i ? ", " : "") + (entries[i].selected ? "[" + text + "]" : text);
    }
}
void VN_setTexview(__VN_Dialog *dialog, int item, int count, __VN_Textnode *entries)
{
    counts[item] = count;
    VN_setTexViewList(dialog, item, entries);
}
int VN_getTexviewSel(__VN_Dialog *, int)
{
    return clickedRow;
}

// ---- Views

__VN_GrafNode *VN_pickGrafNode(VN_Event **event, int)
{
    // Static, because the caller uses the event after this function returns.
    static VN_Event click;
    click.code = dialogUser.pickButton;
    *event = &click;
    if (dialogUser.picks.empty())
        return nullptr;
    __VN_GrafNode *node = dialogUser.picks.front();
    dialogUser.picks.pop_front();
    return node;
}
