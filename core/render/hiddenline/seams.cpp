/*
 * Finds pairs of border edges that lie on top of each other although they belong to separate
 * vertices. Edges with a polygon on just one side are collected, their ends rounded to a grid of
 * whole numbers, and the results sorted so that edges in the same place become neighbours. A group
 * counts as a seam only if it consists of two edges with opposite directions.
 */
#include "core/render/hiddenline/seams.h"

#include <math.h>

#include <algorithm>
#include <array>
#include <tuple>

#include "core/geometry/mesh.h"
#include "core/system/vector_operators.h"

namespace
{
struct Border {
    std::array<int, 6> ends;  // their positions, the lower one first
    bool isForward;           // the edge runs from the lower to the higher end
    int edge;

    bool operator<(const Border &other) const
    {
        return std::tie(ends, isForward, edge) < std::tie(other.ends, other.isForward, other.edge);
    }
};
} // namespace

// Positions are rounded to this number of steps over the mesh's size, since sine and cosine of 0 and 360 degrees differ
// slightly.
static constexpr float nbSteps = 1e5;

static Border borderOf(const VN_Mesh *mesh, int number, float size)
{
    const VN_Edge &edge = vn_meshEdge(mesh, number);
    std::array<int, 3> ends[2];
    int i = 0;
    for (const int vertex : {edge.vertex1, edge.vertex2}) {
        // `size` is the largest coordinate of the border edges and must be above 0. With a size of
        // 2, a coordinate of 1 becomes 50000.
        const VN_Vector p = mesh->vertices[vertex].position * (nbSteps / size);
        ends[i++] = {int(lrintf(p.x)), int(lrintf(p.y)), int(lrintf(p.z))};
    }
    // The direction is that of the edge's only polygon: from vertex1 to vertex2 for polygon1,
    // reversed for polygon2. It has to be determined before the ends are swapped.
    const bool isForward = (ends[0] < ends[1]) == (edge.polygon1 >= 0);
    if (ends[1] < ends[0])
        std::swap(ends[0], ends[1]);
    return {{ends[0][0], ends[0][1], ends[0][2], ends[1][0], ends[1][1], ends[1][2]}, isForward, number};
}

std::vector<vn_Seam> vn_findSeams(const VN_Mesh *mesh)
{
    std::vector<int> seamEdges;
    float size = 0;
    for (int e = 1; e <= mesh->nbEdges; ++e) {
        const VN_Edge &edge = vn_meshEdge(mesh, e);
        if (edge.vertex1 < 0 || edge.vertex2 < 0 || (edge.polygon1 < 0) == (edge.polygon2 < 0))
            continue;
        seamEdges.push_back(e);
        for (const int vertex : {edge.vertex1, edge.vertex2}) {
            const VN_Vector &p = mesh->vertices[vertex].position;
            size = std::max({size, fabsf(p.x), fabsf(p.y), fabsf(p.z)});
        }
    }
    // Without border edges the size is still 0, so this also ends the search for closed meshes.
    if (!(size > 0 && isfinite(size)))
        return {};

    std::vector<Border> borders;
    for (const int edge : seamEdges)
        borders.push_back(borderOf(mesh, edge, size));
    std::sort(borders.begin(), borders.end());

    std::vector<vn_Seam> seams;
    for (size_t i = 0, end; i < borders.size(); i = end) {
        for (end = i + 1; end < borders.size() && borders[end].ends == borders[i].ends;)
            ++end;
        // Three or more edges in one place give no seam, as there is no unique partner.
        if (end == i + 2 && borders[i].isForward != borders[i + 1].isForward)
            seams.push_back({borders[i].edge, borders[i + 1].edge});
    }
    return seams;
}
