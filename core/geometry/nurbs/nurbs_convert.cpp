/*
 * Converts splines to NURBS curves and back, samples NURBS curves into polylines and puts a NURBS
 * outline into a face. Towards NURBS, the spline's type picks how control points are gathered;
 * curveOf then builds the curve without knots, which the callers have to supply. Towards splines,
 * newSpline allocates the keys, setKey fills them, and finished must come last, after the keys are
 * complete. Curves of order 3 and 4 become bezier splines by way of a temporary copy whose knots
 * are repeated until each span is one segment. Bad input or a failed allocation gives null, or
 * leaves the face as it was.
 */
#include <algorithm>
#include <stdlib.h>

#include "core/geometry/face.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/point_numbers.h"
#include "core/geometry/spline.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

// Conversion between splines, whose coordinates are floats, and NURBS curves, whose points are doubles with weights.

static VN_NurbsPoint pointOf(const VN_Vector &position, const VN_SplineKey &key)
{
    // Points are stored multiplied by their weight, so with weight 1 the position goes in
    // unchanged. Of the key's flags, just the tag is carried over.
    return {position.x, position.y, position.z, 1.0, key.flags & VN_NURBSPT_TAGGED};
}

// --- splines to NURBS curves

static __VN_NurbsCrv *curveOf(const VN_Spline *spline, const std::vector<VN_NurbsPoint> &points, int order)
{
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    if (!curve)
        return nullptr;

    curve->dir.order = order;
    curve->dir.closed = spline->closed != 0;
    curve->noStep = spline->step;
    curve->points = VN_nurbsPointsAllocate(int(points.size()));
    if (!curve->points) {
        VN_nurbsCrvDispose(&curve);
        return nullptr;
    }
    // Set after the allocation has succeeded, so that the count matches an existing array.
    curve->dir.noPoints = int(points.size());
    std::copy(points.begin(), points.end(), curve->points);
    return curve;
}

// `last` is exclusive. Only the positions and tags of the keys are used; bezier handles are
// ignored.
static std::vector<VN_NurbsPoint> keyPoints(const VN_Spline *spline, int first, int last)
{
    std::vector<VN_NurbsPoint> points;
    for (int i = first; i < last; ++i)
        points.push_back(pointOf(spline->keys[i].position, spline->keys[i]));
    return points;
}

// The control points of the bezier segments become those of the NURBS curve.
static __VN_NurbsCrv *curveOfBezier(VN_Spline *spline)
{
    std::vector<VN_NurbsPoint> points;
    // Each segment adds three points, because its fourth is the first of the next one. So an open
    // spline with 4 keys gives 3 * 3 + 1 = 10 points, and a closed one 4 * 3 = 12.
    const int segments = VN_splineNbSegment(spline);
    for (int i = 0; i < segments; ++i) {
        VN_Vector control[4];
        vn_splineSegmentPoints(spline, i, control);
        // The modulo leads the last segment of a closed spline back to key 0. Each inner control
        // point takes its tag from the key whose handle it is.
        const VN_SplineKey &start = spline->keys[i], &end = spline->keys[(i + 1) % spline->nbKey];
        points.push_back(pointOf(control[0], start));
        points.push_back(pointOf(control[1], start));
        points.push_back(pointOf(control[2], end));
    }
    if (!spline->closed)
        points.push_back(pointOf(spline->keys[segments].position, spline->keys[segments]));

    __VN_NurbsCrv *curve = curveOf(spline, points, /*order=*/4);
    if (curve) {
        // Without this mark, later edits such as VN_nurbsCrvDeletePoint would drop the knots made
        // here and have new ones computed, which would change the shape.
        curve->uniformity = VN_KNOTS_NON_UNIFORM;
        vn_nurbsMakeBezierKnots(&curve->dir, /*onCurve=*/0);
    }
    return curve;
}

