// Contacts computed from the intersection of the meshes of a body and an obstacle.

#include <algorithm>
#include <atomic>
#include <memory>
#include <unordered_map>

#include "core/construction/model_mesh.h"
#include "core/database/reldata.h"
#include "core/geometry/boolean.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/kinematics/dynamics/contact_axes.h"
#include "core/model/placement.h"
#include "core/model/scaling.h"

namespace
{
struct MeshDelete {
    void operator()(VN_Mesh *mesh) const { VN_meshDispose(&mesh); }
};
using OwnedMesh = std::unique_ptr<VN_Mesh, MeshDelete>;

// One of the two meshes
struct Operand {
    VN_Mesh *mesh;
    float place[4][4]; // matrix to the world
};

struct ConvertedMesh {
    OwnedMesh mesh;
    int frame = -1; // the frame for which it was made
};
} // namespace

// Each thread has its own meshes, since boolean operations may change caches in them. Meshes of models are valid for
// one frame.
static thread_local OwnedMesh unitBall, unitBox, plane;
static thread_local std::unordered_map<const __VN_Model *, ConvertedMesh> convertedMeshes;
static std::atomic<int> currentFrame;

void vn_dynaMeshesForget()
{
    ++currentFrame;
    convertedMeshes.clear();
}

static VN_Mesh *surfaceOf(__VN_Model *model)
{
    ConvertedMesh &known = convertedMeshes[model];
    const int frame = currentFrame;
    if (known.frame != frame) {
        known.frame = frame;
        known.mesh.reset(VN_modelConvertToMesh(model));
        if (known.mesh && !VN_meshPlanar(known.mesh.get()))
            VN_meshTriangulate(known.mesh.get(), 1);
    }
    return known.mesh.get();
}

// ---- Shapes that represent models

static Operand surface(__VN_Model *model)
{
    Operand operand = {surfaceOf(model), {}};
    VN_matrixCopy(model->gmat, operand.place);
    return operand;
}

// A matrix from the axes of the model. scaling: length of each axis, origin: in the model's axes
static void placeIn(const __VN_Model *model, VN_Vector scaling, VN_Vector origin, float place[4][4])
{
    const VN_Vector at = vn_pointOutOf(model, origin);
    VN_matrixCopy(model->grot, place);
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j)
            place[i][j] *= (&scaling.x)[i];
        place[3][i] = (&at.x)[i];
    }
}

// Gives a flat box some thickness, since it needs an inside.
static Operand boxOf(const __VN_Model *model)
{
    if (!unitBox)
        unitBox.reset(VN_meshCube({0.5f, 0.5f, 0.5f}, {-0.5f, -0.5f, -0.5f}));
    Operand operand = {unitBox.get(), {}};
    VN_Vector size = vn_scaleTimes(model->bmax - model->bmin, model->gscl);
    for (float *side : {&size.x, &size.y, &size.z})
        *side = fmaxf(fabsf(*side), 0.001f);
    placeIn(model, size, vn_scaleTimes((model->bmin + model->bmax) * 0.5f, model->gscl), operand.place);
    return operand;
}

// An ellipsoid about the origin that reaches as far as the box
static Operand ballOf(const __VN_Model *model)
{
    if (!unitBall)
        unitBall.reset(VN_meshSphere(1, 8, 8));
    Operand operand = {unitBall.get(), {}};
    const auto farther = [](float a, float b) { return fmaxf(fmaxf(fabsf(a), fabsf(b)), 0.001f); };
    const VN_Vector a = vn_scaleTimes(model->bmin, model->gscl), b = vn_scaleTimes(model->bmax, model->gscl);
    placeIn(model, {farther(a.x, b.x), farther(a.y, b.y), farther(a.z, b.z)}, {}, operand.place);
    return operand;
}

// A plane at the top of the model's box, below a part of a body. It is only a few times larger than the part, since
// boolean operations lose details that are much smaller than their operands
static Operand planeOf(const __VN_Model *model, const __VN_Model *part)
{
    if (!plane)
        plane.reset(VN_meshGrid(1, 1, 10, 10));
    Operand operand = {plane.get(), {}};
    const float top = fmaxf(model->bmin.y * model->gscl.y, model->bmax.y * model->gscl.y),
                size = vn_scaledRadius(part);
    const VN_Vector below = vn_pointInto(model, part->gtrs);
    placeIn(model, {size, 1, size}, {below.x, top, below.z}, operand.place);
    return operand;
}

