// Contacts by what the meshes of a body and an obstacle have in common.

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

// One side of an intersection
struct Operand {
    VN_Mesh *mesh;
    float place[4][4]; // into the world
};

struct Converted {
    OwnedMesh mesh;
    int frame = -1; // in which it was made
};
} // namespace

// Each thread has meshes of its own: booleans may note things in them. Those of models are good for a frame.
static thread_local OwnedMesh unitBall, unitBox, plane;
static thread_local std::unordered_map<const __VN_Model *, Converted> convertedMeshes;
static std::atomic<int> currentFrame;

void vn_dynaMeshesForget()
{
    ++currentFrame;
    convertedMeshes.clear();
}

static VN_Mesh *surfaceOf(__VN_Model *model)
{
    Converted &known = convertedMeshes[model];
    const int frame = currentFrame;
    if (known.frame != frame) {
        known.frame = frame;
        known.mesh.reset(VN_modelConvertToMesh(model));
        if (known.mesh && !VN_meshPlanar(known.mesh.get()))
            VN_meshTriangulate(known.mesh.get(), 1);
    }
    return known.mesh.get();
}

// ---- What stands for a model

static Operand surface(__VN_Model *model)
{
    Operand operand = {surfaceOf(model), {}};
    VN_matrixCopy(model->gmat, operand.place);
    return operand;
}

// The axes of the model, each as long as `scaling` says, from a point in them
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

// A flat box has no inside: it gets some.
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

// An ellipsoid about the origin, as far as the box goes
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

// At the top of its box
static Operand planeOf(const __VN_Model *model)
{
    if (!plane)
        plane.reset(VN_meshGrid(1, 1, 10000, 10000));
    Operand operand = {plane.get(), {}};
    const float top = fmaxf(model->bmin.y * model->gscl.y, model->bmax.y * model->gscl.y);
    placeIn(model, {1, 1, 1}, {0, top, 0}, operand.place);
    return operand;
}

// ---- Where they meet

// 0: `to` is pressed to nothing
static int placeBetween(const Operand &from, const Operand &to, float place[4][4])
{
    float back[4][4];
    if (!vn_placementInverse(to.place, back))
        return 0;
    VN_matrixMultiply(from.place, back, place);
    return 1;
}

// Two boxes, by the axes that could separate them: those of their faces, and those across an edge of each. Where they are least
// inside each other lies the way out of b. False: they are apart. What only grazes the other is beside it, too: such slivers are
// no work for a boolean
static bool findWayOut(const Operand &a, const Operand &b, VN_Vector *out)
{
    const auto rowOf = [](const Operand &box, int row) {
        return VN_Vector{box.place[row][0], box.place[row][1], box.place[row][2]};
    };
    const VN_Vector way = rowOf(a, 3) - rowOf(b, 3);
    float least = INFINITY;
    const auto separates = [&](VN_Vector axis, float share) {
        float reach = 0;
        for (int row = 0; row < 3; ++row)
            reach += fabsf(dot(rowOf(a, row), axis)) + fabsf(dot(rowOf(b, row), axis));
        const float apart = dot(way, axis), size = length(axis), depth = (0.5f * reach - fabsf(apart)) / size;
        if (depth < least * share) {
            least = depth;
            *out = axis * ((apart < 0 ? -1 : 1) / size);
        }
        return fabsf(apart) > 0.5f * reach * 0.9999f;
    };

    // Bodies come to rest on the faces of b. Where another axis is only a little shorter, the two would change for good.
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

static OwnedMesh intersect(const Operand &first, const Operand &second, VN_BooleanResult keep)
{
    VN_BoolSetup setup = {};
    setup.operation = VN_BOOLEAN_INTERSECTION;
    setup.resultMode = keep;
    VN_Mesh *common = nullptr, *unused = nullptr;
    if (!first.mesh || !second.mesh || !placeBetween(second, first, setup.matrix))
        return nullptr;
    VN_matrixTransposeInverse(setup.matrix, setup.normalMatrix);
    vn_meshIsTemporary = true;
    VN_computeBoolean(&setup, first.mesh, second.mesh, &common, &unused);
    vn_meshIsTemporary = false;
    VN_meshDispose(&unused);
    return OwnedMesh(common);
}

static VN_Vector toObstacle(VN_Vector point, const float place[4][4], const __VN_Model *obstacle)
{
    VN_vectorMultiplyMatrix(&point, place, &point, 1);
    return vn_pointInto(obstacle, point);
}

// Of all vertices, along the normal of the contact; frame null: in the axes of the plane that they were cut by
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

// The contact faces as the obstacle's own surface does there. What the obstacle holds of the body's surface has the opposite
// area, since both together close a volume.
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

int vn_dynaMeshIntersectionContact(__VN_Model *shape, __VN_Model *body, __VN_Model *obstacle, int contactKind,
                                   int addPoint, VN_SurfOfContact *record)
{
    __VN_Model *part = shape ? shape : body;
    const int kind = record->obstacleKind;
    const bool asBox = !shape || contactKind == VN_CONTACTKIND_BOX;
    const Operand own =
        asBox && (kind == VN_OBSTACLE_PLANE || kind == VN_OBSTACLE_BOX) ? boxOf(part) : surface(part);
    const Operand other = kind == VN_OBSTACLE_SPHERE  ? ballOf(obstacle)
                          : kind == VN_OBSTACLE_PLANE ? planeOf(obstacle)
                          : kind == VN_OBSTACLE_BOX   ? boxOf(obstacle)
                                                      : surface(obstacle);

    vn_BoxMeeting &cut = record->lastCut;
    const bool areBoxes = own.mesh == unitBox.get() && other.mesh == unitBox.get();
    if (areBoxes) {
        float place[4][4];
        VN_Vector out = {};
        if (!findWayOut(own, other, &out) || !placeBetween(other, own, place))
            return 0;
        vn_dynaFaceContact(vn_directionInto(obstacle, out), record);
        if (cut.part == part && isSamePlace(place, cut.place)) {
            if (cut.touches && addPoint)
                vn_dynaContactAddPoint(cut.point, part->phyProps ? part : body, record);
            record->depth = cut.depth;
            return cut.touches;
        }
        cut = {part, {}, 0, {}, 0};
        VN_matrixCopy(place, cut.place);
    }

    // Always what the obstacle holds of the body's surface, in the axes of the first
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

    // On a surface the deepest points count. A box or a sphere is no surface to stand on: there it is their mean.
    if (onPlane || kind == VN_OBSTACLE_GEOMETRY) {
        for (int i = 0; i < common->nbVertices; ++i)
            if (double(heights[i] - *lowest) < 0.1)
                add(common->vertices[i].position);
        return 1;
    }
    VN_Vector sum = {};
    for (int i = 0; i < common->nbVertices; ++i)
        sum += common->vertices[i].position;
    add(sum * float(1.0 / common->nbVertices));
    if (areBoxes && record->nbPoints > 0) {
        cut.touches = 1;
        cut.point = record->points[record->nbPoints - 1];
        cut.depth = record->depth;
    }
    return 1;
}
