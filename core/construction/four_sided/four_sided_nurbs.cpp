// A NURBS surface between four NURBS curves: the bilinear Coons blend of their control points.

#include <array>
#include <cmath>
#include <stdlib.h>

#include "core/construction/four_sided.h"
#include "core/construction/four_sided/corner.h"
#include "core/construction/surface_of_curves.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"
#include "core/system/status.h"

// Curves 0 and 2 are opposite and run along u; curves 1 and 3 run along v.
using Borders = std::array<vn_NurbsCrvPtr, 4>;

// Null means no fault. Missing curves are found first, since the later tests read through the
// pointers. A curve of order 4 needs at least 4 points.
static const char *faultOf(const Borders &borders)
{
    for (const vn_NurbsCrvPtr &border : borders)
        if (!border || border->dir.noPoints < border->dir.order || !vn_nurbsDirValid(&border->dir))
            return "The curves must have visible segments.";
    for (int i : {0, 1})
        if (borders[i]->dir.order != borders[i + 2]->dir.order)
            return "Two opposite curves have different degrees.";
    // Curves 0 and 2 must be open. Curves 1 and 3 may be closed, but only both together.
    if (borders[0]->dir.closed || borders[2]->dir.closed ||
        (borders[1]->dir.closed != 0) != (borders[3]->dir.closed != 0))
        return "Some curves are closed.";
    return nullptr;
}

// --- directions: curves 0 and 1 begin at one corner, curves 2 and 3 end at the opposite one

static void orient(const Borders &borders)
{
    VN_Dvector ends[4][2];
    for (int i = 0; i < 4; ++i) {
        // These are points on the curve at the limits of its parameter, not control points.
        ends[i][0] = VN_nurbsCrvValue(borders[i].get(), borders[i]->dir.start);
        ends[i][1] = VN_nurbsCrvValue(borders[i].get(), borders[i]->dir.end);
    }

    // Try all 16 combinations of directions, and take the one with the smallest gaps. Bit i of `turned` means that
    // curve i is reversed.
    int best = 0;
    // With the strict comparison below, the first of equal combinations wins. If no sum is a
    // number, `best` stays 0 and nothing is reversed.
    double least = HUGE_VAL;
    for (int turned = 0; turned < 16; ++turned) {
        // With turned = 4, only curve 2 is reversed: start(2) is ends[2][1] and end(2) is
        // ends[2][0]. The order of the curves is not varied, so it must already lead around the
        // surface.
        const auto start = [&](int i) { return ends[i][turned >> i & 1]; };
        const auto end = [&](int i) { return ends[i][~turned >> i & 1]; };
        const double gaps = vn_distanceBetween(start(0), start(1)) + vn_distanceBetween(end(1), start(2)) +
                            vn_distanceBetween(end(2), end(3)) + vn_distanceBetween(start(3), end(0));
        if (gaps < least) {
            least = gaps;
            best = turned;
        }
    }
    for (int i = 0; i < 4; ++i)
        if (best >> i & 1)
            vn_nurbsCrvReverse(borders[i].get(), nullptr);
}

// --- corners

static VN_Dvector positionOf(const VN_NurbsPoint &point)
{
    return {point.x / point.w, point.y / point.w, point.z / point.w};
}

// Gives both points the same position and weight. The coordinates are stored multiplied by the
// weight, so positions are averaged after division and multiplied again. Weights 1 and 3 at x = 0
// and x = 0.2 give w = 2 and a stored x of 0.2, which is position 0.1.
static void joinPoints(VN_NurbsPoint &a, VN_NurbsPoint &b)
{
    const VN_Dvector atA = positionOf(a), atB = positionOf(b);
    // Points that meet but differ in weight are joined as well, because the blend works on all
    // four stored coordinates.
    if (!(vn_distanceBetween(atA, atB) > VN_CORNER_GAP) && a.w == b.w)
        return;

    const double weight = (a.w + b.w) / 2;
    const VN_Dvector middle = 0.5 * weight * (atA + atB);
    for (VN_NurbsPoint *point : {&a, &b}) {
        point->x = middle.x;
        point->y = middle.y;
        point->z = middle.z;
        point->w = weight;
    }
}

static VN_NurbsPoint &firstPoint(const vn_NurbsCrvPtr &curve)
{
    return curve->points[0];
}
static VN_NurbsPoint &lastPoint(const vn_NurbsCrvPtr &curve)
{
    return curve->points[curve->dir.noPoints - 1];
}

