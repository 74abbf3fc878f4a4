#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

struct VN_ElemDict;
struct __VN_Elem;

// Speeds up adding relations from thousands of elements to the same few, and to no others: vn_elemdictClosesCycle then
// only checks elements on which those few depend, since no others can close a cycle.
class vn_ManyFollowers
{
  public:
    vn_ManyFollowers(VN_ElemDict *dict, std::vector<const __VN_Elem *> followed);

    bool mayCloseCycle(const __VN_Elem *follower) const { return !sources || sources->contains(follower); }

  private:
    std::optional<std::unordered_set<const __VN_Elem *>>
        sources; // what the few depend on; none: there is a cycle
};
