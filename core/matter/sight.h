#pragma once

#include "core/database/settings.h"
#include "core/model/model_types.h"
#include "core/system/vector.h"

// Cameras and spot lights stand at a position and look at an interest. Their axes are the rows of a matrix into the
// world: right, up, backward, position.

// Upright. False, and the world's axes, when the two points are one
bool vn_sightMatrix(VN_Vector position, VN_Vector interest, float matrix[4][4]);

// Turned about the position by angles (radians) that the user gives in the object's own axes or in the world's. The
// interest goes along; the axes are the new ones, at the origin
void vn_turnSight(float axes[4][4], const VN_Vector *angles, VN_Vector position, VN_Vector *interest);

// The position goes round the interest by angles in radians, at its distance. It stops just before the poles: beyond them the
// picture would turn over
void vn_orbitSight(VN_Vector *position, VN_Vector interest, float azimuth, float elevation);

// A direction turned by a right angle about an axis that is square to it
VN_Vector vn_quarterTurn(VN_Vector direction, VN_Vector axis);

// A vector given along the axes, in the world's
VN_Vector vn_alongAxes(VN_Vector v, const float axes[4][4]);

// The same for a move that the user gives, unless he gives it in the world's axes. makeAxes(matrix) is asked for them
template <class MakeAxes>
VN_Vector vn_moveInWorld(VN_Vector delta, MakeAxes makeAxes)
{
    if (VN_glbManip.translateMode != VN_MANIP_LCL)
        return delta;

    float axes[4][4];
    makeAxes(axes);
    return vn_alongAxes(delta, axes);
}
