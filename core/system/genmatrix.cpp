// For custom effects; the system itself doesn't call these functions.

#include "core/system/genmatrix.h"

#include <algorithm>
#include <cmath>
#include <stdio.h>
#include <stdlib.h>

#include "core/system/alloc.h"

VN_GenMatrixDbl *VN_generalMatrixAllocateDbl(int rows, int cols)
{
    if (rows < 1 || cols < 1)
        return nullptr;

    // One block holds the record, its row pointers and the elements.
    const size_t rowSize = sizeof(double *) + static_cast<size_t>(cols) * sizeof(double);
    size_t size;
    // Two counts near 2^31 would need about 2^65 bytes, more than size_t holds. Unchecked, the sum
    // would wrap and give a block too small for its rows.
    if (__builtin_mul_overflow(static_cast<size_t>(rows), rowSize, &size) ||
        __builtin_add_overflow(size, sizeof(VN_GenMatrixDbl), &size))
        return nullptr;
    VN_GenMatrixDbl *const m = static_cast<VN_GenMatrixDbl *>(VN_malloc(size));
    if (!m)
        return nullptr;

    // For 2 x 3 with 8-byte pointers, 16 bytes of row pointers follow the record, then 48 bytes of
    // elements. No row is a block of its own, so a single free() releases everything.
    double **const data = reinterpret_cast<double **>(m + 1);
    double *const elements = reinterpret_cast<double *>(data + rows);
    for (int i = 0; i < rows; ++i)
        data[i] = elements + static_cast<size_t>(i) * cols;
    *m = {rows, cols, data};
    return m;
}

void VN_generalMatrixDisposeDbl(VN_GenMatrixDbl **m)
{
    free(*m);
    *m = nullptr;
}

// Stores each element before it asks for the next one. So `out` may be an operand if element(i, j)
// reads only place (i, j) of it, or values saved beforehand.
template <class Element>
static void fill(VN_GenMatrixDbl *out, int rows, int cols, Element element)
{
    for (int i = 0; i < rows; ++i)
        for (int j = 0; j < cols; ++j)
            out->data[i][j] = element(i, j);
}

VN_GenMatrixDbl *VN_generalMatrixIdentityDbl(int n)
{
    VN_GenMatrixDbl *const m = VN_generalMatrixAllocateDbl(n, n);
    if (m)
        fill(m, n, n, [](int i, int j) { return i == j ? 1.0 : 0.0; });
    return m;
}

VN_GenMatrixDbl *VN_generalMatrixCopyDbl(const VN_GenMatrixDbl *m)
{
    // The copy gets the current sizes, so lowered rows or cols give a smaller matrix.
    VN_GenMatrixDbl *const copy = m ? VN_generalMatrixAllocateDbl(m->rows, m->cols) : nullptr;
    if (copy)
        VN_generalMatrixCopyElement(m, copy);
    return copy;
}

// dst keeps its own rows and cols, and must have room for those of src.
void VN_generalMatrixCopyElement(const VN_GenMatrixDbl *src, VN_GenMatrixDbl *dst)
{
    fill(dst, src->rows, src->cols, [=](int i, int j) { return src->data[i][j]; });
}

void VN_generalMatrixAddDbl(const VN_GenMatrixDbl *a, const VN_GenMatrixDbl *b, VN_GenMatrixDbl *out)
{
    fill(out, a->rows, a->cols, [=](int i, int j) { return a->data[i][j] + b->data[i][j]; });
}

void VN_generalMatrixSubtractDbl(const VN_GenMatrixDbl *a, const VN_GenMatrixDbl *b, VN_GenMatrixDbl *out)
{
    fill(out, a->rows, a->cols, [=](int i, int j) { return a->data[i][j] - b->data[i][j]; });
}

void VN_generalMatrixTransposeDbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out)
{
    // In place this would fail: [0][1] would be overwritten before [1][0] is computed from it.
    fill(out, m->cols, m->rows, [=](int i, int j) { return m->data[j][i]; });
}

