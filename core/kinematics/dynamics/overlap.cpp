#include "core/kinematics/dynamics/overlap.h"

#include <algorithm>

#include "core/geometry/boolean.h"
#include "core/kinematics/dynamics/contact_axes.h"
#include "core/kinematics/dynamics/polygon.h"
#include "core/model/placement.h"
#include "core/system/matrix.h"

using Places = std::vector<VN_Vector>;

// Replaces `corners` by those of the loop that starts at a corner: the outline of the polygon, or a hole.
static void readLoop(const VN_Mesh &mesh, const VN_Polygon &polygon, int first, Places &corners)
{
    corners.clear();
    for (int node = first; node < polygon.nbNodes && polygon.nodes[node].vertex >= 0; ++node)
        corners.push_back(mesh.vertices[polygon.nodes[node].vertex].position);
}

// The normal of a polygon, as long as twice its area
static VN_Vector areaOf(const Places &corners)
{
    VN_Vector area = {};
    for (size_t i = 2; i < corners.size(); ++i)
        area += cross(corners[i - 1] - corners[0], corners[i] - corners[0]);
    return area;
}

// Whether a polygon has no holes and no notches
static bool isConvex(const VN_Mesh &mesh, const VN_Polygon &polygon, Places &corners)
{
    readLoop(mesh, polygon, /*first=*/0, corners);
    const size_t count = corners.size();
    const VN_Vector area = areaOf(corners);
    for (size_t i = 0; i < count; ++i) {
        const VN_Vector corner = corners[(i + 1) % count];
        if (dot(cross(corner - corners[i], corners[(i + 2) % count] - corner), area) < 0)
            return false;
    }
    return int(count) == polygon.nbNodes;
}

vn_ContactShape vn_surfaceShape(VN_Mesh *mesh)
{
    Places corners;
    const auto isNotched = [&](const VN_Polygon &each) { return !isConvex(*mesh, each, corners); };
    if (mesh && std::any_of(mesh->polygons, mesh->polygons + mesh->nbPolygons, isNotched))
        VN_meshTriangulate(mesh); // clipping and crossing lines would also find points in the notches
    return {vn_MeshPtr(mesh)};
}

bool vn_placeBetween(const vn_PlacedShape &from, const vn_PlacedShape &to, float matrix[4][4])
{
    float back[4][4];
    if (!vn_placementInverse(to.matrix, back))
        return false;
    VN_matrixMultiply(from.matrix, back, matrix);
    return true;
}

// Adds a corner unless it is there, from this index on. Two polygons share each point at which an edge is cut.
static void addCorner(VN_Vector position, size_t first, float tolerance, Places &corners)
{
    const auto isThere = [=](VN_Vector other) { return length(other - position) <= tolerance; };
    if (std::none_of(corners.begin() + long(first), corners.end(), isThere))
        corners.push_back(position);
}

// ---- Convex obstacles: the surface is clipped by their sides

vn_ContactShape vn_convexShape(VN_Mesh *mesh)
{
    vn_ContactShape shape = {vn_MeshPtr(mesh)};
    Places corners;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        readLoop(*mesh, mesh->polygons[i], /*first=*/0, corners);
        shape.sides.push_back({vn_meanOf(corners), areaOf(corners)});
    }
    return shape;
}

