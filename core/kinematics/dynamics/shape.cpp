/*
 * Finds where two placed shapes touch or nearly touch, as points with a normal out of the second
 * shape and a signed gap. vn_findTouches chooses the way by kind: a ball needs one distance to the
 * other shape, two boxes are compared by their axes and then cut face on face or crossed edge on
 * edge, and other pairs test corners and edges of one against the surface of the other through
 * vn_distance. The helpers append to one list, which keepFew shortens at the end. Since shapes may
 * be passed to helpers in either order, `side` or a negated normal restores the direction. Nothing
 * is kept between calls.
 */
#include "core/kinematics/dynamics/shape.h"

#include <algorithm>

#include "core/kinematics/dynamics/mesh_surface.h"

static constexpr size_t MOST_TOUCHES = 8;

// Relies on x, y and z lying next to each other as doubles. Nothing checks the axis, so it must be
// 0, 1 or 2.
static double &axisOf(VN_Dvector &v, int axis)
{
    return (&v.x)[axis];
}

static double axisOf(const VN_Dvector &v, int axis)
{
    return (&v.x)[axis];
}

// The matrix is stored in rows, so a column takes one number from each. For the turn of a placed
// shape, this is the shape's own axis as seen in the world.
static VN_Dvector column(const vn_Matrix3 &m, int axis)
{
    return {axisOf(m.x, axis), axisOf(m.y, axis), axisOf(m.z, axis)};
}

// ---- Distances

static double distanceToBox(VN_Dvector half, VN_Dvector p, VN_Dvector *normal)
{
    const VN_Dvector nearest = {std::clamp(p.x, -half.x, half.x), std::clamp(p.y, -half.y, half.y),
                                std::clamp(p.z, -half.z, half.z)};
    // This is 0 for a point inside or exactly on the surface, because clamping doesn't move it.
    // There is no direction to divide by then, so the faces decide below.
    const double outside = length(p - nearest);
    if (outside > 0) {
        *normal = (p - nearest) * (1 / outside);
        return outside;
    }

    // Inside it is the way to the nearest face.
    int face = 0;
    double depth = -1e300;
    for (int axis = 0; axis < 3; ++axis) {
        // Negative inside, so the greatest value belongs to the nearest face. With half (1, 1, 1)
        // and p (0.2, -0.9, 0) the values are -0.8, -0.1 and -1: the depth is -0.1, and the normal
        // is -Y.
        const double under = fabs(axisOf(p, axis)) - axisOf(half, axis);
        if (under > depth) {
            depth = under;
            face = axis;
        }
    }
    *normal = {0, 0, 0};
    axisOf(*normal, face) = axisOf(p, face) < 0 ? -1 : 1;
    return depth;
}

double vn_distance(const vn_Placed &placed, VN_Dvector point, double reach, VN_Dvector *normal)
{
    const VN_Dvector from = point - placed.place;
    switch (placed.shape.kind) {
    case VN_SHAPE_PLANE:
        *normal = column(placed.turn, 1);
        return dot(from, *normal);
    case VN_SHAPE_BALL: {
        // In the very middle every way out is as long.
        const double away = length(from);
        *normal = away > 1e-9 ? from * (1 / away) : VN_Dvector{0, 1, 0};
        return away - placed.shape.radius;
    }
    default: {
        // Boxes and meshes are measured in their own axes. The transposed turn leads there, and
        // the normal has to be turned back afterwards.
        const VN_Dvector own = transposed(placed.turn) * from;
        const double distance = placed.shape.kind == VN_SHAPE_BOX
                                    ? distanceToBox(placed.shape.half, own, normal)
                                    : placed.shape.mesh->distance(own, reach, normal);
        *normal = placed.turn * *normal;
        return distance;
    }
    }
}

// ---- Corners and edges of one shape near another

// Where the edge comes nearest to the surface, unless that is at an end: from its middle to the surface, back to the edge, and
// so on
static VN_Dvector nearestOnEdge(const vn_Placed &surface, VN_Dvector from, VN_Dvector to, double reach,
                                bool *between)
{
    const VN_Dvector way = to - from;
    const double half = length(way) / 2;
    // t is the share of the way from one end to the other, so the search starts in the middle.
    double t = 0.5;
    *between = true;
    for (int round = 0; round < 10 && *between; ++round) {
        const VN_Dvector point = from + way * t;
        VN_Dvector normal;
        // No point of the edge is farther than half its length from the middle. With reach 0.1 and
        // an edge of length 2, a middle more than 1.1 away therefore rules out the whole edge. The
        // distance of a mesh needn't be exact beyond that limit either, so no point on the surface
        // could be derived from it.
        const double gap = vn_distance(surface, point, reach + half, &normal);
        if (gap > reach + half) {
            *between = false;
            break;
        }
        // Goes down to the surface along the normal, then projects that point onto the edge. A
        // result at or beyond an end stops the search, since touchByCorners tests the ends as
        // corners anyway.
        const double next = dot(point - normal * gap - from, way) / dot(way, way);
        *between = next > 0 && next < 1;
        if (fabs(next - t) < 1e-3)
            break;
        t = next;
    }
    return from + way * t;
}

