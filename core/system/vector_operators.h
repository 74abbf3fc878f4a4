#pragma once

#include <concepts>
#include <math.h>

#include "core/system/vector.h"

// Arithmetic on VN_Vector and VN_Dvector, each in its own precision. Terms are added from left to right, since many
// results must be the same to the last bit.

template <class V>
concept VN_AnyVector = std::same_as<V, VN_Vector> || std::same_as<V, VN_Dvector>;

template <VN_AnyVector V>
constexpr V operator+(V a, V b)
{
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}

template <VN_AnyVector V>
constexpr V operator-(V a, V b)
{
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}

template <VN_AnyVector V>
constexpr V operator-(V v)
{
    return {-v.x, -v.y, -v.z};
}

template <VN_AnyVector V>
constexpr V operator*(V v, decltype(V::x) factor)
{
    return {v.x * factor, v.y * factor, v.z * factor};
}

template <VN_AnyVector V>
constexpr V operator*(decltype(V::x) factor, V v)
{
    return v * factor;
}

template <VN_AnyVector V>
constexpr V &operator+=(V &a, V b)
{
    return a = a + b;
}

template <VN_AnyVector V>
constexpr V &operator-=(V &a, V b)
{
    return a = a - b;
}

template <VN_AnyVector V>
constexpr V &operator*=(V &v, decltype(V::x) factor)
{
    return v = v * factor;
}

template <VN_AnyVector V>
constexpr auto dot(V a, V b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

template <VN_AnyVector V>
constexpr V cross(V a, V b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// The square root is computed in double, and the result has the vector's precision.
template <VN_AnyVector V>
auto length(V v)
{
    return static_cast<decltype(V::x)>(sqrt(static_cast<double>(dot(v, v))));
}

constexpr VN_Dvector toDouble(VN_Vector v)
{
    return {v.x, v.y, v.z};
}
constexpr VN_Vector toFloat(VN_Dvector v)
{
    return {static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z)};
}
