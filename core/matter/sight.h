#pragma once

#include "core/system/vector.h"

// Cameras and spot lights stand at a position and look at an interest. Their axes are the rows of a matrix into the
// world: right, up, backward, position.

// Upright. False, and the world's axes, when the two points are one
bool vn_sightMatrix(VN_Vector position, VN_Vector interest, float matrix[4][4]);

// One of them while the user moves it. The ways and angles that he gives count along its own axes or along the world's, as he
// has chosen
struct vn_Sight {
    VN_Vector &position, &interest;
    float axes[4][4];

    void movePosition(VN_Vector way);
    void moveInterest(VN_Vector way);
    void turn(const VN_Vector
                  &angles); // radians, about the position. The interest goes along; the axes are the new ones
};

// The position goes round the interest by angles in radians, at its distance. It stops just before the poles: beyond them the
// picture would turn over
void vn_orbitSight(VN_Vector *position, VN_Vector interest, float azimuth, float elevation);

// A direction turned by a right angle about an axis that is square to it
VN_Vector vn_quarterTurn(VN_Vector direction, VN_Vector axis);

// A vector given along the axes, in the world's
VN_Vector vn_alongAxes(VN_Vector v, const float axes[4][4]);
