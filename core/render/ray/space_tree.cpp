// Builds the cells: the scene's box is split at empty space, else in the middle, until few triangles are left in a
// part.

#include "core/render/ray/space_tree.h"

#include <math.h>

#include <algorithm>

#include "core/geometry/render_triangle.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/arena.h"
#include "core/render/ray.h"
#include "core/render/render_flags.h"

namespace
{

// Everything that depends on the axis of a split.
struct Axis {
    // vn_search and halve work for all three directions through these member pointers, so the code
    // for splits exists once instead of once per axis.
    int32_t kind; // kind of the nodes that split this axis
    float VN_Vector::*coordinate;
    float VN_Bound::*min, VN_Bound::*max;
    tree *VN_Ancestors::*low, *VN_Ancestors::*high;
    int others[2]; // in the order in which faces are tested
};

// The order must match VN_TREE_SPLIT_X, Y and Z, because vn_search takes the index from the kind
// of a node: kind minus VN_TREE_SPLIT_X. `others` holds indices into this same table.
constexpr Axis axes[3] = {
    {VN_TREE_SPLIT_X,
     &VN_Vector::x,
     &VN_Bound::xMin,
     &VN_Bound::xMax,
     &VN_Ancestors::lowX,
     &VN_Ancestors::highX,
     {2, 1}},
    {VN_TREE_SPLIT_Y,
     &VN_Vector::y,
     &VN_Bound::yMin,
     &VN_Bound::yMax,
     &VN_Ancestors::lowY,
     &VN_Ancestors::highY,
     {0, 2}},
    {VN_TREE_SPLIT_Z,
     &VN_Vector::z,
     &VN_Bound::zMin,
     &VN_Bound::zMax,
     &VN_Ancestors::lowZ,
     &VN_Ancestors::highZ,
     {0, 1}},
};

struct Links {
    struct link *first = nullptr;
    int count = 0;

