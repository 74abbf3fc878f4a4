#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/alloc.h"
#include "platform/gl/vertex_arrays.h"

struct __VN_LclMap;
struct __VN_Material;

// What is shown of a model's surface, as vertex arrays in its own space. VN_modelGlist (display_triangles.h) makes it from the
// triangles that the renderer takes, and it stays for all pictures until shape, materials or textures are others.
struct VN_Tmesh {
    // What the arrays of a part are made of
    struct Rows {
        std::vector<gl::Arrays::Vertex, VN_LargeAllocator<gl::Arrays::Vertex>> vertices;
        std::vector<uint32_t, VN_LargeAllocator<uint32_t>> corners;
        gl::Arrays arrays;
    };

    // Triangles that are drawn alike
    struct Part {
        const __VN_Material *material;
        __VN_LclMap *texture; // the one that is seen, of material or model; null: none
        std::shared_ptr<const gl::Arrays> arrays;
        Rows *rows; // which `arrays` keeps
    };

    // In materials and textures of its own, or in those that an instance gives it
    struct Look {
        uint64_t madeFrom; // besides the shape
        std::vector<Part> parts;
        std::vector<int32_t> places = {}; // of a mesh that has changed somewhere: vn_renewDisplayParts
    };

    uint64_t shape = 0;                     // vn_shapeState (core/matter/render/rendertri.h)
    uint64_t meshState = 0;                 // vn_meshState of a mesh, then
    std::vector<Look> looks;                // the present one first
    std::shared_ptr<const int32_t> drawing; // recorded (gl_layer.h); null: none
};
