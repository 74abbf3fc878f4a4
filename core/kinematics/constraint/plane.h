#pragma once

#include "core/model/model.h"
#include "core/system/vector_operators.h"

// A plane model as models rest on it, and where they touch it

// Its axes and position, in which heights are measured. Lengths are those of the world.
struct vn_PlaneAxes {
    const __VN_Model *plane;

    VN_Vector turnedBack(VN_Vector v) const
    {
        const auto &axes = plane->grot;
        return {axes[0][0] * v.x + axes[0][1] * v.y + axes[0][2] * v.z,
                axes[1][0] * v.x + axes[1][1] * v.y + axes[1][2] * v.z,
                axes[2][0] * v.x + axes[2][1] * v.y + axes[2][2] * v.z};
    }
    VN_Vector turned(VN_Vector v) const
    {
        const auto &axes = plane->grot;
        return {v.x * axes[0][0] + v.y * axes[1][0] + v.z * axes[2][0],
                v.x * axes[0][1] + v.y * axes[1][1] + v.z * axes[2][1],
                v.x * axes[0][2] + v.y * axes[1][2] + v.z * axes[2][2]};
    }
    VN_Vector from(VN_Vector world) const { return turnedBack(world - plane->gtrs); }
    VN_Vector toWorld(VN_Vector place) const { return turned(place) + plane->gtrs; }
};

struct vn_Contact {
    __VN_Model *model = nullptr; // null: nothing is over the plane
    int32_t index = -1;          // as VN_modelTraversePnts counts
    VN_Vector place = {};        // in the plane's axes
};

// The lowest point of the model and all below it that is over the plane and not above `ceiling`. Nulls have one, too: their centre
constexpr float VN_NO_CEILING = 1e10f;
vn_Contact vn_planeLowestPoint(__VN_Model *model, const __VN_Model *plane, float ceiling,
                               bool ofSurfaces = false);

// Of a model's points the one with that number, in the world; false: there is none any more
bool vn_tracedPoint(__VN_Model *model, int index, VN_Vector *world);
