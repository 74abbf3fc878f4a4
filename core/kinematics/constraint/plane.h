#pragma once

#include "core/model/model.h"
#include "core/system/vector_operators.h"

// Plane models on which other models rest, and the points of contact

// The axes and the position of a plane, without its scaling: lengths are those in the world.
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
    VN_Vector fromWorld(VN_Vector world) const { return turnedBack(world - plane->gtrs); }
    VN_Vector toWorld(VN_Vector position) const { return turned(position) + plane->gtrs; }
};

struct vn_Contact {
    __VN_Model *model = nullptr; // null: no point is above the plane
    int32_t index = -1;          // point number as in VN_modelTraversePnts
    VN_Vector position = {};     // in the axes of the plane
};

// The lowest point of a model and all its descendants, within the rectangle of the plane and not above `ceiling`. For
// null models their centre counts
constexpr float VN_NO_CEILING = 1e10f;
vn_Contact vn_planeLowestPoint(__VN_Model *model, const __VN_Model *plane, float ceiling,
                               bool surfacesOnly = false);

// The position of a model's point in the world; false: the point no longer exists
bool vn_modelPointInWorld(__VN_Model *model, int index, VN_Vector *world);
