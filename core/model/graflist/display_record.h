#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/alloc.h"
#include "platform/gl/vertex_arrays.h"

struct __VN_LclMap;
struct __VN_Material;

// The surface that views show of a model, as vertex arrays in the model's own space. VN_modelGlist
// (display_triangles.h) makes them from the renderer's triangles. They are kept until shape, materials or textures
// change.
struct VN_Tmesh {
    // The data from which the arrays of a part are made
    struct Rows {
        std::vector<gl::Arrays::Vertex, VN_LargeAllocator<gl::Arrays::Vertex>> vertices;
        std::vector<uint32_t, VN_LargeAllocator<uint32_t>> corners;
        gl::Arrays arrays;
    };

    // Triangles with the same material and texture
    struct Part {
        const __VN_Material *material;
        __VN_LclMap *texture; // the texture that is shown, of the material or the model; null: none
        std::shared_ptr<const gl::Arrays> arrays;
        Rows *rows; // owned by `arrays`
    };

    // The surface with the model's own materials and textures, or with those of an instance
    struct Look {
        uint64_t madeFrom; // state of materials and textures; the shape's is in VN_Tmesh
        std::vector<Part> parts;
        // Where polygons have their triangles; vn_renewDisplayParts fills and uses it
        std::vector<int32_t> places = {};
    };

    uint64_t shape = 0;                     // vn_shapeState (core/matter/render/rendertri.h)
    uint64_t meshState = 0;                 // vn_meshState of a mesh at that time
    std::vector<Look> looks;                // the one in use first
    std::shared_ptr<const int32_t> drawing; // recorded drawing commands (gl_layer.h); null: none
};
