// The user arranges the balls of a system in groups, and says which of them don't blend.

#include "editor/deform/metaball/grouping.h"

#include <algorithm>
#include <stdlib.h>

#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/dialog/typed_text.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "editor/deform/metaball.h"
#include "editor/deform/metaball/shown_balls.h"
#include "editor/ui/dialog.h"
#include "editor/ui/text_rows.h"

vn_MetaGrouping::vn_MetaGrouping(const VN_MetaSystem *system) : balls(vn_metaBallsOf(system))
{
    std::vector<const metaGroup *> records;
    for (const metaGroup *group = system->groups; group; group = group->next) {
        records.push_back(group);
        groups.push_back(group->name);
    }
    const auto numberOf = [&](const metaGroup *group) {
        const auto found = std::ranges::find(records, group);
        return found != records.end() ? int(found - records.begin()) : -1;
    };
    for (const VN_Metaball *ball : balls)
        groupOf.push_back(numberOf(ball->group));
    for (const metaUnblend *pair = system->unblends; pair; pair = pair->next)
        if (const auto [a, b] = std::minmax({numberOf(pair->a), numberOf(pair->b)}); a >= 0 && a != b)
            apart.insert({a, b});
}

void vn_MetaGrouping::storeIn(VN_MetaSystem *system) const
{
    while (system->groups)
        vn_metaSystemDeleteGroup(system, system->groups);
    while (system->unblends)
        vn_metaUnblendRemove(system, system->unblends);

    // New groups and members come to the heads of their lists: from the last to the first they keep their order.
    std::vector<metaGroup *> records(groups.size());
    for (size_t i = groups.size(); i-- > 0;)
        if (VN_metaSystemAddGroup(system, groups[i].c_str(), &records[i]) < 0)
            return;
    for (size_t i = balls.size(); i-- > 0;)
        if (groupOf[i] >= 0)
            vn_metaGroupAddBall(records[groupOf[i]], balls[i]);
    for (const auto &[a, b] : apart)
        vn_metaSystemSetBlending(system, records[a], records[b], 0);
    VN_metaballTouch(nullptr, system);
}

bool vn_MetaGrouping::add(const std::string &name)
{
    if (name.empty())
        return false;

    current = int(std::ranges::find(groups, name) - groups.begin());
    if (current == int(groups.size()))
        groups.push_back(name);
    return true;
}

// Files know groups by their names.
bool vn_MetaGrouping::rename(const std::string &name)
{
    const auto same = std::ranges::find(groups, name);
    if (name.empty() || (same != groups.end() && same - groups.begin() != current))
        return false;
    groups[current] = name;
    return true;
}

void vn_MetaGrouping::remove()
{
    const auto after = [&](int group) { return group > current ? group - 1 : group; };
    for (int &group : groupOf)
        group = group == current ? -1 : after(group);
    std::set<std::pair<int, int>> left;
    for (const auto &[a, b] : apart)
        if (a != current && b != current)
            left.insert({after(a), after(b)});
    apart = std::move(left);
    groups.erase(groups.begin() + current);
    current = -1;
}

void vn_MetaGrouping::toggleBall(int ball)
{
    groupOf[ball] = groupOf[ball] == current ? -1 : current;
}

bool vn_MetaGrouping::isApart(int group) const
{
    return apart.contains(std::minmax(group, current));
}

void vn_MetaGrouping::toggleApart(int group)
{
    if (group != current && !apart.erase(std::minmax(group, current)))
        apart.insert(std::minmax(group, current));
}

// ---- The dialog

namespace
{
enum Item {
    NAME = 2,
    GROUPS,
    RENAME,
    DELETE,
    BALLS = 7,
    PICK,
    APART = 10, // all groups; those that don't blend with the current one are marked
    GROUP_COUNT = 12,
    APART_COUNT = 14,
    CANCEL,
    ACCEPT,
    ADD
};

class GroupingDialog
{
  public:
    GroupingDialog(__VN_Dialog *whose, vn_MetaGrouping &what)
        : dialog(whose), grouping(what), groups(whose, GROUPS), balls(whose, BALLS), apart(whose, APART)
    {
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

void GroupingDialog::listGroups()
{
    groups.set(grouping.groups);
    apart.set(grouping.groups);
    showCurrent();
}

void GroupingDialog::showCurrent()
{
    const int current = grouping.current;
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
    views.show(shown);
}

std::string GroupingDialog::typedName() const
{
    return vn_typedText(dialog, NAME);
}

void GroupingDialog::handle(int item)
{
    const auto refuse = [](const char *why) { VN_statusDisplayMessage(why, VN_SEVERITY_WARNING); };
    if (item == GROUPS) {
        grouping.current = groups.clicked();
        showCurrent();
    } else if (item == ADD || (item == NAME && vn_isEntered())) {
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
        const __VN_Model *picked = item == PICK ? vn_pickBesideDialog() : nullptr;
        const auto found = std::ranges::find(grouping.balls, picked, &VN_Metaball::owner);
        const int ball = item == BALLS                   ? balls.clicked()
                         : found != grouping.balls.end() ? int(found - grouping.balls.begin())
                                                         : -1;
        if (ball >= 0)
            grouping.toggleBall(ball);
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
    while ((item = VN_dialogGetEvent(dialog)) != ACCEPT && item != CANCEL)
        handle(item);
    return item == ACCEPT;
}

void VN_metaSystemGrouping()
{
    VN_MetaSystem *system = VN_getActiveMetaSystem(0);
    if (!system)
        return;
    vn_MetaGrouping grouping(system);
    __VN_Dialog *dialog = grouping.balls.empty() ? nullptr : VN_dialogOpen(1767);
    if (!dialog)
        return;

    const bool accepted = GroupingDialog(dialog, grouping).run();
    VN_dialogClose(dialog);
    if (accepted)
        grouping.storeIn(system);
    vn_refreshAll();
}
