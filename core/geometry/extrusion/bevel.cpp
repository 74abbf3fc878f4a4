// Extrudes closed contours to solids with rounded edges. At a bevelled end, the surface runs from a cap that is smaller
// than the contour along a quarter of a circle to the straight wall.

#include <algorithm>
#include <array>
#include <cmath>
#include <compare>
#include <set>

#include "core/geometry/extrusion/extrude.h"
#include "core/system/long_work.h"
#include "core/system/vector_operators.h"

static constexpr float nearZero = 0.0001f;
static VN_Vector unit(const VN_Vector &v)
{
    const float size = length(v); // far below a unit for the bevel of a jewel in metres
    return size > 0 ? v * (1 / size) : v;
}

// ---- Contours, in the XY plane

namespace
{
// `wall` is the contour, with rounded corners if the sides are bevelled; `inset` is the border of the caps. For each
// point of the wall, insetOf has the point of the inset from which the bevel leads to it.
struct BevelContours {
    vn_Profile wall, inset;
    std::vector<int> insetOf;
    std::vector<VN_Vector> corners; // of the contour
    std::vector<int> cornerOf;      // for each point of the inset

    int addInset(VN_Vector point)
    {
        cornerOf.push_back(int(corners.size()) - 1);
        inset.points.push_back(point);
        ++inset.loops.back().count;
        return int(inset.points.size()) - 1;
    }
    void addWall(VN_Vector point, int from)
    {
        wall.points.push_back(point);
        ++wall.loops.back().count;
        insetOf.push_back(from);
    }
};
} // namespace

static VN_Vector turned(const VN_Vector &v, float angle)
{
    float matrix[4][4];
    VN_Vector out;
    VN_matrixZRotation(angle, matrix);
    VN_vectorMultiplyMatrix(&v, matrix, &out, 1);
    return out;
}

namespace
{
// A corner of a contour that has its inside on the left.
struct Corner {
    VN_Vector before, corner, next;

    // Negative at an inward corner, however small the contour is. Beside a point that nearly coincides with this one,
    // only rounding would tell the side.
    float angle() const
    {
        const VN_Vector in = corner - before, out = next - corner;
        const float size = VN_pointsAngle(&before, &corner, &next), area = cross(in, out).z;
        const auto [shorter, longer] = std::minmax({length(in), length(out)});
        return area < (shorter > 0.001f * longer ? 0 : -nearZero) ? -size : size;
    }
    static bool isInwards(float angle) { return angle < -nearZero; }
    static float turn(float angle)
    {
        constexpr float pi = float(M_PI);
        return isInwards(angle) ? std::clamp(-angle - pi, -pi, -nearZero) : std::clamp(pi - angle, 0.0f, pi);
    }
};
} // namespace

// The number of points that round a corner, without the first one
static int64_t stepsAt(float angle, const vn_Bevel &bevel)
{
    const double steps = std::fabs(float(bevel.steps) * Corner::turn(angle) / (M_PI / 2));
    return bevel.side ? int64_t(bevel.whole ? steps + 0.001 : steps) : 0;
}

// Adds a corner. The centre of its rounding is `radius` away from both edges: inside the contour for a left turn,
// outside for a right turn.
static void addCorner(BevelContours *contours, const Corner &bend, const vn_Bevel &bevel)
{
    const auto &[before, corner, next] = bend;
    const float angle = bend.angle(), half = angle / 2;
    const bool inwards = Corner::isInwards(angle);
    const float sine = std::fabs(std::sin(half)), cosine = std::fabs(std::cos(half));
    float distance = sine < nearZero ? bevel.radius : bevel.radius / sine;

    // A rounding that took more than half of an edge would reverse the edge.
    const float room = std::min(length(before - corner), length(next - corner)) / 2;
    if ((!inwards || bevel.side) && distance * cosine > room)
        distance = room / cosine;
    const VN_Vector centre = corner + turned(distance * unit(next - corner), half);
    contours->corners.push_back(corner);

    const float turn = Corner::turn(angle);
    const int64_t steps = stepsAt(angle, bevel);
    if (steps == 0) {
        contours->addWall(corner, contours->addInset(inwards ? 2 * corner - centre : centre));
        return;
    }

    VN_Vector arm = corner + distance * cosine * unit(before - corner) - centre;
    const int shared = inwards ? -1 : contours->addInset(centre);
    for (int64_t i = 0; i <= steps; ++i) {
        contours->addWall(centre + arm, inwards ? contours->addInset(centre + 2 * arm) : shared);
        arm = turned(arm, turn / float(steps));
    }
}

