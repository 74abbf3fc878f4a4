#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

struct VN_ElemDict;
struct __VN_Elem;

// Thousands of elements get relations to the same few, and to no others. One look at what those few depend on tells which
// elements may close a cycle by that: while this lives, vn_elemdictClosesCycle answers for all others at once.
class vn_ManyFollowers
{
  public:
    vn_ManyFollowers(VN_ElemDict *dict, std::vector<const __VN_Elem *> followed);
    ~vn_ManyFollowers();
    vn_ManyFollowers(const vn_ManyFollowers &) = delete;

    bool mayCloseCycle(const __VN_Elem *follower) const { return !sources || sources->contains(follower); }

  private:
    std::optional<std::unordered_set<const __VN_Elem *>> sources; // nothing: the scene has a cycle by now
};