// The part of a surface behind all sides, which are in its axes
static vn_Overlap clip(const VN_Mesh &mesh, std::vector<vn_Side> sides, float tolerance)
{
    const auto depthOf = [](VN_Vector point, const vn_Side &side) {
        return dot(side.point - point, side.normal);
    };
    // Begins with a side that separates many vertices from the obstacle.
    std::iter_swap(sides.begin(), std::ranges::min_element(sides, {}, [&](const vn_Side &side) {
                       return depthOf(mesh.vertices[0].position, side);
                   }));

    vn_Overlap overlap;
    std::vector<int32_t> beyond; // for each vertex, the first side that it is in front of, or -1
    for (int i = 0; i < mesh.nbVertices; ++i) {
        const VN_Vector position = mesh.vertices[i].position;
        const auto side =
            std::ranges::find_if(sides, [&](const vn_Side &each) { return depthOf(position, each) < 0; });
        beyond.push_back(side == sides.end() ? -1 : int32_t(side - sides.begin()));
        if (side == sides.end())
            overlap.corners.push_back(position);
    }

    const size_t start = overlap.corners.size();
    Places uncut;
    for (int i = 0; i < mesh.nbPolygons; ++i)
        vn_eachLoop(mesh.polygons[i], [&, nodes = mesh.polygons[i].nodes](int first, int last) {
            const int32_t side = beyond[size_t(nodes[first].vertex)];
            const bool isCut = std::any_of(nodes + first, nodes + last + 1, [&](const VN_Node &node) {
                return beyond[size_t(node.vertex)] != side;
            });
            if (!isCut && side >= 0)
                return true;

            readLoop(mesh, mesh.polygons[i], first, uncut);
            Places inside = uncut;
            for (size_t k = 0; isCut && k < sides.size(); ++k)
                inside = vn_clipped(inside, [&](VN_Vector point) { return depthOf(point, sides[k]); });
            overlap.area += areaOf(inside);

            // Adds the points at which edges are cut. The others are among the vertices.
            for (size_t k = 0; isCut && k < inside.size(); ++k)
                if (std::ranges::none_of(uncut,
                                         [&](VN_Vector corner) { return length(corner - inside[k]) == 0; }))
                    addCorner(inside[k], start, tolerance, overlap.corners);
            return true;
        });
    return overlap;
}

// ---- Other obstacles: the overlap is found from the lines in which both surfaces cross each other

namespace
{
// The line in which two polygons cross, in the axes of the surface. Seen from outside the surface, the obstacle is to
// the left of it
struct Crossing {
    VN_Vector from, to, normal; // the normal is that of the obstacle
};

// The part of a line that is inside a polygon. The line is that in which the planes of two polygons cross
struct Stretch {
    VN_Vector from = {}, to = {};
    float first = INFINITY, last = -INFINITY; // places of both ends along the line, from `origin`

    Stretch(const Places &corners, VN_Vector line, VN_Vector origin, VN_Vector otherNormal,
            VN_Vector otherCorner)
    {
        for (size_t i = 0; i < corners.size(); ++i) {
            const VN_Vector a = corners[i], b = corners[(i + 1) % corners.size()];
            const float height = dot(a - otherCorner, otherNormal), next = dot(b - otherCorner, otherNormal);
            if ((height > 0) == (next > 0))
                continue;
            const VN_Vector point = a + (b - a) * (height / (height - next));
            const float place = dot(line, point - origin);
            if (place < first) {
                first = place;
                from = point;
            }
            if (place > last) {
                last = place;
                to = point;
            }
        }
    }
};
} // namespace

// Whether a polygon without holes is flat, except for rounding
static bool isFlat(const VN_Mesh &mesh, const VN_Polygon &polygon, Places &corners)
{
    readLoop(mesh, polygon, /*first=*/0, corners);
    const VN_Vector area = areaOf(corners);
    return std::ranges::all_of(corners, [&](VN_Vector corner) {
        const VN_Vector offset = corner - corners[0];
        return fabsf(dot(offset, area)) <= 1e-4f * length(offset) * length(area);
    });
}

// Prepares a shape for the following functions and for boolean operations.
static void prepare(vn_ContactShape &shape)
{
    if (shape.boxes)
        return;
    VN_Mesh &mesh = *shape.mesh;
    Places corners;
    // Flat polygons stay whole: the points at which diagonals are cut would shift the middle of a contact.
    if (!std::all_of(mesh.polygons, mesh.polygons + mesh.nbPolygons,
                     [&](const VN_Polygon &each) { return isFlat(mesh, each, corners); }))
        VN_meshTriangulate(&mesh);
    shape.boxes = std::make_unique<vn_PolygonBoxes>(&mesh);
    VN_Vector sum = {};
    float total = 0;
    for (int i = 0; i < mesh.nbPolygons; ++i) {
        readLoop(mesh, mesh.polygons[i], /*first=*/0, corners);
        vn_Facet facet = {vn_meanOf(corners), 0, areaOf(corners)};
        sum += facet.normal;
        total += length(facet.normal);
        for (const VN_Vector &corner : corners)
            facet.radius = fmaxf(facet.radius, length(corner - facet.centre));
        const float area = length(facet.normal);
        const bool isReliable = area > 0.01f * facet.radius * facet.radius;
        facet.normal = isReliable ? facet.normal * (1 / area) : VN_Vector{};
        shape.facets.push_back(facet);
        shape.largest = fmaxf(shape.largest, facet.radius);
        shape.size = fmaxf(shape.size, length(facet.centre) + facet.radius);
    }
    shape.isOpen = length(sum) > 0.001f * total;

    // The inside of a surface of revolution is outside if its outline was drawn from top to bottom.
    float volume, area;
    VN_meshComputesVolumeSurface(&mesh, &volume, &area);
    shape.wasInsideOut = !shape.isOpen && volume < 0;
    if (shape.wasInsideOut) {
        vn_meshInverse(&mesh);
        for (vn_Facet &facet : shape.facets)
            facet.normal = -facet.normal;
    }
}