// Drops points that coincide with the one before, since they have no angle.
static std::vector<Corner> cornersOf(const vn_Profile &profile, const vn_Profile::Loop &loop)
{
    const auto isSamePlace = [](const VN_Vector &a, const VN_Vector &b) { return a.x == b.x && a.y == b.y; };
    const auto first = profile.points.begin() + loop.first;
    std::vector<VN_Vector> points(first, first + loop.count);
    points.erase(std::unique(points.begin(), points.end(), isSamePlace), points.end());
    while (points.size() > 1 && isSamePlace(points.front(), points.back()))
        points.pop_back();

    const size_t count = points.size();
    std::vector<Corner> corners;
    for (size_t i = 0; count > 2 && i < count; ++i)
        corners.push_back({points[(i + count - 1) % count], points[i], points[(i + 1) % count]});
    return corners;
}

static int64_t countWallPoints(const vn_Profile &profile, const vn_Bevel &bevel)
{
    int64_t points = 0;
    for (const vn_Profile::Loop &loop : profile.loops)
        for (const Corner &corner : cornersOf(profile, loop))
            points += 1 + stepsAt(corner.angle(), bevel);
    return points;
}

namespace
{
struct Edge {
    int from, to;
};
} // namespace

static bool areCrossing(const std::vector<VN_Vector> &points, const Edge &a, const Edge &b)
{
    if (a.from == b.from || a.from == b.to || a.to == b.from || a.to == b.to)
        return false;
    // Whether the line runs between both ends. A line through a point crosses only one of the edges that meet there.
    const auto separates = [&](const Edge &line, const Edge &other) {
        const VN_Vector &start = points[line.from], offset = points[line.to] - start;
        return (cross(offset, points[other.from] - start).z < 0) !=
               (cross(offset, points[other.to] - start).z < 0);
    };
    return separates(a, b) && separates(b, a);
}

static std::vector<std::pair<Edge, Edge>> crossingsOf(const std::vector<VN_Vector> &points,
                                                      std::vector<Edge> edges)
{
    // Sorted along the longer side, so that few edges lie beside each other
    const auto extent = [&](float VN_Vector::*axis) {
        const auto [least, most] = std::ranges::minmax(points, {}, axis);
        return most.*axis - least.*axis;
    };
    const auto along = extent(&VN_Vector::x) < extent(&VN_Vector::y) ? &VN_Vector::y : &VN_Vector::x;
    const auto left = [&](const Edge &edge) {
        return std::min(points[edge.from].*along, points[edge.to].*along);
    };
    const auto right = [&](const Edge &edge) {
        return std::max(points[edge.from].*along, points[edge.to].*along);
    };
    std::sort(edges.begin(), edges.end(), [&](const Edge &a, const Edge &b) {
        return std::strong_order(left(a), left(b)) < 0; // even if some are no numbers
    });

    std::vector<std::pair<Edge, Edge>> crossings;
    for (auto a = edges.begin(); a != edges.end(); ++a)
        for (auto b = a + 1; b != edges.end() && left(*b) <= right(*a); ++b)
            if (areCrossing(points, *a, *b))
                crossings.push_back({*a, *b});
    return crossings;
}

