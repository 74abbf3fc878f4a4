// Finds the points that follow the dragged ones, and their distances

#include "core/deform/proportion.h"

#include <algorithm>
#include <cmath>
#include <stdlib.h>
#include <vector>

#include "core/geometry/bound.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/model/control_points.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

namespace
{
// A k-d tree: each range of points is split at its median, along its longest axis
class NearestPoint
{
  public:
    struct Hit {
        int point;
        float distance;
    };

    // The tree refers to the positions without copying them, so they must outlive it and stay
    // unchanged. Only its own list of point numbers is reordered.
    NearestPoint(const std::vector<VN_Vector> &allPositions, std::vector<int> chosen)
        : positions(allPositions), points(std::move(chosen))
    {
        axes.resize(points.size());
        build(/*first=*/0, points.size());
    }

    // The nearest point within the limit, else point -1. Of equally near points, the one with the lowest number
    Hit find(const VN_Vector &position, float limit) const
    {
        // Starting with point -1 at the limit makes the limit exclusive: a point exactly that far
        // away isn't nearer, and -1 isn't greater than its number, so it doesn't win the tie
        // either.
        Hit best = {-1, limit};
        search(position, /*first=*/0, points.size(), best);
        return best;
    }

  private:
    static float coordinate(const VN_Vector &v, int axis) { return axis == 0 ? v.x : axis == 1 ? v.y : v.z; }

    // Stores the tree without links: the node of a range is its middle element, and the two halves
    // beside it are its subtrees. For 5 points, the root is element 2, with subtrees 0 to 1 and 3
    // to 4. A range with one point needs no axis, since both of its halves are empty.
    void build(size_t first, size_t last)
    {
        if (last - first < 2)
            return;
        VN_Bound box = vn_emptyBound;
        for (size_t i = first; i < last; ++i)
            vn_include(&box, positions[size_t(points[i])]);
        const VN_Vector size = vn_highOf(box) - vn_lowOf(box);
        const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
        const size_t middle = (first + last) / 2;
        // Puts the median in the middle, with no greater coordinates before it and no smaller ones
        // after it. Points with an equal coordinate may end up on both sides, which the search has
        // to allow for.
        std::nth_element(points.begin() + ptrdiff_t(first), points.begin() + ptrdiff_t(middle),
                         points.begin() + ptrdiff_t(last), [&](int a, int b) {
                             return coordinate(positions[size_t(a)], axis) <
                                    coordinate(positions[size_t(b)], axis);
                         });
        axes[middle] = char(axis);
        build(first, middle);
        build(middle + 1, last);
    }

    void search(const VN_Vector &position, size_t first, size_t last, Hit &best) const
    {
        if (first == last)
            return;
        // Must be the same formula as in build, since it is what locates the node of a range.
        const size_t middle = (first + last) / 2;
        const int point = points[middle];
        const float distance = length(positions[size_t(point)] - position);
        if (distance < best.distance || (distance == best.distance && best.point > point))
            best = {point, distance};

        const float side =
            coordinate(position, axes[middle]) - coordinate(positions[size_t(point)], axes[middle]);
        const bool isBefore = side < 0;
        // Searching the half that contains the position first usually shortens best.distance
        // early, so that more of the other halves can be skipped.
        search(position, isBefore ? first : middle + 1, isBefore ? middle : last, best);
        // Points in the other half are at least |side| away: with side 3 and a best distance of 2,
        // none can win. Equality must still be searched, because a point at the same distance with
        // a lower number takes precedence.
        if (std::fabs(side) <= best.distance)
            search(position, isBefore ? middle + 1 : first, isBefore ? last : middle, best);
    }

    const std::vector<VN_Vector> &positions;
    std::vector<int> points;
    std::vector<char> axes;
};

// Control points in rows and columns; index = u * stepU + v * stepV
struct Grid {
    int nbU, nbV, stepU, stepV;
    bool closedU, closedV;
};

// Collects the points of a model once, then marks followers and turns their distances into
// weights. Call fromTagged or fromPoint after construction, then finish, which reads the records
// that they filled. The runs point into the geometry, so it must stay in place meanwhile.
class Search
{
  public:
    explicit Search(__VN_Model *searched);

    VN_Proportion *finish();
    void fromTagged();
    void fromPoint(int point, VN_Vector position);
    size_t nbPoints() const { return positions.size(); }

  private:
    uint32_t flagsOf(int point) const;
    void markMoved(int point);
    void addFollower(int point, float distance);
    void copyMirror(int from, int to);

