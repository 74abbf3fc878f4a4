#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/system/alloc.h"

// Converts patches to NURBS surfaces. The normal of a patch is dS/dv x dS/du, and that of a NURBS surface dS/du x
// dS/dv. So U is reversed.

namespace
{
// One direction of a patch
struct Direction {
    VN_SplineType type;
    int count, closed, steps, lines;
    int16_t capStart, capEnd;
    float tension;
    int stride; // distance between two control points in `points`
};
} // namespace

static Direction uSide(const VN_Patch *patch)
{
    return {patch->uType,     patch->uNbPoints, patch->uClosed != 0, patch->uStep,    patch->uCurve,
            patch->capUStart, patch->capUEnd,   patch->uTension,     patch->vNbPoints};
}

static Direction vSide(const VN_Patch *patch)
{
    return {patch->vType,     patch->vNbPoints, patch->vClosed != 0, patch->vStep, patch->vCurve,
            patch->capVStart, patch->capVEnd,   patch->vTension,     /*stride=*/1};
}

static VN_NurbsPoint pointOf(const VN_Patch *patch, int i)
{
    const VN_Hvector &from = patch->points[i];
    return {from.x, from.y, from.z, 1.0, patch->pointFlags ? patch->pointFlags[i] & VN_POINT_TAGGED : 0};
}

static void setSide(VN_Patch *patch, bool u, const Direction &side, VN_SplineType type, int count)
{
    (u ? patch->uType : patch->vType) = type;
    (u ? patch->uNbPoints : patch->vNbPoints) = count;
    (u ? patch->uClosed : patch->vClosed) = int16_t(side.closed);
    (u ? patch->uStep : patch->vStep) = side.steps;
    (u ? patch->uCurve : patch->vCurve) = side.lines;
    (u ? patch->uTension : patch->vTension) = side.tension;
    (u ? patch->capUStart : patch->capVStart) = side.capStart;
    (u ? patch->capUEnd : patch->capVEnd) = side.capEnd;
}

// The caps of U are exchanged, since U is reversed.
static void setSettings(VN_NurbsSrf *srf, const Direction &u, const Direction &v)
{
    srf->uNoStep = u.type == VN_SPLINETYPE_LINEAR ? 1 : u.steps;
    srf->vNoStep = v.type == VN_SPLINETYPE_LINEAR ? 1 : v.steps;
    srf->uCurveDraw = u.lines;
    srf->vCurveDraw = v.lines;
    srf->uStartCap = u.capEnd;
    srf->uEndCap = u.capStart;
    srf->vStartCap = v.capStart;
    srf->vEndCap = v.capEnd;
}

// --- linear, bezier and b-spline directions keep their control points

static void setDirection(VN_NurbsDir &dir, const Direction &side)
{
    dir.order = side.type == VN_SPLINETYPE_LINEAR ? 2 : 4;
    dir.noPoints = side.count;
    dir.closed = int16_t(side.closed);
}

// `onCurve` is the first control point of a closed bezier direction that lies on the surface
static void setKnots(VN_NurbsSrf *srf, int direction, VN_SplineType type, int onCurve)
{
    VN_NurbsDir &dir = direction == VN_NURBS_U ? srf->uDir : srf->vDir;
    if (type == VN_SPLINETYPE_BEZIER) {
        vn_nurbsMakeBezierKnots(&dir, onCurve);
        srf->uniformity = VN_KNOTS_NON_UNIFORM;
    } else if (type == VN_SPLINETYPE_BSPLINE) {
        for (int i = 0; i < dir.noKnots; ++i)
            dir.knots[i] = i;
        vn_nurbsDirSetRange(&dir);
        vn_nurbsSrfClamp(srf, direction);
    }
}

