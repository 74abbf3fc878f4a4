#pragma once

#include <cstring>

// Matrices and boxes of the drawing layer. Points are row vectors: p' = p M.
namespace gl
{

struct Matrix {
    float m[4][4];
};

struct Point {
    float x, y, z, w;
};

inline constexpr Matrix IDENTITY = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

// Four floats that are computed together
using Float4 = float __attribute__((vector_size(16)));

inline Point operator*(const Point &p, const Matrix &a)
{
    Float4 rows[4];
    std::memcpy(rows, &a, sizeof rows);
    const Float4 sum = p.x * rows[0] + p.y * rows[1] + p.z * rows[2] + p.w * rows[3];
    return {sum[0], sum[1], sum[2], sum[3]};
}

Matrix operator*(const Matrix &a, const Matrix &b); // applies a first
bool invert(const Matrix &a, Matrix &inverse);      // false: singular, and `inverse` is unchanged

Matrix translation(float x, float y, float z);
Matrix turn(int a, int b, double cosine, double sine); // turns axis a towards axis b
Matrix frustum(float left, float right, float bottom, float top, float zNear, float zFar); // extents aren't 0
Matrix viewing(float ex, float ey, float ez, float ax, float ay, float az, double twist); // twist in radians

// A box of pixels, inclusive; empty if right < left.
struct Box {
    int left = 0, right = -1, bottom = 0, top = -1;

    bool empty() const { return right < left || top < bottom; }
    int width() const { return right - left + 1; }
    int height() const { return top - bottom + 1; }
    bool holds(int x, int y) const { return x >= left && x <= right && y >= bottom && y <= top; }
};
Box common(const Box &a, const Box &b);

} // namespace gl
