/*
 * Copies, compares, multiplies and inverts 4x4 matrices and applies them to arrays of vectors. The
 * float products load the matrix into four registers first and then combine its rows, weighted by
 * the elements of each incoming vector. The general inverses share one elimination in double, on
 * which the matrix for normals and the difference of two matrices build. Failure is reported by a
 * return value of 0, and what the output then holds differs between the functions.
 */
#include "core/system/matrix.h"

#include <cmath>
#include <cstring>
#include <utility>

#include "core/system/vector.h"

const float VN_identite[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
const double VN_dblIdentity[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

namespace
{
// A row of four floats in one register. It computes like four single floats, so the results are exactly those of a
// plain loop.
using Row = float __attribute__((vector_size(16)));

Row load(const float row[4])
{
    // Copying the bytes lets rows lie at any address; reading them through a Row pointer would
    // demand 16-byte alignment.
    Row r;
    std::memcpy(&r, row, sizeof r);
    return r;
}

void store(Row r, float row[4])
{
    std::memcpy(row, &r, sizeof r);
}

// Reads all rows before a result is written, so outputs may be inputs.
struct Matrix {
    Row row[4];

    explicit Matrix(const float m[4][4]) : row{load(m[0]), load(m[1]), load(m[2]), load(m[3])} {}

    Row multiply(float x, float y, float z, float w) const
    {
        return x * row[0] + y * row[1] + z * row[2] + w * row[3];
    }

    // The same as multiply() with w = 1, but the translation is added first, which can round
    // differently.
    Row movePoint(float x, float y, float z) const { return row[3] + x * row[0] + y * row[1] + z * row[2]; }
};
} // namespace

void VN_matrixCopy(const float src[4][4], float dst[4][4])
{
    // Unlike memcpy, this allows src and dst to be the same matrix.
    std::memmove(dst, src, sizeof VN_identite);
}

int VN_matrixEqual(const float a[4][4], const float b[4][4])
{
    // The negated test makes NaN count as different, since any comparison with it is false.
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            if (!(std::fabs(a[i][j] - b[i][j]) < 0.000001))
                return 0;
    return 1;
}

void VN_matrixMultiply(const float a[4][4], const float b[4][4], float out[4][4])
{
    const Matrix second(b);
    // Row i of a is read completely before row i of out is written, and b is already loaded, so
    // out may be either of them.
    for (int i = 0; i < 4; ++i)
        store(second.multiply(a[i][0], a[i][1], a[i][2], a[i][3]), out[i]);
}

void VN_matrixMultiplySub3(const float a[4][4], const float b[4][4], float out[4][4])
{
    VN_matrixMultiply(a, b, out);
    // With column 3 of a at 0, as in affine matrices, the translation of b doesn't reach rows 0 to
    // 2 of the product. What is left to reset is column 3 and the row of the translation.
    for (int i = 0; i < 3; ++i)
        out[i][3] = 0.0f;
    std::memcpy(out[3], VN_identite[3], sizeof VN_identite[3]);
}

void VN_matrixTranspose(const float src[4][4], float dst[4][4])
{
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            dst[j][i] = src[i][j];
}

// Gauss-Jordan elimination on [src | identity], in double. It takes the first usable pivot, not the largest: another
// order would round differently.
template <class Number>
static bool invert(const Number src[4][4], Number dst[4][4])
{
    // An absolute limit: a matrix that scales everything by 0.0000001 counts as singular, though
    // it has an inverse.
    constexpr double smallest = 0.000001;
    double a[4][8] = {};
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 4; ++j)
            a[i][j] = src[i][j];
        // The right half starts as identity. Each row operation acts on both halves, so it holds
        // the inverse once the left half is identity.
        a[i][4 + i] = 1.0;
    }

    for (int k = 0; k < 4; ++k) {
        int pivot = k;
        while (pivot < 4 && std::fabs(a[pivot][k]) < smallest)
            ++pivot;
        if (pivot == 4)
            return false;
        if (pivot != k)
            std::swap(a[k], a[pivot]);

        const double scale = 1.0 / a[k][k];
        for (double &element : a[k])
            element *= scale;

        // Clears column k above the pivot as well as below, so no back substitution is needed.
        for (int i = 0; i < 4; ++i) {
            if (i == k)
                continue;
            const double factor = -a[i][k];
            for (int j = 0; j < 8; ++j)
                a[i][j] += a[k][j] * factor;
        }
    }

    // Reached only on success, and src was copied at the start. So dst may be src, and a singular
    // matrix leaves it untouched.
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            dst[i][j] = static_cast<Number>(a[i][4 + j]);
    return true;
}