// With uniform knots. An open b-spline doesn't reach its first and last control points, so the curve is clamped
// afterwards.
static __VN_NurbsCrv *curveOfBspline(const VN_Spline *spline)
{
    __VN_NurbsCrv *curve = curveOf(spline, keyPoints(spline, /*first=*/0, spline->nbKey), /*order=*/4);
    if (!curve)
        return nullptr;

    VN_NurbsDir &dir = curve->dir;
    // An open cubic direction has two knots more than points, a closed one has one more. So 6 keys
    // give the knots 0 to 7 if open, and 0 to 6 if closed.
    dir.noKnots = spline->nbKey + (dir.closed ? 1 : 2);
    dir.knots = vn_knotsAllocate(dir.noKnots);
    if (!dir.knots) {
        VN_nurbsCrvDispose(&curve);
        return nullptr;
    }
    for (int i = 0; i < dir.noKnots; ++i)
        dir.knots[i] = i;
    // The range has to be known before clamping, which makes the curve begin and end at the ends
    // of that range.
    vn_nurbsDirSetRange(&dir);
    vn_nurbsCrvClamp(curve);
    return curve;
}

__VN_NurbsCrv *VN_spline2NurbsCrvKeepCurve(VN_Spline *spline)
{
    // A cubic b-spline needs four control points for a single segment; the other types need just
    // the two ends of one.
    const int fewest = spline && spline->type == VN_SPLINETYPE_BSPLINE ? 4 : 2;
    if (!spline || spline->nbKey < fewest)
        return nullptr;

    __VN_NurbsCrv *curve = nullptr;
    switch (spline->type) {
    case VN_SPLINETYPE_LINEAR:
        curve = curveOf(spline, keyPoints(spline, /*first=*/0, spline->nbKey), /*order=*/2);
        break;
    case VN_SPLINETYPE_BEZIER:
        curve = curveOfBezier(spline);
        break;
    case VN_SPLINETYPE_BSPLINE:
        curve = curveOfBspline(spline);
        break;
    case VN_SPLINETYPE_CARDINAL: {
        // A cardinal spline takes the detour over a temporary bezier spline. It can be disposed of
        // right away, since curveOf has copied the points.
        VN_Spline *bezier = VN_splineConvertToBezier(spline);
        curve = bezier && bezier->nbKey >= 2 ? curveOfBezier(bezier) : nullptr;
        VN_splineDispose(&bezier);
        break;
    }
    }
    if (!curve)
        return nullptr;

    // For a cardinal spline, curveOf took the step from the temporary spline; this puts in that of
    // the source.
    curve->noStep = spline->step;
    VN_knotsCrvReparametrization(curve);
    return curve;
}

// Takes the keys themselves as control points whatever the type, so the shape may change.
// VN_spline2NurbsCrvKeepCurve instead computes control points that suit the type.
__VN_NurbsCrv *VN_spline2NurbsCrvKeepCP(VN_Spline *spline)
{
    const bool isLinear = spline && spline->type == VN_SPLINETYPE_LINEAR;
    if (!spline || spline->nbKey < (isLinear ? 2 : 4))
        return nullptr;

    // Phantom keys are left out, since they only control the ends.
    const int ends = !isLinear && spline->phantom && !spline->closed ? 1 : 0;
    __VN_NurbsCrv *curve =
        curveOf(spline, keyPoints(spline, ends, spline->nbKey - ends), /*order=*/isLinear ? 2 : 4);
    if (curve)
        VN_knotsCrvReparametrization(curve);
    return curve;
}

// --- NURBS curves to splines

static VN_Spline *newSpline(VN_SplineType type, bool closed, int steps, int keys)
{
    VN_Spline *spline = VN_splineAllocate();
    if (!spline)
        return nullptr;

    spline->type = type;
    spline->closed = closed;
    spline->step = steps;
    spline->keys = VN_splineKeyAllocate(keys);
    if (!spline->keys) {
        VN_splineDispose(&spline);
        return nullptr;
    }
    spline->nbKey = keys;
    return spline;
}

// Leaves flags, constraint and segment alone; callers that need them set them separately.
static void setKey(VN_SplineKey &key, VN_Vector in, VN_Vector position, VN_Vector out)
{
    key.inHandle = in;
    key.position = position;
    key.outHandle = out;
}

