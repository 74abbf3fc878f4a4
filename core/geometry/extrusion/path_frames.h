#pragma once

#include <vector>

#include "core/system/vector.h"

// A profile is swept along a path: at each point of the path stands a copy of it, its origin on the path and its Z axis
// along it.

struct vn_SweepPath {
    std::vector<VN_Vector> points;
    bool closed = false;
    bool mitred =
        false; // a path of straight pieces: sections are stretched at corners, so that the tube keeps its width

    // How the first section is turned: its Z axis runs along the direction, its Y axis stands square to both. Without
    // a reference, or with one along the path, the world's axes decide
    VN_Vector direction{}, reference{};

    void startAlong(VN_Vector towards, VN_Vector beyond); // the usual start: both are points further on
};

// Places the profile at one point of the path
struct vn_PathFrame {
    float matrix[4][4];
};

// One for each point, each turned no more than the path is. *mirrored: the profile stands there as in a mirror, as it does
// wherever a reference was used. None for a path of fewer than two points
std::vector<vn_PathFrame> vn_pathFrames(const vn_SweepPath &path, bool *mirrored);
