#pragma once

#include <unordered_set>
#include <vector>

#include "core/anim/updlist/depth_first.h"
#include "core/anim/updlist/plane_heads.h"
#include "core/anim/updlist/updlist_sort.h"

using vn_Steps = std::vector<vn_Step<vn_Group>>;

// The group to which a relation leads, as a need of the group that has the relation
vn_Step<vn_Group> vn_needOf(const vn_Group &from, int relation, const vn_Group &to);

// What else has to come before, since that group isn't complete without it
class vn_OtherNeeds
{
  public:
    explicit vn_OtherNeeds(VN_ElemDict *dict); // to be made while the dictionary has the implicit relations

    // onlyFirm: only what may not be dropped
    void list(const vn_Group &from, int relation, const vn_Group &to, bool onlyFirm, vn_Steps &steps) const;

    const vn_PlaneHeads heads;

  private:
    std::unordered_set<const __VN_Elem *> booleans; // live ones; each relation asks for them
};
