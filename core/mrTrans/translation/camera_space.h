#pragma once

#include "core/system/matrix.h"
#include "core/system/vector.h"

// The text for the tracer is written in the space of the camera. General functions for points, matrices and vectors
// are in system/matrix.h and system/vector_operators.h.

// Transforms a point by m, without its last column
VN_Vector vn_transformedPoint(VN_Vector point, const float m[4][4]);

// Scales a vector to unit length, however short it is. A zero vector becomes the Z axis
VN_Vector vn_unitVector(VN_Vector v);

// The inverse of a transformation of any scale. False: the transformation flattens everything; `inverse` becomes the
// identity, with a warning
bool vn_inverseTransform(const float m[4][4], float inverse[4][4]);