// side: 1 the corners are the first shape's, -1 the second's
static void touchByCorners(const vn_Placed &edged, const vn_Placed &surface, double reach, double side,
                           std::vector<vn_Touch> &touches)
{
    // Most that are looked at are too far away as a whole.
    VN_Dvector out;
    // The radius encloses the whole shape about its place, so if the place is farther away than
    // this, no corner or edge can be within reach.
    const double away = reach + edged.shape.radius;
    if (vn_distance(surface, edged.place, away, &out) > away)
        return;

    const auto test = [&](VN_Dvector point) {
        VN_Dvector normal;
        const double gap = vn_distance(surface, point, reach, &normal);
        // Going back by half the gap puts the touch midway: a corner 0.2 above the surface gives a
        // point 0.1 above it. With a negative gap the point moves outwards instead.
        if (gap <= reach)
            touches.push_back({point - normal * (gap / 2), normal * side, gap});
    };
    // On a plane the corners are enough.
    const auto testEdge = [&](VN_Dvector from, VN_Dvector to) {
        bool between = surface.shape.kind != VN_SHAPE_PLANE;
        const VN_Dvector point = between ? nearestOnEdge(surface, from, to, reach, &between) : from;
        if (between)
            test(point);
    };

    if (const vn_MeshSurface *mesh = edged.shape.mesh.get()) {
        const auto at = [&](size_t i) { return edged.place + edged.turn * mesh->points[i]; };
        for (size_t i = 0; i < mesh->points.size(); ++i)
            test(at(i));
        for (const auto &[from, to] : mesh->edges)
            testEdge(at(from), at(to));
        return;
    }
    // The bits 1, 2 and 4 of i select the positive side in X, Y and Z, so corner 5 is at (+x, -y,
    // +z).
    const auto corner = [&](int i) {
        const VN_Dvector &half = edged.shape.half;
        return edged.place + edged.turn * VN_Dvector{i & 1 ? half.x : -half.x, i & 2 ? half.y : -half.y,
                                                     i & 4 ? half.z : -half.z};
    };
    for (int i = 0; i < 8; ++i) {
        test(corner(i));
        // An edge is only followed from a cleared bit to a set one, so each of the 12 edges is
        // tested once: corner 0 starts three of them, corner 7 none.
        for (const int axis : {1, 2, 4})
            if (!(i & axis))
                testEdge(corner(i), corner(i | axis));
    }
}

static void touchByBall(const vn_Placed &ball, const vn_Placed &surface, double reach, double side,
                        std::vector<vn_Touch> &touches)
{
    VN_Dvector normal;
    // The reach is measured from the ball's surface, so the query from its middle has to look
    // farther by the radius. With radius 1 and a middle 1.2 away, the gap is 0.2 and the touch
    // lies 1.1 from the middle.
    const double radius = ball.shape.radius,
                 gap = vn_distance(surface, ball.place, reach + radius, &normal) - radius;
    if (gap <= reach)
        touches.push_back({ball.place - normal * (radius + gap / 2), normal * side, gap});
}

// The deepest, then always the one that is farthest from those taken: together they hold as well as all
static void keepFew(std::vector<vn_Touch> &touches)
{
    if (touches.size() <= MOST_TOUCHES)
        return;

    std::swap(touches[0],
              *std::min_element(touches.begin(), touches.end(),
                                [](const vn_Touch &a, const vn_Touch &b) { return a.gap < b.gap; }));
    // Holds for each touch the squared distance to the nearest one taken so far. Each round only
    // has to compare with the touch taken last, and both lists must be swapped alike to stay in
    // step.
    std::vector<double> apart(touches.size(), 1e300);
    for (size_t taken = 1; taken < MOST_TOUCHES; ++taken) {
        size_t farthest = taken;
        for (size_t i = taken; i < touches.size(); ++i) {
            const VN_Dvector way = touches[i].point - touches[taken - 1].point;
            apart[i] = std::min(apart[i], dot(way, way));
            if (apart[i] > apart[farthest])
                farthest = i;
        }
        std::swap(touches[taken], touches[farthest]);
        std::swap(apart[taken], apart[farthest]);
    }
    touches.resize(MOST_TOUCHES);
}

