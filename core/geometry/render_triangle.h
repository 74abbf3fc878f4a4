#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct __VN_Material;
struct __VN_Tcoord;

// Geometry as renderer and shaded display take it: vertices, and triangles that point to them (triangles.h)

struct VN_Pspoint {
    float x, y;
};

// There are millions. What only texture pairs are made from gives its place to what a frame needs.
struct VN_RVertex {
    VN_Vector position; // model space
    VN_Vector normal;
    union {
        VN_Vector refPosition; // rest position, from which textures are projected
        VN_Vector camPosition; // frame: camera space
    };
    union {
        struct {
            float u, v; // on the surface itself
        };
        VN_Pspoint screen; // frame: column and row in samples
    };
    VN_Vector camNormal;  // frame: unit
    uint32_t color;       // = 0xB2B2B2; red lowest byte
    __VN_Tcoord *tcoords; // in the model's tcoord: a pair for each texture of the material, then of the model
};

// There are millions: what can be worked out from the vertices as fast as it would be fetched isn't kept
struct tn {
    VN_RVertex *vertex[3];
    __VN_Material *material;
    int32_t elemIndex;    // of the model
    uint16_t renderFlags; // VN_RenderFlag
    uint16_t rank;        // frame: of its model, of those in one place the highest is seen
};
