#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct __VN_Material;
struct __VN_Tcoord;

// Geometry for the renderer and the shaded display: vertices, and triangles that point to them (triangles.h)

struct VN_Pspoint {
    float x, y;
};

// There are millions of these, so values that only texture coordinates are made from share their memory with values of
// the frame.
struct VN_RVertex {
    VN_Vector position; // in model space
    VN_Vector normal;
    union {
        VN_Vector refPosition; // position at rest, from which textures are projected
        VN_Vector camPosition; // during a frame: position in camera space
    };
    union {
        struct {
            float u, v; // parameters on the surface itself
        };
        VN_Pspoint screen; // during a frame: column and row in samples
    };
    VN_Vector camNormal;  // during a frame: unit normal in camera space
    uint32_t color;       // = VN_CORNER_GREY; red is the lowest byte
    __VN_Tcoord *tcoords; // in the model's tcoord: a pair for each texture of the material, then of the model
};

// There are millions of these, so nothing is stored that can be computed from the vertices just as fast
struct tn {
    VN_RVertex *vertex[3];
    __VN_Material *material;
    int32_t elemIndex;    // index of the model's element
    uint16_t renderFlags; // VN_RenderFlag
    uint16_t rank; // during a frame: decides which of coinciding models is on top (coinciding_surfaces.h)
};
