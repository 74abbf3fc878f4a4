/*
 * Cuts curves and surfaces in two at a parameter, opens closed ones there, and reduces open ones
 * to their valid range. The split functions work on a copy and the clamp functions on the object
 * itself, but both take the same path: insert the knot, find its control point with pointAt, and
 * copy a run of points and knots into a new piece. pointAt counts on the repeated knot, so it must
 * run after the insertion. When an open direction is split, both pieces get the point at the cut,
 * so they meet there.
 */
#include <algorithm>
#include <utility>

#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"

// Splits curves and surfaces. After inserting a knot as often as the degree, a control point lies on the curve there,
// and knots and points can be divided.

// Gives the open direction with `count` control points from `first` on. If the source is closed, its knots start at 0
static bool cutDirection(const VN_NurbsDir &from, int first, int count, VN_NurbsDir *to)
{
    to->order = from.order;
    to->noPoints = count;
    // An open direction has order - 2 more knots than points: 4 points of order 4 need 6 knots.
    to->noKnots = count + from.order - 2;
    to->knots = vn_knotsAllocate(to->noKnots);
    if (!to->knots)
        return false;

    // An open source keeps its parameters, so both pieces can still be evaluated at the values
    // used before the cut.
    const double base = from.closed ? vn_knotAt(from, first) : 0.0;
    for (int i = 0; i < to->noKnots; ++i)
        to->knots[i] = vn_knotAt(from, first + i) - base;
    vn_nurbsDirSetRange(to);
    return true;
}

// A closed direction can be opened anywhere. In an open one, a cut at an end would leave a piece
// without length.
static bool liesInside(const VN_NurbsDir &dir, double u)
{
    return dir.closed || (u - dir.start > NURBS_SAME && dir.end - u > NURBS_SAME);
}

// Returns the control point that lies on the curve at u. This knot must occur as often as the degree
static int pointAt(const VN_NurbsDir &dir, double u)
{
    // upper_bound gives the index after the last knot equal to u. Going back by the degree leads
    // to the first equal knot, whose number is also that of the control point. With order 4 and
    // knots 0 0 0 1 1 1 2 2 2, u = 1 gives 6 - 4 + 1 = 3, the middle one of 7 points. In a closed
    // direction the result can be negative, which vn_wrapped and vn_knotAt accept.
    return int(std::upper_bound(dir.knots, dir.knots + dir.noKnots, u) - dir.knots) - dir.order + 1;
}

// --- curves

static __VN_NurbsCrv *curvePiece(const __VN_NurbsCrv &from, int first, int count)
{
    __VN_NurbsCrv *piece = VN_nurbsCrvAllocate();
    if (!piece)
        return nullptr;

    piece->points = VN_nurbsPointsAllocate(count);
    if (!piece->points || !cutDirection(from.dir, first, count, &piece->dir)) {
        VN_nurbsCrvDispose(&piece);
        return nullptr;
    }

    for (int i = 0; i < count; ++i)
        piece->points[i] = from.points[vn_wrapped(first + i, from.dir.noPoints)];
    piece->uniformity = VN_KNOTS_NON_UNIFORM;
    piece->rational = from.rational != 0;
    piece->noStep = from.noStep;
    return piece;
}

// If the curve cannot be cut at u, `first` gets a copy of the whole curve and `second` is null.
// Without a curve, both outputs stay untouched.
void VN_nurbsCrvSplit(const __VN_NurbsCrv *curve, double u, __VN_NurbsCrv **first, __VN_NurbsCrv **second)
{
    if (!curve)
        return;

    *second = nullptr;
    *first = VN_nurbsCrvCopy(curve);
    if (!*first || !vn_nurbsDirFilled(curve->dir) || !liesInside(curve->dir, u))
        return;

    __VN_NurbsCrv *wholeCurve = *first;
    vn_nurbsCrvInsert(wholeCurve, &u, wholeCurve->dir.order - 1, VN_LIMIT_EQUAL_KNOTS);
    // A closed curve gives a single open piece, which both starts and ends with the cut point:
    // with 8 points and a cut at 3, it takes 3 to 7 and then 0 to 3. An open curve with 7 points
    // gives 0 to 3 and 3 to 6.
    const int cut = pointAt(wholeCurve->dir, u), count = wholeCurve->dir.noPoints;
    *first = wholeCurve->dir.closed ? curvePiece(*wholeCurve, cut, count + 1)
                                    : curvePiece(*wholeCurve, /*first=*/0, cut + 1);
    if (!wholeCurve->dir.closed)
        *second = curvePiece(*wholeCurve, cut, count - cut);
    VN_nurbsCrvDispose(&wholeCurve);
}

