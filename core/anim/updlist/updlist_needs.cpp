// Finds what single elements need in a sorted scene. Motion blur and the scene API evaluate models one by one, each at
// many times; sorting the scene for each of them would take a time that grows with the square of its size.

#include <algorithm>
#include <span>
#include <stdlib.h>
#include <unordered_map>

#include "core/anim/updlist/updlist_index.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/growing_array.h"

namespace
{
// Lists of numbers, one for each owner, in one block
class Lists
{
  public:
    using Pair = std::pair<int32_t, int32_t>; // owner, number

    Lists(size_t nbOwners, const std::vector<Pair> &pairs) : ends(nbOwners + 1), numbers(pairs.size())
    {
        for (const Pair &pair : pairs)
            ++ends[pair.first + 1];
        for (size_t i = 1; i < ends.size(); ++i)
            ends[i] += ends[i - 1];

        std::vector<int32_t> next = ends;
        for (const Pair &pair : pairs)
            numbers[next[pair.first]++] = pair.second;
    }

    std::span<const int32_t> of(int owner) const
    {
        return {numbers.data() + ends[owner], numbers.data() + ends[owner + 1]};
    }

  private:
    std::vector<int32_t> ends; // where the owner's numbers start; the next entry is their end
    std::vector<int32_t> numbers;
};
} // namespace

struct VN_UpdNeeds {
    std::unordered_map<const VN_RelList *, int32_t> visits;
    Lists reads, nodes;
    std::vector<int32_t> lastQuery; // for each visit, the last query that reached it
    int32_t query = 0;
};

VN_UpdIndex::VN_UpdIndex() = default;
VN_UpdIndex::~VN_UpdIndex() = default;

static std::unique_ptr<VN_UpdNeeds> makeNeeds(const VN_UpdList *list, const VN_UpdVisits &visits)
{
    std::unordered_map<const VN_RelList *, int32_t> numbers;
    for (const VN_RelList *group : visits.groups)
        numbers.emplace(group, int32_t(numbers.size()));

    std::vector<Lists::Pair> reads, nodes;
    for (const auto &[visit, group] : visits.reads)
        reads.push_back({visit, numbers.at(group)});
    for (int i = 0; i < list->count; ++i)
        if (list->nodes[i].visit >= 0)
            nodes.push_back({list->nodes[i].visit, i});

    const size_t count = visits.groups.size();
    return std::make_unique<VN_UpdNeeds>(VN_UpdNeeds{std::move(numbers), Lists(count, reads),
                                                     Lists(count, nodes), std::vector<int32_t>(count)});
}

// Finds the visits that made nodes for the elements and for all that these read. False: one of their groups wasn't
// visited.
static bool reachVisits(VN_UpdNeeds &needs, std::span<const __VN_Elem *const> elems,
                        std::vector<int32_t> *reached)
{
    ++needs.query;
    auto reach = [&](int visit) {
        if (std::exchange(needs.lastQuery[visit], needs.query) != needs.query)
            reached->push_back(visit);
    };

    for (const __VN_Elem *elem : elems)
        for (int g = 0; g < elem->forward.nbGroups; ++g) {
            const VN_RelList *group = &elem->forward.groups[g];
            if (!group->enabled)
                continue;
            // A group that only had implicit relations during the sort is empty now, but it was visited.
            const auto visit = needs.visits.find(group);
            if (visit != needs.visits.end())
                reach(visit->second);
            else if (group->nbRels > 0)
                return false;
        }
    for (size_t i = 0; i < reached->size(); ++i)
        for (const int32_t visit : needs.reads.of((*reached)[i]))
            reach(visit);
    return true;
}

static bool appendCopy(const VN_UpdNode &node, VN_UpdList *list)
{
    VN_UpdElem *inputs = node.nbInputs > 0 ? newArray<VN_UpdElem>(node.nbInputs) : nullptr;
    if ((node.nbInputs > 0 && !inputs) || !growArray(list->nodes, list->count)) {
        free(inputs);
        return false;
    }

    std::copy_n(node.inputs, node.nbInputs, inputs);
    VN_UpdNode &copy = list->nodes[list->count++] = node;
    copy.inputs = inputs;
    copy.pivotData = nullptr;
    return true;
}

bool vn_updlistFindNeeded(VN_UpdList *scene, std::span<const __VN_Elem *const> elems,
                          std::vector<int32_t> *nodes)
{
    if (scene->dirty || !scene->index || scene->index->visits.groups.empty())
        return false;

    std::unique_ptr<VN_UpdNeeds> &needs = scene->index->needs;
    if (!needs)
        needs = makeNeeds(scene, scene->index->visits);
    std::vector<int32_t> visits;
    if (!reachVisits(*needs, elems, &visits))
        return false;

    for (const int32_t visit : visits)
        nodes->insert(nodes->end(), needs->nodes.of(visit).begin(), needs->nodes.of(visit).end());
    std::sort(nodes->begin(), nodes->end());
    return true;
}

bool vn_updlistCopyNeeded(VN_UpdList *scene, const __VN_Elem *elem, VN_UpdList *list)
{
    std::vector<int32_t> nodes;
    if (!vn_updlistFindNeeded(scene, {&elem, 1}, &nodes))
        return false;
    for (const int32_t node : nodes)
        if (!appendCopy(scene->nodes[node], list)) {
            VN_updlistDispose(list);
            return false;
        }
    return true;
}