void VN_generalMatrixMultiplyDbl(const VN_GenMatrixDbl *a, const VN_GenMatrixDbl *b, VN_GenMatrixDbl *out)
{
    // The loops below clear a row of `out` before they read the operands, so a product in place
    // needs a matrix between. Without memory for that, `out` stays as it was.
    if (out == a || out == b) {
        VN_GenMatrixDbl *product = VN_generalMatrixAllocateDbl(a->rows, b->cols);
        if (!product)
            return;
        VN_generalMatrixMultiplyDbl(a, b, product);
        VN_generalMatrixCopyElement(product, out);
        VN_generalMatrixDisposeDbl(&product);
        return;
    }

    // Works on whole rows at a time. The terms of each element are still added in the order of k.
    for (int i = 0; i < a->rows; ++i) {
        double *const sums = out->data[i];
        std::fill_n(sums, b->cols, 0.0);
        // Row i of the product is the sum of b's rows, weighted by row i of a. With {1, 2} and the
        // rows {3, 4} and {5, 6}, sums goes from {3, 4} to {13, 16}.
        for (int k = 0; k < a->cols; ++k) {
            const double factor = a->data[i][k];
            const double *const row = b->data[k];
            for (int j = 0; j < b->cols; ++j)
                sums[j] += factor * row[j];
        }
    }
}

// An absolute limit, so the scale of a matrix matters: a 2 x 2 diagonal of 0.005 has the
// determinant 0.000025 and counts as singular.
static constexpr double smallestDeterminant = 0.0001;

int VN_generalMatrixInverse2Dbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out)
{
    // All four values are read before anything is written, which lets `out` be m. {{4, 7}, {2, 6}}
    // has the determinant 10 and gives {{0.6, -0.7}, {-0.2, 0.4}}.
    const double a = m->data[0][0], b = m->data[0][1], c = m->data[1][0], d = m->data[1][1];
    const double determinant = a * d - b * c;
    if (std::fabs(determinant) < smallestDeterminant)
        return 0;

    const double inverse[2][2] = {{d, -b}, {-c, a}};
    fill(out, 2, 2, [&](int i, int j) { return inverse[i][j] / determinant; });
    return 1;
}

int VN_generalMatrixInverse3Dbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out)
{
    // The indexes wrap round, which gives the cofactors their signs.
    double cofactors[3][3];
    // For i = 0 and j = 1 this is m12 * m20 - m10 * m22, already the negated minor, so no sign is
    // applied later.
    for (int i = 0; i < 3; ++i) {
        const double *const next = m->data[(i + 1) % 3];
        const double *const last = m->data[(i + 2) % 3];
        for (int j = 0; j < 3; ++j)
            cofactors[i][j] = next[(j + 1) % 3] * last[(j + 2) % 3] - next[(j + 2) % 3] * last[(j + 1) % 3];
    }

    const double *const top = m->data[0];
    const double determinant = top[0] * cofactors[0][0] + top[1] * cofactors[0][1] + top[2] * cofactors[0][2];
    if (std::fabs(determinant) < smallestDeterminant)
        return 0;

    // The indexes are swapped because the inverse is the transposed cofactors over the
    // determinant.
    fill(out, 3, 3, [&](int i, int j) { return cofactors[j][i] / determinant; });
    return 1;
}

int VN_generalMatrixPseudoInverseDbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out)
{
    // Computes transpose * inverse(m * transpose), so that m * out is the identity. {{1, 0, 0},
    // {0, 2, 0}} gives the square {{1, 0}, {0, 4}} and the result {{1, 0}, {0, 0.5}, {0, 0}}.
    VN_GenMatrixDbl *transpose = VN_generalMatrixAllocateDbl(m->cols, m->rows);
    VN_GenMatrixDbl *square = VN_generalMatrixAllocateDbl(m->rows, m->rows);

    int isInverted = 0;
    if (transpose && square) {
        VN_generalMatrixTransposeDbl(m, transpose);
        VN_generalMatrixMultiplyDbl(m, transpose, square);
        // Any row count but 2 goes to the 3 x 3 function. The determinant limit applies to the
        // square, not to m.
        isInverted = m->rows == 2 ? VN_generalMatrixInverse2Dbl(square, square)
                                  : VN_generalMatrixInverse3Dbl(square, square);
        if (isInverted)
            VN_generalMatrixMultiplyDbl(transpose, square, out);
    }

    VN_generalMatrixDisposeDbl(&transpose);
    VN_generalMatrixDisposeDbl(&square);
    return isInverted;
}