    // Overwrites the link's own `next`, so a loop that moves links between lists must read `next`
    // before it calls this. Links end up in reverse order.
    void push(struct link *added)
    {
        added->next = first;
        first = added;
        ++count;
    }
};

double extent(const VN_Bound &box, const Axis &axis)
{
    return double(box.*axis.max) - double(box.*axis.min);
}

// The cell takes over the list as it is, without copying links. It keeps its own copy of the
// ancestors, which vn_cellExit reads to step to a neighbour.
tree *makeCell(const Links &links, const VN_Ancestors &ancestors, int depth)
{
    tree *cell = vn_zeroedFromArena<tree>(1);
    cell->level = depth + 1;
    cell->links = links.first;
    cell->ancestors = ancestors;
    ++VN_stats.leaves;
    return cell;
}

// Creates a node with both children. The low child is completed first, which determines the order in memory.
tree *split(const Axis &axis, float plane, const Links &low, const Links &high, const VN_Bound &box,
            const VN_Ancestors &ancestors, int depth)
{
    tree *node = vn_zeroedFromArena<tree>(1);
    node->kind = axis.kind;
    node->level = depth + 1;
    node->split = plane;
    ++VN_stats.nodes;

    VN_Bound half = box;
    half.*axis.max = plane;
    VN_Ancestors around = ancestors;
    // The new plane is the high face of the low half; the other five faces are inherited. A ray
    // that leaves the low half upwards finds this node there and goes on in `node->high`, which is
    // set by then because rays are followed after the build.
    around.*axis.high = node;
    node->low = vn_bsptree(low.first, low.count, &half, &around, depth + 1);

    half = box;
    half.*axis.min = plane;
    around = ancestors;
    around.*axis.low = node;
    node->high = vn_bsptree(high.first, high.count, &half, &around, depth + 1);
    return node;
}

// ---- Empty space

struct EmptySide {
    const Axis *axis = nullptr; // null: no empty side is large enough
    float plane;
    bool isLow;
};

// Compares the box of the contents with the cell. For a cell from 0 to 10 on an axis with contents
// from 4 to 9, 0.4 of it is free below and 0.1 above. With an `emptySpace` of 0.3, the low side
// wins and the plane lies at 3.9999.
EmptySide largestEmptySide(const Links &links, const VN_Bound &box)
{
    VN_Bound content = VN_database.emptyBound;
    for (const struct link *link = links.first; link; link = link->next)
        for (const Axis &axis : axes) {
            content.*axis.min = std::min(content.*axis.min, link->box.*axis.min);
            content.*axis.max = std::max(content.*axis.max, link->box.*axis.max);
        }

    const float margin = 0.0001f;
    EmptySide best;
    // A side must be strictly larger than this share to count, and each find raises the bar. On a
    // tie the earlier one stays: X before Y before Z, low before high.
    float largest = VN_ren.emptySpace;
    for (const Axis &axis : axes) {
        const float size = box.*axis.max - box.*axis.min;
        const float below = (content.*axis.min - box.*axis.min) / size;
        const float above = (box.*axis.max - content.*axis.max) / size;
        if (below > largest) {
            largest = below;
            // The margin moves the plane a little into the empty part, so that triangles at the
            // border of the contents don't lie on the plane itself.
            best = {&axis, content.*axis.min - margin, /*isLow=*/true};
        }
        if (above > largest) {
            largest = above;
            best = {&axis, content.*axis.max + margin, /*isLow=*/false};
        }
    }
    return best;
}

// ---- The middle

enum class Side { LOW, HIGH, BOTH };

// Where the line between two points crosses the plane; for lines almost parallel to it, `from`.
VN_Dvector crossing(const VN_Vector &from, const VN_Vector &to, const Axis &axis, double plane)
{
    const double distance = double(to.*axis.coordinate) - from.*axis.coordinate;
    // Dividing by a tiny distance would throw the point far away, so such a line yields its start.
    const double fraction = fabs(distance) >= 0.0001 ? (plane - from.*axis.coordinate) / distance : 0;
    return {from.x + fraction * (double(to.x) - from.x), from.y + fraction * (double(to.y) - from.y),
            from.z + fraction * (double(to.z) - from.z)};
}

double coordinateOf(const VN_Dvector &point, const Axis &axis)
{
    return axis.kind == VN_TREE_SPLIT_X ? point.x : axis.kind == VN_TREE_SPLIT_Y ? point.y : point.z;
}

// The side of the middle on which a triangle lies within the cell. If its box crosses the middle, the triangle may
// still cross it only outside the cell.
Side sideOf(const tn &triangle, const Axis &axis, double mid, const VN_Bound &box)
{
    const VN_Vector *corners[3];
    bool isBelow[3];
    for (int i = 0; i < 3; ++i) {
        corners[i] = &triangle.vertex[i]->camPosition;
        isBelow[i] = corners[i]->*axis.coordinate < mid;
    }

    // Finds the corner that is alone on its side of the plane; the two edges from it are the ones
    // that cross. With only corner 0 below, neither comparison holds and the result is 0. If all
    // three are on the same side, it is 2.
    const int lone = isBelow[0] == isBelow[1] ? 2 : isBelow[0] == isBelow[2] ? 1 : 0;
    const VN_Vector &v = *corners[lone], &a = *corners[lone == 0 ? 1 : 0], &b = *corners[lone == 2 ? 1 : 2];
    // These points are the ends of the segment in which the triangle meets the plane.
    const VN_Dvector ends[2] = {crossing(v, a, axis, mid), crossing(v, b, axis, mid)};

    for (int other : axis.others) {
        const Axis &across = axes[other];
        const double e0 = coordinateOf(ends[0], across), e1 = coordinateOf(ends[1], across);
        const float low = box.*across.min, high = box.*across.max;
        const bool beyondLow = e0 < low && e1 < low;
        const bool beyondHigh = e0 > high && e1 > high;
        // The segment surely misses the cell only if both ends are beyond the same face. If they
        // are beyond different faces, it may still pass through, so the triangle goes to both
        // sides unless the other axis decides.
        if (!beyondLow && !beyondHigh)
            continue;

        const float face = beyondLow ? low : high;
        const bool cutsA = (v.*across.coordinate < face) != (a.*across.coordinate < face);
        // The segment lies wholly beyond this face, so the part of the triangle within the cell
        // stays on one side of the middle. A point where an edge from the lone corner meets the
        // face tells which side that is.
        const VN_Dvector entry = crossing(v, cutsA ? a : b, across, face);
        return coordinateOf(entry, axis) < mid ? Side::LOW : Side::HIGH;
    }
    return Side::BOTH;
}

// Creates a link for the part beyond the middle. The boxes of both links end there, which helps later splits.
struct link *cutOff(struct link *link, const Axis &axis, float mid)
{
    // Copied before the boxes are cut, so both links start from the same box. The copied `next` is
    // stale until the new link is pushed to a list.
    auto *beyond = vn_zeroedFromArena<struct link>(1);
    *beyond = *link;
    beyond->box.*axis.min = mid;
    link->box.*axis.max = mid;
    ++VN_stats.links;
    return beyond;
}

tree *halve(const Axis &axis, const Links &links, const VN_Bound &box, const VN_Ancestors &ancestors,
            int depth)
{
    const double mid = (double(box.*axis.min) + box.*axis.max) / 2;

    Links low, high;
    for (struct link *link = links.first, *next; link; link = next) {
        // Must be read first: push overwrites `link->next`, and the loop would continue in the
        // wrong list.
        next = link->next;
        // The comparisons are strict, so a box that merely touches the middle is examined by
        // sideOf as well.
        const Side side = link->box.*axis.max < mid   ? Side::LOW
                          : link->box.*axis.min > mid ? Side::HIGH
                                                      : sideOf(*link->triangle, axis, mid, box);
        if (side == Side::BOTH)
            high.push(cutOff(link, axis, float(mid)));
        (side == Side::HIGH ? high : low).push(link);
    }
    return split(axis, float(mid), low, high, box, ancestors, depth);
}

// On a tie the earlier axis wins: sides of 2, 5 and 5 give Y.
const Axis &longestSide(const VN_Bound &box)
{
    const double x = extent(box, axes[0]), y = extent(box, axes[1]), z = extent(box, axes[2]);
    return x >= y && x >= z ? axes[0] : y >= x && y >= z ? axes[1] : axes[2];
}

} // namespace

