#include "core/render/render_matrix.h"

#include <math.h>
#include <string.h>

#include <utility>

#include "core/system/matrix.h"

void vn_ident(float m[4][4])
{
    VN_matrixCopy(VN_identite, m);
}

void VN_mmul(const float a[4][4], const float b[4][4], float product[4][4])
{
    VN_matrixMultiply(a, b, product);
}

void VN_transpose(const float a[4][4], float transposed[4][4])
{
    VN_matrixTranspose(a, transposed);
}

// A row of a matrix, and beside it the row of the inverse, which begins as the identity.
using JoinedRow = float[8];

static void subtract(JoinedRow &row, const JoinedRow &pivotRow, float times)
{
    for (int i = 0; i < 8; ++i)
        row[i] -= times * pivotRow[i];
}

// The choice of rows affects the last digits of all normals, so it must stay: the first sufficient pivot is taken.
static bool bringPivot(JoinedRow *rows, int column)
{
    const double smallest = 0.0001;
    if (!(fabs(double(rows[column][column])) < smallest))
        return true;

    for (int row = column + 1; row < 4; ++row)
        if (fabs(double(rows[row][column])) > smallest) {
            std::swap(rows[row], rows[column]);
            return true;
        }
    return false;
}

int VN_invert(const float a[4][4], float inverse[4][4])
{
    JoinedRow rows[4];
    for (int i = 0; i < 4; ++i) {
        memcpy(rows[i], a[i], sizeof a[i]);
        memcpy(rows[i] + 4, VN_identite[i], sizeof a[i]);
    }

    for (int column = 0; column < 4; ++column) {
        if (!bringPivot(rows, column))
            return 0;

        const float scale = 1.0f / rows[column][column];
        for (float &element : rows[column])
            element *= scale;
        for (int row = column + 1; row < 4; ++row)
            subtract(rows[row], rows[column], rows[row][column]);
    }

    for (int column = 3; column > 0; --column)
        for (int row = column - 1; row >= 0; --row)
            subtract(rows[row], rows[column], rows[row][column]);

    for (int i = 0; i < 4; ++i)
        memcpy(inverse[i], rows[i] + 4, sizeof a[i]);
    return 1;
}