// Needs the directions set by orient. Each of the eight ends occurs in one pair only, so no join
// undoes another.
static void closeCorners(const Borders &borders)
{
    joinPoints(firstPoint(borders[0]), firstPoint(borders[1]));
    joinPoints(lastPoint(borders[1]), firstPoint(borders[2]));
    joinPoints(lastPoint(borders[2]), lastPoint(borders[3]));
    joinPoints(firstPoint(borders[3]), lastPoint(borders[0]));
}

// The blend pairs the points of opposite curves by index, so their numbers must agree. Different
// knots don't matter here, because the surface gets new ones. Must run before closeCorners, so
// that the joined corners are those that the blend reads.
static void makeCompatible(const Borders &borders)
{
    for (int i : {0, 1})
        if (borders[i]->dir.noPoints != borders[i + 2]->dir.noPoints) {
            __VN_NurbsCrv *pair[] = {borders[i].get(), borders[i + 2].get()};
            VN_nurbsCrvMakeCompatible(pair, 2);
        }
}

// --- the surface

// Computes new knots from the control points, with this parametrisation.
static void renewKnots(__VN_NurbsCrv *curve, int uniformity)
{
    // Released with free, so the old array must come from malloc or be null.
    free(curve->dir.knots);
    curve->dir.knots = nullptr;
    curve->dir.noKnots = 0;
    curve->dir.countsBack = 0;
    curve->uniformity = uniformity;
    VN_knotsCrvReparametrization(curve);
}

// Moves the knots to the surface, which owns them then.
static void moveDirection(VN_NurbsDir &to, VN_NurbsDir &from)
{
    // Copies the pointer to the knots too. Without clearing it in `from`, the curve and the
    // surface would both hold the same array.
    to = from;
    from.knots = nullptr;
    from.noKnots = 0;
}

static vn_NurbsSrfPtr surfaceBetween(const Borders &borders, int uniformity)
{
    vn_NurbsSrfPtr srf(VN_nurbsSrfAllocate());
    const int columns = borders[0]->dir.noPoints, rows = borders[1]->dir.noPoints;
    // The numbers of points are compared again, since makeCompatible reports no result. The
    // product is computed in 64 bits: 50000 by 50000 points would overflow an int.
    if (!srf || columns != borders[2]->dir.noPoints || rows != borders[3]->dir.noPoints ||
        int64_t(columns) * rows > INT32_MAX)
        return nullptr;
    srf->points = VN_nurbsPointsAllocate(columns * rows);
    if (!srf->points)
        return nullptr;

    srf->noPoints = columns * rows;
    for (int j = 0; j < rows; ++j) {
        vn_throwIfStopped();
        for (int i = 0; i < columns; ++i) {
            // u and v follow the index of the point, not the knots. Both directions need at least
            // two points, or this divides by zero.
            const double u = double(i) / (columns - 1), v = double(j) / (rows - 1);
            const auto blend = [&](double VN_NurbsPoint::*c) {
                const auto coordinate = [&](int curve, int point) {
                    return borders[curve]->points[point].*c;
                };
                // Both pairs of borders contribute the corners, so they are subtracted once. At u
                // = 0 this leaves exactly curve 1. In a grid of 3 by 3 with corners at z = 0 and
                // the middles of the borders at z = 1, the centre gets 4 * 0.5 - 0 = 2.
                const double corners = (1 - v) * ((1 - u) * coordinate(0, 0) + u * coordinate(3, 0)) +
                                       v * ((1 - u) * coordinate(2, 0) + u * coordinate(3, rows - 1));
                return (1 - v) * coordinate(0, i) + v * coordinate(2, i) + (1 - u) * coordinate(1, j) +
                       u * coordinate(3, j) - corners;
            };
            srf->points[j * columns + i] = {blend(&VN_NurbsPoint::x), blend(&VN_NurbsPoint::y),
                                            blend(&VN_NurbsPoint::z), blend(&VN_NurbsPoint::w), 0};
        }
    }

    // Must come before the knots are moved. Only curves 0 and 1 supply knots; curves 2 and 3 shape
    // the surface through their points alone.
    for (int i : {0, 1})
        renewKnots(borders[i].get(), uniformity);
    moveDirection(srf->uDir, borders[0]->dir);
    moveDirection(srf->vDir, borders[1]->dir);
    srf->uNoStep = borders[0]->noStep;
    srf->vNoStep = borders[1]->noStep;
    srf->uniformity = uniformity;
    srf->rational = borders[0]->rational;
    return srf;
}