    template <class Visit>
    void forNeighbors(int point, Visit visit) const;
    int contourOf(int point) const;
    void spread(int start);
    void addWindow(int start);

    __VN_Model *model;
    std::vector<vn_PointRun> runs;
    std::vector<int> firsts; // number of the first point in each run
    std::vector<bool> isRing;
    Grid grid = {0, 0, 0, 0, false, false};
    std::vector<VN_Vector> positions;
    std::vector<VN_Proportion> records;
    std::vector<int> visited; // the start of the search that visited each point last
};
} // namespace

static VN_Vector inWorld(const __VN_Model *model, VN_Vector position)
{
    VN_vectorMultiplyMatrix(&position, model->gmat, &position, /*count=*/1);
    return position;
}

Search::Search(__VN_Model *searched) : model(searched)
{
    void *geometry = model->definition;
    // Patches store the points of one u together, NURBS surfaces those of one v. In a patch of 4
    // by 3 points, stepU is 3 and stepV is 1, so point 7 has u = 7 / 3 % 4 = 2 and v = 7 % 3 = 1.
    // Other models keep nbU at 0, which marks them as having no grid.
    if (const auto *patch = static_cast<VN_Patch *>(geometry); model->type == VN_MODELTYPE_PATCH && patch)
        grid = {patch->uNbPoints,    patch->vNbPoints,   patch->vNbPoints, 1,
                patch->uClosed != 0, patch->vClosed != 0};
    if (const auto *srf = static_cast<VN_NurbsSrf *>(geometry);
        model->type == VN_MODELTYPE_NURBS_SURFACE && srf)
        grid = {srf->uDir.noPoints, srf->vDir.noPoints,    1,
                srf->uDir.noPoints, srf->uDir.closed != 0, srf->vDir.closed != 0};

    // A window counts rows and columns and doesn't look at positions, so the transformation can be
    // left out for it.
    const bool measuresWorld = vn_proportion.inWorld && !(vn_proportion.byRows && grid.nbU);
    vn_PointRun run;
    for (int i = 0; vn_pointRun(geometry, model->type, i, &run); ++i) {
        firsts.push_back(int(positions.size()));
        runs.push_back(run);
        // The contours of a face are always treated as closed; curves have their own flag for it.
        bool ring = model->type == VN_MODELTYPE_FACE;
        if (model->type == VN_MODELTYPE_SPLINE)
            ring = static_cast<VN_Spline *>(geometry)->closed != 0;
        else if (model->type == VN_MODELTYPE_NURBS_CURVE)
            ring = static_cast<__VN_NurbsCrv *>(geometry)->dir.closed != 0;
        isRing.push_back(ring);
        for (int k = 0; k < run.count; ++k) {
            const VN_Vector position = vn_readPosition(run, k);
            positions.push_back(measuresWorld ? inWorld(model, position) : position);
        }
    }
    // Points that are never reached keep weight 1, so whoever uses the records must test
    // VN_PROPORTION_FOLLOWS and not the weight.
    records.assign(positions.size(), VN_Proportion{0, 1, 0});
}

int Search::contourOf(int point) const
{
    // Finds the last run that starts at or before the point. With firsts 0, 4, 9, point 4 gives
    // run 1. An empty run shares its first number with the next one and is skipped.
    return int(std::upper_bound(firsts.begin(), firsts.end(), point) - firsts.begin()) - 1;
}

// ---- Flags and records of points

uint32_t Search::flagsOf(int point) const
{
    const int contour = contourOf(point);
    const vn_PointRun &run = runs[size_t(contour)];
    if (!run.flags)
        return 0;
    const char *word = run.flags + size_t(point - firsts[size_t(contour)]) * run.flagStride;
    // Rational points have flag words of 32 bits, the others of 16, so the width must be chosen
    // before reading.
    return run.rational ? *reinterpret_cast<const uint32_t *>(word)
                        : *reinterpret_cast<const uint16_t *>(word);
}

// Marks a point as moved, since VN_envelopUpdateInitDef looks for these marks.
void Search::markMoved(int point)
{
    const int contour = contourOf(point);
    const vn_PointRun &run = runs[size_t(contour)];
    if (!run.flags || model->type == VN_MODELTYPE_FACE)
        return;
    char *word = run.flags + size_t(point - firsts[size_t(contour)]) * run.flagStride;
    if (run.rational)
        *reinterpret_cast<uint32_t *>(word) |= VN_NURBSPT_MOVED;
    else
        *reinterpret_cast<uint16_t *>(word) |=
            model->type == VN_MODELTYPE_MESH ? uint16_t(VN_VERTEX_MOVED) : uint16_t(VN_POINT_MOVED);
}

