#pragma once

#include <stddef.h>
#include <stdint.h>

#include <memory>
#include <span>
#include <utility>
#include <vector>

// Many triangles, which `drawarrays` draws in one call. They can be made without a window
namespace gl
{

struct Arrays {
    struct Vertex {
        float place[3], normal[3], texture[2];
        uint32_t colour;
    };
    std::span<const Vertex> vertices;
    std::span<const uint32_t> corners; // three vertices for each triangle
    float min[3] = {1}, max[3] = {-1}; // bounding box, to skip arrays outside the view; min > max: unknown

    // The bounding box of successive triangles, and the range of their vertices: `end` is excluded
    struct Reach {
        float min[3], max[3];
        uint32_t first, end;
    };
    mutable std::vector<Reach> reaches; // made under the screen's lock when only a part is first drawn

    // The bounding box of a few triangles, for drawing small parts of large arrays again and again
    struct Cell {
        float min[3], max[3];
    };
    mutable std::vector<Cell> cells;
    mutable int nbSmallParts = 0; // small parts that were drawn without cells
};

// Makes Arrays that own their vertices and corners, which can be vectors of any kind
template <class Vertices, class Corners>
std::shared_ptr<Arrays> keepArrays(Vertices vertices, Corners corners)
{
    struct Kept {
        Vertices vertices;
        Corners corners;
        Arrays arrays;
    };
    const auto kept = std::make_shared<Kept>(Kept{std::move(vertices), std::move(corners), {}});
    kept->arrays.vertices = kept->vertices;
    kept->arrays.corners = kept->corners;
    return {kept, &kept->arrays};
}

} // namespace gl