int VN_matrixInverse(const float src[4][4], float dst[4][4])
{
    return invert(src, dst);
}
int VN_matrixInverseDouble(const double src[4][4], double dst[4][4])
{
    return invert(src, dst);
}

int VN_matrixTransposeInverse(const float src[4][4], float dst[4][4])
{
    float inverse[4][4];
    if (!VN_matrixInverse(src, inverse)) {
        VN_matrixCopy(VN_identite, dst);
        return 0;
    }

    // Normals have no place, so they don't follow translations.
    inverse[3][0] = inverse[3][1] = inverse[3][2] = 0.0f;
    // Transposing would turn the translation into column 3, hence the zeros before. A scaling by 2
    // along X gives normals a factor of 0.5 there.
    VN_matrixTranspose(inverse, dst);
    return 1;
}

int vn_matrixDifference(const float a[4][4], const float b[4][4], float out[4][4])
{
    float inverse[4][4];
    if (!VN_matrixInverse(b, inverse))
        return 0;

    // The result D satisfies b x D = a: it is what has to follow b to arrive at a.
    VN_matrixMultiply(inverse, a, out);
    return 1;
}

void VN_matrixOrthoNormalInverse(const float in[4][4], float out[4][4])
{
    float inverse[4][4];
    // The transpose of a rotation is its inverse. The old translation lands in column 3 and is
    // cleared below. The new one is the old one, negated and turned back: for a pure translation
    // by 5 along X it is -5.
    VN_matrixTranspose(in, inverse);
    for (int i = 0; i < 3; ++i) {
        inverse[i][3] = 0.0f;
        inverse[3][i] = -(in[3][0] * in[i][0] + in[3][1] * in[i][1] + in[3][2] * in[i][2]);
    }
    inverse[3][3] = 1.0f;
    VN_matrixCopy(inverse, out);
}

float VN_matrixDeterminant3(const float m[4][4])
{
    // Expands along the first row. Row 3 and column 3 aren't read, so a translation has no
    // influence.
    return m[0][0] * (m[1][1] * m[2][2] - m[1][2] * m[2][1]) -
           m[0][1] * (m[1][0] * m[2][2] - m[1][2] * m[2][0]) +
           m[0][2] * (m[1][0] * m[2][1] - m[1][1] * m[2][0]);
}

void VN_vectorMultiplyMatrix(const VN_Vector *in, const float m[4][4], VN_Vector *out, int count)
{
    const Matrix matrix(m);
    for (int i = 0; i < count; ++i) {
        // The point is read completely before out[i] is written, so both arrays may be the same.
        // The fourth element is dropped.
        const Row moved = matrix.movePoint(in[i].x, in[i].y, in[i].z);
        out[i] = {moved[0], moved[1], moved[2]};
    }
}

void VN_hvectorMultiplyMatrix(const VN_Hvector *in, const float m[4][4], VN_Hvector *out, int count)
{
    const Matrix matrix(m);
    // Writes four floats from x on, so x, y, z and w must lie next to each other in VN_Hvector.
    for (int i = 0; i < count; ++i)
        store(matrix.multiply(in[i].x, in[i].y, in[i].z, in[i].w), &out[i].x);
}

void VN_hvectorMultiplyMatrixDouble(const double in[][4], const double m[4][4], double out[][4], int count)
{
    for (int i = 0; i < count; ++i) {
        // Copied first, because out may be the same array as in.
        const double x = in[i][0], y = in[i][1], z = in[i][2], w = in[i][3];
        for (int j = 0; j < 4; ++j)
            out[i][j] = x * m[0][j] + y * m[1][j] + z * m[2][j] + w * m[3][j];
    }
}

void VN_bboxMultiplyMatrix(const float in[8][3], const float m[4][4], float out[8][3])
{
    const Matrix matrix(m);
    for (int i = 0; i < 8; ++i) {
        const Row moved = matrix.movePoint(in[i][0], in[i][1], in[i][2]);
        // Copies 12 bytes. store() would write 16, into the next corner and, for the last one,
        // past the array.
        std::memcpy(out[i], &moved, sizeof out[i]);
    }
}
