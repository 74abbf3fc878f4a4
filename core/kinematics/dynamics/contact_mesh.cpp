// Contacts computed from the intersection of the meshes of a body and an obstacle.

#include <algorithm>
#include <atomic>
#include <memory>
#include <unordered_map>

#include "core/construction/model_mesh.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/kinematics/dynamics/contact_axes.h"
#include "core/kinematics/dynamics/overlap.h"
#include "core/model/scaling.h"

// ---- Shapes that represent models. Each thread has its own, since boolean operations may change caches in them

static std::atomic<int> currentFrame;
static thread_local std::unordered_map<const __VN_Model *, vn_ContactShape> surfaces;

// Other threads clear theirs in the next frame, or when they end.
void vn_dynaMeshesForget()
{
    ++currentFrame;
    surfaces.clear();
}

static vn_PlacedShape surfaceOf(__VN_Model *model)
{
    static thread_local int ofFrame = -1;
    if (const int frame = currentFrame; ofFrame != frame) {
        surfaces.clear();
        ofFrame = frame;
    }
    const auto [entry, isNew] = surfaces.try_emplace(model);
    if (isNew)
        entry->second = vn_surfaceShape(VN_modelConvertToMesh(model));
    vn_PlacedShape surface = {&entry->second, {}};
    VN_matrixCopy(model->gmat, surface.matrix);
    return surface;
}

// A matrix from the axes of the model. scaling: length of each axis, origin: in the model's axes
static void placeIn(const __VN_Model *model, VN_Vector scaling, VN_Vector origin, float matrix[4][4])
{
    const VN_Vector position = vn_pointToWorld(model, origin);
    VN_matrixCopy(model->grot, matrix);
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j)
            matrix[i][j] *= (&scaling.x)[i];
        matrix[3][i] = (&position.x)[i];
    }
}

// Gives a flat box some thickness, since it needs an inside.
static vn_PlacedShape boxOf(const __VN_Model *model)
{
    static thread_local vn_ContactShape cube =
        vn_convexShape(VN_meshCube({0.5f, 0.5f, 0.5f}, {-0.5f, -0.5f, -0.5f}));
    vn_PlacedShape box = {&cube, {}};
    VN_Vector size = vn_scaleTimes(model->bmax - model->bmin, model->gscl);
    for (float *side : {&size.x, &size.y, &size.z})
        *side = fmaxf(fabsf(*side), 0.001f);
    placeIn(model, size, vn_scaleTimes((model->bmin + model->bmax) * 0.5f, model->gscl), box.matrix);
    return box;
}

// An ellipsoid about the origin that reaches as far as the box
static vn_PlacedShape ballOf(const __VN_Model *model)
{
    static thread_local vn_ContactShape sphere = vn_convexShape(VN_meshSphere(1, 8, 8));
    vn_PlacedShape ball = {&sphere, {}};
    const auto farther = [](float a, float b) { return fmaxf(fmaxf(fabsf(a), fabsf(b)), 0.001f); };
    const VN_Vector a = vn_scaleTimes(model->bmin, model->gscl), b = vn_scaleTimes(model->bmax, model->gscl);
    placeIn(model, {farther(a.x, b.x), farther(a.y, b.y), farther(a.z, b.z)}, {}, ball.matrix);
    return ball;
}

// A plane at the top of the model's box, below a part of a body
static vn_PlacedShape planeOf(const __VN_Model *model, const __VN_Model *part)
{
    static thread_local vn_ContactShape ground = {nullptr, std::vector<vn_Side>{{{}, VN_yAxis}}};
    vn_PlacedShape plane = {&ground, {}};
    const float top = fmaxf(model->bmin.y * model->gscl.y, model->bmax.y * model->gscl.y);
    const VN_Vector below = vn_pointToModel(model, part->gtrs);
    placeIn(model, {1, 1, 1}, {below.x, top, below.z}, plane.matrix);
    return plane;
}

// ---- Boxes

static VN_Vector rowOf(const vn_PlacedShape &shape, int row)
{
    return {shape.matrix[row][0], shape.matrix[row][1], shape.matrix[row][2]};
}

// Tests two boxes by the axes that could separate them: the normals of their faces, and the cross products of their
// edges. Returns the axis with the least penetration, pointing out of b, and its depth. False: they are apart, or
// hardly touch, since boolean operations have problems with thin slivers
static bool findWayOut(const vn_PlacedShape &a, const vn_PlacedShape &b, VN_Vector *wayOut, float *depth)
{
    const VN_Vector offset = rowOf(a, 3) - rowOf(b, 3);
    *depth = INFINITY;
    const auto separates = [&](VN_Vector axis, float margin) {
        float reach = 0;
        for (int row = 0; row < 3; ++row)
            reach += fabsf(dot(rowOf(a, row), axis)) + fabsf(dot(rowOf(b, row), axis));
        const float distance = dot(offset, axis), size = length(axis),
                    penetration = (0.5f * reach - fabsf(distance)) / size;
        if (penetration < *depth * margin) {
            *depth = penetration;
            *wayOut = axis * ((distance < 0 ? -1 : 1) / size);
        }
        return fabsf(distance) > 0.5f * reach * 0.9999f;
    };

    // Prefers the faces of b, on which bodies come to rest. If penetrations are similar, the axis would otherwise keep
    // changing.
    constexpr float ownFaceMargin = 0.7f, edgeMargin = 0.6f;
    for (int i = 0; i < 3; ++i)
        if (separates(rowOf(b, i), 1))
            return false;
    for (int i = 0; i < 3; ++i)
        if (separates(rowOf(a, i), ownFaceMargin))
            return false;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            const VN_Vector p = rowOf(a, i), q = rowOf(b, j), across = cross(p, q);
            const bool areParallel = length(across) < 0.001f * length(p) * length(q);
            if (!areParallel && separates(across, edgeMargin))
                return false;
        }
    return true;
}

