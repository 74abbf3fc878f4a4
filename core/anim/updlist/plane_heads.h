#pragma once

#include <stddef.h>

#include <vector>

#include "core/anim/updlist/updlist_sort.h"
#include "core/database/relation_types.h"

// Whether the relation leads from a head to its parts. Such relations exist only during a sort
inline bool vn_leadsToParts(int relation)
{
    return relation == VN_REL_ORDER_ROOT_LEAF || relation == VN_REL_ORDER_ROOT_SHAPE;
}

// For sorting: the models that rest on a plane, here called heads. The plane moves a head with all its parts, which are
// the head and all models below it.
class vn_PlaneHeads
{
  public:
    // To be made during a sort, which adds the relations from heads to their parts
    explicit vn_PlaneHeads(VN_ElemDict *dict);

    // Null: the model is no part of one
    __VN_Elem *headOf(int model) const { return heads.empty() ? nullptr : heads[size_t(model)]; }
    // The same for groups that place a model; null for others
    __VN_Elem *headOf(const vn_Group &group) const
    {
        return group.placesModel() ? headOf(group.elem->index) : nullptr;
    }

    // To be called after a head was sorted. If something holds a part elsewhere, the parts have to be evaluated again
    // once the head is on its plane, with all that depends on them in between. This marks their nodes. `first`: the
    // first node of the parts
    void markHeldParts(VN_UpdList *list, int first, const __VN_Elem *head) const;

  private:
    const __VN_Elem *rootOf(int chapter, int index) const;
    bool isHeld(const VN_UpdNode &node, const __VN_Elem *head) const;

    VN_ElemDict *const dict;
    std::vector<__VN_Elem *> heads; // of each model; empty: there are none
};
