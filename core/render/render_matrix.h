#pragma once

#include "core/system/lane_vectors.h"

// The renderer's matrices: float[row][column], points are rows on the left, the translation is row 3. Results may be
// written over an argument, but for the transpose.

void vn_ident(float m[4][4]);
void VN_mmul(const float a[4][4], const float b[4][4], float product[4][4]); // a acts first
void VN_transpose(const float a[4][4], float transposed[4][4]);

// 0: singular, the result is untouched. Stricter than VN_matrixInverse: what shrinks a model to almost nothing counts
// as singular
int VN_invert(const float a[4][4], float inverse[4][4]);

// One column of (p, 1) x m: of one point, or of eight in lanes
template <class Vector>
VN_LANES_INLINE VN_NumberOf<Vector> vn_columnOf(const Vector &p, const float (*m)[4], int i)
{
    return p.x * m[0][i] + p.y * m[1][i] + p.z * m[2][i] + m[3][i];
}

// Divided by their w; where that is 0, `out` stays as it is and a warning goes out
void vn_pointThrough(const VN_Vector *in, const float matrix[4][4], VN_Vector *out);
void vn_normalThrough(const VN_Vector *in, const float matrix[4][4], VN_Vector *out);