// Where the contour is narrower than both bevels, the border of the caps would cross itself, and leave dark creases.
// In a ring it would turn inside out without crossing itself, but the lines from the wall to the caps cross it then.
// So the bevels of such corners become narrower, until they only touch.
static void keepCapsWhole(BevelContours *contours)
{
    std::vector<VN_Vector> &inset = contours->inset.points, &wall = contours->wall.points;
    const int firstOfWall = int(inset.size());
    std::vector<VN_Vector> fullWidthPoints = inset;
    std::vector<int> cornerOf = contours->cornerOf;
    std::vector<Edge> edges;
    fullWidthPoints.insert(fullWidthPoints.end(), wall.begin(), wall.end());
    for (const vn_Profile::Loop &loop : contours->inset.loops)
        vn_eachEdge(loop, [&](int from, int to) { edges.push_back({from, to}); });
    for (const vn_Profile::Loop &loop : contours->wall.loops)
        vn_eachEdge(loop, [&](int from, int to) { edges.push_back({firstOfWall + from, firstOfWall + to}); });
    for (size_t i = 0; i < wall.size(); ++i) {
        edges.push_back({firstOfWall + int(i), contours->insetOf[i]});
        cornerOf.push_back(cornerOf[contours->insetOf[i]]);
    }

    std::vector<VN_Vector> points = fullWidthPoints;
    std::vector<float> widths(contours->corners.size(), 1);
    const auto placePoint = [&](int point, float fraction) {
        const VN_Vector &corner = contours->corners[cornerOf[point]];
        const float width = fraction * widths[cornerOf[point]];
        points[point] =
            width < 1 ? corner + width * (fullWidthPoints[point] - corner) : fullWidthPoints[point];
    };

    constexpr int mostTrials = 200, halvings = 12;
    bool isWhole = false;
    for (int trial = 0; trial < mostTrials && !isWhole; ++trial) {
        vn_throwIfStopped();
        isWhole = true;
        for (const auto &[a, b] : crossingsOf(points, edges)) {
            const std::array ends = {a.from, a.to, b.from, b.to};
            const auto areCrossingAt = [&](float fraction) {
                for (const int point : ends)
                    placePoint(point, fraction);
                return areCrossing(points, a, b);
            };
            if (!areCrossingAt(1) || areCrossingAt(0)) // there is room by now, or the contour crosses itself
                continue;
            isWhole = false;
            float low = 0, high = 1;
            for (int i = 0; i < halvings; ++i)
                (areCrossingAt((low + high) / 2) ? high : low) = (low + high) / 2;
            for (const int corner :
                 std::set{cornerOf[a.from], cornerOf[a.to], cornerOf[b.from], cornerOf[b.to]})
                widths[corner] *= low;
        }
        for (size_t i = 0; i < points.size(); ++i)
            placePoint(int(i), 1);
    }
    std::copy(points.begin(), points.begin() + firstOfWall, inset.begin());
    std::copy(points.begin() + firstOfWall, points.end(), wall.begin());
}

// Returns false if the outer contour has fewer than three different points
static bool bevelContours(const vn_Profile &profile, const vn_Bevel &bevel, BevelContours *contours)
{
    for (const vn_Profile::Loop &loop : profile.loops) {
        const std::vector<Corner> corners = cornersOf(profile, loop);
        if (corners.empty()) {
            if (contours->wall.loops.empty())
                return false;
            continue; // such a hole is dropped
        }
        contours->wall.loops.push_back({int(contours->wall.points.size()), 0, true});
        contours->inset.loops.push_back({int(contours->inset.points.size()), 0, true});
        for (const Corner &corner : corners)
            addCorner(contours, corner, bevel);
    }
    if (bevel.top || bevel.bottom)
        keepCapsWhole(contours);
    return true;
}

// ---- Rings of vertices, from the bottom to the top

namespace
{
struct Ring {
    bool cap;        // true: the points of the inset, false: the points of the wall
    float out, rise; // place between inset (0) and wall (1), and the z part of the surface normal
    float z;
    bool smooth; // true: the normals come from the bevel, false: they are computed from the polygons
    int first;   // number of the first vertex
};
} // namespace

// If there isn't room for the bevels of both ends, they become flatter.
static float heightOf(const vn_Bevel &bevel, float depth)
{
    return bevel.top && bevel.bottom ? std::min(bevel.radius, depth / 2) : std::min(bevel.radius, depth);
}

