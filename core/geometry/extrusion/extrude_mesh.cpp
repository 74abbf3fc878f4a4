// Extrudes contours to polygons, along an axis or a path.

#include <algorithm>

#include "core/geometry/extrusion/extrude.h"
#include "core/system/vector_operators.h"

static constexpr int64_t mostVertices = INT32_MAX / 4;

VN_Mesh *vn_extrudeStraight(const vn_Profile &profile, int axis, float depth, int steps, bool caps,
                            bool *tooMany)
{
    const size_t count = profile.points.size();
    *tooMany =
        int64_t(profile.edges()) * steps + (caps && profile.closed() ? 2 : 0) > vn_mostPolygonsOfSolid();
    // Multiplies in 64 bits, and before the reserve below asks for memory.
    if (*tooMany || int64_t(count) * (int64_t(steps) + 1) > mostVertices)
        return nullptr;

    std::vector<VN_Vector> vertices = profile.points;
    vertices.reserve(count * (size_t(steps) + 1));
    const VN_Vector step = vn_extrusionStep(axis, depth / float(steps));
    // Reads vertices that the loop itself has appended. With 4 points and 2 steps, i runs from 0
    // to 7: vertex 0 gives vertex 4, which later gives vertex 8, for 12 in total.
    for (size_t i = 0; i < count * size_t(steps); ++i)
        vertices.push_back(vertices[i] + step);
    return vn_meshOfSections(profile, vertices, VN_OPEN_ENDS, caps, VN_PROFILE_TURNS_LEFT, tooMany);
}

// ---- Along a path

static vn_SweepPath pathOf(VN_Spline *curve, int steps)
{
    vn_SweepPath path;
    VN_Spline *line = VN_splineConvertToLinear(curve, VN_LINEAR_BY_STEPS, steps);
    // The empty path makes vn_sweep return null, as it has fewer than 2 points.
    if (!line)
        return path;
    if (curve->type != VN_SPLINETYPE_LINEAR)
        VN_splineCleanup(line);

    for (int i = 0; i < line->nbKey; ++i)
        path.points.push_back(line->keys[i].position);
    // Two points enclose nothing, so such a path counts as open.
    path.closed = line->closed && line->nbKey > 2;
    // Asks the original curve, because the converted line is linear in any case.
    path.mitred = curve->type == VN_SPLINETYPE_LINEAR;
    VN_splineDispose(&line);
    return path;
}

// The largest number of polygons that the sweep can have, computed before the path is sampled. Short paths count as
// curved.
static int64_t mostPolygons(const vn_Profile &profile, const VN_Spline *path, int steps, bool caps)
{
    const bool hasOuterKeys = path->type == VN_SPLINETYPE_BSPLINE || path->type == VN_SPLINETYPE_CARDINAL;
    const int closing = path->closed != 0;
    const int64_t keys = path->nbKey, joints = keys + closing - 1;
    // The first and last keys of these open types only shape the ends. For 6 keys, 10 steps, a
    // closed profile of 4 points and caps, this gives 3 segments and a result of 10 * 3 * 4 + 2 =
    // 122.
    const int64_t segments = hasOuterKeys && !closing ? keys - 3 : joints;
    return (steps * segments + closing) * int64_t(profile.points.size()) - (profile.closed() ? 0 : joints) +
           (caps ? 2 : 0);
}

VN_Mesh *vn_sweep(const vn_Profile &profile, VN_Spline *curve, int steps, bool caps, bool *tooMany)
{
    steps = std::clamp(steps, 1, INT16_MAX);
    // A closed path has no ends to cover, and an open profile has no area to fill them with.
    caps = caps && !curve->closed && profile.closed();
    *tooMany = mostPolygons(profile, curve, steps, caps) > vn_mostPolygonsOfSolid();
    if (*tooMany)
        return nullptr;

    vn_SweepPath path = pathOf(curve, steps);
    // Also catches a path that could not be sampled. The next statement reads points[1].
    if (path.points.size() < 2)
        return nullptr;
    path.startAlong(path.points[1], path.points.size() > 3 ? path.points[3] : path.points[0]);

    bool mirrored = false;
    const size_t count = profile.points.size();
    std::vector<VN_Vector> vertices(path.points.size() * count);
    VN_Vector *section = vertices.data();
    // The frames are computed once, before the first pass, and that call also sets `mirrored`. The
    // mesh builder receives the flag, so the contour need not be reversed as in the surface
    // sweeps. There must be one frame for each path point, or the sections would not match the
    // size of `vertices`.
    for (const vn_PathFrame &frame : vn_pathFrames(path, &mirrored)) {
        VN_vectorMultiplyMatrix(profile.points.data(), frame.matrix, section, int(count));
        section += count;
    }
    return vn_meshOfSections(profile, vertices, path.closed, caps, mirrored, tooMany);
}

VN_Mesh *VN_meshExtrudeSplineOnSpline(VN_Spline *contour, int subdivision, VN_Spline *path, int steps,
                                      int caps)
{
    // A missing path leaves the face null too, so the test below covers both this and a failed
    // allocation.
    const vn_FacePtr face(path ? VN_faceAllocate() : nullptr);
    vn_Profile profile;
    bool tooMany;
    if (!face)
        return nullptr;
    VN_splineTransfer(contour, &face->contour);
    return vn_profileOf(*face, subdivision, &profile) ? vn_sweep(profile, path, steps, caps, &tooMany)
                                                      : nullptr;
}
