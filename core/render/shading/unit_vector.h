#pragma once

#include "core/system/lane_vectors.h"
#include "core/system/vector_operators.h"

// Normalizes one vector, or eight (lane_vectors.h). A vector of length 0 stays as it is.
template <class Vector>
VN_LANES_INLINE Vector vn_unitVector(const Vector &v)
{
    const VN_NumberOf<Vector> square = dot(v, v);
    return v * (square == 0.0f ? 1.0f : 1.0f / vn_squareRoot(square));
}
