#include <algorithm>
#include <cmath>

#include "platform/gl/matrix.h"

// Calculations with matrices and boxes.
namespace gl
{

Matrix operator*(const Matrix &a, const Matrix &b)
{
    Matrix out;
    for (int r = 0; r < 4; r++) {
        const Point row = Point{a.m[r][0], a.m[r][1], a.m[r][2], a.m[r][3]} * b;
        out.m[r][0] = row.x;
        out.m[r][1] = row.y;
        out.m[r][2] = row.z;
        out.m[r][3] = row.w;
    }
    return out;
}

// Gauss elimination with the largest pivot of each column, in double, since the rows of a projection differ widely in
// size.
bool invert(const Matrix &a, Matrix &inverse)
{
    double rows[4][8] = {};
    for (int r = 0; r < 4; r++) {
        std::copy(a.m[r], a.m[r] + 4, rows[r]);
        rows[r][4 + r] = 1;
    }

    for (int c = 0; c < 4; c++) {
        int pivot = c;
        for (int r = c + 1; r < 4; r++)
            if (std::fabs(rows[r][c]) > std::fabs(rows[pivot][c]))
                pivot = r;
        if (!(std::fabs(rows[pivot][c]) > 0))
            return false;
        std::swap(rows[c], rows[pivot]);

        for (int r = 0; r < 4; r++) {
            const double factor = rows[r][c] / rows[c][c];
            for (int k = 0; r != c && k < 8; k++)
                rows[r][k] -= factor * rows[c][k];
        }
    }

    for (int r = 0; r < 4; r++)
        for (int c = 0; c < 4; c++)
            inverse.m[r][c] = static_cast<float>(rows[r][4 + c] / rows[r][r]);
    return true;
}

Box common(const Box &a, const Box &b)
{
    return {std::max(a.left, b.left), std::min(a.right, b.right), std::max(a.bottom, b.bottom),
            std::min(a.top, b.top)};
}

Matrix translation(float x, float y, float z)
{
    Matrix m = IDENTITY;
    m.m[3][0] = x;
    m.m[3][1] = y;
    m.m[3][2] = z;
    return m;
}

Matrix turn(int a, int b, double cosine, double sine)
{
    Matrix m = IDENTITY;
    m.m[a][a] = m.m[b][b] = static_cast<float>(cosine);
    m.m[a][b] = static_cast<float>(sine);
    m.m[b][a] = static_cast<float>(-sine);
    return m;
}

Matrix frustum(float left, float right, float bottom, float top, float zNear, float zFar)
{
    const float width = right - left, height = top - bottom, depth = zFar - zNear;
    Matrix m = {};
    m.m[0][0] = 2 * zNear / width;
    m.m[1][1] = 2 * zNear / height;
    m.m[2][0] = (right + left) / width;
    m.m[2][1] = (top + bottom) / height;
    m.m[2][2] = -(zFar + zNear) / depth;
    m.m[2][3] = -1;
    m.m[3][2] = -2 * zFar * zNear / depth;
    return m;
}

// Moves the eye to the origin, turns the view towards the point, then twists it. If the eye is straight above the
// point, no turn about y is needed.
Matrix viewing(float ex, float ey, float ez, float ax, float ay, float az, double twist)
{
    const double dx = double(ax) - ex, dy = double(ay) - ey, dz = double(az) - ez;
    const double level = std::sqrt(dx * dx + dz * dz), distance = std::sqrt(dx * dx + dy * dy + dz * dz);

    Matrix view = translation(-ex, -ey, -ez);
    if (level >= 1e-6)
        view = view * turn(2, 0, -dz / level, dx / level);
    if (distance >= 1e-6)
        view = view * turn(1, 2, level / distance, -dy / distance);
    return view * turn(0, 1, std::cos(-twist), std::sin(-twist));
}

} // namespace gl