// Sound borders can still give bad weights: with 1 at the corners and 0.5 at the middles of a grid
// of 3 by 3, the centre gets 4 * 0.25 - 1 = 0. One sum tests all coordinates, as infinity or NaN
// in any of them makes it not finite.
static bool isSound(const VN_NurbsSrf *srf)
{
    for (int i = 0; i < srf->noPoints; ++i) {
        const VN_NurbsPoint &p = srf->points[i];
        if (!std::isfinite(p.x + p.y + p.z + p.w) || p.w <= 0)
            return false;
    }
    return vn_nurbsDirValid(&srf->uDir) && vn_nurbsDirValid(&srf->vDir);
}

int32_t vn_fourSidedParametrization = VN_FOUR_SIDED_NON_UNIFORM;
int32_t vn_fourSidedAccepted = 1;

static Borders bordersOf(__VN_Model *const *curves)
{
    Borders borders;
    for (int i = 0; i < 4; ++i)
        borders[i] = vn_worldNurbsCrv(curves[i]);
    return borders;
}

// Makes the same tests as vn_createFourSidedNurbs does first. Later steps can still fail, for
// example in isSound.
const char *vn_fourSidedFault(__VN_Model *const *curves)
{
    return faultOf(bordersOf(curves));
}

int vn_createFourSidedNurbs(__VN_Model **curves, __VN_Model **model, char *message, int interactive,
                            __VN_FourSidedData **data)
{
    Borders borders = bordersOf(curves);
    if (const char *fault = faultOf(borders))
        return vn_fourSidedRefuse(message, fault);
    if (interactive && !vn_fourSidedAccepted)
        return vn_fourSidedRefuse(message, "Cancel");
    if (!interactive) {
        // Without data, or with a stored value outside 0 to 3, the surface becomes uniform. The
        // choice replaces the one shared with the dialog.
        const int stored = *data ? (*data)->parametrization : 0;
        vn_fourSidedParametrization = stored >= 0 && stored < 4 ? stored : int(VN_FOUR_SIDED_UNIFORM);
    }
    // Indexed by vn_fourSidedKnots, so the order must be the same as in that enum.
    static constexpr int uniformities[] = {VN_KNOTS_UNIFORM, VN_KNOTS_CHORD_LENGTH, VN_KNOTS_CENTRIPETAL,
                                           VN_KNOTS_NON_UNIFORM};
    const int uniformity = uniformities[vn_fourSidedParametrization];

    // The order matters: directions decide which ends form a corner, and the numbers of points
    // must agree before the corners are joined and blended.
    orient(borders);
    makeCompatible(borders);
    closeCorners(borders);
    vn_NurbsSrfPtr srf = surfaceBetween(borders, uniformity);
    if (!srf)
        return vn_fourSidedRefuse(message, "No surface created.");
    if (!isSound(srf.get())) {
        VN_dialogNotice(VN_SEVERITY_ERROR, "No surface was created because the curves were not",
                        "properly selected: Please retry using a clock-wise", "order ");
        return vn_fourSidedRefuse(message, "No surface created.");
    }

    // The surface is released from its pointer before the result is known, so it must not be used
    // here afterwards.
    return vn_modelTakeSurface(model, "surf", VN_MODELTYPE_NURBS_SURFACE, srf.release())
               ? 1
               : vn_fourSidedRefuse(message, "No surface created.");
}

// ---- Godrond surface

int vn_createGodrondSurface(__VN_Model **curves, __VN_Model **model, char *)
{
    // Curve 0 is fetched twice on purpose, because moveDirection takes the knots out of each
    // object and one object couldn't supply both directions.
    const vn_NurbsCrvPtr u = vn_worldNurbsCrv(curves[0]), v = vn_worldNurbsCrv(curves[0]);
    vn_NurbsSrfPtr srf(VN_nurbsSrfAllocate());
    if (!u || !v || !srf || int64_t(u->dir.noPoints) * v->dir.noPoints > INT32_MAX)
        return 0;

    srf->noPoints = u->dir.noPoints * v->dir.noPoints;
    srf->points = VN_nurbsPointsAllocate(srf->noPoints);
    if (!srf->points)
        return 0;
    renewKnots(u.get(), VN_KNOTS_UNIFORM);
    renewKnots(v.get(), VN_KNOTS_UNIFORM);
    moveDirection(srf->uDir, u->dir);
    moveDirection(srf->vDir, v->dir);
    srf->uNoStep = srf->vNoStep = u->noStep;
    srf->rational = u->rational;
    return vn_modelTakeSurface(model, "surf", VN_MODELTYPE_NURBS_SURFACE, srf.release());
}
