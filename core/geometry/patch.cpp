#include "core/geometry/patch.h"

#include <initializer_list>
#include <stdlib.h>
#include <string.h>

#include "core/system/alloc.h"

VN_Patch *VN_patchAllocate()
{
    VN_Patch *patch = static_cast<VN_Patch *>(VN_calloc(1, sizeof(VN_Patch)));
    if (!patch)
        return nullptr;

    patch->uStep = patch->vStep = 3;
    patch->uCurve = patch->vCurve = 1;

    for (auto *matrix : {patch->vLinesUDiff, patch->uLinesVDiff, patch->vLinesVDiffT, patch->uLinesUDiffT})
        for (int i = 0; i < 4; ++i)
            matrix[i][i] = 1.0f;

    patch->approxMethod = 1;
    patch->approxLength = 5.0f;
    patch->approxDistance = 0.1f;
    patch->approxAngle = 45.0f;
    patch->approxMin = 1;
    patch->approxMax = 10;
    return patch;
}

void VN_patchDispose(VN_Patch **slot)
{
    if (!slot || !*slot)
        return;

    VN_Patch *patch = *slot;
    free(patch->name);
    free(patch->points);
    free(patch->pointFlags);
    free(patch->uLines);
    free(patch->uLineFlags);
    free(patch->vLines);
    free(patch->vLineFlags);
    free(patch->subdivPoints);
    free(patch->subdivNormals);
    free(patch);
    *slot = nullptr;
}
