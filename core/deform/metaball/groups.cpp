/*
 * Keeps the named groups of a metaball system and the pairs of groups that don't blend. A group
 * lists its balls as members and a ball points back to its group, so both sides have to change
 * together. Members and pairs may first hold names instead of pointers;
 * VN_metaSystemResolveGroupName replaces these, then repairGroups drops what still fits nothing.
 * Entries belong to their list, and removing one frees it with its names.
 */
#include <algorithm>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Removes an item from a doubly linked list. Groups, members and pairs are in such lists.
template <class Item>
static void unlink(Item *&head, Item *item)
{
    (item->prev ? item->prev->next : head) = item->next;
    if (item->next)
        item->next->prev = item->prev;
}

// Puts an item at the start but doesn't set its `prev`, so the item must arrive with a null
// `prev`, as in zeroed memory.
template <class Item>
static void link(Item *&head, Item *item)
{
    item->next = head;
    if (head)
        head->prev = item;
    head = item;
}

// Finds the group with this name or makes it, and returns its position in the list. A new group
// goes to the start, so its position is 0 and the others move up by one. Without memory the result
// is -1 and *group is null.
int VN_metaSystemAddGroup(VN_MetaSystem *system, const char *name, metaGroup **group)
{
    int index = 0;
    for (metaGroup *known = system->groups; known; known = known->next, ++index)
        if (strcmp(known->name, name) == 0) {
            *group = known;
            return index;
        }

    *group = nullptr;
    auto *added = static_cast<metaGroup *>(VN_calloc(1, sizeof(metaGroup)));
    char *copy = added ? strdup(name) : nullptr;
    if (!copy) {
        free(added);
        return -1;
    }

    added->name = copy;
    added->engineGroup = -1;
    link(system->groups, added);
    *group = added;
    return 0;
}

// Returns the next member, read before the memory is freed, so that a loop can remove entries
// while it walks. The ball's own group pointer isn't changed here; that is left to the caller.
metaMember *vn_metaMemberRemove(metaGroup *group, metaMember *member)
{
    metaMember *next = member->next;
    unlink(group->members, member);
    free(member->modelName);
    free(member);
    return next;
}

metaUnblend *vn_metaUnblendRemove(VN_MetaSystem *system, metaUnblend *pair)
{
    metaUnblend *next = pair->next;
    unlink(system->unblends, pair);
    free(pair->nameA);
    free(pair->nameB);
    free(pair);
    return next;
}

void vn_metaGroupRemoveBall(metaGroup *group, VN_Metaball *ball)
{
    for (metaMember *member = group->members; member; member = member->next)
        if (member->ball == ball) {
            vn_metaMemberRemove(group, member);
            ball->group = nullptr;
            return;
        }
}

// A ball may be in one group only, so it leaves its old group first. If the new member can't be
// allocated, the ball stays without a group and both sides still agree.
void vn_metaGroupAddBall(metaGroup *group, VN_Metaball *ball)
{
    if (ball->group)
        vn_metaGroupRemoveBall(ball->group, ball);
    auto *member = static_cast<metaMember *>(VN_calloc(1, sizeof(metaMember)));
    if (!member)
        return;

    member->ball = ball;
    member->valid = 1;
    link(group->members, member);
    ball->group = group;
}

static metaUnblend *findPair(VN_MetaSystem *system, const metaGroup *a, const metaGroup *b)
{
    metaUnblend *pair = system->unblends;
    while (pair && !(pair->a == a && pair->b == b) && !(pair->a == b && pair->b == a))
        pair = pair->next;
    return pair;
}

// An entry in the list means that two groups don't blend, in whichever order they are given.
// Turning blending on removes the entry; turning it off adds one unless it exists. A group is
// never paired with itself.
void vn_metaSystemSetBlending(VN_MetaSystem *system, metaGroup *a, metaGroup *b, bool blend)
{
    metaUnblend *pair = findPair(system, a, b);
    if (blend && pair)
        vn_metaUnblendRemove(system, pair);
    if (blend || pair || a == b)
        return;

    pair = static_cast<metaUnblend *>(VN_calloc(1, sizeof(metaUnblend)));
    if (!pair)
        return;
    pair->a = a;
    pair->b = b;
    link(system->unblends, pair);
}

