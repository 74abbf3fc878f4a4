#pragma once

#include <algorithm>

#include "core/deform/fitting.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

// The bounding box of a model that is put on a curve or a surface
struct vn_FittedBox {
    VN_Vector lower = {}, upper = {}; // both 0 for a model without points
    float unit = 1;                   // less for a model that is smaller than a unit

    // Gives a flat side some extent, since callers divide by it. `least` is that for a model of at least a unit.
    void widen(int axis, float least)
    {
        least *= unit;
        float *low = &lower.x + axis, *high = &upper.x + axis;
        if (*high - *low < least) {
            *low -= 0.5f * least;
            *high += 0.5f * least;
        }
    }
};

// branch true: includes all models below, in the space of the model
inline vn_FittedBox vn_boxToFit(__VN_Model *model, bool branch, bool toCurve)
{
    vn_FittedBox box;
    if (branch)
        vn_branchBoxBeforeFitting(model, toCurve, &box.lower, &box.upper);
    else
        VN_modelComputeBoundingCP(model, &box.lower, &box.upper);
    const VN_Vector size = box.upper - box.lower;
    if (const float largest = std::max({size.x, size.y, size.z}); largest > 0.0001f)
        box.unit = std::min(largest, 1.0f);
    return box;
}

// Transforms points from the space of the curve or surface into that of the model that lies on it
inline void vn_carryToOwner(const __VN_Model *carrier, const __VN_Model *owner, VN_ModelType type,
                            void *points)
{
    float toOwner[4][4];
    VN_matrixCopy(VN_identite, toOwner);
    vn_placementInverse(owner->gmat, toOwner);
    VN_matrixMultiply(carrier->latdep->gmat, toOwner, toOwner);
    VN_modelMultiplyDef(toOwner, type, points);
}

// Set the initial place of a model on its curve or surface. 0: the curve or surface is empty, and nothing changes
int vn_placeOnFittedCurve(VN_SplFitting *fitting, __VN_Model *model, int branch);
int vn_placeOnFittedSurface(VN_PtchFitting *fitting, __VN_Model *model, int branch);
