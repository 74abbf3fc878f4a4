#pragma once

#include <stdint.h>
#include <vector>

#include "platform/gl/vertex_arrays.h"

struct __VN_LclMap;
struct __VN_Material;

// What is shown of a model's surface, as vertex arrays in its own space. VN_modelGlist (display_triangles.h) makes it from the
// triangles that the renderer takes, and it stays for all pictures until shape, materials or textures are others.
struct VN_Tmesh {
    // Triangles that are drawn alike
    struct Part {
        const __VN_Material *material;
        __VN_LclMap *texture; // the one that is seen, of material or model; null: none
        std::shared_ptr<const gl::Arrays> arrays;
    };

    // In materials and textures of its own, or in those that an instance gives it
    struct Look {
        uint64_t madeFrom;
        std::vector<Part> parts;
    };

    uint64_t shape = 0;      // vn_shapeState (core/matter/render/rendertri.h)
    std::vector<Look> looks; // the present one first
    std::shared_ptr<const int32_t> drawing; // recorded (gl_layer.h); null: none
};