void vn_metaSystemDeleteGroup(VN_MetaSystem *system, metaGroup *group)
{
    // Pairs go first, since they would otherwise keep pointers to the freed group.
    for (metaUnblend *pair = system->unblends; pair;)
        pair = pair->a == group || pair->b == group ? vn_metaUnblendRemove(system, pair) : pair->next;

    while (group->members) {
        if (group->members->ball)
            group->members->ball->group = nullptr;
        vn_metaMemberRemove(group, group->members);
    }

    unlink(system->groups, group);
    free(group->name);
    free(group);
}

// Skips the children of a model: climbs until a model has a brother, or gives null on reaching
// `top`.
static __VN_Model *nextBehindBranch(const __VN_Model *top, __VN_Model *model)
{
    while (model != top && !model->brother)
        model = model->father;
    return model != top ? model->brother : nullptr;
}

std::vector<VN_Metaball *> vn_metaBallsOf(const VN_MetaSystem *system)
{
    std::vector<VN_Metaball *> balls;
    __VN_Model *top = system->owner, *model = VN_modelNextSon(top, nullptr);
    while (model) {
        if (model->type == VN_MODELTYPE_METABALL && model->nbdef > 0 && model->data[0])
            balls.push_back(static_cast<VN_Metaball *>(model->data[0]));
        // Balls below a nested system belong to that system, so its whole branch is left out.
        model = model->type == VN_MODELTYPE_META_SYSTEM ? nextBehindBranch(top, model)
                                                        : VN_modelNextSon(top, model);
    }
    return balls;
}

void VN_metaSystemValidateGroups(VN_MetaSystem *system)
{
    // Sorted by address, so that a binary search is enough for each member. Members are only
    // marked, not removed, and their pointers are compared without being followed, so they may
    // refer to balls that no longer exist.
    std::vector<VN_Metaball *> balls = vn_metaBallsOf(system);
    std::sort(balls.begin(), balls.end());

    for (metaGroup *group = system->groups; group; group = group->next)
        for (metaMember *member = group->members; member; member = member->next)
            member->valid = std::binary_search(balls.begin(), balls.end(), member->ball);
}

// Removes members and pairs whose ball or group isn't in the system, and makes balls and groups refer to each other.
// Returns whether anything had to be repaired.
static bool repairGroups(VN_MetaSystem *system)
{
    bool mended = false;
    std::unordered_map<VN_Metaball *, metaGroup *> groupOf;
    for (VN_Metaball *ball : vn_metaBallsOf(system))
        groupOf[ball] = nullptr;

    std::unordered_set<const metaGroup *> groups;
    for (metaGroup *group = system->groups; group; group = group->next) {
        groups.insert(group);
        for (metaMember *member = group->members; member;) {
            // A member whose name matched no ball has a null pointer, which isn't in the map, so
            // it is dropped too.
            const auto entry = groupOf.find(member->ball);
            // A ball belongs to one group only: the first that lists it.
            if (entry == groupOf.end() || entry->second) {
                member = vn_metaMemberRemove(group, member);
                mended = true;
            } else {
                entry->second = group;
                member->valid = 1;
                member = member->next;
            }
        }
    }

    // Needs the complete set of groups, so it can't be part of the loop above. A side left null by
    // an unknown name isn't in the set, and its pair goes.
    for (metaUnblend *pair = system->unblends; pair;) {
        if (groups.contains(pair->a) && groups.contains(pair->b)) {
            pair = pair->next;
        } else {
            pair = vn_metaUnblendRemove(system, pair);
            mended = true;
        }
    }

    // If groups G and H both listed a ball, G first, H has lost its member by now, and a ball that
    // still points to H is set back to G.
    for (const auto &[ball, group] : groupOf)
        if (ball->group != group) {
            ball->group = group;
            if (!group)
                ball->engineGroup = -1;
            mended = true;
        }
    return mended;
}