// ---- Intersections

// 0: `to` is scaled to 0 along an axis
static int placeBetween(const Operand &from, const Operand &to, float place[4][4])
{
    float back[4][4];
    if (!vn_placementInverse(to.place, back))
        return 0;
    VN_matrixMultiply(from.place, back, place);
    return 1;
}

// Tests two boxes by the axes that could separate them: the normals of their faces, and the cross products of their
// edges. Returns the axis with the least penetration, pointing out of b, and its depth. False: they are apart, or
// hardly touch, since boolean operations have problems with thin slivers
static bool findWayOut(const Operand &a, const Operand &b, VN_Vector *out, float *depth)
{
    const auto rowOf = [](const Operand &box, int row) {
        return VN_Vector{box.place[row][0], box.place[row][1], box.place[row][2]};
    };
    const VN_Vector way = rowOf(a, 3) - rowOf(b, 3);
    *depth = INFINITY;
    const auto separates = [&](VN_Vector axis, float share) {
        float reach = 0;
        for (int row = 0; row < 3; ++row)
            reach += fabsf(dot(rowOf(a, row), axis)) + fabsf(dot(rowOf(b, row), axis));
        const float apart = dot(way, axis), size = length(axis),
                    common = (0.5f * reach - fabsf(apart)) / size;
        if (common < *depth * share) {
            *depth = common;
            *out = axis * ((apart < 0 ? -1 : 1) / size);
        }
        return fabsf(apart) > 0.5f * reach * 0.9999f;
    };

    // Prefers the faces of b, on which bodies come to rest. If penetrations are similar, the axis would otherwise keep
    // changing.
    constexpr float ofOwnFace = 0.7f, ofEdges = 0.6f;
    for (int i = 0; i < 3; ++i)
        if (separates(rowOf(b, i), 1))
            return false;
    for (int i = 0; i < 3; ++i)
        if (separates(rowOf(a, i), ofOwnFace))
            return false;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            const VN_Vector p = rowOf(a, i), q = rowOf(b, j), across = cross(p, q);
            const bool areParallel = length(across) < 0.001f * length(p) * length(q);
            if (!areParallel && separates(across, ofEdges))
                return false;
        }
    return true;
}

static bool isSamePlace(const float a[4][4], const float b[4][4])
{
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 3; ++j)
            if (fabsf(a[i][j] - b[i][j]) > 1e-5f)
                return false;
    return true;
}

// The part of a cube's edge that lies within the unit cube about the origin; from 0 to 1 along the edge
struct Inside {
    float from = 0, to = 1;

    Inside(VN_Vector start, VN_Vector way)
    {
        for (int axis = 0; axis < 3; ++axis) {
            const float at = (&start.x)[axis], by = (&way.x)[axis];
            const float a = (-0.5f - at) / by, b = (0.5f - at) / by; // `by` isn't 0, see areOblique
            from = fmaxf(from, fminf(a, b));
            to = fminf(to, fmaxf(a, b));
        }
    }
};

// Whether no edges of the two boxes are parallel or perpendicular.
static bool areOblique(const Operand &a, const Operand &b)
{
    for (const auto &p : {a.place[0], a.place[1], a.place[2]})
        for (const auto &q : {b.place[0], b.place[1], b.place[2]}) {
            const VN_Vector v = {p[0], p[1], p[2]}, w = {q[0], q[1], q[2]};
            if (length(cross(v, w)) < 0.005f * length(v) * length(w) ||
                fabsf(dot(v, w)) < 1e-5f * length(v) * length(w))
                return false;
        }
    return true;
}

