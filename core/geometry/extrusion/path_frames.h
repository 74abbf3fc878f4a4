#pragma once

#include <vector>

#include "core/system/vector.h"

// Frames for sweeping a profile along a path. At each point of the path a copy of the profile is placed, with its
// origin on the path and its Z axis along the path.

struct vn_SweepPath {
    std::vector<VN_Vector> points;
    bool closed = false;
    // For a path of straight pieces: scales sections at corners, so that the tube keeps its width
    bool mitred = false;

    // The orientation of the first section: its Z axis is `direction`, and its Y axis is perpendicular to both vectors.
    // If the reference is 0 or parallel to the path, the world's axes are used
    VN_Vector direction{}, reference{};

    void startAlong(VN_Vector towards, VN_Vector beyond); // sets both vectors from two further points
};

// The matrix that places the profile at a point of the path
struct vn_PathFrame {
    float matrix[4][4];
};

// Returns a frame for each point, which turns no more than the path does, or none if the path has fewer than two
// points. *mirrored: the frames mirror the profile, as they do whenever the reference was used
std::vector<vn_PathFrame> vn_pathFrames(const vn_SweepPath &path, bool *mirrored);