static VN_Spline *finished(VN_Spline *spline)
{
    VN_splineUpdateMatrix(spline);
    VN_splineTouch(spline);
    return spline;
}

// Spline keys have no weights, so these are divided out, and the knots are ignored as well. The
// control points stay in place, but the shape may differ.
VN_Spline *VN_nurbsCrv2SplineKeepCP(const __VN_NurbsCrv *curve, VN_SplineType type)
{
    if (!curve || !curve->points || curve->dir.noPoints < 1)
        return nullptr;

    // An open b-spline or cardinal curve starts at its second key and ends at the last but one. So phantom keys are
    // added at both ends.
    if (curve->dir.order == 2)
        type = VN_SPLINETYPE_LINEAR;
    const int ends =
        !curve->dir.closed && (type == VN_SPLINETYPE_BSPLINE || type == VN_SPLINETYPE_CARDINAL) ? 1 : 0;
    const int count = curve->dir.noPoints;
    // For example, 5 points of an open curve give a b-spline with 7 keys: the points go to keys 1
    // to 5, and keys 0 and 6 are the phantom ones. VN_spline2NurbsCrvKeepCP skips these again.
    VN_Spline *spline = newSpline(type, curve->dir.closed, curve->noStep, count + 2 * ends);
    if (!spline)
        return nullptr;

    if (type == VN_SPLINETYPE_CARDINAL)
        spline->tension = 0.5f;
    spline->phantom = int16_t(ends);
    for (int i = 0; i < count; ++i) {
        VN_SplineKey &key = spline->keys[ends + i];
        const VN_Vector position = toFloat(vn_cartesian(curve->points[i]));
        // Handles that coincide with their key make the segments straight if the type is bezier.
        setKey(key, position, position, position);
        key.flags = curve->points[i].flags & VN_NURBSPT_TAGGED;
    }
    return finished(spline);
}

namespace
{
// A cubic bezier segment of the curve
struct Piece {
    VN_Vector points[4];
};
} // namespace

// Expects a curve in which each knot occurs as often as the degree, so that every span already is a bezier segment.
static std::vector<Piece> bezierPieces(const __VN_NurbsCrv &curve)
{
    const VN_NurbsDir &dir = curve.dir;
    std::vector<Piece> pieces;
    for (int span = vn_firstKnot(dir); span < vn_lastKnot(dir); ++span) {
        // Repeated knots enclose empty spans, which carry no part of the curve.
        if (dir.knots[span + 1] - dir.knots[span] <= NURBS_SAME)
            continue;

        // A span is shaped by `order` points, the last of which is number span + 1. With order 4,
        // span 2 uses points 0 to 3; if the next knot occurs three times, the next span that isn't
        // empty is 5, with points 3 to 6. Neighbours thus share an end point.
        VN_Dvector p[4];
        for (int i = 0; i < dir.order; ++i)
            p[i] = vn_cartesian(curve.points[vn_wrapped(span - dir.order + 2 + i, dir.noPoints)]);
        if (dir.order == 3) { // elevates the parabola to a cubic
            // The order matters: p[2] must be computed while p[1] still holds the parabola's
            // middle point. For example, 0, 3, 6 becomes 0, 2, 4, 6.
            p[3] = p[2];
            p[2] = (p[1] * 2.0 + p[2]) * (1 / 3.0);
            p[1] = (p[0] + p[1] * 2.0) * (1 / 3.0);
        }
        pieces.push_back({{toFloat(p[0]), toFloat(p[1]), toFloat(p[2]), toFloat(p[3])}});
    }
    return pieces;
}