// The greatest factor by which a matrix lengthens vectors, or somewhat more if its axes aren't perpendicular
static float stretchOf(const float matrix[4][4])
{
    float most = 0;
    for (int row = 0; row < 3; ++row) {
        float sum = 0;
        for (int other = 0; other < 3; ++other)
            sum += fabsf(matrix[row][0] * matrix[other][0] + matrix[row][1] * matrix[other][1] +
                         matrix[row][2] * matrix[other][2]);
        most = fmaxf(most, sum);
    }
    return sqrtf(most);
}

// Finds all pairs of polygons that cross. isRoom: the obstacle is solid outside of its surface. into: matrix to the
// axes of the obstacle, out: its inverse. isCut: set for each polygon of the surface
static std::vector<Crossing> findCrossings(const vn_ContactShape &surface, const vn_ContactShape &obstacle,
                                           bool isRoom, const float into[4][4], const float out[4][4],
                                           std::vector<bool> &isCut)
{
    const float stretch = stretchOf(into);
    // Normals of the obstacle have to point out of the solid. A mirroring matrix turns them round, and so does a room.
    const float side = (VN_matrixDeterminant3(out) < 0) != isRoom ? -1 : 1;

    // The obstacle grows a little, since polygons in one plane don't cross: those of two blocks side by side.
    float grown[4][4];
    VN_matrixCopy(out, grown);
    for (auto &row : grown)
        for (int column = 0; column < 3; ++column)
            row[column] *= 1.00003f;

    const float margin = 1e-4f * stretch * surface.size; // covers this growth, and rounding

    // The polygons that may reach the box around the obstacle, in their order
    std::vector<int32_t> near;
    surface.boxes->eachIn(
        [&](VN_Vector centre, float radius) {
            VN_vectorMultiplyMatrix(&centre, into, &centre, 1);
            return obstacle.boxes->distanceTo(centre) <= 1.1f * stretch * (radius + surface.largest) + margin;
        },
        [&](int32_t polygon) { near.push_back(polygon); });
    std::ranges::sort(near);

    std::vector<Crossing> crossings;
    Places surfaceCorners, obstacleCorners;
    VN_Vector normal = {}; // of the surface's polygon
    for (const int32_t i : near) {
        const vn_Facet &facet = surface.facets[size_t(i)];
        VN_Vector centre;
        VN_vectorMultiplyMatrix(&facet.centre, into, &centre, 1);
        const float radius = stretch * facet.radius, reach = 1.1f * radius + margin;
        VN_Vector facing = vn_turned<4>(out, facet.normal);
        facing = facing * (1 / fmaxf(length(facing), 1e-30f));
        surfaceCorners.clear();
        const auto tryPolygon = [&](int32_t polygon) {
            // Most neighbours are apart, or on one side of each other's planes: a polygon reaches as far from a plane
            // as its radius times the sine of the angle between both.
            const vn_Facet &other = obstacle.facets[size_t(polygon)];
            const VN_Vector offset = centre - other.centre;
            const float cosine = dot(facing, other.normal),
                        sine = sqrtf(fmaxf(1 - cosine * cosine, 0)) + 0.1f;
            if (fabsf(dot(offset, other.normal)) > radius * sine + margin ||
                fabsf(dot(offset, facing)) > other.radius * sine + margin ||
                length(offset) > reach + other.radius)
                return;
            if (surfaceCorners.empty()) {
                readLoop(*surface.mesh, surface.mesh->polygons[i], /*first=*/0, surfaceCorners);
                normal = areaOf(surfaceCorners);
            }
            readLoop(*obstacle.mesh, obstacle.mesh->polygons[polygon], /*first=*/0, obstacleCorners);
            if (surfaceCorners.size() < 3 || obstacleCorners.size() < 3)
                return;
            VN_vectorMultiplyMatrix(obstacleCorners.data(), grown, obstacleCorners.data(),
                                    int(obstacleCorners.size()));
            const VN_Vector obstacleNormal = areaOf(obstacleCorners) * side,
                            line = cross(normal, obstacleNormal);
            const Stretch a(surfaceCorners, line, surfaceCorners[0], obstacleNormal, obstacleCorners[0]),
                b(obstacleCorners, line, surfaceCorners[0], normal, surfaceCorners[0]);
            if (fmaxf(a.first, b.first) >= fminf(a.last, b.last))
                return;
            isCut[size_t(i)] = true;
            crossings.push_back({a.first > b.first ? a.from : b.from, a.last < b.last ? a.to : b.to,
                                 obstacleNormal * (1 / length(obstacleNormal))});
        };
        obstacle.boxes->eachNear(
            centre, [&] { return reach; }, tryPolygon);
    }
    return crossings;
}