static bool isSameMatrix(const float a[4][4], const float b[4][4])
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

    Inside(VN_Vector start, VN_Vector offset)
    {
        for (int axis = 0; axis < 3; ++axis) {
            const float position = (&start.x)[axis], along = (&offset.x)[axis];
            const float a = (-0.5f - position) / along,
                        b = (0.5f - position) / along; // infinite if parallel to the face
            from = fmaxf(from, fminf(a, b));
            to = fminf(to, fmaxf(a, b));
        }
    }
};

// Whether no edges of the two boxes are parallel or perpendicular.
static bool areOblique(const vn_PlacedShape &a, const vn_PlacedShape &b)
{
    for (const auto &p : {a.matrix[0], a.matrix[1], a.matrix[2]})
        for (const auto &q : {b.matrix[0], b.matrix[1], b.matrix[2]}) {
            const VN_Vector v = {p[0], p[1], p[2]}, w = {q[0], q[1], q[2]};
            if (length(cross(v, w)) < 0.005f * length(v) * length(w) ||
                fabsf(dot(v, w)) < 1e-5f * length(v) * length(w))
                return false;
        }
    return true;
}

// The corners of the part of `other`'s surface that is inside `box`, in the axes of `other`. Gives the same result as a
// boolean operation, but a hundred times faster, which matters for heaps of bodies.
static std::vector<VN_Vector> cornersWithin(const vn_PlacedShape &box, const vn_PlacedShape &other)
{
    std::vector<VN_Vector> corners;
    const auto add = [&](VN_Vector point) {
        const auto isThere = [=](VN_Vector corner) { return length(corner - point) < 1e-4f; };
        if (std::none_of(corners.begin(), corners.end(), isThere))
            corners.push_back(point);
    };
    float into[4][4], out[4][4]; // to the axes of `box`, and back
    if (!vn_placeBetween(other, box, into) || !vn_placeBetween(box, other, out))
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

// Corners of the part of the surface of `own` that is inside `other`, in the axes of `own`
static std::vector<VN_Vector> commonCorners(const vn_PlacedShape &own, const vn_PlacedShape &other)
{
    std::vector<VN_Vector> corners;
    if (!areOblique(own, other))
        corners = vn_intersect(own, other).corners; // misses some flat boxes on wide ground
    return corners.empty() ? cornersWithin(other, own) : corners;
}

// The contact point is the mean of these corners. It is cached as long as both bodies move in the same way.
static int meetBoxes(const vn_PlacedShape &own, const vn_PlacedShape &other, __VN_Model *part,
                     __VN_Model *body, const __VN_Model *obstacle, bool addPoint, VN_SurfOfContact *record)
{
    float matrix[4][4];
    VN_Vector out = {};
    if (!findWayOut(own, other, &out, &record->depth) || !vn_placeBetween(other, own, matrix))
        return 0;
    vn_dynaSetContactNormal(vn_directionToModel(obstacle, out), record);

    vn_BoxMeeting &last = record->lastCut;
    if (last.part != part || !isSameMatrix(matrix, last.matrix)) {
        last = {part, {}, 0, {}};
        VN_matrixCopy(matrix, last.matrix);
        const std::vector<VN_Vector> corners = commonCorners(own, other);
        if (!corners.empty()) {
            VN_Vector mean = vn_meanOf(corners);
            VN_vectorMultiplyMatrix(&mean, own.matrix, &mean, 1);
            last.touches = 1;
            last.point = vn_pointToModel(body, mean);
        }
    }
    if (last.touches && addPoint)
        vn_dynaContactAddPoint(last.point, part->phyProps ? part : body, record);
    return last.touches;
}

// ---- Surfaces

// The normal of a contact with a box, in the axes of the obstacle. corners: of the part of the surface that is inside,
// in the world. The deeper they are below a face, the less it counts, as for a plane that cuts off a corner of the box
static VN_Vector normalOnBox(const std::vector<VN_Vector> &corners, const __VN_Model *part,
                             const vn_PlacedShape &box, const __VN_Model *obstacle)
{
    VN_Vector normal = {};
    float greatest = 0;
    bool isThrough = true; // or completely inside
    for (int axis = 0; axis < 3; ++axis) {
        const VN_Vector side = rowOf(box, axis);
        const float size = length(side), face = size / 2 - fminf(0.01f * size, 0.001f);
        float from = INFINITY, to = -INFINITY;
        for (const VN_Vector &corner : corners) {
            const float place = dot(corner - rowOf(box, 3), side) / size;
            from = fminf(from, place);
            to = fmaxf(to, place);
        }
        const bool entersBelow = -from > face, entersAbove = to > face;
        if (!entersBelow && !entersAbove)
            continue;
        const float share = 1 / fmaxf(to - from, 1e-6f);
        if (share > greatest) {
            greatest = share;
            isThrough = entersBelow && entersAbove;
        }
        (&normal.x)[axis] = share * float(entersAbove - entersBelow);
    }

    // Fast bodies reach through a thin box in one step. Its middle then tells on which side they belong.
    VN_Vector wayOut;
    float depth;
    if (isThrough && findWayOut(boxOf(part), box, &wayOut, &depth))
        return vn_directionToModel(obstacle, wayOut);

    // Ignores faces that count little: a body that lies across an edge of the box isn't tilted by the face at the
    // side.
    for (float *share : {&normal.x, &normal.y, &normal.z})
        if (fabsf(*share) < 0.2f * greatest)
            *share = 0;
    return normal;
}

// The normal of an ellipsoid at a place in the world, in the axes of the obstacle
static VN_Vector normalOnBall(VN_Vector position, const vn_PlacedShape &ball)
{
    VN_Vector normal;
    for (int axis = 0; axis < 3; ++axis) {
        const VN_Vector side = rowOf(ball, axis);
        (&normal.x)[axis] = dot(position - rowOf(ball, 3), side) / (dot(side, side) * length(side));
    }
    return normal;
}

int vn_dynaMeshIntersectionContact(__VN_Model *shape, __VN_Model *body, __VN_Model *obstacle, int contactKind,
                                   int addPoint, VN_SurfOfContact *record)
{
    __VN_Model *part = shape ? shape : body;
    const int kind = record->obstacleKind;
    const bool asBox = !shape || contactKind == VN_CONTACTKIND_BOX;
    const vn_PlacedShape own =
        asBox && (kind == VN_OBSTACLE_PLANE || kind == VN_OBSTACLE_BOX) ? boxOf(part) : surfaceOf(part);
    const vn_PlacedShape other = kind == VN_OBSTACLE_SPHERE  ? ballOf(obstacle)
                                 : kind == VN_OBSTACLE_PLANE ? planeOf(obstacle, part)
                                 : kind == VN_OBSTACLE_BOX   ? boxOf(obstacle)
                                                             : surfaceOf(obstacle);
    if (own.shape == other.shape) // that of all boxes
        return meetBoxes(own, other, part, body, obstacle, addPoint, record);

    vn_Overlap overlap = vn_overlapOf(own, other, 1e-5f * part->radius);
    if (overlap.corners.empty())
        return 0;
    if (!addPoint)
        return 1;

    // Both surfaces together enclose a volume, so that of the obstacle has the opposite area.
    if (kind == VN_OBSTACLE_GEOMETRY && length(overlap.area) > 0) {
        float turn[4][4];
        VN_matrixTransposeInverse(own.matrix, turn);
        vn_dynaSetContactNormal(vn_directionToModel(obstacle, vn_turnedBack<4>(turn, -overlap.area)), record);
    }
    for (VN_Vector &corner : overlap.corners)
        VN_vectorMultiplyMatrix(&corner, own.matrix, &corner, 1);
    if (kind == VN_OBSTACLE_BOX)
        vn_dynaSetContactNormal(normalOnBox(overlap.corners, part, other, obstacle), record);
    if (kind == VN_OBSTACLE_SPHERE)
        vn_dynaSetContactNormal(normalOnBall(vn_meanOf(overlap.corners), other), record);

    const auto heightOf = [&](VN_Vector position) { // along the normal of the contact
        return vn_turned<4>(record->frame, vn_pointToModel(obstacle, position)).y;
    };
    std::vector<float> heights;
    for (const VN_Vector &corner : overlap.corners)
        heights.push_back(heightOf(corner));
    const auto [lowest, highest] = std::ranges::minmax(heights);
    const float *origin = other.matrix[3]; // on the plane
    record->depth =
        (kind == VN_OBSTACLE_PLANE ? heightOf({origin[0], origin[1], origin[2]}) : highest) - lowest;

    // The deepest points support the body. With a sphere, the contact is a single point in the middle.
    const auto add = [&](VN_Vector position) {
        vn_dynaContactAddPoint(vn_pointToModel(body, position), part->phyProps ? part : body, record);
    };
    if (kind == VN_OBSTACLE_SPHERE) {
        add(vn_meanOf(overlap.corners));
        return 1;
    }
    for (size_t i = 0; i < heights.size(); ++i)
        if (double(heights[i] - lowest) < 0.1)
            add(overlap.corners[i]);
    return 1;
}