// Lets an open curve begin and end on its outer control points, with the same shape in the valid
// range. For order 4, the knots -2 -1 0 1 2 3 4 5 become 0 0 0 1 2 3 3 3, and there are still 6
// points.
void vn_nurbsCrvClamp(__VN_NurbsCrv *curve)
{
    if (!vn_nurbsDirFilled(curve->dir) || curve->dir.closed)
        return;

    // The flags are kept by point number, since the points are replaced below.
    std::vector<uint32_t> flags;
    for (int i = 0; i < curve->dir.noPoints; ++i)
        flags.push_back(curve->points[i].flags);

    double start = curve->dir.start, end = curve->dir.end;
    vn_nurbsCrvInsert(curve, &start, curve->dir.order - 1, VN_LIMIT_EQUAL_KNOTS);
    vn_nurbsCrvInsert(curve, &end, curve->dir.order - 1, VN_LIMIT_EQUAL_KNOTS);
    const int count = pointAt(curve->dir, end) - pointAt(curve->dir, start) + 1;
    __VN_NurbsCrv *inside = curvePiece(*curve, pointAt(curve->dir, start), count);
    if (!inside)
        return;

    // The curve keeps its address and its other members. The old arrays move to `inside` and are
    // freed with it.
    std::swap(curve->dir, inside->dir);
    std::swap(curve->points, inside->points);
    for (int i = 0; i < count; ++i)
        curve->points[i].flags = flags[i];
    VN_nurbsCrvDispose(&inside);
}

// --- surfaces

static VN_NurbsSrf *surfacePiece(const VN_NurbsSrf &from, bool inU, int first, int count)
{
    VN_NurbsSrf *piece = VN_nurbsSrfAllocate();
    if (!piece)
        return nullptr;

    const VN_NurbsDir &across = inU ? from.vDir : from.uDir;
    piece->noPoints = count * across.noPoints;
    piece->points = VN_nurbsPointsAllocate(piece->noPoints);
    if (!piece->points ||
        !cutDirection(inU ? from.uDir : from.vDir, first, count, inU ? &piece->uDir : &piece->vDir) ||
        !vn_nurbsDirCopy(across, inU ? &piece->vDir : &piece->uDir)) {
        VN_nurbsSrfDispose(&piece);
        return nullptr;
    }

    const int columns = piece->uDir.noPoints;
    for (int i = 0; i < piece->noPoints; ++i) {
        // Points are stored row by row along U. If 4 columns from 3 on are taken out of 7, point 5
        // of the piece has u = 1 + 3 and v = 1, which is point 1 * 7 + 4 = 11 of the source.
        const int u = i % columns + (inU ? first : 0), v = i / columns + (inU ? 0 : first);
        piece->points[i] = from.points[vn_wrapped(v, from.vDir.noPoints) * from.uDir.noPoints +
                                       vn_wrapped(u, from.uDir.noPoints)];
    }
    piece->uniformity = VN_KNOTS_NON_UNIFORM;
    piece->rational = from.rational != 0;
    piece->uNoStep = from.uNoStep;
    piece->vNoStep = from.vNoStep;
    piece->uCurveDraw = from.uCurveDraw;
    piece->vCurveDraw = from.vCurveDraw;
    return piece;
}

void VN_nurbsSrfSplit(const VN_NurbsSrf *srf, double t, int direction, VN_NurbsSrf **first,
                      VN_NurbsSrf **second)
{
    if (!srf)
        return;

    const bool inU = direction == VN_NURBS_U;
    *second = nullptr;
    *first = VN_nurbsSrfCopy(srf);
    const VN_NurbsDir &source = inU ? srf->uDir : srf->vDir;
    if (!*first || !vn_nurbsDirFilled(source) || !liesInside(source, t))
        return;

    VN_NurbsSrf *surface = *first;
    // This refers to the copy, so it shows the counts after the insertion. It is invalid once
    // `surface` is disposed of.
    const VN_NurbsDir &dir = inU ? surface->uDir : surface->vDir;
    vn_nurbsSrfInsert(surface, &t, dir.order - 1, direction);
    const int cut = pointAt(dir, t), count = dir.noPoints;
    *first = dir.closed ? surfacePiece(*surface, inU, cut, count + 1)
                        : surfacePiece(*surface, inU, /*first=*/0, cut + 1);
    if (!dir.closed)
        *second = surfacePiece(*surface, inU, cut, count - cut);
    VN_nurbsSrfDispose(&surface);
}

void vn_nurbsSrfClamp(VN_NurbsSrf *srf, int direction)
{
    const bool inU = direction == VN_NURBS_U;
    const VN_NurbsDir &dir = inU ? srf->uDir : srf->vDir;
    if (!vn_nurbsDirFilled(dir) || dir.closed)
        return;

    std::vector<uint32_t> flags;
    for (int i = 0; i < srf->noPoints; ++i)
        flags.push_back(srf->points[i].flags);

    double start = dir.start, end = dir.end;
    vn_nurbsSrfInsert(srf, &start, dir.order - 1, direction);
    vn_nurbsSrfInsert(srf, &end, dir.order - 1, direction);
    VN_NurbsSrf *inside =
        surfacePiece(*srf, inU, pointAt(dir, start), pointAt(dir, end) - pointAt(dir, start) + 1);
    if (!inside)
        return;

    std::swap(srf->uDir, inside->uDir);
    std::swap(srf->vDir, inside->vDir);
    std::swap(srf->points, inside->points);
    // The total changes places along with the arrays, so that each surface keeps a count that fits
    // its points.
    std::swap(srf->noPoints, inside->noPoints);
    for (int i = 0; i < srf->noPoints; ++i)
        srf->points[i].flags = flags[i];
    VN_nurbsSrfDispose(&inside);
}