// Returns the normal of the nearest polygon if the point is behind it, else 0. The nearest polygon is that with the
// nearest box or, of several, with the farthest plane.
static VN_Vector normalAbove(VN_Vector point, const vn_ContactShape &shape)
{
    Places corners;
    VN_Vector normal = {};
    float least = INFINITY, height = 0;
    shape.boxes->eachNear(
        point, [&] { return least; },
        [&](int32_t number) {
            const VN_Polygon &polygon = shape.mesh->polygons[number];
            readLoop(*shape.mesh, polygon, /*first=*/0, corners);
            if (corners.empty())
                return;
            VN_Vector low = corners[0], high = corners[0];
            for (const VN_Vector &corner : corners) {
                low = vn_leastOf(low, corner);
                high = vn_greatestOf(high, corner);
            }
            const float distance = length(vn_greatestOf(vn_greatestOf(low - point, point - high), {})),
                        above = dot(point - corners[0], polygon.normal);
            if (distance < least || (distance == least && fabsf(above) > fabsf(height))) {
                least = distance;
                height = above;
                normal = polygon.normal;
            }
        });
    return height < 0 ? normal : VN_Vector{};
}

// Whether the middle of a surface is behind the obstacle's polygons
static bool isWithin(const VN_Mesh &mesh, const float into[4][4], const vn_ContactShape &obstacle)
{
    VN_Vector middle = {};
    for (int i = 0; i < mesh.nbVertices; ++i)
        middle += mesh.vertices[i].position * (1 / float(mesh.nbVertices));
    VN_vectorMultiplyMatrix(&middle, into, &middle, 1);
    return length(normalAbove(middle, obstacle)) > 0;
}

// Adds the vertices that are inside the obstacle. Those of cut polygons are on the side that the nearest crossing
// tells, all others on that of their neighbours. Rounding must not count as depth, or it would spread over the whole
// surface.
static void addInside(const VN_Mesh &mesh, const std::vector<Crossing> &crossings,
                      const std::vector<bool> &isCut, float tolerance, Places &corners)
{
    enum : uint8_t { UNKNOWN, INSIDE, OUTSIDE };
    std::vector<uint8_t> sides(size_t(mesh.nbVertices));
    const auto eachVertex = [&](int polygon, auto visit) {
        const VN_Polygon &each = mesh.polygons[polygon];
        for (const VN_Node *node = each.nodes; node != each.nodes + each.nbNodes; ++node)
            if (node->vertex >= 0)
                visit(node->vertex, sides[size_t(node->vertex)]);
    };
    for (int i = 0; i < mesh.nbPolygons; ++i)
        if (isCut[size_t(i)])
            eachVertex(i, [&](int vertex, uint8_t &side) {
                if (side != UNKNOWN)
                    return;
                const VN_Vector position = mesh.vertices[vertex].position;
                const auto distance = [=](const Crossing &each) {
                    return length((each.from + each.to) * 0.5f - position);
                };
                const Crossing &nearest = *std::ranges::min_element(crossings, {}, distance);
                side = dot(position - nearest.from, nearest.normal) < -tolerance ? INSIDE : OUTSIDE;
            });

    for (bool grows = true; grows;) {
        grows = false;
        for (int i = 0; i < mesh.nbPolygons; ++i) {
            bool isInside = false;
            eachVertex(i, [&](int, uint8_t side) { isInside |= side == INSIDE; });
            if (isInside && !isCut[size_t(i)])
                eachVertex(i, [&](int, uint8_t &side) {
                    if (side != UNKNOWN)
                        return;
                    side = INSIDE;
                    grows = true;
                });
        }
    }
    for (int i = 0; i < mesh.nbVertices; ++i)
        if (sides[size_t(i)] == INSIDE)
            corners.push_back(mesh.vertices[i].position);
}