// Recursive together with split, directly or through halve. Each level adds one to `depth`, so the
// limits below end the recursion even if splitting doesn't separate the triangles.
tree *vn_bsptree(struct link *first, int count, const VN_Bound *box, const VN_Ancestors *ancestors, int depth)
{
    const int deepest = 32760; // also if VN_ren.maxtd is larger
    const double smallest = 0.01;
    const Links links = {first, count};

    const double volume = extent(*box, axes[0]) * extent(*box, axes[1]) * extent(*box, axes[2]);
    // The volume test is negated so that a NaN volume also ends in a cell. A flat box, such as 5
    // by 4 by 0, isn't divided either, which keeps largestEmptySide from dividing by a size of
    // zero.
    if (depth > deepest || count < VN_ren.tpleaf || depth > VN_ren.maxtd || !(volume >= smallest))
        return makeCell(links, *ancestors, depth);

    const EmptySide empty = largestEmptySide(links, *box);
    if (!empty.axis)
        return halve(longestSide(*box), links, *box, *ancestors, depth);
    return split(*empty.axis, empty.plane, empty.isLow ? Links{} : links, empty.isLow ? links : Links{}, *box,
                 *ancestors, depth);
}

// Both children are the same node, so vn_cellExit can step through a face of the scene just as
// through a split, whichever direction the ray has.
static tree *makeBoundary(int level, float plane, tree *beyond)
{
    tree *node = vn_zeroedFromArena<tree>(1);
    node->kind = VN_TREE_BOUNDARY;
    node->level = level;
    node->split = plane;
    node->low = node->high = beyond;
    return node;
}

// Reads `tracedBound`, which must be complete before. The faces have level 1 and the node outside
// has level 0, less than the nodes and cells built from depth 2, which begin at level 3;
// vn_cellExit relies on this order.
VN_Ancestors *vn_initAncestry()
{
    tree *outside = makeBoundary(/*level=*/0, /*plane=*/0, /*beyond=*/nullptr);
    VN_database.outside = outside;
    VN_stats.nodes += 7; // this one and the six faces below

    auto *ancestors = vn_zeroedFromArena<VN_Ancestors>(1);
    for (const Axis &axis : axes) {
        ancestors->*axis.low = makeBoundary(/*level=*/1, VN_database.tracedBound.*axis.min, outside);
        ancestors->*axis.high = makeBoundary(/*level=*/1, VN_database.tracedBound.*axis.max, outside);
    }
    return ancestors;
}

