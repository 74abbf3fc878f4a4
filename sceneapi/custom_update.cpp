// Whether a custom effect follows the scene by itself; asked from the effect's init function

#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/errors.h"
#include "sceneapi/context.h"

// Reads and changes one flag in the data of the effect that the core is running now. Both public
// functions get that data from findEffect, which fails unless there is a current effect with data.
// The core stores the opposite of what clients see, so both functions negate the value.
static int findEffect(const char *caller, VN_CustomDsoData **effect)
{
    const custom_effect_list_struct *running = VN_cusGetCurrentDsoEffect();
    if (!running)
        return VN_error(VN_ERR_NOT_SUPPORTED, caller);

    *effect = running->dsoData;
    // A running effect without data counts as an internal error, not as a call at the wrong time.
    return *effect ? 0 : VN_error(VN_ERR_INTERNAL, "build/updatelist", __LINE__);
}

int QLN_cusOperatorGetAutoUpdate(int *autoUpdate)
{
    if (!autoUpdate)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_cusOperatorGetAutoUpdateauto_update:");

    VN_CustomDsoData *effect;
    if (const int status =
            findEffect("Calling QLN_cusOperatorGetAutoUpdate() other than from init func", &effect))
        return status;
    *autoUpdate = !effect->noAutoUpdate;

    return 0;
}

int QLN_cusOperatorSetAutoUpdate(int autoUpdate)
{
    VN_CustomDsoData *effect;
    if (const int status =
            findEffect("Calling QLN_cusOperatorSetAutoUpdate() other than from init func", &effect))
        return status;
    // Any value but 0 clears the flag, so after setting 5 the getter gives 1.
    effect->noAutoUpdate = !autoUpdate;

    return 0;
}
