/*
 * Computes the axes of a camera or spot light from its two points, and moves these points by
 * offsets or angles. vn_Sight refers to the caller's points, so its methods change them directly;
 * its `axes` must be filled before a turn or a move along its own axes. vn_orbitSight needs no
 * axes: it works with two angles round the interest.
 */
#include "core/matter/sight.h"

#include <algorithm>
#include <cmath>

#include "core/model/model_types.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

static void setRow(float row[4], VN_Vector v)
{
    row[0] = v.x;
    row[1] = v.y;
    row[2] = v.z;
}

VN_Vector vn_quarterTurn(VN_Vector direction, VN_Vector axis)
{
    float turn[4][4];
    VN_vectorNormalize(&axis);
    VN_matrixAxisRotation(1.5707964f, &axis, turn);
    VN_vectorMultiplyMatrix(&direction, turn, &direction, 1);
    return direction;
}

static VN_Vector upVector(VN_Vector view)
{
    // `view` has length 1 here. If it is vertical, its cross product with the y axis vanishes, so
    // z serves as up: -z for a view down, +z for a view up. Both put right at +x.
    if (fabsf(view.z) + fabsf(view.x) < 0.0001f)
        return {0, 0, view.y < 0.0001f ? -1.0f : 1.0f};
    return vn_quarterTurn(view, cross(view, VN_yAxis));
}

bool vn_sightMatrix(VN_Vector position, VN_Vector interest, float matrix[4][4])
{
    VN_matrixCopy(VN_identite, matrix);
    setRow(matrix[3], position);
    VN_Vector view = interest - position;
    // The negated test also rejects a distance that is NaN. The matrix already holds the position
    // by now.
    if (!(length(view) > 0.0001f)) // in a small scene, a hundredth of a unit is a usual distance
        return false;

    VN_vectorNormalize(&view);
    const VN_Vector up = upVector(view);
    setRow(matrix[0], cross(view, up));
    setRow(matrix[1], up);
    setRow(matrix[2], -view);
    return true;
}

VN_Vector vn_vectorToWorld(VN_Vector v, const float axes[4][4])
{
    return {v.x * axes[0][0] + v.y * axes[1][0] + v.z * axes[2][0],
            v.x * axes[0][1] + v.y * axes[1][1] + v.z * axes[2][1],
            v.x * axes[0][2] + v.y * axes[1][2] + v.z * axes[2][2]};
}

static VN_Vector inWorld(VN_Vector offset, const float axes[4][4])
{
    return VN_glbManip.translateMode == VN_MANIP_LCL ? vn_vectorToWorld(offset, axes) : offset;
}

void vn_Sight::movePosition(VN_Vector offset)
{
    position += inWorld(offset, axes);
}

void vn_Sight::moveInterest(VN_Vector offset)
{
    interest += inWorld(offset, axes);
}

void vn_Sight::turn(const VN_Vector &angles)
{
    float turn[4][4];
    VN_matrixXyzRotation(&angles, turn);
    // With the position in the matrix, a turn in the world's axes would swing it about the origin.
    setRow(axes[3], {0, 0, 0});
    if (VN_glbManip.rotateMode == VN_MANIP_LCL)
        VN_matrixMultiply(turn, axes, axes);
    else
        VN_matrixMultiply(axes, turn, axes);

    // Measured before the interest is replaced: it goes to the same distance along the new view,
    // which is minus the backward row.
    const float distance = VN_vectorDistance(&position, &interest);
    interest = position + vn_vectorToWorld({0, 0, -distance}, axes);
}

void vn_orbitSight(VN_Vector *position, VN_Vector interest, float azimuth, float elevation)
{
    static constexpr float POLE_MARGIN = 0.01f, NEAREST = 0.0001f;

    const VN_Vector offset = *position - interest;
    const float distance = length(offset);
    if (distance < NEAREST || (azimuth == 0 && elevation == 0))
        return;

    const float around = std::atan2(offset.x, offset.z) - azimuth;
    // Rounding can push the quotient just past 1, where acos gives NaN. The angle is 0 straight
    // above the interest, so a positive elevation lowers the position.
    float down = std::acos(std::clamp(offset.y / distance, -1.0f, 1.0f));
    if (elevation != 0)
        down = std::clamp(down + elevation, POLE_MARGIN, float(M_PI) - POLE_MARGIN);
    const VN_Vector direction = {std::sin(down) * std::sin(around), std::cos(down),
                                 std::sin(down) * std::cos(around)};
    *position = interest + distance * direction;
}