tree *vn_search(VN_Vector point, tree *node)
{
    while (node && node->kind != VN_TREE_CELL) {
        if (node->kind == VN_TREE_BOUNDARY)
            return nullptr;
        node = point.*axes[node->kind - VN_TREE_SPLIT_X].coordinate < node->split ? node->low : node->high;
    }
    return node;
}

// Needs `cell` and `invDirection` set in the ray. It overwrites `ray->t`, so a caller that looks
// for hits in the cell does so afterwards, with `t` as the limit.
tree *vn_cellExit(VN_Ray *ray, VN_Vector *exit)
{
    const float margin = 0.0001f, never = 100000;
    const VN_Ancestors &around = ray->cell->ancestors;

    float t[3], nudge[3] = {};
    tree *beyond[3] = {};
    for (int i = 0; i < 3; ++i) {
        const Axis &axis = axes[i];
        const float direction = ray->direction.*axis.coordinate;
        t[i] = never;
        // A ray parallel to these faces doesn't reach them. The inverse would be infinite, and
        // infinity times zero gives NaN, which would spoil the comparisons below.
        if (direction == 0)
            continue;

        const tree *face = direction < 0 ? around.*axis.low : around.*axis.high;
        // With the origin at 2, a direction of 0.5 and the face at 5, this is (5 - 2) * 2 = 6.
        t[i] = (face->split - ray->origin.*axis.coordinate) * ray->invDirection.*axis.coordinate;
        beyond[i] = direction < 0 ? face->low : face->high;
        nudge[i] = direction < 0 ? -margin : margin;
    }

    const int nearerOfXY = t[0] < t[1] ? 0 : 1;
    const float nearest = t[2] <= t[nearerOfXY] ? t[2] : t[nearerOfXY];

    tree *next = nullptr;
    for (int i = 0; i < 3; ++i) {
        const Axis &axis = axes[i];
        exit->*axis.coordinate = ray->origin.*axis.coordinate + nearest * ray->direction.*axis.coordinate;
        // `nearest` is a copy of one of these values, so the exact comparison works. At an edge or
        // corner several axes match, and the point is pushed across each of those faces.
        if (t[i] != nearest || !beyond[i])
            continue;
        exit->*axis.coordinate += nudge[i];
        // The ancestors of a cell lie on one path from the root, so the node with the lowest level
        // covers the largest region, including the one across the other planes. If one of the
        // faces belongs to the scene, the node outside wins with level 0.
        if (!next || beyond[i]->level < next->level)
            next = beyond[i];
    }

    ray->t = nearest + margin;
    return next ? next : VN_database.outside; // a ray without a direction never leaves its cell
}

static VN_Bound boxOf(const tn &triangle)
{
    VN_Bound box = VN_database.emptyBound;
    for (const VN_RVertex *vertex : triangle.vertex)
        for (const Axis &axis : axes) {
            box.*axis.min = std::min(box.*axis.min, vertex->camPosition.*axis.coordinate);
            box.*axis.max = std::max(box.*axis.max, vertex->camPosition.*axis.coordinate);
        }
    return box;
}

void vn_binInCells()
{
    // A reference, so the loop below writes straight to `tracedBound`, from which vn_initAncestry
    // then makes the faces.
    VN_Bound &scene = VN_database.tracedBound;
    scene = VN_database.emptyBound;
    Links links;
    for (const vn_TriangleRun *run = VN_database.traced; run; run = run->next)
        for (tn *triangle = run->triangles; triangle < run->triangles + run->count; ++triangle) {
            if (triangle->renderFlags & VN_RENDER_DEGENERATE)
                continue;
            auto *link = vn_fromArena<struct link>(1);
            *link = {boxOf(*triangle), triangle, /*next=*/nullptr};
            links.push(link);
            for (const Axis &axis : axes) {
                scene.*axis.min = std::min(scene.*axis.min, link->box.*axis.min);
                scene.*axis.max = std::max(scene.*axis.max, link->box.*axis.max);
            }
        }
    // Assigned before the tree is built, because cutOff adds one for each triangle that it
    // divides.
    VN_stats.links = links.count;
    VN_database.bspRoot = vn_bsptree(links.first, links.count, &scene, vn_initAncestry(), /*depth=*/2);
}
