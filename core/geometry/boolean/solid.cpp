/*
 * Cuts a mesh into triangles and works out what a boolean asks of an operand: normals, boxes,
 * whether it is closed and which way it looks. read() comes first and fills places and triangles;
 * prepare() then joins the seams of an open surface and derives the rest in a rotated space.
 * isBehind() works on the rotated places, so it needs prepare() and a place turned the same way.
 * Triangles name vertices by index, and the arrays by vertex share that numbering.
 */
#include "core/geometry/boolean/solid.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "core/geometry/flat_polygon.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/vector_operators.h"

// A rotation by odd angles: edges and faces of models like to stand upright, and those of two models like to stand one
// above the other. Looked at from aside they don't.
static VN_Dvector turn(VN_Dvector p)
{
    // The rows are unit vectors at right angles and the determinant is 1, so lengths, tolerances
    // and the sign of a volume survive.
    return {0.79734520224230898 * p.x - 0.59585978863731182 * p.y - 0.09587356646265717 * p.z,
            0.28665906310663092 * p.x + 0.51370402206435772 * p.y - 0.80866232708945351 * p.z,
            0.53110000000000002 * p.x + 0.61729999999999996 * p.y + 0.58040804611927976 * p.z};
}

// Vertices of a damaged mesh that are so far away that beside them all others would count as one, and those that are
// nowhere. They get the origin as a place
static std::vector<bool> takeOutLost(std::vector<VN_Dvector> &places)
{
    const auto distance = [](const VN_Dvector &p) {
        return std::max({std::fabs(p.x), std::fabs(p.y), std::fabs(p.z)});
    };
    std::vector<double> distances;
    for (const VN_Dvector &place : places)
        if (const double far = distance(place); std::isfinite(place.x + place.y + place.z) && far > 0)
            distances.push_back(far);
    // The limit is 100000 times the median distance: with 1, 2 and 5000000 it is 200000 and the
    // third is lost. Without a usable distance it is 0, and places at the origin still pass.
    const auto middle = distances.begin() + ptrdiff_t(distances.size() / 2);
    std::nth_element(distances.begin(), middle, distances.end());
    const double farthest = distances.empty() ? 0 : 1e5 * *middle;

    std::vector<bool> lost(places.size());
    for (size_t i = 0; i < places.size(); ++i)
        if (!std::isfinite(places[i].x + places[i].y + places[i].z) || distance(places[i]) > farthest) {
            lost[i] = true;
            places[i] = {};
        }
    return lost;
}

void vn_BoolSolid::read(const VN_Mesh *source, const float matrix[4][4])
{
    mesh = source;
    mirrored = matrix && VN_matrixDeterminant3(matrix) < 0;

    places.resize(size_t(mesh->nbVertices));
    for (size_t i = 0; i < places.size(); ++i) {
        VN_Dvector p = toDouble(mesh->vertices[i].position);
        if (matrix) {
            const auto part = [&](int k) {
                return p.x * matrix[0][k] + p.y * matrix[1][k] + p.z * matrix[2][k] + matrix[3][k];
            };
            p = {part(0), part(1), part(2)};
        }
        places[i] = p;
    }
    const std::vector<bool> lost = takeOutLost(places);
    standsFor.resize(places.size());
    std::iota(standsFor.begin(), standsFor.end(), 0);

    VN_PolygonCutter cutter;
    triangles.reserve(size_t(mesh->nbPolygons) * 2);
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        // Entered before a polygon can be skipped, so polygon i owns the triangles from entry i up
        // to entry i + 1, possibly none: a quad and then a triangle give 0, 2, 3.
        firstTriangle.push_back(uint32_t(triangles.size()));
        const VN_Polygon &polygon = mesh->polygons[i];
        if (polygon.nbNodes == 3)
            cutter.triangles.assign(1, {0, 1, 2});
        else if (!cutter.cut(mesh, polygon))
            continue;
        for (const VN_Itriangle &corners : cutter.triangles) {
            vn_BoolTriangle triangle = {{polygon.nodes[corners.a].vertex, polygon.nodes[corners.b].vertex,
                                         polygon.nodes[corners.c].vertex},
                                        i};
            // A mirroring matrix reverses the turn; swapping two corners restores it.
            if (mirrored)
                std::swap(triangle.vertex[1], triangle.vertex[2]);
            if (std::all_of(triangle.vertex, triangle.vertex + 3, [&](int vertex) {
                    return vn_meshHasVertex(mesh, vertex) && !lost[size_t(vertex)];
                }))
                triangles.push_back(triangle);
        }
    }
    firstTriangle.push_back(uint32_t(triangles.size()));
}

// Each edge is run as often one way as the other: random numbers that stand for the edges cancel each other.
bool vn_BoolSolid::isClosed() const
{
    uint64_t sum = 0;
    for (const vn_BoolTriangle &triangle : triangles)
        for (int k = 0; k < 3; ++k) {
            const auto from = uint64_t(triangle.vertex[k]), to = uint64_t(triangle.vertex[(k + 1) % 3]);
            // The smaller index goes first, so 3-7 and 7-3 get the same number, once added and
            // once subtracted. The sum wraps, which doesn't disturb the cancelling.
            uint64_t mixed = (std::min(from, to) << 32 | std::max(from, to)) + 0x9e3779b97f4a7c15;
            mixed = (mixed ^ mixed >> 30) * 0xbf58476d1ce4e5b9;
            mixed = (mixed ^ mixed >> 27) * 0x94d049bb133111eb;
            mixed ^= mixed >> 31;
            // An edge whose ends were joined counts for nothing. Of a triangle 4, 4, 9 the other
            // two sides cancel.
            if (from != to)
                sum += from < to ? mixed : -mixed;
        }
    return sum == 0;
}

