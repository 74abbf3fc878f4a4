/*
 * Keeps the saved state of a scene on its dictionary: one function creates it on demand, another
 * only looks, the last one drops it.
 */
#include "core/database/saved_state.h"

#include <utility>

#include "core/database/elemdict.h"

vn_SavedState &vn_savedState(VN_ElemDict *dict)
{
    if (!dict->savedState)
        dict->savedState = new vn_SavedState;
    return *dict->savedState;
}

vn_KnownValues *vn_trackedValues(const VN_ElemDict *dict)
{
    vn_SavedState *state = dict ? dict->savedState : nullptr;
    return state && state->values.isInUse() ? &state->values : nullptr;
}

void vn_savedStateForget(VN_ElemDict *dict)
{
    // The pointer is null before the state is destroyed, so a second call deletes nothing.
    delete std::exchange(dict->savedState, nullptr);
}