using GroupsByName = std::unordered_map<std::string_view, metaGroup *>;

// Without a name the pointer is kept as it is. An unknown name gives null, which makes
// repairGroups remove the pair. The name is freed and cleared, so a second call changes nothing.
static void resolveSide(const GroupsByName &groups, metaGroup *&group, char *&name)
{
    if (!name)
        return;
    const auto entry = groups.find(name);
    group = entry != groups.end() ? entry->second : nullptr;
    free(name);
    name = nullptr;
}

void VN_metaSystemResolveGroupName(VN_MetaSystem *system)
{
    std::unordered_map<std::string, VN_Metaball *> byName;
    for (VN_Metaball *ball : vn_metaBallsOf(system))
        if (ball->owner && ball->owner->name)
            byName.emplace(ball->owner->name, ball); // the first ball with this name

    // The keys are views of the names inside the groups, so no group may be deleted while this map
    // is used.
    GroupsByName groups;
    for (metaGroup *group = system->groups; group; group = group->next) {
        groups.emplace(group->name, group);
        for (metaMember *member = group->members; member; member = member->next) {
            const auto entry = member->modelName ? byName.find(member->modelName) : byName.end();
            if (entry == byName.end())
                continue;
            member->ball = entry->second;
            // Otherwise repairGroups would find a ball that doesn't point to its group and report
            // damage in intact data.
            member->ball->group = group;
            free(member->modelName);
            member->modelName = nullptr;
        }
    }

    for (metaUnblend *pair = system->unblends; pair; pair = pair->next) {
        resolveSide(groups, pair->a, pair->nameA);
        resolveSide(groups, pair->b, pair->nameB);
    }

    if (repairGroups(system))
        VN_statusDisplayMessage("A damaged meta group was changed.", VN_SEVERITY_WARNING);
}

static VN_MetaSystem *systemOf(const __VN_Model *model)
{
    return model && model->type == VN_MODELTYPE_META_SYSTEM && model->nbdef > 0
               ? static_cast<VN_MetaSystem *>(model->data[0])
               : nullptr;
}

// The copied balls may have new names, but are in the same order.
void VN_metaGroupCopy(__VN_Model *target, __VN_Model *source)
{
    VN_MetaSystem *from = systemOf(source), *to = systemOf(target);
    if (!from || !to || from == to || !from->groups)
        return;

    std::unordered_map<const VN_Metaball *, VN_Metaball *> copyOf;
    const std::vector<VN_Metaball *> originals = vn_metaBallsOf(from), copies = vn_metaBallsOf(to);
    // Balls correspond by position; if the numbers differ, the surplus ones are left out.
    for (size_t i = 0; i < std::min(originals.size(), copies.size()); ++i)
        copyOf[originals[i]] = copies[i];

    // New entries are added at the start of lists, so going backwards keeps their order.
    std::unordered_map<const metaGroup *, metaGroup *> groups;
    metaGroup *group = from->groups;
    while (group->next)
        group = group->next;
    for (; group; group = group->prev) {
        metaGroup *&copy = groups[group];
        if (VN_metaSystemAddGroup(to, group->name, &copy) < 0)
            return;
        // If a copied ball still points to a group of the source, vn_metaGroupAddBall finds no
        // member for it there, so the source stays unchanged.
        for (const metaMember *member = group->members; member; member = member->next)
            if (const auto entry = copyOf.find(member->ball); entry != copyOf.end())
                vn_metaGroupAddBall(copy, entry->second);
    }
    for (const metaUnblend *pair = from->unblends; pair; pair = pair->next)
        if (pair->a && pair->b)
            vn_metaSystemSetBlending(to, groups[pair->a], groups[pair->b], /*blend=*/false);
    VN_metaballTouch(/*ball=*/nullptr, to);
}
