#pragma once

#include "core/construction/revolution.h"
#include "core/system/vector.h"

// The line that a revolution turns about
struct vn_RevolutionAxis {
    VN_RevolAxis kind;
    VN_Vector origin, direction; // of unit length; of a curve, in the world
    VN_Vector end;               // the second point of a curve

    void rotation(float angle, float matrix[4][4]) const; // radians
    bool meets(const VN_Vector &point) const;             // it hardly moves when it turns
};

// The line of an axis curve runs through its first two points; keys that only shape its ends don't count. False: it has
// no two points that tell a direction, or there is no such kind
bool vn_revolutionAxis(int kind, const __VN_Model *axisModel, vn_RevolutionAxis *axis);

bool vn_isFullTurn(float angle);
