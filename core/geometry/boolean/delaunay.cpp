// Delaunay triangulation of polygons that aren't flat.

#include <cmath>
#include <map>
#include <utility>
#include <vector>

#include "core/geometry/boolean/tree.h"
#include "core/geometry/mesh.h"
#include "core/geometry/triangles.h"
#include "core/system/vector_operators.h"

namespace
{
// Turns diagonals until the angles opposite each of them add up to no more than 180 degrees (Lawson's algorithm). Seen
// along the polygon's normal, each turn makes the smallest angle of its two triangles larger, so this ends.
class DelaunayFlips
{
  public:
    // The list is changed in place and keeps its length, since a turn replaces two triangles with
    // two others. Its numbers are corners, that is places in polygon.nodes, not vertices of the
    // mesh.
    DelaunayFlips(const VN_Mesh *mesh, const VN_Polygon &polygon, std::vector<VN_Itriangle> &all)
        : mesh(mesh), polygon(polygon), triangles(all)
    {
        for (size_t i = 0; i < triangles.size(); ++i)
            addSides(i);
    }

    void run()
    {
        // A side may be gone when it is popped, because a turn has erased it, and a side on the
        // rim has no opposite. Both fail the lookup and are skipped.
        while (!open.empty()) {
            const Side side = open.back();
            open.pop_back();
            const auto left = owners.find(side), right = owners.find({side.second, side.first});
            if (left != owners.end() && right != owners.end())
                improve(left, right);
        }
    }

  private:
    using Side = std::pair<int32_t, int32_t>; // of a triangle, from corner to corner
    using Owner = std::map<Side, size_t>::iterator;

    void addSides(size_t number)
    {
        const auto [a, b, c] = triangles[number];
        for (const Side &side : {Side(a, b), Side(b, c), Side(c, a)}) {
            // Neighbours run their common side in opposite directions, which is how run() finds
            // the pair. After a turn this also corrects the owners of the four outer sides, and
            // they are tested again because the angles opposite them have changed.
            owners[side] = number;
            open.push_back(side);
        }
    }

    void improve(Owner left, Owner right)
    {
        const auto [from, to] = left->first;
        const size_t numbers[2] = {left->second, right->second};
        const int32_t a = tipOf(left), b = tipOf(right);
        constexpr double rounding = 1e-4;
        // The corners of a rectangle give 180 degrees with either diagonal, so without the margin
        // rounding could turn it back and forth. If the two triangles form a concave figure, a new
        // one would be flat or overturned, which looksOut refuses.
        if (angleAt(a, from, to) + angleAt(b, from, to) < M_PI + rounding || !looksOut(from, b, a) ||
            !looksOut(b, to, a))
            return;
        // The corners, numbers and tips were copied above because erasing ends both iterators.
        owners.erase(left);
        owners.erase(right);
        triangles[numbers[0]] = {from, b, a};
        triangles[numbers[1]] = {b, to, a};
        addSides(numbers[0]);
        addSides(numbers[1]);
    }

    int32_t tipOf(Owner side) const
    {
        const auto [a, b, c] = triangles[side->second];
        // In triangle 4, 7, 9 the side from 7 to 9 leaves 20 - 7 - 9 = 4.
        return a + b + c - side->first.first - side->first.second;
    }

    VN_Dvector edgeVector(int32_t from, int32_t to) const // in the polygon's plane
    {
        const auto positionOf = [&](int32_t corner) {
            return toDouble(mesh->vertices[polygon.nodes[corner].vertex].position);
        };
        const VN_Dvector offset = positionOf(to) - positionOf(from), normal = toDouble(polygon.normal);
        // Takes away the part along the normal, which is right for a normal of length 1.
        return offset - normal * dot(offset, normal);
    }
    double angleAt(int32_t tip, int32_t a, int32_t b) const
    {
        return std::atan2(length(cross(edgeVector(tip, a), edgeVector(tip, b))),
                          dot(edgeVector(tip, a), edgeVector(tip, b)));
    }
    bool looksOut(int32_t a, int32_t b, int32_t c) const
    {
        return dot(toDouble(polygon.normal), cross(edgeVector(a, b), edgeVector(a, c))) > 0;
    }

    const VN_Mesh *mesh;
    const VN_Polygon &polygon;
    std::vector<VN_Itriangle> &triangles;
    std::map<Side, size_t> owners;
    std::vector<Side> open; // to be tested
};
} // namespace

void vn_makeDelaunay(const VN_Mesh *mesh, const VN_Polygon &polygon, std::vector<VN_Itriangle> &triangles)
{
    DelaunayFlips(mesh, polygon, triangles).run();
}
