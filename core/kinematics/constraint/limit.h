#pragma once

#include <math.h>
#include <stdint.h>

#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/constraint.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/system/vector.h"

// Shared by position limits and rotation limits

// Damping before a limit: within this band, a value approaches the limit ever more slowly and never reaches it.
struct vn_LimitBand {
    float width = 0.0f; // 0: no damping
    float slope = 0.0f; // factor in the exponent

    vn_LimitBand() = default;
    vn_LimitBand(float bandWidth, float strength)
    {
        if (bandWidth > 0.0f && strength > 0.0f) {
            width = bandWidth;
            slope = float((strength - 1.0) / bandWidth);
        }
    }

    // The distance left to the limit for a value that would be `depth` inside the band
    float rest(float depth) const { return width * expf(depth * slope); }
};

struct vn_AxisLimit {
    int32_t lowActive, highActive;
    float low, high;
};

// If the limits cross, the upper one wins.
inline float vn_keepWithin(float value, const vn_AxisLimit &limit, const vn_LimitBand &band)
{
    if (band.width > 0.0f) {
        const float inLow = limit.low + band.width, inHigh = limit.high - band.width;
        if (limit.highActive && value > inHigh)
            value = limit.high - band.rest(value - inHigh);
        if (limit.lowActive && value < inLow)
            value = limit.low + band.rest(inLow - value);
    }
    if (limit.lowActive && value < limit.low)
        value = limit.low;
    if (limit.highActive && value > limit.high)
        value = limit.high;
    return value;
}

// The model's first relation of this type to any item, or null. Doesn't change the current relation.
inline VN_ARelation *vn_constraintOf(__VN_Model *model, int id)
{
    __VN_Elem *elem = vn_elementOf(model);
    return elem ? VN_elemdictGetRelation(vn_currentDict(), elem, id, -1, 0) : nullptr;
}

// While the user drags a model, its limits have no damping.
inline bool vn_isDragged(__VN_Model *model, int mode, VN_ConstraintMode kind)
{
    const __VN_Elem *elem = vn_elementOf(model);
    return mode == kind && elem && elem->grafNode && elem->grafNode->selected != VN_SELECTED_NOT;
}

// Whether the value is the result of an earlier call. It must not be damped again, or a model at rest would creep away.
template <class Limit> // VN_RelPosLimData or VN_RelRotLimData
bool vn_isNotedResult(const Limit &limit, VN_Vector value)
{
    return limit.isSettled && value.x == limit.settled[0] && value.y == limit.settled[1] &&
           value.z == limit.settled[2];
}

template <class Limit>
void vn_limitNoteResult(Limit *limit, VN_Vector value)
{
    limit->isSettled = 1;
    limit->settled[0] = value.x;
    limit->settled[1] = value.y;
    limit->settled[2] = value.z;
}