static std::vector<Ring> ringsOf(const vn_Bevel &bevel, float depth, int steps)
{
    const float height = heightOf(bevel, depth);
    std::vector<Ring> rings;
    if (bevel.bottom) {
        rings.push_back({.cap = true, .out = 0, .rise = -1, .z = 0, .smooth = true, .first = 0});
        for (int k = 1; k <= bevel.steps; ++k) {
            const double angle = M_PI / 2 * k / bevel.steps;
            const float rise = k < bevel.steps ? -float(std::cos(angle)) : 0;
            rings.push_back({.cap = false,
                             .out = float(std::sin(angle)),
                             .rise = rise,
                             .z = height * (1 + rise),
                             .smooth = true,
                             .first = 0});
        }
    } else {
        rings.push_back({.cap = false, .out = 1, .rise = 0, .z = 0, .smooth = false, .first = 0});
    }

    const float from = bevel.bottom ? height : 0, to = bevel.top ? depth - height : depth;
    for (int k = 1; k < steps; ++k)
        rings.push_back({.cap = false,
                         .out = 1,
                         .rise = 0,
                         .z = from + float(k) * (to - from) / float(steps),
                         .smooth = bevel.bottom,
                         .first = 0});

    if (bevel.top) {
        for (int k = 0; k < bevel.steps; ++k) {
            const double angle = M_PI / 2 * k / bevel.steps;
            const float rise = float(std::sin(angle));
            rings.push_back({.cap = false,
                             .out = float(std::cos(angle)),
                             .rise = rise,
                             .z = depth + height * (rise - 1),
                             .smooth = true,
                             .first = 0});
        }
        rings.push_back({.cap = true, .out = 0, .rise = 1, .z = depth, .smooth = true, .first = 0});
    } else {
        rings.push_back({.cap = false, .out = 1, .rise = 0, .z = depth, .smooth = false, .first = 0});
    }
    return rings;
}

// Places the vertices and returns the normals that follow from the bevel
static std::vector<VN_Vector> placeRings(const BevelContours &contours, const std::vector<Ring> &rings,
                                         float radius, VN_Mesh *mesh)
{
    std::vector<VN_Vector> normals;
    normals.reserve(mesh->nbVertices);
    VN_Vertex *vertex = mesh->vertices;
    for (const Ring &ring : rings) {
        const int count = int(ring.cap ? contours.inset.points.size() : contours.wall.points.size());
        for (int i = 0; i < count; ++i, ++vertex) {
            const VN_Vector inset = contours.inset.points[ring.cap ? i : contours.insetOf[i]];
            const VN_Vector arm = ring.cap ? VN_Vector{} : ring.out * (contours.wall.points[i] - inset);
            vertex->position = inset + arm + VN_Vector{0, 0, ring.z};
            normals.push_back(unit({arm.x, arm.y, ring.cap ? ring.rise : ring.rise * radius}));
            if (!ring.smooth)
                vertex->flags |= VN_VERTEX_MARKED;
        }
    }
    return normals;
}

// Makes a quadrilateral between two rings, or a triangle if both points lead to the same point of a cap
static void makeBandPolygon(const BevelContours &contours, const Ring &lower, const Ring &upper, int from,
                            int to, VN_Polygon *polygon)
{
    const auto vertexOf = [&](const Ring &ring, int i) {
        return ring.first + (ring.cap ? contours.insetOf[i] : i);
    };
    const int a = vertexOf(lower, from), b = vertexOf(lower, to), c = vertexOf(upper, to),
              d = vertexOf(upper, from);
    if (a == b)
        VN_polygonInitialize(polygon, 3, d, a, c);
    else if (c == d)
        VN_polygonInitialize(polygon, 3, a, b, c);
    else
        VN_polygonInitialize(polygon, 4, d, a, b, c);
}

static void makePolygons(const BevelContours &contours, const std::vector<Ring> &rings, VN_Mesh *mesh)
{
    const auto makeEnd = [&](const Ring &ring, bool reversed, VN_Polygon *polygon) {
        vn_makeCap(polygon, ring.cap ? contours.inset : contours.wall, reversed,
                   [&](int point) { return ring.first + point; });
    };
    VN_Polygon *polygon = mesh->polygons;
    makeEnd(rings.front(), VN_CAP_REVERSED, polygon++);
    for (size_t i = 1; i < rings.size(); ++i) {
        vn_throwIfStopped();
        for (const vn_Profile::Loop &loop : contours.wall.loops)
            vn_eachEdge(loop, [&](int from, int to) {
                makeBandPolygon(contours, rings[i - 1], rings[i], from, to, polygon++);
            });
    }
    makeEnd(rings.back(), VN_CAP_LIKE_PROFILE, polygon);
}