vn_Overlap vn_intersect(const vn_PlacedShape &surface, const vn_PlacedShape &obstacle)
{
    vn_Overlap overlap;
    VN_BoolSetup setup = {};
    setup.operation = VN_BOOLEAN_INTERSECTION;
    setup.resultMode = VN_BOOLEAN_FIRST_ONLY;
    if (!vn_placeBetween(obstacle, surface, setup.matrix))
        return overlap;
    VN_matrixTransposeInverse(setup.matrix, setup.normalMatrix);
    prepare(*surface.shape);
    prepare(*obstacle.shape);
    VN_Mesh *common = nullptr, *unused = nullptr;
    const vn_SilenceMeshFaults untold;
    VN_computeBoolean(&setup, surface.shape->mesh.get(), obstacle.shape->mesh.get(), &common, &unused);

    for (int i = 0; common && i < common->nbVertices; ++i)
        overlap.corners.push_back(common->vertices[i].position);
    Places corners;
    for (int i = 0; common && i < common->nbPolygons; ++i)
        vn_eachLoop(common->polygons[i], [&](int first, int) {
            readLoop(*common, common->polygons[i], first, corners);
            overlap.area += areaOf(corners);
            return true;
        });
    VN_meshDispose(&common);
    VN_meshDispose(&unused);
    return overlap;
}

vn_Overlap vn_overlapOf(const vn_PlacedShape &surface, const vn_PlacedShape &obstacle, float tolerance)
{
    float into[4][4], out[4][4]; // to the axes of the obstacle, and back
    const VN_Mesh *mesh = surface.shape->mesh.get();
    if (!mesh || mesh->nbVertices == 0 || !vn_placeBetween(surface, obstacle, into) ||
        !vn_placeBetween(obstacle, surface, out))
        return {};

    vn_ContactShape &shape = *obstacle.shape;
    if (std::vector<vn_Side> sides = shape.sides; !sides.empty()) {
        for (vn_Side &side : sides) {
            const VN_Vector normal = vn_turned<4>(into, side.normal);
            side.normal = normal * (1 / length(normal));
            VN_vectorMultiplyMatrix(&side.point, out, &side.point, 1);
        }
        return clip(*mesh, std::move(sides), tolerance);
    }
    if (!shape.mesh)
        return {};
    prepare(*surface.shape);
    prepare(*obstacle.shape);
    // A box that the user has turned inside out is a room for what is within it.
    const bool isRoom = shape.wasInsideOut && isWithin(*mesh, into, shape);
    std::vector<bool> isCut(size_t(mesh->nbPolygons));
    const std::vector<Crossing> crossings = findCrossings(*surface.shape, shape, isRoom, into, out, isCut);
    if (crossings.empty() && isRoom)
        return {};
    if (crossings.empty()) {
        VN_Vector vertex = mesh->vertices[0].position;
        VN_vectorMultiplyMatrix(&vertex, into, &vertex, 1);
        const VN_Vector normal = normalAbove(vertex, shape);
        if (length(normal) == 0)
            return {};
        vn_Overlap overlap = vn_intersect(surface, obstacle);
        if (surface.shape->isOpen)
            overlap.area = -vn_turned<4>(into, normal);
        return overlap;
    }

    vn_Overlap overlap;
    for (const Crossing &each : crossings) { // the border of a closed surface determines its area
        const VN_Vector origin = crossings[0].from;
        overlap.area += surface.shape->isOpen ? each.normal * -length(each.to - each.from)
                                              : cross(each.from - origin, each.to - origin);
        for (const VN_Vector &end : {each.from, each.to})
            addCorner(end, /*first=*/0, tolerance, overlap.corners);
    }
    addInside(*mesh, crossings, isCut, tolerance, overlap.corners);
    return overlap;
}
