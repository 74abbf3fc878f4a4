#pragma once

#include <stdint.h>

#include "core/system/vector.h"

// The axes of the scene go through its origin. With a curve, the axis is the line through its first two points
enum VN_RevolAxis : int32_t { VN_REVOL_X, VN_REVOL_Y, VN_REVOL_Z, VN_REVOL_NEW_CURVE, VN_REVOL_PICKED_CURVE };

// The axis of a revolution
struct vn_RevolutionAxis {
    VN_RevolAxis kind;
    VN_Vector origin, direction; // direction has unit length; for a curve, both are in world space
    VN_Vector end;               // only for a curve: its second point

    void rotation(float angle, float matrix[4][4]) const; // angle in radians
    bool meets(const VN_Vector &point) const; // whether the point is on the axis, within a tolerance
};

// line: the first two points of the curve, in world space; only read for the two kinds of curves. False: the points
// coincide, or there is no such kind
bool vn_revolutionAxis(int kind, const VN_Vector *line, vn_RevolutionAxis *axis);

bool vn_isFullTurn(float angle);