// Vertices that touch become one.
static void closeSeams(vn_BoolSolid &solid, double distance)
{
    std::vector<vn_BoolBox> around;
    for (const VN_Dvector &place : solid.places)
        around.push_back({place, place});
    const vn_BoolBoxes boxes(std::move(around));
    for (size_t i = 0; i < solid.places.size(); ++i) {
        vn_BoolBox reach = {solid.places[i], solid.places[i]};
        reach.widen(distance);
        // Looks for the lowest index within reach. As that is no higher than i, its entry is
        // final, and chains collapse: if 1 touches 0 and 2 touches 1, both stand for 0.
        auto first = int32_t(i);
        boxes.eachMeeting(reach, [&](int32_t other) { first = std::min(first, other); });
        solid.standsFor[i] = solid.standsFor[size_t(first)];
    }
    for (vn_BoolTriangle &triangle : solid.triangles)
        for (int32_t &vertex : triangle.vertex)
            vertex = solid.standsFor[size_t(vertex)];
}

void vn_BoolSolid::prepare(VN_Dvector centre, double tolerance)
{
    closed = isClosed();
    if (!closed) {
        closeSeams(*this, tolerance);
        closed = isClosed();
    }

    turned.resize(places.size());
    std::transform(places.begin(), places.end(), turned.begin(),
                   [&](const VN_Dvector &place) { return turn(place - centre); });

    double volume = 0;
    outwards.assign(places.size(), {0, 0, 0});
    normals.reserve(triangles.size());
    std::vector<vn_BoolBox> around;
    around.reserve(triangles.size());
    for (const vn_BoolTriangle &triangle : triangles) {
        const VN_Dvector &a = turned[size_t(triangle.vertex[0])], &b = turned[size_t(triangle.vertex[1])],
                         &c = turned[size_t(triangle.vertex[2])];
        VN_Dvector normal = cross(b - a, c - a);
        // Adds six times the signed volume of the tetrahedron between the triangle and the origin.
        // Over a closed surface that looks outwards the sum is positive.
        volume += dot(a, normal);
        const double size = length(normal);
        normal *= size > 0 ? 1 / size : 0;
        normals.push_back(normal);

        // By angle: how a polygon was cut must not count.
        for (int k = 0; k < 3; ++k) {
            const VN_Dvector &here = turned[size_t(triangle.vertex[k])];
            const VN_Dvector one = turned[size_t(triangle.vertex[(k + 1) % 3])] - here;
            const VN_Dvector other = turned[size_t(triangle.vertex[(k + 2) % 3])] - here;
            // A square's corner weighs 90 degrees, whether one triangle fills it or two with 45
            // each.
            outwards[size_t(triangle.vertex[k])] +=
                normal * std::atan2(length(cross(one, other)), dot(one, other));
        }

        vn_BoolBox box = {a, a};
        box.add({b, b});
        box.add({c, c});
        box.widen(tolerance);
        around.push_back(box);
    }
    for (VN_Dvector &normal : outwards)
        if (const double size = length(normal); size > 0)
            normal *= 1 / size;
    // The sign of the volume means something just for a closed surface; for an open one it depends
    // on where the origin is.
    insideOut = closed && volume < 0;
    boxes = std::make_unique<vn_BoolBoxes>(std::move(around));
}

// The solid angle that the surface covers is whole inside a closed one, and half behind a large flat sheet, which covers
// as much from its front, but the other way round.
bool vn_BoolSolid::isBehind(VN_Dvector place) const
{
    double covered = 0, area = 0;
    VN_Dvector sum = {0, 0, 0};
    for (const vn_BoolTriangle &triangle : triangles) {
        const VN_Dvector a = turned[size_t(triangle.vertex[0])] - place,
                         b = turned[size_t(triangle.vertex[1])] - place,
                         c = turned[size_t(triangle.vertex[2])] - place;
        const double sizeA = length(a), sizeB = length(b), sizeC = length(c);
        // The signed solid angle of the triangle seen from `place`, by the tangent of its half;
        // atan2 keeps the right sign and quadrant.
        covered += 2 * std::atan2(dot(a, cross(b, c)), sizeA * sizeB * sizeC + dot(a, b) * sizeC +
                                                           dot(b, c) * sizeA + dot(c, a) * sizeB);
        const VN_Dvector normal = cross(b - a, c - a);
        sum += normal;
        area += length(normal);
    }
    // Flatness is 0 for a closed surface, whose area vectors cancel, and 1 for a flat sheet. The
    // threshold follows: inside a closed one 1 > 0.5 holds, close behind a large sheet 0.5 > 0
    // holds, and in front of it -0.5 fails.
    const double flatness = area > 0 ? length(sum) / area : 0;
    return covered / (4 * M_PI) > 0.5 * (1 - flatness);
}