static VN_Spline *bezierOf(const std::vector<Piece> &pieces, const __VN_NurbsCrv &curve)
{
    const int closed = curve.dir.closed, count = int(pieces.size());
    if (count < 1)
        return nullptr;
    // An open spline needs one key more than it has pieces, while a closed one ends at its first
    // key: 4 pieces give 5 or 4 keys.
    VN_Spline *spline = newSpline(VN_SPLINETYPE_BEZIER, closed, curve.noStep, count + !closed);
    if (!spline)
        return nullptr;

    for (int i = 0; i < count; ++i) {
        // A key joins two pieces, so its incoming handle comes from the piece before. For key 0
        // that is the last piece, which is right if closed; if open, the handle is replaced below.
        const Piece &before = pieces[(i + count - 1) % count], &after = pieces[i];
        setKey(spline->keys[i], before.points[2], after.points[0], after.points[1]);
    }
    if (!closed) {
        // At both ends, the outer handle mirrors the inner one.
        VN_SplineKey &first = spline->keys[0], &last = spline->keys[count];
        const Piece &end = pieces.back();
        setKey(last, end.points[2], end.points[3], end.points[3] * 2.0f - end.points[2]);
        first.inHandle = first.position * 2.0f - first.outHandle;
        first.constraint = last.constraint = VN_HANDLES_SYMMETRIC;
    }
    return finished(spline);
}

VN_Spline *VN_nurbsCrvConvertToBezier(const __VN_NurbsCrv *curve)
{
    // Cubic segments can't represent a degree above 3, so higher orders are refused.
    if (!curve || !curve->points || !vn_nurbsDirFilled(curve->dir) || curve->dir.order > 4)
        return nullptr;

    // A polyline needs no knot insertion: its points become the keys, and handles lying on them
    // keep the segments straight.
    if (curve->dir.order == 2) {
        VN_Spline *spline =
            newSpline(VN_SPLINETYPE_BEZIER, curve->dir.closed, /*steps=*/10, curve->dir.noPoints);
        for (int i = 0; spline && i < spline->nbKey; ++i) {
            const VN_Vector position = toFloat(vn_cartesian(curve->points[i]));
            setKey(spline->keys[i], position, position, position);
            spline->keys[i].constraint = VN_HANDLES_SYMMETRIC;
            spline->keys[i].segment = VN_SEGMENT_CURVED;
        }
        return spline ? finished(spline) : nullptr;
    }

    // Clamping and inserting change the curve, so they work on a copy. The loop reads the knots of
    // the source, whose numbering doesn't shift with the insertions.
    __VN_NurbsCrv *pieces = VN_nurbsCrvCopy(curve);
    if (!pieces)
        return nullptr;
    vn_nurbsCrvClamp(pieces);
    for (int i = vn_firstKnot(curve->dir); i <= vn_lastKnot(curve->dir); ++i) {
        // A local copy, because the insertion writes the value of the inserted knot back to it.
        double u = curve->dir.knots[i];
        vn_nurbsCrvInsert(pieces, &u, curve->dir.order - 1, VN_LIMIT_EQUAL_KNOTS);
    }
    VN_Spline *spline = bezierOf(bezierPieces(*pieces), *pieces);
    VN_nurbsCrvDispose(&pieces);
    return spline;
}

// --- conversion to straight lines and to faces

__VN_NurbsCrv *VN_nurbsCrvConvertToLinear(const __VN_NurbsCrv *curve)
{
    if (!curve || !curve->points || !vn_nurbsDirFilled(curve->dir))
        return nullptr;
    if (curve->dir.order == 2)
        return VN_nurbsCrvCopy(curve);

    // The last sample of a closed curve repeats the first one.
    const std::vector<double> params = vn_nurbsSampleParams(curve->dir, curve->noStep);
    // So 9 samples of a closed curve give 8 points. Fewer than two points make no line, and the
    // result is null.
    const int count = int(params.size()) - (curve->dir.closed ? 1 : 0);
    __VN_NurbsCrv *linear = count > 1 ? VN_nurbsCrvAllocate() : nullptr;
    if (!linear)
        return nullptr;

    linear->points = VN_nurbsPointsAllocate(count);
    if (!linear->points) {
        VN_nurbsCrvDispose(&linear);
        return nullptr;
    }
    linear->dir.order = 2;
    linear->dir.noPoints = count;
    linear->dir.closed = curve->dir.closed;
    linear->noStep = 1;
    for (int i = 0; i < count; ++i) {
        const VN_Dvector position = VN_nurbsCrvValue(curve, params[i]);
        linear->points[i] = {position.x, position.y, position.z, 1.0, 0};
    }
    // The knots are made anew from the points, so parameters of the source don't carry over.
    // VN_nurbsCrvFlatten keeps them.
    VN_knotsCrvReparametrization(linear);
    return linear;
}

