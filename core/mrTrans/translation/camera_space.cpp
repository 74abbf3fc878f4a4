/*
 * Moves points into another space, normalizes vectors and inverts transformations. Points are
 * rows, so m[3] holds the translation.
 */
#include "core/mrTrans/translation/camera_space.h"

#include "core/matter/scene_text.h"
#include "core/system/vector_operators.h"

VN_Vector vn_transformedPoint(VN_Vector point, const float m[4][4])
{
    VN_Vector moved;
    VN_vectorMultiplyMatrix(&point, m, &moved, 1);
    return moved;
}

VN_Vector vn_unitVector(VN_Vector v)
{
    const float size = length(v);
    // The negated comparison is also true for NaN, which becomes the Z axis too.
    if (!(size > 1e-9)) {
        sdebug("failed to normalize a vector\n");
        return {0, 0, 1};
    }
    return {v.x / size, v.y / size, v.z / size};
}

bool vn_inverseTransform(const float m[4][4], float inverse[4][4])
{
    // The rows of a flattening matrix lie in a plane, whatever their lengths, so the determinant is compared with
    // these.
    const VN_Dvector rows[3] = {
        {m[0][0], m[0][1], m[0][2]}, {m[1][0], m[1][1], m[1][2]}, {m[2][0], m[2][1], m[2][2]}};
    const VN_Dvector columns[3] = {cross(rows[1], rows[2]), cross(rows[2], rows[0]), cross(rows[0], rows[1])};
    const double determinant = dot(rows[0], columns[0]);
    const double volumeOfBox = length(rows[0]) * length(rows[1]) * length(rows[2]);
    // m[3] is still read after this, so `inverse` must not be the same array as m.
    VN_matrixCopy(VN_identite, inverse);
    // Scaling by 0.001 gives a determinant of 1e-9, but the box has the same volume, so the matrix
    // passes.
    if (!(fabs(determinant) > 1e-7 * volumeOfBox)) {
        swarning("cannot invert singular object transform matrix");
        return false;
    }

    for (int i = 0; i < 3; ++i) {
        // The last row takes the old translation back through the inverted axes.
        const VN_Dvector column = columns[i] * (1 / determinant);
        inverse[0][i] = float(column.x);
        inverse[1][i] = float(column.y);
        inverse[2][i] = float(column.z);
        inverse[3][i] = float(-dot({m[3][0], m[3][1], m[3][2]}, column));
    }
    return true;
}