void Search::addFollower(int point, float distance)
{
    VN_Proportion &record = records[size_t(point)];
    // The initial distance 0 means nothing until the point follows, so the first call replaces it.
    // Later calls keep the minimum: 0.8 and then 0.3 gives 0.3, whatever the order of the dragged
    // points.
    record.distance = record.flags & VN_PROPORTION_FOLLOWS ? std::min(record.distance, distance) : distance;
    record.flags |= VN_PROPORTION_FOLLOWS;
}

void Search::copyMirror(int from, int to)
{
    if (model->type != VN_MODELTYPE_SPLINE)
        return;
    // The follower takes over the plane and side of the key that it follows, so that moveMirrored
    // moves it the same way. If a key has several planes, the first one tested wins.
    const uint32_t key = flagsOf(from);
    uint16_t &flags = records[size_t(to)].flags;
    if (key & VN_POINT_MIRRORS_0)
        flags |= VN_PROPORTION_MIRROR_0;
    else if (key & VN_POINT_MIRRORS_1)
        flags |= VN_PROPORTION_MIRROR_1;
    else if (key & VN_POINT_MIRRORS_2)
        flags |= VN_PROPORTION_MIRROR_2;
    if (key & VN_POINT_MIRRORS_ODD)
        flags |= VN_PROPORTION_ODD;
}

// ---- Connected points

template <class Visit>
void Search::forNeighbors(int point, Visit visit) const
{
    // Visits the previous and the next point of a row. A closed row wraps around: with 5 points,
    // index 0 has neighbours 4 and 1, and index 4 has 3 and 0. A closed row with a single point
    // has no neighbours, instead of being its own.
    const auto alongRow = [&](int index, int count, bool closed, int step) {
        if (index > 0 || (closed && count > 1))
            visit(point + (index > 0 ? -1 : count - 1) * step);
        if (index + 1 < count || (closed && count > 1))
            visit(point + (index + 1 < count ? 1 : 1 - count) * step);
    };

    if (model->type == VN_MODELTYPE_MESH) {
        const VN_Vertex &vertex = static_cast<VN_Mesh *>(model->definition)->vertices[point];
        for (int i = 0; i < vertex.nbNeighbors; ++i)
            visit(vertex.neighbors[i].vertex);
    } else if (grid.nbU) {
        alongRow(point / grid.stepU % grid.nbU, grid.nbU, grid.closedU, grid.stepU);
        alongRow(point / grid.stepV % grid.nbV, grid.nbV, grid.closedV, grid.stepV);
    } else {
        const int contour = contourOf(point);
        alongRow(point - firsts[size_t(contour)], runs[size_t(contour)].count, isRing[size_t(contour)], 1);
    }
}

// Spreads from the start over neighbours, as long as they are within the limit from the start
void Search::spread(int start)
{
    visited.resize(positions.size(), -1);
    std::vector<int> waiting;
    const auto visit = [&](int point) {
        // Marks hold the number of the start, so they needn't be cleared between searches. This
        // requires a different start for each call on the same object.
        if (visited[size_t(point)] == start)
            return;
        visited[size_t(point)] = start;
        // The distance is measured straight from the start, not along the path, so the order in
        // which waiting points are taken doesn't change the result.
        const float distance = length(positions[size_t(point)] - positions[size_t(start)]);
        // A point outside the limit isn't put on the waiting list, so the search doesn't get past
        // it, even if points behind it are near again.
        if (!(distance < vn_proportion.limit))
            return;
        addFollower(point, distance);
        copyMirror(start, point);
        waiting.push_back(point);
    };

    visit(start);
    while (!waiting.empty()) {
        const int point = waiting.back();
        waiting.pop_back();
        forNeighbors(point, visit);
    }
}

// ---- Rows and columns

void Search::addWindow(int start)
{
    const int sizeU = std::clamp(vn_proportion.nbU, 1, grid.nbU),
              sizeV = std::clamp(vn_proportion.nbV, 1, grid.nbV);
    const int startU = start / grid.stepU % grid.nbU, startV = start / grid.stepV % grid.nbV;
    // Returns the distance in steps as a fraction of the window size. In a closed row the shorter
    // way counts: from 1 to 9 among 10 points it is 2 steps instead of 8, which gives 0.5 for size
    // 4.
    const auto share = [](int from, int to, int count, bool closed, int size) {
        const int steps = abs(to - from);
        return float(closed ? std::min(steps, count - steps) : steps) / float(size);
    };

    for (int u = 0; u < grid.nbU; ++u)
        for (int v = 0; v < grid.nbV; ++v) {
            const float du = share(startU, u, grid.nbU, grid.closedU, sizeU);
            const float dv = share(startV, v, grid.nbV, grid.closedV, sizeV);
            // With du and dv both 0.75, the rectangle gives 0.75 and includes the point, while the
            // ellipse gives about 1.06 and excludes it.
            const float fraction = vn_proportion.elliptic ? std::sqrt(du * du + dv * dv) : std::max(du, dv);
            // The fraction is scaled by the limit because the profile expects a distance up to the
            // limit. A fraction of 1 is outside, so with size 1 only the start itself follows.
            if (fraction < 1)
                addFollower(u * grid.stepU + v * grid.stepV, fraction * vn_proportion.limit);
        }
}

