#include "core/anim/fcurve.h"

#include <stdlib.h>

#include "core/opensyst/custom_dialog.h"
#include "core/system/alloc.h"
#include "core/system/settings.h"

// Kind of the segments of a new curve: what switches or counts moves in steps, whatever the user prefers.
static int defaultInterpolation(int type)
{
    switch (type) {
    case 175:
    case 176:
    case 177:
    case 178:
    case 182:
    case 196:
    case 273:
    case 371:
    case 372:
    case 378:
        return 0;
    case 189:
        return 1;
    case 154:
    case 184:
        return 3;
    default:
        return VN_glbAnim.fcvInterp;
    }
}

void VN_fcurveInitialize(fcurve *fcv)
{
    const int32_t type = fcv->type;
    *fcv = {};
    fcv->type = type;
    fcv->lastTime = -100000.0f;
    fcv->interp = 2;
    fcv->active = 1;
    fcv->shown = 1;
}

fcurve *VN_fcurveAllocate(int type, void *owner)
{
    fcurve *fcv = static_cast<fcurve *>(VN_calloc(1, sizeof(fcurve)));
    if (!fcv)
        return nullptr;

    VN_fcurveInitialize(fcv);
    fcv->type = type;
    fcv->owner = owner;
    fcv->interp = defaultInterpolation(type);
    return fcv;
}

void VN_fcurveDispose(fcurve **slot)
{
    if (!slot || !*slot)
        return;

    fcurve *fcv = *slot;
    if (VN_cusValNumCallback > 0 && fcv->changed & 1)
        --(fcv->type == 566 ? VN_cusFcurveDirty : VN_fcurveDirty);
    VN_fcurveDispose(&fcv->aux);
    free(fcv->keys);
    free(fcv);
    *slot = nullptr;
}

void VN_fkeyInitialize(VN_Fcvkey *key)
{
    const int16_t interp = key->interp;
    *key = {};
    key->interp = interp;
    key->pathPoint = -1;
    key->spare = -1;
}