static double sumOfSizes(const double *v, int count)
{
    double sum = 0.0;
    for (int i = 0; i < count; ++i)
        sum += std::fabs(v[i]);
    return sum;
}

// out = v / (v.v), or zero for a zero vector.
static void invertVector(const double *v, int count, double *out)
{
    double square = 0.0;
    for (int i = 0; i < count; ++i)
        square += v[i] * v[i];
    // Lengths up to about 0.00001 count as zero. {3, 4} becomes {0.12, 0.16}, whose dot product
    // with {3, 4} is 1.
    for (int i = 0; i < count; ++i)
        out[i] = square > 1e-10 ? v[i] / square : 0.0;
}

// Greville's method: `out` is the pseudo-inverse of the first k columns, and each step adds a column.
int VN_generalMatrixGrevilleInverseDbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out)
{
    const int rows = m->rows, cols = m->cols;
    // Three of the vectors have an entry per row of m and one has an entry per column, hence the
    // larger size.
    VN_GenMatrixDbl *work = VN_generalMatrixAllocateDbl(4, std::max(rows, cols));
    if (!work)
        return 0;
    double *const column = work->data[0];   // the new column
    double *const rest = work->data[1];     // its part that the former columns can't express
    double *const newRow = work->data[2];   // the row that it adds to the inverse
    double *const combined = work->data[3]; // its factors in terms of the former columns

    // Before step k, rows 0 to k - 1 of `out` are valid; later ones aren't read, so `out` needs no
    // clearing.
    for (int k = 0; k < cols; ++k) {
        for (int i = 0; i < rows; ++i)
            column[i] = m->data[i][k];
        for (int j = 0; j < k; ++j) {
            combined[j] = 0.0;
            for (int i = 0; i < rows; ++i)
                combined[j] += out->data[j][i] * column[i];
        }
        for (int i = 0; i < rows; ++i) {
            double inside = 0.0;
            for (int j = 0; j < k; ++j)
                inside += m->data[i][j] * combined[j];
            rest[i] = column[i] - inside;
        }

        // Rounding rarely leaves an exact zero, so a rest below 0.1 % of the column counts as
        // none. A zero column isn't below that and takes the other branch, where it gets a zero
        // row.
        const bool dependent = k > 0 && sumOfSizes(rest, rows) < 0.001 * sumOfSizes(column, rows);
        if (dependent) {
            // For {{1, 2}}, the second column has combined = 2 and scale = 5, so newRow is 0.4 and
            // the first row drops from 1 to 0.2.
            double scale = 1.0;
            for (int j = 0; j < k; ++j)
                scale += combined[j] * combined[j];
            for (int i = 0; i < rows; ++i) {
                newRow[i] = 0.0;
                for (int j = 0; j < k; ++j)
                    newRow[i] += out->data[j][i] * combined[j];
                newRow[i] /= scale;
            }
        } else {
            // The rest is perpendicular to the former columns, so its own inverse gives 1 for the
            // new column and 0 for those.
            invertVector(rest, rows, newRow);
        }

        // Has to follow the computation of newRow, which reads these rows in their old state.
        for (int j = 0; j < k; ++j)
            for (int i = 0; i < rows; ++i)
                out->data[j][i] -= combined[j] * newRow[i];
        std::copy_n(newRow, rows, out->data[k]);
    }

    VN_generalMatrixDisposeDbl(&work);
    return 1;
}

void VN_generalMatrixPrintDbl(const char *title, const VN_GenMatrixDbl *m)
{
    if (!m)
        return;

    printf("--- %s %4d %4d\n", title, m->rows, m->cols);
    for (int i = 0; i < m->rows; ++i) {
        // Values from 10000 up fill all ten characters, so no gap is left before them.
        for (int j = 0; j < m->cols; ++j)
            printf("%10.4f", m->data[i][j]);
        printf("\n");
    }
}