// Without rounded corners, each polygon of the sides is shaded flat around the contour and bends only towards the caps.
static void sharpenSides(const std::vector<Ring> &rings, int around, VN_Mesh *mesh)
{
    for (int i = 1; i < mesh->nbPolygons - 1; ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        const VN_Vector facing = unit({polygon.normal.x, polygon.normal.y, 0});
        for (int k = 0; k < polygon.nbNodes; ++k) {
            VN_Node &node = polygon.nodes[k];
            const size_t strip = size_t(i - 1) / around;
            const Ring &ring = rings[node.vertex >= rings[strip + 1].first ? strip + 1 : strip];
            const VN_Vector n = node.normal;
            if (ring.cap) // also if it has no area, as on a thin stroke
                node.normal = {0, 0, ring.rise};
            else
                node.normal = ring.smooth ? std::hypot(n.x, n.y) * facing + VN_Vector{0, 0, n.z} : facing;
        }
    }
}

static void markVerticalEdges(int around, VN_Mesh *mesh)
{
    for (int i = 1; i <= mesh->nbEdges; ++i)
        if (VN_Edge &edge = vn_meshEdge(mesh, i); std::abs(edge.vertex1 - edge.vertex2) == around)
            edge.flags |= VN_EDGE_HARD;
}

static void shade(const std::vector<Ring> &rings, const std::vector<VN_Vector> &normals,
                  const vn_Bevel &bevel, VN_Mesh *mesh)
{
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            if (VN_Node &node = mesh->polygons[i].nodes[k]; node.vertex >= 0)
                node.normal = normals[node.vertex];
    VN_meshUpdateNodes(mesh, VN_KEEP_CORNER_NORMALS);
    if (!bevel.top || !bevel.bottom)
        VN_meshComputesVertexNormal(mesh, VN_MESH_MARKED);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].flags &= uint16_t(~VN_VERTEX_MARKED);

    if (!bevel.side && (bevel.top || bevel.bottom)) {
        const int around = rings[1].first - rings[0].first;
        sharpenSides(rings, around, mesh);
        markVerticalEdges(around, mesh);
    }
}

VN_Mesh *vn_extrudeBevelled(vn_Profile profile, int axis, float depth, int steps, vn_Bevel bevel,
                            bool *tooMany)
{
    if (!profile.closed())
        return nullptr;

    // The solid is built along Z and then turned. A negative depth is built from the other end.
    float toZ[4][4], fromZ[4][4];
    VN_matrixCopy(VN_identite, toZ);
    if (axis != VN_EXTRUDE_Z)
        VN_matrixZAlign(axis == VN_EXTRUDE_X ? &VN_xAxis : &VN_yAxis, toZ);
    VN_matrixTranspose(toZ, fromZ);
    VN_vectorMultiplyMatrix(profile.points.data(), toZ, profile.points.data(), int(profile.points.size()));
    if (depth < 0) {
        for (VN_Vector &point : profile.points)
            point.z += depth;
        std::swap(bevel.top, bevel.bottom);
        depth = -depth;
    }

    // A request for millions of steps is refused before anything is computed.
    const int64_t strips = int64_t(steps) + int64_t(bevel.steps) * (bevel.top + bevel.bottom);
    *tooMany = countWallPoints(profile, bevel) > (vn_mostPolygonsOfSolid() - 2) / strips;
    BevelContours contours;
    if (*tooMany || !bevelContours(profile, bevel, &contours))
        return nullptr;
    std::vector<Ring> rings = ringsOf(bevel, depth, steps);
    int64_t vertices = 0;
    for (Ring &ring : rings) {
        ring.first = int(vertices);
        vertices += int64_t((ring.cap ? contours.inset : contours.wall).points.size());
    }
    vn_MeshPtr mesh =
        vn_newMesh(vertices, int64_t(rings.size() - 1) * contours.wall.points.size() + 2, tooMany);
    if (!mesh)
        return nullptr;

    const std::vector<VN_Vector> normals = placeRings(contours, rings, bevel.radius, mesh.get());
    makePolygons(contours, rings, mesh.get());
    shade(rings, normals, bevel, mesh.get());
    VN_meshTransform(mesh.get(), fromZ, fromZ);
    VN_meshInitVertexColors(mesh.get());
    return mesh.release();
}