// ---- Start of the search

void Search::fromPoint(int point, VN_Vector position)
{
    // An invalid number isn't an error: nothing follows, and finish still returns records.
    if (point < 0 || point >= int(positions.size()))
        return;
    if (vn_proportion.byRows && grid.nbU)
        return addWindow(point);
    // Here and in the window, the search starts from the stored point, and the given position
    // isn't used.
    if (vn_proportion.connected)
        return spread(point);

    // The position is given in the model, but the stored ones are in the world in this case, so it
    // must be converted before they are compared.
    if (vn_proportion.inWorld)
        position = inWorld(model, position);
    for (size_t i = 0; i < positions.size(); ++i)
        if (const float distance = length(positions[i] - position); distance < vn_proportion.limit)
            addFollower(int(i), distance);
}

void Search::fromTagged()
{
    std::vector<int> tagged;
    for (int i = 0; i < int(positions.size()); ++i)
        if (flagsOf(i) & VN_POINT_TAGGED)
            tagged.push_back(i);
    if (vn_proportion.byRows && grid.nbU) {
        // Where windows overlap, addFollower keeps the smallest distance. The same holds for the
        // spreads below.
        for (const int start : tagged)
            addWindow(start);
        return;
    }
    if (vn_proportion.connected) {
        for (const int start : tagged)
            spread(start);
        return;
    }

    const NearestPoint tree(positions, tagged);
    // Ranges can be processed in parallel because each step writes only the record of its own
    // point, and the tree is only read.
    VN_parallelFor(int64_t(positions.size()), 4096, [&](int64_t first, int64_t last) {
        for (int i = int(first); i < int(last); ++i) {
            // Mirroring keys count as dragged too: they have distance 0 and keep their own plane
            // and side, instead of taking those of the nearest tagged key.
            const bool isSource = flagsOf(i) & VN_POINT_TAGGED ||
                                  (model->type == VN_MODELTYPE_SPLINE && flagsOf(i) & VN_POINT_MIRRORS);
            const NearestPoint::Hit hit =
                isSource ? NearestPoint::Hit{i, 0} : tree.find(positions[size_t(i)], vn_proportion.limit);
            if (hit.point < 0)
                continue;
            addFollower(i, hit.distance);
            copyMirror(hit.point, i);
        }
    });
}

VN_Proportion *Search::finish()
{
    const vn_ProportionProfile profile(vn_proportion);
    // Asks for at least one record, so the size is never 0. If the allocation fails, the loop is
    // skipped and the caller gets null, as for a model without points.
    auto *result =
        static_cast<VN_Proportion *>(VN_calloc(std::max(positions.size(), size_t(1)), sizeof(VN_Proportion)));
    for (size_t i = 0; result && i < records.size(); ++i) {
        VN_Proportion &record = records[i];
        // This must come before the weight and the mark are set, so that untagged points get
        // neither.
        if (vn_proportion.taggedOnly && !(flagsOf(int(i)) & VN_POINT_TAGGED))
            record.flags &= uint16_t(~VN_PROPORTION_FOLLOWS);
        if (record.flags & VN_PROPORTION_FOLLOWS) {
            record.weight = profile.weight(record.distance);
            markMoved(int(i));
        }
        result[i] = record;
    }
    return result;
}

VN_Proportion *vn_proportionOfTagged(__VN_Model *model)
{
    Search search(model);
    if (search.nbPoints() == 0)
        return nullptr;
    search.fromTagged();
    return search.finish();
}

VN_Proportion *vn_proportionOfPoint(__VN_Model *model, int point, VN_Vector position)
{
    Search search(model);
    // Without points there is nothing to drag, and null tells the caller so. A model with points
    // gets a record for each of them, even if none follows.
    if (search.nbPoints() == 0)
        return nullptr;
    search.fromPoint(point, position);
    return search.finish();
}
