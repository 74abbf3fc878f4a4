#pragma once

#include "core/deform/fitting.h"
#include "core/model/model.h"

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

// Where a model lies at first on the curve or surface of its deformation. 0: that has no extent, and nothing is changed
int vn_fittingPlace(VN_SplFitting *fitting, __VN_Model *model, int branch);
int vn_pfittingPlace(VN_PtchFitting *fitting, __VN_Model *model, int branch);