// The corners of the part of `other`'s surface that is inside `box`, in the axes of `other`. Gives the same result as a
// boolean operation, but a hundred times faster, which matters for heaps of bodies.
static std::vector<VN_Vector> cornersWithin(const Operand &box, const Operand &other)
{
    std::vector<VN_Vector> corners;
    const auto add = [&](VN_Vector point) {
        const auto isThere = [=](VN_Vector corner) { return length(corner - point) < 1e-4f; };
        if (std::none_of(corners.begin(), corners.end(), isThere))
            corners.push_back(point);
    };
    float into[4][4], out[4][4]; // to the axes of `box`, and back
    if (!placeBetween(other, box, into) || !placeBetween(box, other, out))
        return corners;
    for (int edge = 0; edge < 12; ++edge) {
        const int axis = edge / 4;
        VN_Vector ends[2], within[2];
        for (int end = 0; end < 2; ++end) {
            (&ends[end].x)[axis] = float(end) - 0.5f;
            (&ends[end].x)[(axis + 1) % 3] = float(edge % 2) - 0.5f;
            (&ends[end].x)[(axis + 2) % 3] = float(edge / 2 % 2) - 0.5f;
        }

        VN_vectorMultiplyMatrix(ends, into, within, 2);
        const Inside own(within[0], within[1] - within[0]);
        if (own.from <= own.to)
            for (const float at : {own.from, own.to})
                add(ends[0] + (ends[1] - ends[0]) * at);

        VN_vectorMultiplyMatrix(ends, out, within, 2);
        const Inside others(within[0], within[1] - within[0]);
        if (others.from <= others.to)
            for (const float at : {others.from, others.to})
                if (at > 0 && at < 1) // the edge crosses the surface here; otherwise it ends inside
                    add(within[0] + (within[1] - within[0]) * at);
    }
    return corners;
}

static OwnedMesh intersect(const Operand &first, const Operand &second, VN_BooleanResult keep)
{
    VN_BoolSetup setup = {};
    setup.operation = VN_BOOLEAN_INTERSECTION;
    setup.resultMode = keep;
    VN_Mesh *common = nullptr, *unused = nullptr;
    if (!first.mesh || !second.mesh || !placeBetween(second, first, setup.matrix))
        return nullptr;
    VN_matrixTransposeInverse(setup.matrix, setup.normalMatrix);
    const vn_SilenceMeshFaults untold;
    VN_computeBoolean(&setup, first.mesh, second.mesh, &common, &unused);
    VN_meshDispose(&unused);
    return OwnedMesh(common);
}

static VN_Vector toObstacle(VN_Vector point, const float place[4][4], const __VN_Model *obstacle)
{
    VN_vectorMultiplyMatrix(&point, place, &point, 1);
    return vn_pointInto(obstacle, point);
}

// Heights of all vertices along the contact's normal; frame null: in the axes of the intersecting plane
static std::vector<float> heightsOf(const VN_Mesh &common, const float place[4][4],
                                    const __VN_Model *obstacle, const float (*frame)[4])
{
    std::vector<float> heights;
    for (int i = 0; i < common.nbVertices; ++i) {
        const VN_Vector position = common.vertices[i].position;
        heights.push_back(frame ? vn_turned<4>(frame, toObstacle(position, place, obstacle)).y : position.y);
    }
    return heights;
}

// Sets the contact's normal to the mean normal of the obstacle's surface there. It is found from the body's surface
// inside the obstacle, which has the opposite area, since both together enclose a volume.
static void faceSurface(const VN_Mesh &common, const float place[4][4], const __VN_Model *obstacle,
                        VN_SurfOfContact *record)
{
    VN_Vector area = {};
    for (int i = 0; i < common.nbPolygons; ++i) {
        const VN_Polygon &polygon = common.polygons[i];
        const auto corner = [&](int node) {
            return toObstacle(common.vertices[polygon.nodes[node].vertex].position, place, obstacle);
        };
        const VN_Vector origin = corner(0);
        for (int node = 1; node + 1 < polygon.nbNodes; ++node)
            area += cross(corner(node) - origin, corner(node + 1) - origin);
    }
    if (length(area) > 0)
        vn_dynaFaceContact(VN_matrixDeterminant3(place) < 0 ? area : -area, record);
}

static std::vector<VN_Vector> verticesOf(const OwnedMesh &mesh)
{
    std::vector<VN_Vector> places;
    for (int i = 0; mesh && i < mesh->nbVertices; ++i)
        places.push_back(mesh->vertices[i].position);
    return places;
}

static VN_Vector meanOf(const std::vector<VN_Vector> &places)
{
    VN_Vector sum = {};
    for (const VN_Vector &place : places)
        sum += place;
    return sum * float(1.0 / double(places.size()));
}