static VN_NurbsSrf *surfaceOfPoints(const VN_Patch *patch)
{
    const Direction u = uSide(patch), v = vSide(patch);
    VN_NurbsSrf *srf = VN_nurbsSrfAllocate();
    if (!srf)
        return nullptr;

    setDirection(srf->uDir, u);
    setDirection(srf->vDir, v);
    srf->points = VN_nurbsPointsAllocate(u.count * v.count);
    srf->noPoints = srf->points ? u.count * v.count : 0;
    VN_knotsSrfReparametrization(srf);
    if (!srf->points || !vn_nurbsDirFilled(srf->uDir) || !vn_nurbsDirFilled(srf->vDir)) {
        VN_nurbsSrfDispose(&srf);
        return nullptr;
    }

    // In a closed U the first column keeps its number; a closed V starts with the former last row.
    for (int i = 0; i < srf->noPoints; ++i) {
        const int column = i / v.count, row = i % v.count;
        const int toColumn = u.closed ? (u.count - column) % u.count : u.count - 1 - column;
        const int toRow = v.closed ? (row + 1) % v.count : row;
        srf->points[toRow * u.count + toColumn] = pointOf(patch, i);
    }
    setKnots(srf, VN_NURBS_U, u.type, /*onCurve=*/0);
    setKnots(srf, VN_NURBS_V, v.type, v.closed);
    setSettings(srf, u, v);
    VN_nurbsCapping(srf);
    VN_knotsSrfReparametrization(srf);
    return srf;
}

// --- cardinal directions are first converted to bezier ones

static Direction sideOf(const VN_Patch *patch, bool u)
{
    return u ? uSide(patch) : vSide(patch);
}

// Returns a new patch with bezier points in this direction. Handles are parallel to the line between the neighbours
static VN_Patch *withBezier(const VN_Patch *patch, bool inU)
{
    const Direction side = sideOf(patch, inU), lines = sideOf(patch, !inU);
    const int segments = side.closed ? side.count : side.count - 3;
    const int count = 3 * segments + !side.closed;
    const int64_t points = int64_t(count) * lines.count;
    VN_Patch *bezier = segments > 0 && points <= INT32_MAX ? VN_patchAllocate() : nullptr;
    if (!bezier)
        return nullptr;
    bezier->points = static_cast<VN_Hvector *>(VN_malloc(size_t(points) * sizeof(VN_Hvector)));
    bezier->pointFlags = static_cast<uint16_t *>(VN_calloc(size_t(points), sizeof(uint16_t)));
    if (!bezier->points || !bezier->pointFlags) {
        VN_patchDispose(&bezier);
        return nullptr;
    }

    setSide(bezier, inU, side, VN_SPLINETYPE_BEZIER, count);
    setSide(bezier, !inU, lines, lines.type, lines.count);
    const float handle = side.tension / 3;
    const int stride = sideOf(bezier, inU).stride, lineStride = sideOf(bezier, !inU).stride;
    for (int line = 0; line < lines.count; ++line)
        for (int i = 0; i < count; ++i) {
            // Point 3k lies on the surface and corresponds to point k + 1 of the cardinal direction.
            const int key = (i + 1) / 3 + 1, beside = i - 3 * (key - 1);
            const auto from = [&](int k) { return line * lines.stride + k % side.count * side.stride; };
            const VN_Hvector &before = patch->points[from(key - 1)], &here = patch->points[from(key)],
                             &after = patch->points[from(key + 1)];
            const float fraction = float(beside) * handle;
            const int to = line * lineStride + i * stride;
            bezier->points[to] = {here.x + fraction * (after.x - before.x),
                                  here.y + fraction * (after.y - before.y),
                                  here.z + fraction * (after.z - before.z), 1};
            if (beside == 0 && patch->pointFlags)
                bezier->pointFlags[to] = patch->pointFlags[from(key)];
        }
    return bezier;
}

VN_NurbsSrf *VN_patchConvertToNurbsSrf(VN_Patch *patch)
{
    if (!patch || !patch->points)
        return nullptr;

    for (const bool inU : {true, false})
        if (sideOf(patch, inU).type == VN_SPLINETYPE_CARDINAL) {
            VN_Patch *bezier = withBezier(patch, inU);
            VN_NurbsSrf *srf = VN_patchConvertToNurbsSrf(bezier);
            VN_patchDispose(&bezier);
            return srf;
        }
    return surfaceOfPoints(patch);
}
