/*
 * Does arithmetic on 3x3 float matrices, moves them to and from the 4x4 form, and packs rotations
 * into two vectors. Simple operations run through one loop that takes a function for the element.
 * Rotations are built by the 4x4 functions and cut down, so both sizes agree. The two inverses
 * return nothing: a determinant that is too small is shown as a message, and they differ in what
 * they leave in dst.
 */
#include "core/system/matrix3.h"
#include "core/system/errors.h"

#include <cmath>
#include <cstring>
#include <stdio.h>
#include <utility>

#include "core/system/matrix.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"

const float VN_matrix3ID[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
const float VN_matrix3Null[3][3] = {};

// With a smaller determinant the inverse would overflow.
static constexpr double smallestDeterminant = 1.1754943508222875e-32;

void VN_matrix3Copy(const float src[3][3], float dst[3][3])
{
    std::memmove(dst, src, sizeof VN_matrix3ID);
}

template <class Result>
static void forEachElement(float out[3][3], Result result)
{
    // Each result is stored before the next is computed, and the functions passed hold pointers to
    // their inputs, not copies. Writing over an input therefore works only if element i, j needs
    // nothing but element i, j.
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            out[i][j] = result(i, j);
}

void VN_matrix3Scalar(float factor, const float m[3][3], float out[3][3])
{
    forEachElement(out, [=](int i, int j) { return factor * m[i][j]; });
}

void VN_matrix3Add(const float a[3][3], const float b[3][3], float out[3][3])
{
    forEachElement(out, [=](int i, int j) { return a[i][j] + b[i][j]; });
}

void VN_matrix3Sub(const float a[3][3], const float b[3][3], float out[3][3])
{
    forEachElement(out, [=](int i, int j) { return a[i][j] - b[i][j]; });
}

void VN_matrix3Multiply(const float a[3][3], const float b[3][3], float out[3][3])
{
    // Each element needs a whole row and column of the inputs, so the product is collected here
    // and out may be a or b.
    float product[3][3];
    forEachElement(product,
                   [=](int i, int j) { return a[i][0] * b[0][j] + a[i][1] * b[1][j] + a[i][2] * b[2][j]; });
    VN_matrix3Copy(product, out);
}

void VN_matrix3Transpose(const float src[3][3], float dst[3][3])
{
    // dst must be another matrix: in place, [0][1] would be overwritten before [1][0] reads it.
    forEachElement(dst, [=](int i, int j) { return src[j][i]; });
}

void VN_matrix3Put(const float src[3][3], float dst[4][4])
{
    VN_matrixCopy(VN_identite, dst);
    // Copies three floats per row, so column 3 and row 3 keep the values of the identity.
    for (int i = 0; i < 3; ++i)
        std::memcpy(dst[i], src[i], sizeof src[i]);
}

void VN_matrix3Get(const float src[4][4], float dst[3][3])
{
    // Drops the translation and column 3.
    for (int i = 0; i < 3; ++i)
        std::memcpy(dst[i], src[i], sizeof dst[i]);
}

// Gives exactly the same rotation as the function `build` for 4x4 matrices.
template <class Angle>
static void makeRotation(void (*build)(Angle, float[4][4]), Angle angle, float out[3][3])
{
    float m[4][4];
    build(angle, m);
    VN_matrix3Get(m, out);
}

void VN_matrix3XRotation(float angle, float out[3][3])
{
    makeRotation(VN_matrixXRotation, angle, out);
}
void VN_matrix3YRotation(float angle, float out[3][3])
{
    makeRotation(VN_matrixYRotation, angle, out);
}
void VN_matrix3ZRotation(float angle, float out[3][3])
{
    makeRotation(VN_matrixZRotation, angle, out);
}
void VN_matrix3XyzRotation(const VN_Vector *angles, float out[3][3])
{
    makeRotation(VN_matrixXyzRotation, angles, out);
}

void VN_matrix3Tilde(VN_Vector v, float out[3][3])
{
    // As a matrix on the left of a column p, this gives the cross product v x p. With v = (0, 0,
    // 1) it turns (1, 0, 0) into (0, 1, 0).
    const float tilde[3][3] = {{0, -v.z, v.y}, {v.z, 0, -v.x}, {-v.y, v.x, 0}};
    VN_matrix3Copy(tilde, out);
}

static float determinant(const float m[3][3])
{
    return m[0][0] * m[1][1] * m[2][2] + m[0][1] * m[1][2] * m[2][0] + m[0][2] * m[1][0] * m[2][1] -
           m[0][2] * m[1][1] * m[2][0] - m[0][0] * m[1][2] * m[2][1] - m[0][1] * m[1][0] * m[2][2];
}

void VN_matrix3Inverse(const float src[3][3], float dst[3][3])
{
    // A singular matrix leaves dst as it was, so callers that go on regardless need a usable value
    // in it beforehand.
    if (std::fabs(determinant(src)) < smallestDeterminant) {
        vn_printMessage(VN_SEVERITY_ERROR, "ERROR: matrix3Inverse: Determinant Null.");
        return;
    }

    float left[3][3], right[3][3];
    // Row operations turn `left` into the identity; the same operations turn `right` from the
    // identity into the inverse.
    VN_matrix3Copy(src, left);
    VN_matrix3Copy(VN_matrix3ID, right);
    // `factor` is passed by value on purpose: it comes from left[row][i], which the loop itself
    // sets to about 0 on the way.
    const auto subtract = [&](int from, int row, float factor) {
        for (int j = 0; j < 3; ++j) {
            left[row][j] -= factor * left[from][j];
            right[row][j] -= factor * right[from][j];
        }
    };

    for (int i = 0; i < 3; ++i) {
        // Takes the largest pivot: in a regular matrix a pivot can be 0, or a rounding error.
        int pivot = i;
        for (int k = i + 1; k < 3; ++k)
            if (std::fabs(left[k][i]) > std::fabs(left[pivot][i]))
                pivot = k;
        // Both halves swap the same rows, or `right` would belong to another matrix.
        if (pivot != i) {
            std::swap(left[i], left[pivot]);
            std::swap(right[i], right[pivot]);
        }

        const float scale = 1.0f / left[i][i];
        for (int j = 0; j < 3; ++j) {
            left[i][j] *= scale;
            right[i][j] *= scale;
        }
        // Clears the column below the pivot only; what stands above is left for the second pass.
        for (int k = i + 1; k < 3; ++k)
            subtract(i, k, left[k][i]);
    }

    // `left` now has ones on the diagonal and zeros below. Starting from the last row, each row
    // has already been reduced to its diagonal 1 when it is subtracted from those above.
    for (int i = 2; i >= 0; --i)
        for (int k = i - 1; k >= 0; --k)
            subtract(i, k, left[k][i]);
    VN_matrix3Copy(right, dst);
}

void VN_matrix3FastInverse(const float src[3][3], float dst[3][3])
{
    float a[3][3];
    // The copy allows dst to be src.
    VN_matrix3Copy(src, a);

    // The cofactors of the first row serve twice: they give the determinant, and divided by it
    // they are the first column of the inverse.
    const float c0 = a[1][1] * a[2][2] - a[1][2] * a[2][1];
    const float c1 = -(a[1][0] * a[2][2] - a[1][2] * a[2][0]);
    const float c2 = a[1][0] * a[2][1] - a[1][1] * a[2][0];
    const float d = a[0][0] * c0 + a[0][1] * c1 + a[0][2] * c2;
    if (std::fabs(d) < smallestDeterminant) {
        vn_printMessage(VN_SEVERITY_ERROR, "ERROR: matrix3FastInverse: Determinant Null.");
        // Here dst receives the matrix itself, unlike in VN_matrix3Inverse, which doesn't touch
        // it.
        VN_matrix3Copy(a, dst);
        return;
    }

    // One division for all elements. For a scaling by 2, 1, 1 the determinant is 2 and r is 0.5,
    // so the first element becomes 1 * 0.5 and the second on the diagonal 2 * 0.5 = 1.
    const float r = 1.0f / d;
    const float inverse[3][3] = {
        {c0 * r, -(a[0][1] * a[2][2] - a[0][2] * a[2][1]) * r, (a[0][1] * a[1][2] - a[0][2] * a[1][1]) * r},
        {c1 * r, (a[0][0] * a[2][2] - a[0][2] * a[2][0]) * r, -(a[0][0] * a[1][2] - a[0][2] * a[1][0]) * r},
        {c2 * r, -(a[0][0] * a[2][1] - a[0][1] * a[2][0]) * r, (a[0][0] * a[1][1] - a[0][1] * a[1][0]) * r}};
    VN_matrix3Copy(inverse, dst);
}

void VN_matrix3Clean(float m[3][3], float eps)
{
    // The comparison is strict: an element of exactly eps stays.
    forEachElement(m, [=](int i, int j) { return std::fabs(m[i][j]) < eps ? 0.0f : m[i][j]; });
}

void VN_matrix3RotClean(float m[3][3], float eps, float lim)
{
    // Snaps a nearly axis-parallel rotation to exact values. With eps 0.001 and lim 0.999, 0.0004
    // becomes 0 and -0.9995 becomes -1. Elements in between aren't adjusted to match.
    VN_matrix3Clean(m, eps);
    forEachElement(m, [=](int i, int j) { return m[i][j] > lim ? 1.0f : m[i][j]; });
    forEachElement(m, [=](int i, int j) { return m[i][j] < -lim ? -1.0f : m[i][j]; });
}

void VN_matrix3Orthonormal(const float src[3][3], float dst[3][3])
{
    // Scales each column to length 1, (3, 0, 4) to (0.6, 0, 0.8), but doesn't make the columns
    // perpendicular to each other. The length is taken before the column is written, so dst may be
    // src.
    for (int j = 0; j < 3; ++j) {
        const float l = length(VN_Vector{src[0][j], src[1][j], src[2][j]});
        // Avoids dividing by 0; this column of dst isn't written at all.
        if (l == 0.0f)
            continue;
        for (int i = 0; i < 3; ++i)
            dst[i][j] = src[i][j] / l;
    }
}

// Keeps columns 0 and 1. That is enough for a rotation, whose third column follows from them.
void VN_matrix3RotPack(const float m[3][3], VN_Vector *u, VN_Vector *v)
{
    *u = {m[0][0], m[1][0], m[2][0]};
    *v = {m[0][1], m[1][1], m[2][1]};
}

void VN_matrix3RotUnpack(VN_Vector u, VN_Vector v, float out[3][3])
{
    // Rebuilds the third column, which needs u and v perpendicular and of unit length. The order
    // gives a matrix that doesn't mirror, so a mirroring one wouldn't survive packing: its third
    // column would come back negated.
    const VN_Vector w = cross(u, v);
    const float m[3][3] = {{u.x, v.x, w.x}, {u.y, v.y, w.y}, {u.z, v.z, w.z}};
    VN_matrix3Copy(m, out);
}
