#pragma once

#include <stdint.h>

// A script is a file that names a picture for each frame.
enum VN_T2dAnimation : int32_t { VN_T2D_STILL, VN_T2D_NUMBERED, VN_T2D_SCRIPT };

// The ways in which a texture is projected on a surface
enum VN_T2dMethod : int32_t {
    VN_T2D_XY = 1, // along Z. The picture covers the whole model, also with the next two methods
    VN_T2D_XZ,     // along Y; the picture is mirrored when seen from above, and readable from below
    VN_T2D_YZ,
    VN_T2D_UV,          // the surface's own coordinates
    VN_T2D_CYLINDRICAL, // about the support's Y axis. The picture's middle faces -X, as with VN_T2D_SPHERICAL
    VN_T2D_SPHERICAL,
    VN_T2D_TRACED_REFLECTION, // the surroundings: seen in a mirror where its rays hit nothing
    VN_T2D_REFLECTION         // the surroundings: seen in a mirror in place of the scene, without rays
};
