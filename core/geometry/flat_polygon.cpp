/*
 * Flattens a polygon of a mesh and cuts it into triangles. Triangles and simple quads are cut
 * directly; others pass through project(), which merges repeated vertices into single points, and
 * then through the contour cutter. Its triangles refer to those points, so `corners` leads back to
 * the corners of the polygon. A vertex of -1 separates the loops of a polygon.
 */
#include "core/geometry/flat_polygon.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/vector_operators.h"

// Fills `indices` with one entry per node, while points[i] and corners[i] belong together: the
// corner is the first node at that point. Vertices 7, 8, 9, -1, 7 give the indices 0, 1, 2, -1, 0
// and the corners 0, 1, 2. After a false return the arrays may be partly filled.
bool VN_FlatPolygon::project(const VN_Mesh *mesh, const VN_Polygon &polygon)
{
    points.clear();
    indices.clear();
    corners.clear();

    // For polygons with few corners, as most are, a linear search is faster than this table.
    std::unordered_map<int, int> indexes;
    const bool isLarge = polygon.nbNodes > 100;
    for (int i = 0; i < polygon.nbNodes; ++i) {
        const int vertex = polygon.nodes[i].vertex;
        if (vertex == -1) {
            indices.push_back(-1);
            continue;
        }
        if (!vn_meshHasVertex(mesh, vertex))
            return false;

        const int count = int(corners.size());
        int index;
        if (isLarge) {
            // Keeps the entry of a known vertex; a new one gets `count`, just as the failed search
            // below does.
            index = indexes.try_emplace(vertex, count).first->second;
        } else {
            const auto isAtVertex = [&](int corner) { return polygon.nodes[corner].vertex == vertex; };
            index = int(std::find_if(corners.begin(), corners.end(), isAtVertex) - corners.begin());
        }
        indices.push_back(index);
        if (index == count) {
            corners.push_back(i);
            points.push_back(mesh->vertices[vertex].position);
        }
    }
    // An empty polygon succeeds, so callers must test for points themselves.
    if (points.empty())
        return true;

    // The absolute tolerances of contour.h suit polygons near the origin with a size of 1 or more. Scaling by a power
    // of two loses no digits.
    const VN_Vector origin = points[0];
    float size = 0;
    for (VN_Vector &point : points) {
        // `origin` has to be a copy, since this sets points[0] to zero.
        point -= origin;
        size = std::max({size, std::fabs(point.x), std::fabs(point.y), std::fabs(point.z)});
    }
    float turn[4][4];
    VN_matrixZAlign(&polygon.normal, turn);
    if (size > 1e-20f && size < 0.5f) {
        // Brings the size to between 0.5 and 1: for 0.3 the logarithm rounds up to -1, so the
        // factor is 2 and the size 0.6.
        const float factor = std::exp2(-std::ceil(std::log2(size)));
        for (auto &row : turn)
            for (float &component : row)
                component *= factor;
    }
    VN_vectorMultiplyMatrix(points.data(), turn, points.data(), int(points.size()));
    return true;
}

// Returns the position in `indices` of the first hole corner that vn_pointInLoops doesn't find
// within the other loops, or -1. The same number is valid for the nodes of the polygon.
int VN_FlatPolygon::strayCorner() const
{
    const auto isSeparator = [](int index) { return index == -1; };
    auto separator = std::find_if(indices.begin(), indices.end(), isSeparator);
    while (separator != indices.end()) {
        const auto first = separator + 1, end = std::find_if(first, indices.end(), isSeparator);
        std::vector<int> others(indices.begin(), separator);
        // Starts at the next separator, not behind it, so that the remaining loops stay apart.
        others.insert(others.end(), end, indices.end());
        for (auto corner = first; corner != end; ++corner)
            if (!vn_pointInLoops(points[size_t(*corner)], points.data(), int(others.size()), others.data()))
                return int(corner - indices.begin());
        separator = end;
    }
    return -1;
}

// Tests whether the diagonal from corner 0 to corner 2 gives two triangles that both face along
// the normal and aren't too thin. All four vertices must be valid.
static bool isPlainlyConvex(const VN_Mesh *mesh, const VN_Polygon &polygon)
{
    constexpr float leastSine = 1e-3f;
    const VN_Vector &origin = mesh->vertices[polygon.nodes[0].vertex].position;
    VN_Vector sides[3];
    for (int i = 0; i < 3; ++i)
        sides[i] = mesh->vertices[polygon.nodes[i + 1].vertex].position - origin;
    for (int i = 0; i < 2; ++i) {
        const float turn = dot(cross(sides[i], sides[i + 1]), polygon.normal);
        const float most = dot(sides[i], sides[i]) * dot(sides[i + 1], sides[i + 1]);
        // Compares squares to avoid a root: `turn` is the sine times both lengths if the normal
        // has length 1. The negated form also rejects NaN.
        if (!(turn > 0 && most > 1e-30f && turn * turn > leastSine * leastSine * most))
            return false;
    }
    return true;
}

bool vn_isPlainPolygon(const VN_Mesh *mesh, const VN_Polygon &polygon)
{
    const auto isValid = [&](const VN_Node &corner) { return vn_meshHasVertex(mesh, corner.vertex); };
    // The order matters: positions are read only after the vertices are known to exist.
    return (polygon.nbNodes == 3 || polygon.nbNodes == 4) &&
           std::all_of(polygon.nodes, polygon.nodes + polygon.nbNodes, isValid) &&
           (polygon.nbNodes == 3 || isPlainlyConvex(mesh, polygon));
}

// The triangles hold corner numbers of the polygon, not vertices of the mesh. After a false return
// the list is empty.
bool VN_PolygonCutter::cut(const VN_Mesh *mesh, const VN_Polygon &polygon)
{
    triangles.clear();
    if (vn_isPlainPolygon(mesh, polygon)) {
        triangles.push_back({0, 1, 2});
        if (polygon.nbNodes == 4)
            triangles.push_back({0, 2, 3});
        return true;
    }
    if (!flat.project(mesh, polygon))
        return false;
    if (!contour.cut(int(flat.points.size()), flat.points.data(), int(flat.indices.size()),
                     flat.indices.data()))
        return false;

    for (const VN_Itriangle &triangle : contour.triangles)
        triangles.push_back({flat.corners[size_t(triangle.a)], flat.corners[size_t(triangle.b)],
                             flat.corners[size_t(triangle.c)]});
    return true;
}

int vn_polygonMostTriangles(const VN_Polygon &polygon)
{
    int separators = 0;
    for (int i = 0; i < polygon.nbNodes; ++i)
        separators += polygon.nodes[i].vertex == -1;
    // Each hole adds two triangles besides its corners, and its separator is already one of the
    // nodes. A square with a square hole has 9 nodes: 9 - 2 + 1 = 8.
    return std::max(0, polygon.nbNodes - 2 + separators);
}
