// The dialog that arranges the balls of a system in groups, and sets which groups don't blend.

#include <algorithm>
#include <stdlib.h>

#include "core/deform/metaball.h"
#include "core/deform/metaball/grouping.h"
#include "core/dialog/typed_text.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "dialogs/metaball_groups.h"
#include "editor/deform/metaball.h"
#include "editor/deform/metaball/shown_balls.h"
#include "editor/ui/dialog.h"
#include "editor/ui/text_rows.h"

namespace
{
using enum dialogs::metaball_groups::Item;

// Edits the grouping it is given and never the system. After a change, the lists, counts and
// selected balls are shown anew from that grouping, so it is the only state to keep right.
class GroupingDialog
{
  public:
    GroupingDialog(__VN_Dialog *dialog, vn_MetaGrouping &grouping)
        : dialog(dialog), grouping(grouping), groups(dialog, GROUPS), balls(dialog, BALLS),
          apart(dialog, APART)
    {
        // The rows follow the order of grouping.balls, so a row number is also a ball's index.
        // They are filled once, because the dialog adds and removes no balls.
        std::vector<std::string> names;
        for (const VN_Metaball *ball : grouping.balls)
            names.push_back(ball->owner->name);
        balls.set(names);
        listGroups();
    }

    bool run(); // false: cancelled

  private:
    void listGroups();
    void showCurrent();
    void handle(int item);
    std::string typedName() const;

    __VN_Dialog *dialog;
    vn_MetaGrouping &grouping;
    vn_TextRows groups, balls, apart;
    vn_ShownBalls views;
};
} // namespace

// Needed whenever groups are added, renamed or removed. Both lists get the same names, so a row
// number is a group number in either. The marks are set afterwards, on the new rows.
void GroupingDialog::listGroups()
{
    groups.set(grouping.groups);
    apart.set(grouping.groups);
    showCurrent();
}

void GroupingDialog::showCurrent()
{
    const int current = grouping.current;
    // Balls without a group have -1, and so has `current` when no group is chosen. Without the
    // first test, all ungrouped balls would then be marked as members.
    const auto isIn = [&](int ball) { return current >= 0 && grouping.groupOf[ball] == current; };
    groups.mark([&](int group) { return group == current; });
    balls.mark(isIn);
    apart.mark([&](int group) { return current >= 0 && grouping.isApart(group); });
    VN_setItemTitle(dialog, GROUP_COUNT, std::to_string(grouping.groups.size()).c_str());
    VN_setItemTitle(dialog, APART_COUNT, std::to_string(grouping.apart.size()).c_str());

    std::vector<__VN_Model *> shown;
    for (int i = 0; i < int(grouping.balls.size()); ++i)
        if (isIn(i))
            shown.push_back(grouping.balls[i]->owner);
    // With no current group the list is empty, which deselects everything in the views.
    views.show(shown);
}

std::string GroupingDialog::typedName() const
{
    return vn_typedText(dialog, NAME);
}

// Choosing and adding groups work without a current group and come first. Everything after the
// check on `current` changes the current group.
void GroupingDialog::handle(int item)
{
    const auto refuse = [](const char *why) { VN_statusDisplayMessage(why, VN_SEVERITY_WARNING); };
    if (item == GROUPS) {
        grouping.current = groups.clicked();
        showCurrent();
    } else if (item == ADD || (item == NAME && vn_isEndedByReturn())) {
        // A name that already exists isn't refused: add() makes that group the current one, and
        // the lists are shown again either way.
        if (grouping.add(typedName()))
            listGroups();
        else
            refuse("A meta clay group must have a name.");
    }
    if (grouping.current < 0)
        return;

    if (item == DELETE) {
        grouping.remove();
        listGroups();
    } else if (item == RENAME) {
        if (grouping.rename(typedName()))
            listGroups();
        else
            refuse("A meta clay group must have a name of its own.");
    } else if (item == BALLS || item == PICK) {
        // A ball can be chosen by its row or by a pick in a view, and both end as an index into
        // grouping.balls. Picking the owner of the third ball gives 2; a model outside this
        // system, or no model, gives -1.
        const __VN_Model *picked = item == PICK ? vn_pickBesideDialog() : nullptr;
        const auto match = std::ranges::find(grouping.balls, picked, &VN_Metaball::owner);
        const int ball = item == BALLS                   ? balls.clicked()
                         : match != grouping.balls.end() ? int(match - grouping.balls.begin())
                                                         : -1;
        if (ball >= 0)
            grouping.toggleBall(ball);
        // Runs even if no ball was toggled, so that the marks and the selection match the grouping
        // again after a click or pick.
        showCurrent();
    } else if (item == APART) {
        if (const int group = apart.clicked(); group >= 0)
            grouping.toggleApart(group);
        showCurrent();
    }
}

bool GroupingDialog::run()
{
    VN_dialogDraw(dialog);
    int item;
    // OK and Cancel end the loop before handle() sees them.
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL)
        handle(item);
    return item == OK;
}

void VN_metaSystemGrouping()
{
    VN_MetaSystem *system = VN_getActiveMetaSystem(/*create=*/0);
    if (!system)
        return;
    vn_MetaGrouping grouping(system);
    __VN_Dialog *dialog = grouping.balls.empty() ? nullptr : VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    // The dialog object is a temporary, so it is destroyed at the end of this statement. That
    // clears the selection and restores the multi-selection mode before the dialog closes.
    const bool accepted = GroupingDialog(dialog, grouping).run();
    VN_dialogClose(dialog);
    // Compares with a grouping read anew from the system, which is still unchanged at this point.
    if (accepted && !grouping.isSame(vn_MetaGrouping(system))) // otherwise keep the order of its lists
        grouping.storeIn(system);
}