// Corners of the part of the surface of `own` that is inside `other`, in the axes of `own`
static std::vector<VN_Vector> commonCorners(const Operand &own, const Operand &other)
{
    if (areOblique(own, other))
        return cornersWithin(other, own);
    return verticesOf(intersect(own, other, VN_BOOLEAN_FIRST_ONLY));
}

// The contact point is the mean of these corners. It is cached as long as both bodies move in the same way.
static int meetBoxes(const Operand &own, const Operand &other, __VN_Model *part, __VN_Model *body,
                     const __VN_Model *obstacle, int addPoint, VN_SurfOfContact *record)
{
    float place[4][4];
    VN_Vector out = {};
    if (!findWayOut(own, other, &out, &record->depth) || !placeBetween(other, own, place))
        return 0;
    vn_dynaFaceContact(vn_directionInto(obstacle, out), record);

    vn_BoxMeeting &last = record->lastCut;
    if (last.part != part || !isSamePlace(place, last.place)) {
        last = {part, {}, 0, {}};
        VN_matrixCopy(place, last.place);
        const std::vector<VN_Vector> corners = commonCorners(own, other);
        if (!corners.empty()) {
            VN_Vector mean = meanOf(corners);
            VN_vectorMultiplyMatrix(&mean, own.place, &mean, 1);
            last.touches = 1;
            last.point = vn_pointInto(body, mean);
        }
    }
    if (last.touches && addPoint)
        vn_dynaContactAddPoint(last.point, part->phyProps ? part : body, record);
    return last.touches;
}

int vn_dynaMeshIntersectionContact(__VN_Model *shape, __VN_Model *body, __VN_Model *obstacle, int contactKind,
                                   int addPoint, VN_SurfOfContact *record)
{
    __VN_Model *part = shape ? shape : body;
    const int kind = record->obstacleKind;
    const bool asBox = !shape || contactKind == VN_CONTACTKIND_BOX;
    const Operand own =
        asBox && (kind == VN_OBSTACLE_PLANE || kind == VN_OBSTACLE_BOX) ? boxOf(part) : surface(part);
    const Operand other = kind == VN_OBSTACLE_SPHERE  ? ballOf(obstacle)
                          : kind == VN_OBSTACLE_PLANE ? planeOf(obstacle, part)
                          : kind == VN_OBSTACLE_BOX   ? boxOf(obstacle)
                                                      : surface(obstacle);

    if (own.mesh == unitBox.get() && other.mesh == unitBox.get())
        return meetBoxes(own, other, part, body, obstacle, addPoint, record);

    // The part of the body's surface that is inside the obstacle, in the axes of `first`
    const bool onPlane = kind == VN_OBSTACLE_PLANE;
    const Operand &first = onPlane ? other : own, &second = onPlane ? own : other;
    const OwnedMesh common =
        intersect(first, second, onPlane ? VN_BOOLEAN_SECOND_ONLY : VN_BOOLEAN_FIRST_ONLY);
    if (!common)
        return 0;
    if (!addPoint || common->nbVertices == 0)
        return 1;

    const auto add = [&](VN_Vector point) {
        VN_vectorMultiplyMatrix(&point, first.place, &point, 1);
        vn_dynaContactAddPoint(vn_pointInto(body, point), part->phyProps ? part : body, record);
    };
    if (kind == VN_OBSTACLE_GEOMETRY)
        faceSurface(*common, first.place, obstacle, record);
    const std::vector<float> heights =
        heightsOf(*common, first.place, obstacle, onPlane ? nullptr : record->frame);
    const auto [lowest, highest] = std::minmax_element(heights.begin(), heights.end());
    record->depth = onPlane ? -*lowest : *highest - *lowest;

    // On a surface, the deepest points support the body. With a box or a sphere, the contact is a single point in the
    // middle.
    if (onPlane || kind == VN_OBSTACLE_GEOMETRY) {
        for (int i = 0; i < common->nbVertices; ++i)
            if (double(heights[i] - *lowest) < 0.1)
                add(common->vertices[i].position);
        return 1;
    }
    add(meanOf(verticesOf(common)));
    return 1;
}
