/*
 * Describes the line around which a profile is revolved, and answers questions about it.
 * vn_revolutionAxis has to succeed before rotation() and meets() can use its result.
 */
#include "core/geometry/revolution/axis.h"

#include <cmath>

#include "core/system/vector_operators.h"

void vn_RevolutionAxis::rotation(float angle, float matrix[4][4]) const
{
    VN_matrixAxisRotation(angle, &direction, matrix);
    VN_Vector turned; // the matrix so far rotates about the origin of the scene
    VN_vectorMultiplyMatrix(&origin, matrix, &turned, 1);
    // This translation keeps the origin of the axis in place. For origin (1, 0, 0) and half a turn
    // about Z, turned is (-1, 0, 0) and the translation (2, 0, 0), which brings it back to 1.
    matrix[3][0] = origin.x - turned.x;
    matrix[3][1] = origin.y - turned.y;
    matrix[3][2] = origin.z - turned.z;
}

// For a curve, the tolerance becomes smaller with its length. Near short curves it would take in whole profiles.
bool vn_RevolutionAxis::meets(const VN_Vector &point) const
{
    constexpr float tolerance = 0.0001f;
    if (kind > VN_REVOL_Z) {
        const float size = length(end - origin);
        // As direction has unit length, the cross product is as long as the distance to the axis.
        // A curve of length 0.5 allows 0.005.
        return size < 1.5f ? length(cross(point - origin, direction)) < 0.01f * size
                           : VN_pointsColinearDelta(&origin, &end, &point);
    }
    const bool hasNoX = std::fabs(point.x) < tolerance, hasNoY = std::fabs(point.y) < tolerance,
               hasNoZ = std::fabs(point.z) < tolerance;
    return kind == VN_REVOL_X ? hasNoY && hasNoZ : kind == VN_REVOL_Y ? hasNoX && hasNoZ : hasNoX && hasNoY;
}

bool vn_revolutionAxis(int kind, const VN_Vector *line, vn_RevolutionAxis *axis)
{
    // Written before the checks, so after a false result the axis is only partly set.
    axis->kind = VN_RevolAxis(kind);
    axis->origin = VN_origin;
    switch (kind) {
    case VN_REVOL_X:
        axis->direction = VN_xAxis;
        return true;
    case VN_REVOL_Y:
        axis->direction = VN_yAxis;
        return true;
    case VN_REVOL_Z:
        axis->direction = VN_zAxis;
        return true;
    case VN_REVOL_NEW_CURVE:
    case VN_REVOL_PICKED_CURVE:
        break;
    default:
        return false;
    }

    if (!line)
        return false;
    const VN_Vector offset = line[1] - line[0];
    const float size = length(offset);
    // Written this way round, the test also rejects NaN.
    if (!(size > 0))
        return false;
    axis->origin = line[0];
    axis->end = line[1];
    axis->direction = offset * (1 / size);
    return true;
}

bool vn_isFullTurn(float angle)
{
    // Either sign counts, and so does more than one turn. 6.2831 is full, 6.283 isn't.
    return std::fabs(angle) >= 2 * M_PI - 0.0001;
}
