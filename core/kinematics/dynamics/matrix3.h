#pragma once

#include "core/system/vector_operators.h"

// 3x3 matrices in double precision, since a simulation step can change positions by less than single precision
// resolves.

struct vn_Matrix3 {
    VN_Dvector x, y, z; // rows
};

constexpr vn_Matrix3 vn_diagonal(VN_Dvector d)
{
    return {{d.x, 0, 0}, {0, d.y, 0}, {0, 0, d.z}};
}

constexpr vn_Matrix3 vn_diagonal(double value)
{
    return vn_diagonal(VN_Dvector{value, value, value});
}

// The matrix m with m * v = cross(u, v)
constexpr vn_Matrix3 vn_crossMatrix(VN_Dvector u)
{
    return {{0, -u.z, u.y}, {u.z, 0, -u.x}, {-u.y, u.x, 0}};
}

constexpr vn_Matrix3 transposed(const vn_Matrix3 &m)
{
    return {{m.x.x, m.y.x, m.z.x}, {m.x.y, m.y.y, m.z.y}, {m.x.z, m.y.z, m.z.z}};
}

constexpr VN_Dvector operator*(const vn_Matrix3 &m, VN_Dvector v)
{
    return {dot(m.x, v), dot(m.y, v), dot(m.z, v)};
}

// Returns transposed(m) * v
constexpr VN_Dvector timesTransposed(VN_Dvector v, const vn_Matrix3 &m)
{
    return m.x * v.x + m.y * v.y + m.z * v.z;
}

constexpr vn_Matrix3 operator*(const vn_Matrix3 &m, double factor)
{
    return {m.x * factor, m.y * factor, m.z * factor};
}

constexpr vn_Matrix3 operator+(const vn_Matrix3 &a, const vn_Matrix3 &b)
{
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}

constexpr vn_Matrix3 operator-(const vn_Matrix3 &a, const vn_Matrix3 &b)
{
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}

constexpr vn_Matrix3 operator*(const vn_Matrix3 &a, const vn_Matrix3 &b)
{
    const auto row = [&](VN_Dvector r) { return b.x * r.x + b.y * r.y + b.z * r.z; };
    return {row(a.x), row(a.y), row(a.z)};
}

constexpr vn_Matrix3 &operator+=(vn_Matrix3 &a, const vn_Matrix3 &b)
{
    return a = a + b;
}

// 0 for a singular matrix, so that nothing moves in response to forces
constexpr vn_Matrix3 inverse(const vn_Matrix3 &m)
{
    const VN_Dvector a = cross(m.y, m.z), b = cross(m.z, m.x), c = cross(m.x, m.y);
    const double determinant = dot(m.x, a);
    return determinant != 0 ? transposed({a, b, c}) * (1 / determinant) : vn_Matrix3{};
}

// The rotation about the vector `angle`, by its length in radians
inline vn_Matrix3 vn_turnBy(VN_Dvector angle)
{
    const double size = length(angle);
    if (size < 1e-12)
        return vn_diagonal(1);
    const vn_Matrix3 k = vn_crossMatrix(angle * (1 / size));
    return vn_diagonal(1) + k * sin(size) + k * k * (1 - cos(size));
}

// Removes rounding errors from a rotation
inline vn_Matrix3 vn_orthonormal(const vn_Matrix3 &m)
{
    const VN_Dvector x = m.x * (1 / length(m.x));
    const VN_Dvector z = cross(x, m.y);
    const VN_Dvector unitZ = z * (1 / length(z));
    return {x, cross(unitZ, x), unitZ};
}

template <int N>
vn_Matrix3 vn_matrixFrom(const float (*m)[N])
{
    return {{m[0][0], m[0][1], m[0][2]}, {m[1][0], m[1][1], m[1][2]}, {m[2][0], m[2][1], m[2][2]}};
}

template <int N>
void vn_matrixTo(const vn_Matrix3 &from, float (*to)[N])
{
    const VN_Dvector rows[3] = {from.x, from.y, from.z};
    for (int i = 0; i < 3; ++i) {
        to[i][0] = float(rows[i].x);
        to[i][1] = float(rows[i].y);
        to[i][2] = float(rows[i].z);
    }
}
