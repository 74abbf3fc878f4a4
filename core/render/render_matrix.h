#pragma once

#include "core/system/lane_vectors.h"

// The renderer's matrices: float[row][column]; points are row vectors on the left, and the translation is row 3. The
// result may be one of the arguments, except in VN_transpose.

void vn_ident(float m[4][4]);
void VN_mmul(const float a[4][4], const float b[4][4], float product[4][4]); // a is applied first
void VN_transpose(const float a[4][4], float transposed[4][4]);

// Returns 0 for a singular matrix, and leaves the result as it is. It is stricter than VN_matrixInverse: a matrix that
// shrinks a model to almost nothing also counts as singular
int VN_invert(const float a[4][4], float inverse[4][4]);

// Column i of (p, 1) x m, for one point or for eight in lanes
template <class Vector>
VN_LANES_INLINE VN_NumberOf<Vector> vn_columnOf(const Vector &p, const float (*m)[4], int i)
{
    return p.x * m[0][i] + p.y * m[1][i] + p.z * m[2][i] + m[3][i];
}

// Divide the result by its w. If w is 0, `out` stays as it is and a warning is shown
void vn_projectPoint(const VN_Vector *in, const float matrix[4][4], VN_Vector *out);
void vn_projectNormal(const VN_Vector *in, const float matrix[4][4], VN_Vector *out);
