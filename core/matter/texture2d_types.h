#pragma once

#include <stdint.h>

// A script is a file that names a picture for each frame.
enum VN_T2dAnimation : int32_t { VN_T2D_STILL, VN_T2D_NUMBERED, VN_T2D_SCRIPT };

// Where a texture lies on a surface
enum VN_T2dMethod : int32_t {
    VN_T2D_XY = 1, // along Z. The picture covers the whole model, as with the next two
    VN_T2D_XZ,     // along Y; from above the picture is mirrored, from below it can be read
    VN_T2D_YZ,
    VN_T2D_UV,          // the surface's own coordinates
    VN_T2D_CYLINDRICAL, // about the support's Y axis. The picture's middle faces -X, also on a sphere
    VN_T2D_SPHERICAL,
    VN_T2D_TRACED_REFLECTION, // the surroundings that a mirror shows where its rays meet nothing
    VN_T2D_REFLECTION         // the surroundings that it shows in place of the scene: no rays
};
