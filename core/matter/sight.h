#pragma once

#include "core/system/vector.h"

// Cameras and spot lights stand at a position and look at an interest. Their axes are the rows of a matrix into the
// world: right, up, backward, position.

// Computes the axes with the up vector as upright as possible. Returns false, with the world's axes, if the two points
// coincide
bool vn_sightMatrix(VN_Vector position, VN_Vector interest, float matrix[4][4]);

// A camera or spot light while the user moves it. Distances and angles count along its own axes or along the world's,
// as the user has chosen
struct vn_Sight {
    VN_Vector &position, &interest;
    float axes[4][4];

    void movePosition(VN_Vector offset);
    void moveInterest(VN_Vector offset);
    // Radians, about the position. Moves the interest and updates the axes
    void turn(const VN_Vector &angles);
};

// Turns the position about the interest, in radians, at the same distance. It stops just before the poles, since the
// picture would turn over beyond them
void vn_orbitSight(VN_Vector *position, VN_Vector interest, float azimuth, float elevation);

// Turns a direction by a right angle about an axis that is perpendicular to it
VN_Vector vn_quarterTurn(VN_Vector direction, VN_Vector axis);

// Converts a vector from these axes into the world's
VN_Vector vn_vectorToWorld(VN_Vector v, const float axes[4][4]);
