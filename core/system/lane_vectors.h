#pragma once

#include "core/system/lanes.h"
#include "core/system/vector.h"

// Eight vectors that are computed at once. The operators are those of vector_operators.h and add the terms in the same
// order. So a template gives the same result for each of the eight vectors as for a single VN_Vector.

// The compiler warns that functions can't agree on how to pass such vectors. All functions here are inlined, so none
// are passed.
#pragma GCC diagnostic ignored "-Wpsabi"

struct VN_Vectors {
    VN_Floats x, y, z;
};

// One of the eight vectors
VN_LANES_INLINE VN_Vector vn_laneOf(const VN_Vectors &vectors, int lane)
{
    return {vectors.x[lane], vectors.y[lane], vectors.z[lane]};
}

VN_LANES_INLINE void vn_setLane(VN_Vectors &vectors, int lane, const VN_Vector &v)
{
    vectors.x[lane] = v.x;
    vectors.y[lane] = v.y;
    vectors.z[lane] = v.z;
}

VN_LANES_INLINE VN_Vectors operator+(const VN_Vectors &a, const VN_Vectors &b)
{
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}

VN_LANES_INLINE VN_Vectors operator-(const VN_Vectors &a, const VN_Vectors &b)
{
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}

VN_LANES_INLINE VN_Vectors operator-(const VN_Vectors &v)
{
    return {-v.x, -v.y, -v.z};
}

VN_LANES_INLINE VN_Vectors operator*(const VN_Vectors &v, const VN_Floats &factor)
{
    return {v.x * factor, v.y * factor, v.z * factor};
}

VN_LANES_INLINE VN_Vectors operator*(const VN_Floats &factor, const VN_Vectors &v)
{
    return v * factor;
}

VN_LANES_INLINE VN_Floats dot(const VN_Vectors &a, const VN_Vectors &b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

VN_LANES_INLINE VN_Vectors cross(const VN_Vectors &a, const VN_Vectors &b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// ---- For templates over one vector or eight

template <class Vector>
using VN_NumberOf = decltype(Vector::x);
template <class Vector>
using VN_MaskOf = decltype(VN_NumberOf<Vector>{} < VN_NumberOf<Vector>{}); // a condition for each vector

// Puts the same value into each lane
VN_LANES_INLINE void vn_broadcast(float value, float &all)
{
    all = value;
}

VN_LANES_INLINE void vn_broadcast(const VN_Vector &v, VN_Vector &all)
{
    all = v;
}

VN_LANES_INLINE void vn_broadcast(const VN_Vector &v, VN_Vectors &all)
{
    vn_broadcast(v.x, all.x);
    vn_broadcast(v.y, all.y);
    vn_broadcast(v.z, all.z);
}

template <class Vector>
VN_LANES_INLINE Vector vn_choose(const VN_MaskOf<Vector> &which, const Vector &a, const Vector &b)
{
    return {which ? a.x : b.x, which ? a.y : b.y, which ? a.z : b.z};
}

template <class Number>
VN_LANES_INLINE Number vn_larger(const Number &a, const Number &b)
{
    return a < b ? b : a;
}

template <class Number>
VN_LANES_INLINE Number vn_smaller(const Number &a, const Number &b)
{
    return b < a ? b : a;
}

VN_LANES_INLINE float vn_absolute(const float &value)
{
    return __builtin_fabsf(value);
}

VN_LANES_INLINE VN_Floats vn_absolute(const VN_Floats &values)
{
    return (VN_Floats)((VN_Ints)values & 0x7fffffff);
}

VN_LANES_INLINE float vn_squareRoot(const float &square)
{
    return __builtin_sqrtf(square);
}

VN_LANES_INLINE VN_Floats vn_squareRoot(const VN_Floats &squares)
{
    VN_Floats roots = squares;
    vn_squareRoots(roots);
    return roots;
}
