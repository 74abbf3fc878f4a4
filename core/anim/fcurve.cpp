/*
 * Creates, resets and frees animation curves, makes single keys outside of curves, and converts
 * between frames and seconds. Changed curves are counted in two global counters, one for custom
 * values and one for all other types. Marking a curve as changed raises its counter once, and
 * disposing of it lowers the counter again, both only while VN_cusValNumCallback is positive. The
 * conversions depend on the current VN_frameRate.
 */
#include "core/anim/fcurve.h"

#include <stdlib.h>

#include "core/anim/custom_value.h"
#include "core/anim/fcurve_types.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/matter/udf.h"
#include "core/model/edits.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/alloc.h"
#include "core/system/process.h"
#include "core/system/vector.h"

int32_t VN_fcurveDirty, VN_cusFcurveDirty;

static int32_t &changeCounter(const fcurve *fcv)
{
    return fcv->type == VN_FCV_CUSTOM_VALUE ? VN_cusFcurveDirty : VN_fcurveDirty;
}

// The interpolation of a new curve. Switches and counts change in steps, whatever the user's default is.
static int defaultInterpolation(int type)
{
    switch (type) {
    case VN_FCV_NODE_VISIBLE:
    case VN_FCV_LIGHT_VISIBLE:
    case VN_FCV_CAMERA_VISIBLE:
    case VN_FCV_MODEL_ALGORITHM:
    case VN_FCV_ROOT_ATTACHED:
    case VN_FCV_ACTIVATION_CURVE:
    case VN_FCV_BRANCH_VISIBLE:
    case VN_FCV_NODE_MATTE:
    case VN_FCV_BRANCH_MATTE:
    case VN_FCV_PLANE_ACTIVE:
        return VN_INTERP_CONSTANT;
    case VN_FCV_SUN_TIME:
        return VN_INTERP_LINEAR;
    case VN_FCV_SHAPE_WEIGHTS:
    case VN_FCV_CLUSTER_WEIGHTS:
        return VN_INTERP_FLAT;
    default:
        return VN_glbAnim.fcvInterp;
    }
}

// Keeps only the type. Pointers to keys and the auxiliary curve are overwritten without being
// freed, so the curve must not own anything yet.
void VN_fcurveInitialize(fcurve *fcv)
{
    const int32_t type = fcv->type;
    *fcv = {};
    fcv->type = type;
    fcv->lastTime = -100000.0f;
    fcv->interp = VN_INTERP_SPLINE;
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
    // Replaces the spline set by the initialization, which doesn't look at the type.
    fcv->interp = defaultInterpolation(type);
    return fcv;
}

void VN_fcurveDispose(fcurve **slot)
{
    if (!slot || !*slot)
        return;

    fcurve *fcv = *slot;
    // A curve marked as changed is still counted, so it is taken out before its memory goes. The
    // check for > 0 keeps the counter from becoming negative.
    if (VN_cusValNumCallback > 0 && fcv->changed && changeCounter(fcv) > 0)
        --changeCounter(fcv);
    // The auxiliary curve is disposed of in the same way, with its own count; a null slot ends the
    // recursion.
    VN_fcurveDispose(&fcv->aux);
    free(fcv->displaced);
    free(fcv->keys);
    free(fcv);
    *slot = nullptr;
}

void VN_fcurveRemove(fcurve **fcv)
{
    if (!fcv || !*fcv)
        return;

    // The hook needs the curve while it still exists, so it runs before the disposal.
    if (!VN_standaloneRenderer)
        vn_fcvScnglDelete(*fcv);
    VN_fcurveDispose(fcv);
}

// Curves of shaders and effects aren't elements: they are saved in the file of the shader or effect.
static void markHolder(const fcurve *fcv)
{
    if (fcv->type == 0)
        vn_udfCurveChanged(fcv);
    if (fcv->type == 0 || fcv->type == VN_FCV_CUSTOM_VALUE)
        vn_cusCurveChanged(fcv);
}

void vn_fcurveSetChanged(fcurve *fcv)
{
    vn_countEdit();
    markHolder(fcv);
    // The edit is counted and the holder marked on each call, but the counter rises only at the
    // first change. So a curve adds at most one, which is what disposal takes off.
    if (VN_cusValNumCallback <= 0 || fcv->changed)
        return;

    fcv->changed = 1;
    ++changeCounter(fcv);
}

// --- keys outside of curves

void VN_fkeyInitialize(VN_Fcvkey *key)
{
    const int16_t interp = key->interp;
    *key = {};
    key->interp = interp;
    key->pathPoint = -1;
    key->spare = -1;
}

VN_Fcvkey *VN_fkeyCopy(const VN_Fcvkey *key)
{
    auto *copy = static_cast<VN_Fcvkey *>(VN_malloc(sizeof(VN_Fcvkey)));
    if (!copy)
        return nullptr;

    *copy = *key;
    // The copy isn't part of the curve that holds the original.
    copy->owner = nullptr;
    return copy;
}

VN_Fcvkey *VN_fkeyCreate(float time, float value, float slope, int slopeFlags, int interp)
{
    VN_Fcvkey key = {};
    VN_fkeyInitialize(&key);
    key.time = time;
    key.value = value;
    key.leftSlope = key.rightSlope = slope;
    key.slopeFlags = int16_t(slopeFlags);
    key.interp = int16_t(interp);
    // The local key ends with this function, so a copy on the heap is returned, or null if there
    // is no memory.
    return VN_fkeyCopy(&key);
}

VN_Fcvkey *VN_fkeyFrameCreate(int frame, float value, float slope, int slopeFlags, int interp)
{
    return VN_fkeyCreate(VN_frameToSec(frame), value, slope, slopeFlags, interp);
}

void vn_fkeySetVectorFrame(VN_Fcvkey *key, const VN_Vector *v)
{
    // Here x is in frames and may lie between two: at 25 frames per second, 30.5 gives 1.22
    // seconds.
    key->time = v->x / VN_frameRate;
    key->value = v->y;
}

void fkeySetVector(VN_Fcvkey *key, const VN_Vector *v)
{
    key->time = v->x;
    key->value = v->y;
}

int VN_fkeyFrame(const VN_Fcvkey *key)
{
    return key ? VN_secToFrame(key->time) : 0;
}

// --- frames and seconds

float VN_frameToSec(int frame)
{
    return float(frame) / VN_frameRate;
}

int VN_secToFrame(float seconds)
{
    const float frame = VN_secAsFrame(seconds);
    // The cast cuts towards zero, so half a frame is added away from zero first. At 25 frames per
    // second, 0.5 seconds are 12.5 frames and give 13, and -0.5 seconds give -13.
    return int(seconds > 0 ? frame + 0.5 : frame - 0.5);
}

float VN_secAsFrame(float seconds)
{
    return seconds * VN_frameRate;
}
