#include "core/database/saved_state.h"

#include <unordered_map>

static std::unordered_map<const VN_ElemDict *, vn_SavedState> &states()
{
    static auto &all =
        *new std::unordered_map<const VN_ElemDict *, vn_SavedState>; // scenes may end after it would
    return all;
}

vn_SavedState &vn_savedState(const VN_ElemDict *dict)
{
    return states()[dict];
}

vn_KnownPlaces *vn_savedStateKnown(const VN_ElemDict *dict)
{
    const auto found = states().find(dict);
    return found != states().end() && found->second.places.isInUse() ? &found->second.places : nullptr;
}

void vn_savedStateForget(const VN_ElemDict *dict)
{
    states().erase(dict);
}
