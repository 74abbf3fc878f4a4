/*
 * Gauss-Jordan elimination in place on a row-major matrix: the first `pivots` columns become unit
 * columns, and what stands in the columns behind them, such as right-hand sides, becomes the
 * solution.
 */
#include <algorithm>
#include <math.h>

#include "core/kinematics/dynamics/contact.h"

static constexpr double NOTHING = 1e-12;

static bool isNothing(float value)
{
    return fabs(double(value)) < NOTHING;
}

int vn_dynaSolveLinearSystem(float *matrix, int rows, int columns, int pivots)
{
    const auto row = [=](int i) { return matrix + ptrdiff_t(i) * columns; };
    for (int k = 0; k < pivots; ++k) {
        if (isNothing(row(k)[k])) {
            int below = k + 1;
            while (below < rows && isNothing(row(below)[k]))
                ++below;
            // The matrix is already partly reduced here, so after a 0 its content is of no use.
            if (below >= rows)
                return 0;
            std::swap_ranges(row(k), row(k) + columns, row(below));
        }

        if (fabs(double(row(k)[k]) - 1) > NOTHING) {
            const float factor = float(1.0 / row(k)[k]);
            for (int j = 0; j < columns; ++j)
                row(k)[j] *= factor;
        }
        for (int i = 0; i < rows; ++i) {
            const float factor = -row(i)[k];
            // Negated comparison, so that a NaN factor skips the row too.
            if (i == k || !(fabs(double(factor)) > NOTHING))
                continue;
            for (int j = 0; j < columns; ++j)
                row(i)[j] += row(k)[j] * factor;
        }
    }
    return 1;
}
