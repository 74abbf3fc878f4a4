/*
 * Keeps an editable copy of a system's groups, in which indexes take the place of pointers between
 * records. The constructor reads the system's linked lists, the editing methods change only the
 * copy, and storeIn clears the lists and builds them anew. Renaming, removing and toggling work on
 * the `current` group, so one must be selected first. For going back to an earlier state, balls
 * are matched by their models, since the ball records may be others by then.
 */
#include "core/deform/metaball/grouping.h"

#include <algorithm>
#include <numeric>
#include <ranges>

#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"

vn_MetaGrouping::vn_MetaGrouping(const VN_MetaSystem *system) : balls(vn_metaBallsOf(system))
{
    std::vector<const metaGroup *> records;
    for (const metaGroup *group = system->groups; group; group = group->next) {
        records.push_back(group);
        groups.push_back(group->name);
        for (const metaMember *member = group->members; member; member = member->next)
            if (member->ball)
                listed.push_back(member->ball->owner);
    }
    // Gives -1 for a ball without a group, and also for a group that isn't in the system's list.
    const auto numberOf = [&](const metaGroup *group) {
        const auto match = std::ranges::find(records, group);
        return match != records.end() ? int(match - records.begin()) : -1;
    };
    for (const VN_Metaball *ball : balls) {
        owners.push_back(ball->owner);
        groupOf.push_back(numberOf(ball->group));
    }
    // The lower number comes first, so testing `a` is enough to find a missing group on either
    // side. The braces make minmax return values instead of references to temporaries.
    for (const metaUnblend *pair = system->unblends; pair; pair = pair->next)
        if (const auto [a, b] = std::minmax({numberOf(pair->a), numberOf(pair->b)}); a >= 0 && a != b) {
            apart.insert({a, b});
            // Names are kept because numbers shift when a group is removed.
            listedApart.emplace_back(pair->a->name, pair->b->name);
        }
}

void vn_MetaGrouping::storeIn(VN_MetaSystem *system) const
{
    while (system->groups)
        vn_metaSystemDeleteGroup(system, system->groups);
    while (system->unblends)
        vn_metaUnblendRemove(system, system->unblends);

    // New groups and members are added at the start of their lists, so going backwards keeps their order.
    std::vector<metaGroup *> records(groups.size());
    for (size_t i = groups.size(); i-- > 0;)
        if (VN_metaSystemAddGroup(system, groups[i].c_str(), &records[i]) < 0)
            return;
    std::map<const __VN_Model *, size_t> indexes;
    for (const __VN_Model *owner : listed)
        indexes.emplace(owner, indexes.size());
    std::vector<size_t> order(balls.size());
    std::iota(order.begin(), order.end(), 0);
    // Balls listed before keep their order, and new ones follow. With Y, X listed and the balls X,
    // Z, Y, the order is Y, X, Z.
    std::ranges::stable_sort(order, {}, [&](size_t i) {
        const auto entry = indexes.find(balls[i]->owner);
        return entry != indexes.end() ? entry->second : indexes.size();
    });
    for (const size_t i : order | std::views::reverse)
        if (groupOf[i] >= 0)
            vn_metaGroupAddBall(records[groupOf[i]], balls[i]);
    // Pairs listed before come first, with their groups in the old order. Erasing succeeds only
    // for pairs still apart, so none is stored twice. A name no longer found gives the number of
    // groups, which is in no pair.
    std::set<std::pair<int, int>> others = apart;
    std::vector<std::pair<int, int>> pairs;
    const auto numberOf = [&](const std::string &name) {
        return int(std::ranges::find(groups, name) - groups.begin());
    };
    for (const auto &[a, b] : listedApart)
        if (const std::pair<int, int> pair = {numberOf(a), numberOf(b)};
            others.erase(std::minmax(pair.first, pair.second)))
            pairs.push_back(pair);
    pairs.insert(pairs.end(), others.begin(), others.end());
    for (const auto &[a, b] : pairs | std::views::reverse)
        vn_metaSystemSetBlending(system, records[a], records[b], /*blend=*/false);
    VN_metaballTouch(/*ball=*/nullptr, system);
}

std::map<const __VN_Model *, int> vn_MetaGrouping::members() const
{
    std::map<const __VN_Model *, int> result;
    for (size_t i = 0; i < balls.size(); ++i)
        if (groupOf[i] >= 0)
            result.emplace(owners[i], groupOf[i]);
    return result;
}

bool vn_MetaGrouping::isSame(const vn_MetaGrouping &other) const
{
    // The order of the group names counts, but not that of the balls, since members are compared
    // by model.
    return groups == other.groups && apart == other.apart && members() == other.members();
}

void vn_MetaGrouping::restoreIn(VN_MetaSystem *system) const
{
    const std::map<const __VN_Model *, int> former = members();
    vn_MetaGrouping restored = *this;
    // storeIn reads `balls` and `groupOf` by the same index, so both are rebuilt together. Balls
    // unknown to this state get no group.
    restored.balls = vn_metaBallsOf(system);
    restored.groupOf.clear();
    for (const VN_Metaball *ball : restored.balls) {
        const auto entry = former.find(ball->owner);
        restored.groupOf.push_back(entry != former.end() ? entry->second : -1);
    }
    restored.storeIn(system);
}

bool vn_MetaGrouping::add(const std::string &name)
{
    if (name.empty())
        return false;

    // For a new name this is the number of groups, which is just the index that push_back then
    // fills.
    current = int(std::ranges::find(groups, name) - groups.begin());
    if (current == int(groups.size()))
        groups.push_back(name);
    return true;
}

// Refuses names that another group has, since files identify groups by name.
bool vn_MetaGrouping::rename(const std::string &name)
{
    const auto same = std::ranges::find(groups, name);
    // The group's own present name is accepted.
    if (name.empty() || (same != groups.end() && same - groups.begin() != current))
        return false;
    groups[current] = name;
    return true;
}

void vn_MetaGrouping::remove()
{
    // Removing group 1 of 0, 1, 2 turns 2 into 1 and leaves 0. The order of the numbers stays, so
    // pairs still have the lower one first.
    const auto renumbered = [&](int group) { return group > current ? group - 1 : group; };
    for (int &group : groupOf)
        group = group == current ? -1 : renumbered(group);
    std::set<std::pair<int, int>> remaining;
    for (const auto &[a, b] : apart)
        if (a != current && b != current)
            remaining.insert({renumbered(a), renumbered(b)});
    apart = std::move(remaining);
    groups.erase(groups.begin() + current);
    // Must come last: `renumbered` and the erasure above still need the old number.
    current = -1;
}

void vn_MetaGrouping::toggleBall(int ball)
{
    // A ball of another group moves straight to the current one; only a ball already in it ends up
    // without a group.
    groupOf[ball] = groupOf[ball] == current ? -1 : current;
}

bool vn_MetaGrouping::isApart(int group) const
{
    return apart.contains(std::minmax(group, current));
}

void vn_MetaGrouping::toggleApart(int group)
{
    // erase tells whether the pair was there: if so, the groups blend again, otherwise the pair is
    // added. A group always blends with itself.
    if (group != current && !apart.erase(std::minmax(group, current)))
        apart.insert(std::minmax(group, current));
}
