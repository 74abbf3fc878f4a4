#pragma once

#include "core/deform/fitting.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/matrix.h"

// The box of a model that is to be put on a curve or a surface
struct vn_FittedBox {
    VN_Vector lower = {}, upper = {}; // of a model without points at its centre

    // A flat side gets some extent, since it will be divided by.
    void widen(int axis, float least)
    {
        float *low = &lower.x + axis, *high = &upper.x + axis;
        if (*high - *low < least) {
            *low -= 0.5f * least;
            *high += 0.5f * least;
        }
    }
};

// branch 1: with all models below it, in its own space
inline vn_FittedBox vn_boxToFit(__VN_Model *model, int branch)
{
    vn_FittedBox box;
    if (branch)
        VN_modelHierarchyBounding(model, &box.lower, &box.upper);
    else
        VN_modelComputeBoundingCP(model, &box.lower, &box.upper);
    return box;
}

// The points on a curve or surface, as its definition has them, into the space of the model that lies on it
inline void vn_carryToOwner(const __VN_Model *carrier, const __VN_Model *owner, VN_ModelType type,
                            void *points)
{
    float way[4][4];
    VN_matrixCopy(VN_identite, way);
    vn_placementInverse(owner->gmat, way);
    VN_matrixMultiply(carrier->latdep->gmat, way, way);
    VN_modelMultiplyDef(way, type, points);
}

// Where a model lies at first on the curve or surface of its deformation. 0: that has no extent, and nothing is changed
int vn_fittingPlace(VN_SplFitting *fitting, __VN_Model *model, int branch);
int vn_pfittingPlace(VN_PtchFitting *fitting, __VN_Model *model, int branch);