// Makes a polyline with the parametrisation of the source: the sampled parameters become its
// knots, so point i lies at params[i] on both curves.
__VN_NurbsCrv *VN_nurbsCrvFlatten(__VN_NurbsCrv *curve)
{
    if (!curve || !curve->points || !vn_nurbsDirValid(&curve->dir))
        return nullptr;

    const VN_NurbsDir &dir = curve->dir;
    const std::vector<double> params = vn_nurbsSampleParams(dir, curve->noStep);
    const int count = int(params.size()) - (dir.closed ? 1 : 0);
    __VN_NurbsCrv *line = count > 1 ? VN_nurbsCrvAllocate() : nullptr;
    if (!line)
        return nullptr;

    line->points = VN_nurbsPointsAllocate(count);
    line->dir.knots = vn_knotsAllocate(int(params.size()));
    if (!line->points || !line->dir.knots) {
        VN_nurbsCrvDispose(&line);
        return nullptr;
    }
    line->dir.order = 2;
    line->dir.noPoints = count;
    // Includes the closing sample, since a closed direction of order 2 has one knot more than
    // points.
    line->dir.noKnots = int(params.size());
    line->dir.closed = dir.closed;
    std::copy(params.begin(), params.end(), line->dir.knots);
    vn_nurbsDirSetRange(&line->dir);

    // Samples and knots both ascend, so `knot` only moves forward. With the knots 0, 1, 1, 2 and a
    // sample at 1, it stops at the first 1; the next knot is equal, so the point is marked as
    // lying at a multiple knot. Staying below `last` keeps knot + 1 within the range.
    for (int i = 0, knot = vn_firstKnot(dir), last = vn_lastKnot(dir); i < count; ++i) {
        const VN_Dvector position = VN_nurbsCrvValue(curve, params[i]);
        line->points[i] = {position.x, position.y, position.z, 1.0, 0};
        while (knot < last && dir.knots[knot] < params[i] - NURBS_SAME)
            ++knot;
        if (knot < last && dir.knots[knot] < params[i] + NURBS_SAME)
            line->points[i].flags = dir.knots[knot + 1] - dir.knots[knot] > NURBS_SAME
                                        ? VN_NURBSPT_AT_KNOT
                                        : VN_NURBSPT_AT_KNOT | VN_NURBSPT_AT_MULTIPLE_KNOT;
    }
    return line;
}

void VN_nurbsConvertToFace(const __VN_NurbsCrv *curve, VN_Face *face)
{
    // The face releases its curves with free(), so the array, here with one element, is allocated
    // plainly. It is filled before the old curves are released, since `curve` may be one of them.
    auto *contour =
        curve && face ? static_cast<__VN_NurbsCrv *>(VN_calloc(1, sizeof(__VN_NurbsCrv))) : nullptr;
    if (!contour)
        return;

    VN_nurbsCrvInit(contour, curve);
    contour->curveDraw = curve->curveDraw;
    contour->pathKeys = 0; // no path follows the copy
    vn_nurbsCrvReverse(contour, VN_gblIndex);

    // nbHoles counts both kinds of curves, so the former holes must be removed.
    for (int i = 0; i < face->nbHoles; ++i) {
        if (face->holes)
            vn_splineRelease(&face->holes[i]);
        if (face->nurbsCurves)
            vn_nurbsCrvRelease(&face->nurbsCurves[i]);
    }
    vn_splineRelease(&face->contour);
    free(face->holes);
    free(face->nurbsCurves);
    face->holes = nullptr;
    face->nurbsCurves = contour;
    // The outline itself is entry 0 of nurbsCurves, so a face without holes has the count 1 here.
    face->nbHoles = 1;
    face->isSpline = 0;
}
