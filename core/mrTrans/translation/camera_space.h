#pragma once

#include "core/system/matrix.h"
#include "core/system/vector.h"

// The text gives places as the camera sees them. Points, products and rotations go by system/matrix.h, sums and
// products of vectors by system/vector_operators.h; this is what the text wants in a way of its own.

VN_Vector vn_point(VN_Vector point, const float m[4][4]); // through m, its last column unread

// Unit length, however short the vector is; what has no direction looks along Z, since the tracer wants one
VN_Vector vn_unit(VN_Vector v);

// The inverse of what scales, turns and moves, however small it scales. 0: it leaves no volume; a warning is given and
// `inverse` is the identity
int vn_inverseTransform(const float m[4][4], float inverse[4][4]);