// ---- Two boxes, by the separating axis theorem

namespace
{
// The direction in which two boxes are farthest apart, from the first to the second
struct Separation {
    double gap = -1e300;
    VN_Dvector normal = {0, 0, 0};
    int faceOf = -1; // 0 first box, 1 second; -1 two edges
    // For a face, the first is its axis and the second is unused. For edges, they are the axes
    // along which the edges of the first and of the second box run.
    int axes[2] = {};
};
} // namespace

// Half the width of the box as seen along a direction of length 1. With half (1, 2, 3) and a
// direction of (0.6, -0.8, 0) in its own axes, that is 0.6 + 1.6 = 2.2.
static double reachAlong(const vn_Placed &box, VN_Dvector direction)
{
    const VN_Dvector own = transposed(box.turn) * direction;
    return fabs(own.x) * box.shape.half.x + fabs(own.y) * box.shape.half.y + fabs(own.z) * box.shape.half.z;
}

// Faces win over edges that are as good: they give a whole area to stand on.
static Separation separate(const vn_Placed &a, const vn_Placed &b, double reach)
{
    const VN_Dvector way = b.place - a.place;
    Separation best;
    // Turns the direction so that it leads from a to b, and returns false as soon as one direction
    // shows the boxes farther apart than reach, which ends the search. A candidate must beat the
    // best gap by its handicap to replace it.
    const auto consider = [&](VN_Dvector direction, int faceOf, int i, int j, double handicap) {
        const double along = dot(way, direction);
        if (along < 0)
            direction = -direction;
        const double gap = fabs(along) - reachAlong(a, direction) - reachAlong(b, direction);
        if (gap > best.gap + handicap)
            best = {gap, direction, faceOf, {i, j}};
        return gap <= reach;
    };

    // With a smaller radius of 1, a face of the second box must be better by 0.001 and a pair of
    // edges by 0.01. Without this, rounding could switch between nearly equal directions.
    const double little = 0.01 * std::min(a.shape.radius, b.shape.radius);
    for (int box = 0; box < 2; ++box)
        for (int axis = 0; axis < 3; ++axis)
            if (!consider(column(box ? b.turn : a.turn, axis), box, axis, 0, box ? 0.1 * little : 0))
                return best;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            const VN_Dvector both = cross(column(a.turn, i), column(b.turn, j));
            const double size = length(both);
            // Nearly parallel edges give no usable direction. This limit also keeps the divisor in
            // touchByEdges away from 0.
            if (size > 1e-3 && !consider(both * (1 / size), -1, i, j, little))
                return best;
        }
    return best;
}

// What of a polygon lies under a plane
static void clip(std::vector<VN_Dvector> &polygon, VN_Dvector normal, double height)
{
    std::vector<VN_Dvector> inside;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const VN_Dvector &p = polygon[i], &q = polygon[(i + 1) % polygon.size()];
        const double over = dot(normal, p) - height, next = dot(normal, q) - height;
        if (over <= 0)
            inside.push_back(p);
        // Adds the point where a side crosses the plane: with over -1 and next 3 it lies at 1/4 of
        // the way. A corner exactly on the plane is kept above and adds no second point here.
        if ((over < 0 && next > 0) || (over > 0 && next < 0))
            inside.push_back(p + (q - p) * (over / (over - next)));
    }
    polygon = std::move(inside);
}

