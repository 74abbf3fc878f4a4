/*
 * Fills 4x4 matrices that multiply row vectors from the right: rows 0 to 2 are the images of the
 * x, y and z axes, and row 3 holds the translation. Most functions work out three rows and pass
 * them to setFrame, which adds the last row and column. The align functions go the other way:
 * turnOnto writes columns, so that a given direction lands on an axis. No state is kept between
 * calls.
 */
#include "core/system/matrix.h"

#include <cmath>

#include "core/system/vector.h"
#include "core/system/vector_operators.h"

namespace
{
// Sine and cosine are computed in double, products in single precision.
struct SineCosine {
    // The order matters: VN_matrixAxisRotation unpacks this struct by position, sine first.
    float sin, cos;

    explicit SineCosine(float angle)
        : sin(static_cast<float>(std::sin(static_cast<double>(angle)))),
          cos(static_cast<float>(std::cos(static_cast<double>(angle))))
    {
    }
};

// Tests each component by itself, not the length, so (0.00009, 0.00009, 0) still counts as null.
bool nearNull(VN_Vector v)
{
    constexpr double smallest = 0.0001;
    return std::fabs(v.x) < smallest && std::fabs(v.y) < smallest && std::fabs(v.z) < smallest;
}

VN_Vector normalized(VN_Vector v)
{
    VN_vectorNormalize(&v);
    return v;
}

void setRow(float row[4], VN_Vector v, float w)
{
    row[0] = v.x;
    row[1] = v.y;
    row[2] = v.z;
    row[3] = w;
}

// The vectors come by value, so they stay intact while out is being written.
void setFrame(VN_Vector x, VN_Vector y, VN_Vector z, float out[4][4])
{
    setRow(out[0], x, 0.0f);
    setRow(out[1], y, 0.0f);
    setRow(out[2], z, 0.0f);
    setRow(out[3], VN_origin, 1.0f);
}
} // namespace

void VN_matrixScaling(const VN_Vector *scaling, float out[4][4])
{
    const VN_Vector s = *scaling;
    setFrame({s.x, 0, 0}, {0, s.y, 0}, {0, 0, s.z}, out);
}

// The vector is copied before out is touched, so it may lie inside out.
void VN_matrixTranslation(const VN_Vector *translation, float out[4][4])
{
    const VN_Vector t = *translation;
    VN_matrixCopy(VN_identite, out);
    setRow(out[3], t, 1.0f);
}

void VN_matrixXRotation(float angle, float out[4][4])
{
    const SineCosine t(angle);
    setFrame(VN_xAxis, {0, t.cos, t.sin}, {0, -t.sin, t.cos}, out);
}

void VN_matrixYRotation(float angle, float out[4][4])
{
    const SineCosine t(angle);
    setFrame({t.cos, 0, -t.sin}, VN_yAxis, {t.sin, 0, t.cos}, out);
}

void VN_matrixZRotation(float angle, float out[4][4])
{
    const SineCosine t(angle);
    setFrame({t.cos, t.sin, 0}, {-t.sin, t.cos, 0}, VN_zAxis, out);
}

// Turns about X first, then Y, then Z. Row 0 shows it: X leaves the x axis alone, Y makes it (cos
// y, 0, -sin y), and Z turns that within the xy plane.
void VN_matrixXyzRotation(const VN_Vector *angles, float out[4][4])
{
    const SineCosine x(angles->x), y(angles->y), z(angles->z);
    setFrame({y.cos * z.cos, y.cos * z.sin, -y.sin},
             {x.sin * y.sin * z.cos - x.cos * z.sin, x.sin * y.sin * z.sin + x.cos * z.cos, x.sin * y.cos},
             {x.cos * y.sin * z.cos + x.sin * z.sin, x.cos * y.sin * z.sin - x.sin * z.cos, x.cos * y.cos},
             out);
}

// The axis must have unit length, since it isn't normalized here. For the axis (0, 0, 1), row 0
// becomes (c, s, 0), the same as in VN_matrixZRotation.
void VN_matrixAxisRotation(float angle, const VN_Vector *axis, float out[4][4])
{
    const auto [x, y, z] = *axis;
    const auto [s, c] = SineCosine(angle);
    const float t = 1.0f - c;
    setFrame({c + t * x * x, t * x * y + s * z, t * x * z - s * y},
             {t * x * y - s * z, c + t * y * y, t * y * z + s * x},
             {t * x * z + s * y, t * y * z - s * x, c + t * z * z}, out);
}

