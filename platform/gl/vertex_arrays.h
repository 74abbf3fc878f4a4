#pragma once

#include <stddef.h>
#include <stdint.h>

#include <memory>
#include <span>
#include <utility>
#include <vector>

// Many triangles, as `drawarrays` draws them in one call. Whoever makes them needs no window
namespace gl
{

struct Arrays {
    struct Vertex {
        float place[3], normal[3], texture[2];
        uint32_t colour;
    };
    std::span<const Vertex> vertices;
    std::span<const uint32_t> corners; // three vertices for each triangle
    float min[3] = {1}, max[3] = {-1}; // box round all: what lies beside the view costs nothing. Else unknown

    // Of some triangles that follow each other: their box, and the vertices from the first one, the second excluded
    struct Reach {
        float min[3], max[3];
        uint32_t first, end;
    };
    mutable std::vector<Reach> reaches; // whoever draws only a part makes them, under the screen's lock

    // The same of the few triangles of a cell, for whoever draws small parts of large arrays again and again
    struct Cell {
        float min[3], max[3];
    };
    mutable std::vector<Cell> cells;
    mutable int nbSmallParts = 0; // drawn so far without cells
};

// With the rows that they are made of, vectors of any kind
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
