#pragma once

#include <cmath>

#include "core/system/vector.h"

// Cubic segments in matrix form: four control points and a basis matrix (VN_splineBasisMatrix). Forward differences
// walk a curve or a surface in equal steps, with three additions for each step. Only for sources that evaluate curves
// and patches.

// x, y and z of a point in one SIMD register. Results are the same to the last bit as with single floats.
using vn_Lanes = float __attribute__((vector_size(16)));

inline vn_Lanes toLanes(const VN_Vector &v)
{
    return vn_Lanes{v.x, v.y, v.z, 0};
}
inline vn_Lanes toLanes(const VN_Hvector &v)
{
    return vn_Lanes{v.x, v.y, v.z, 0};
}
inline VN_Vector toVector(vn_Lanes v)
{
    return {v[0], v[1], v[2]};
}

template <class Term>
Term weightedSum(const float weights[4], const Term terms[4])
{
    return weights[0] * terms[0] + weights[1] * terms[1] + weights[2] * terms[2] + weights[3] * terms[3];
}

// The third, second and first forward difference of a curve, and in row[3] its value
struct vn_CurveDifferences {
    vn_Lanes row[4];

    vn_Lanes value() const { return row[3]; }
    void advance()
    {
        row[3] += row[2];
        row[2] += row[1];
        row[1] += row[0];
    }
};

// `matrix`: that of forward differences, VN_matrixPrecision(steps), x the basis of the curve
inline vn_CurveDifferences curveDifferences(const float matrix[4][4], const vn_Lanes points[4])
{
    vn_CurveDifferences d;
    for (int i = 0; i < 4; ++i)
        d.row[i] = weightedSum(matrix[i], points);
    return d;
}

// The forward differences of a surface. advance() steps from row to row; row[3] then holds the differences that walk
// along the columns of this row.
struct vn_SurfaceDifferences {
    vn_CurveDifferences row[4];

    void advance()
    {
        for (int i = 3; i > 0; --i)
            for (int column = 0; column < 4; ++column)
                row[i].row[column] += row[i - 1].row[column];
    }
};

// `rows` is the matrix of curveDifferences for the first index of `points`, columnsT the transposed one for the second
inline vn_SurfaceDifferences surfaceDifferences(const float rows[4][4], const vn_Lanes points[4][4],
                                                const float columnsT[4][4])
{
    vn_SurfaceDifferences d;
    for (int i = 0; i < 4; ++i) {
        vn_Lanes along[4];
        for (int column = 0; column < 4; ++column)
            along[column] = rows[i][0] * points[0][column] + rows[i][1] * points[1][column] +
                            rows[i][2] * points[2][column] + rows[i][3] * points[3][column];
        for (int column = 0; column < 4; ++column)
            d.row[i].row[column] = along[0] * columnsT[0][column] + along[1] * columnsT[1][column] +
                                   along[2] * columnsT[2][column] + along[3] * columnsT[3][column];
    }
    return d;
}

// Wraps a parameter of a closed curve or surface into 0 to `period`. `period` itself stays and doesn't become 0.
inline float wrapParameter(float parameter, float period)
{
    if (parameter >= 0 && parameter <= period)
        return parameter;

    const float rest = std::fmod(parameter, period);
    if (parameter > 0)
        return rest > 0 ? rest : period;
    return rest < 0 ? rest + period : 0; // NaN gives 0
}
