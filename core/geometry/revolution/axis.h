#pragma once

#include <stdint.h>

#include "core/system/vector.h"

// Through the origin, or along a curve: the line through its first two points
enum VN_RevolAxis : int32_t { VN_REVOL_X, VN_REVOL_Y, VN_REVOL_Z, VN_REVOL_NEW_CURVE, VN_REVOL_PICKED_CURVE };

// The line that a revolution turns about
struct vn_RevolutionAxis {
    VN_RevolAxis kind;
    VN_Vector origin, direction; // of unit length; of a curve, in the world
    VN_Vector end;               // the second point of a curve

    void rotation(float angle, float matrix[4][4]) const; // radians
    bool meets(const VN_Vector &point) const;             // it hardly moves when it turns
};

// `line`: two points of it in the world, only for those along a curve. False: they tell no direction, or there is no such kind
bool vn_revolutionAxis(int kind, const VN_Vector *line, vn_RevolutionAxis *axis);

bool vn_isFullTurn(float angle);