// The face of the other box that looks at this one is cut to its size.
static void touchByFace(const vn_Placed &box, int axis, VN_Dvector normal, const vn_Placed &other,
                        double side, double reach, std::vector<vn_Touch> &touches)
{
    // The axis most in line with the normal gives the face, and its sign selects the side that
    // looks back at the box.
    const VN_Dvector facing = transposed(other.turn) * normal;
    int otherAxis = 0;
    for (int i = 1; i < 3; ++i)
        if (fabs(axisOf(facing, i)) > fabs(axisOf(facing, otherAxis)))
            otherAxis = i;
    const int u = (otherAxis + 1) % 3, v = (otherAxis + 2) % 3;
    const VN_Dvector &half = other.shape.half;
    std::vector<VN_Dvector> polygon;
    // The corners must follow each other around the face, because clip takes neighbours in the
    // list as sides of the polygon.
    for (const auto &[s, t] : {std::pair{1, 1}, {-1, 1}, {-1, -1}, {1, -1}}) {
        VN_Dvector at;
        axisOf(at, otherAxis) =
            axisOf(facing, otherAxis) > 0 ? -axisOf(half, otherAxis) : axisOf(half, otherAxis);
        axisOf(at, u) = s * axisOf(half, u);
        axisOf(at, v) = t * axisOf(half, v);
        polygon.push_back(other.place + other.turn * at);
    }

    for (const int edge : {(axis + 1) % 3, (axis + 2) % 3}) {
        const VN_Dvector out = column(box.turn, edge);
        const double middle = dot(out, box.place), width = axisOf(box.shape.half, edge);
        // The two cuts keep what lies between middle - width and middle + width. If nothing is
        // left, no touch is added.
        clip(polygon, out, middle + width);
        clip(polygon, -out, width - middle);
    }
    // Height of the box's own face along the normal. Corners of the polygon below it get a
    // negative gap.
    const double top = dot(normal, box.place) + axisOf(box.shape.half, axis);
    for (const VN_Dvector &point : polygon) {
        const double gap = dot(normal, point) - top;
        if (gap <= reach)
            touches.push_back({point - normal * (gap / 2), normal * side, gap});
    }
}

// Where two edges pass each other
static void touchByEdges(const vn_Placed &a, const vn_Placed &b, const Separation &apart,
                         std::vector<vn_Touch> &touches)
{
    // The middle of the edge that reaches farthest to the other box
    const auto edgeMiddle = [](const vn_Placed &box, int along, VN_Dvector direction) {
        const VN_Dvector own = transposed(box.turn) * direction;
        VN_Dvector at = {0, 0, 0};
        for (const int axis : {(along + 1) % 3, (along + 2) % 3})
            axisOf(at, axis) =
                axisOf(own, axis) > 0 ? axisOf(box.shape.half, axis) : -axisOf(box.shape.half, axis);
        return box.place + box.turn * at;
    };
    const VN_Dvector p = edgeMiddle(a, apart.axes[0], apart.normal),
                     q = edgeMiddle(b, apart.axes[1], -apart.normal);
    const VN_Dvector d = column(a.turn, apart.axes[0]), e = column(b.turn, apart.axes[1]);

    // Both directions have length 1, so this is the squared sine of the angle between the edges. s
    // and t then lead to the points where the two lines are closest, and the touch is put halfway
    // between them.
    const double across = dot(d, e), square = 1 - across * across;
    const VN_Dvector way = q - p;
    const double s = (dot(way, d) - across * dot(way, e)) / square,
                 t = (across * dot(way, d) - dot(way, e)) / square;
    touches.push_back({(p + d * s + q + e * t) * 0.5, -apart.normal, apart.gap});
}

static void touchBoxes(const vn_Placed &a, const vn_Placed &b, double reach, std::vector<vn_Touch> &touches)
{
    const Separation apart = separate(a, b, reach);
    if (apart.gap > reach)
        return;
    // apart.normal leads from a to b, but a touch needs the normal out of b. Hence side is -1 for
    // a face of a; for a face of b the normal is already reversed in the call, and side is 1.
    if (apart.faceOf == 0)
        touchByFace(a, apart.axes[0], apart.normal, b, -1, reach, touches);
    else if (apart.faceOf == 1)
        touchByFace(b, apart.axes[0], -apart.normal, a, 1, reach, touches);
    else
        touchByEdges(a, b, apart, touches);
}

void vn_findTouches(const vn_Placed &a, const vn_Placed &b, double reach, std::vector<vn_Touch> &touches)
{
    touches.clear();
    if (a.shape.kind == VN_SHAPE_BALL) {
        touchByBall(a, b, reach, 1, touches);
    } else if (b.shape.kind == VN_SHAPE_BALL) {
        touchByBall(b, a, reach, -1, touches);
    } else if (a.shape.kind == VN_SHAPE_BOX && b.shape.kind == VN_SHAPE_BOX) {
        touchBoxes(a, b, reach, touches);
    } else {
        // Both directions are needed, since a corner of either shape can meet the middle of a face
        // of the other. A plane has no corners to test.
        touchByCorners(a, b, reach, 1, touches);
        if (b.shape.kind != VN_SHAPE_PLANE)
            touchByCorners(b, a, reach, -1, touches);
    }
    keepFew(touches);
}