// Mirrors at the plane through the origin with this normal, which must have unit length. The
// normal (1, 0, 0) turns row 0 into (-1, 0, 0) and keeps the others; with (2, 0, 0) row 0 would be
// (-7, 0, 0).
void VN_matrixSymmetry(const VN_Vector *normal, float out[4][4])
{
    const VN_Vector n = *normal;
    setFrame(VN_xAxis - 2.0f * n.x * n, VN_yAxis - 2.0f * n.y * n, VN_zAxis - 2.0f * n.z * n, out);
}

void VN_matrixScalRotTrans(const VN_Vector *scaling, const VN_Vector *angles, const VN_Vector *translation,
                           float out[4][4])
{
    const VN_Vector t = *translation;
    const float factors[3] = {scaling->x, scaling->y, scaling->z};

    VN_matrixXyzRotation(angles, out);
    // Factor i multiplies the whole row i, which scales along the object's own axes before the
    // rotation. Scaling columns instead would stretch the rotated object along the world's axes.
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            out[i][j] *= factors[i];
    setRow(out[3], t, 1.0f);
}

// Writes v into the column of the axis. `level`, which is perpendicular to v and to the axis, becomes the column
// before.
static void turnOnto(int axis, VN_Vector v, VN_Vector level, float out[4][4])
{
    const int levelColumn = (axis + 2) % 3;
    VN_matrixCopy(VN_identite, out);

    const float square = dot(level, level);
    // At a length of 0.01 or less, level is too short to give a reliable direction, and v
    // practically lies on the axis. The identity then suffices, or a half turn if v points
    // backwards. Two entries change sign, not one, because a single one would mirror.
    if (square <= 0.0001) {
        const float along = axis == 0 ? v.x : axis == 1 ? v.y : v.z;
        if (along < 0.0f)
            out[axis][axis] = out[levelColumn][levelColumn] = -1.0f;
        return;
    }

    const float l = length(level);
    level = {level.x / l, level.y / l, level.z / l};

    // This needs v to have unit length, as only level has been normalized. Column numbers go
    // around in the order level, v, third, which makes the result a rotation. For axis 0 and v =
    // (0, 1, 0), level is (0, 0, 1) and third (-1, 0, 0), so row 1, the image of v, is (1, 0, 0).
    const VN_Vector third = cross(level, v);
    const auto setColumn = [out](int column, VN_Vector to) {
        out[0][column] = to.x;
        out[1][column] = to.y;
        out[2][column] = to.z;
    };
    setColumn(axis, v);
    setColumn(levelColumn, level);
    setColumn((axis + 1) % 3, third);
}

void VN_matrixXAlign(const VN_Vector *v, float out[4][4])
{
    turnOnto(/*axis=*/0, *v, {0, -v->z, v->y}, out);
}
void VN_matrixYAlign(const VN_Vector *v, float out[4][4])
{
    turnOnto(/*axis=*/1, *v, {v->z, 0, -v->x}, out);
}
void VN_matrixZAlign(const VN_Vector *v, float out[4][4])
{
    turnOnto(/*axis=*/2, *v, {v->y, -v->x, 0}, out);
}

// Row 0 gets the exact direction of x; y only chooses the plane, and row 1 is the part of y
// perpendicular to x. With x = (2, 0, 0) and y = (1, 1, 0), side is (0, 0, 2) and row 1 becomes
// (0, 1, 0).
int VN_matrixAlignAxes(const VN_Vector *x, const VN_Vector *y, float out[4][4])
{
    if (nearNull(*x)) {
        VN_matrixCopy(VN_identite, out);
        return 0;
    }

    VN_Vector side = cross(*x, *y);
    const VN_Vector along = normalized(*x);

    // If y gives no direction, the world's Y is taken, and if x runs along that, the world's -X.
    if (nearNull(side))
        side = cross(along, VN_yAxis);
    if (nearNull(side))
        side = cross(along, -VN_xAxis);

    side = normalized(side);
    setFrame(along, cross(side, along), side, out);
    return 1;
}

int VN_matrixAlignYAxes(const VN_Vector *x, const VN_Vector *y, float out[4][4])
{
    // Unlike VN_matrixAlignAxes, this leaves out unwritten when it returns 0.
    if (nearNull(*y))
        return 0;

    const VN_Vector along = normalized(*y);
    const VN_Vector hint = normalized(nearNull(*x) ? *y + VN_xAxis : *x);

    const VN_Vector side = cross(hint, along);
    if (!nearNull(side)) {
        const VN_Vector z = normalized(side);
        setFrame(cross(along, z), along, z, out);
        return 1;
    }

    // If x gives no direction, the world's Z is taken, and if y runs along that, the world's -Y.
    VN_Vector across = cross(along, VN_zAxis);
    if (nearNull(across))
        across = cross(along, -VN_yAxis);
    across = normalized(across);
    setFrame(across, along, cross(across, along), out);
    return 1;
}
