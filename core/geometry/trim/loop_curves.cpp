/*
 * Converts between the curves that a surface stores for its trims and the point lists with which
 * regions are calculated. In one direction, composites and drawn lines are sampled to points. In
 * the other, vn_trimOfLoop splits a loop wherever its origin changes, and turns each stretch into
 * a copy of the old curve, a linear curve through the corners, or a smooth fitted curve. Part
 * numbers are indices into the curves of a composite in both directions, which is how a stretch
 * finds the curve it came from.
 */
#include "core/geometry/trim/loop_curves.h"

#include <algorithm>
#include <cmath>
#include <stdlib.h>

#include "core/geometry/fitting.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/trim/surface_trims.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

std::vector<VN_Dpoint2D> vn_compositePoints(const VN_NurbsCompCrv &composite, bool withLast,
                                            std::vector<int> *parts)
{
    std::vector<VN_Dpoint2D> points;
    // Curves that can't be sampled are skipped but still counted, so that part numbers remain
    // indices into composite.curves.
    for (int i = 0; i < composite.count; ++i) {
        const __VN_NurbsCrv *curve = composite.curves[i];
        if (!curve || !curve->points || !vn_nurbsDirValid(&curve->dir))
            continue;

        // The last sample is left out, since the next curve begins there.
        const std::vector<double> params = vn_nurbsSampleParams(curve->dir, curve->noStep);
        const size_t last = withLast && i + 1 == composite.count && !curve->dir.closed ? 0 : 1;
        // Written as a sum because params.size() - last would wrap around for an empty list. Three
        // samples with last = 1 give two points.
        for (size_t j = 0; j + last < params.size(); ++j) {
            const VN_Dvector position = VN_nurbsCrvValue(curve, params[j]);
            if (std::isfinite(position.x + position.y))
                points.push_back({position.x, position.y});
        }
        // resize fills only the new entries, so `parts` must be empty at the start. Curves with 3
        // and 2 points give 0, 0, 0, 1, 1.
        if (parts)
            parts->resize(points.size(), i);
    }
    return points;
}

std::vector<VN_Dpoint2D> vn_linePoints(const VN_trimLine &line)
{
    constexpr double SAME = 1e-5;
    std::vector<VN_Dpoint2D> points;
    for (const VN_trimData *point = line.first; point; point = point->next)
        points.push_back({point->u, point->v});
    while (points.size() > 1 && std::fabs(points.back().u - points[0].u) < SAME &&
           std::fabs(points.back().v - points[0].v) < SAME)
        points.pop_back();
    return points;
}

// Returns only the corners of a polyline, without points on straight lines. An open polyline keeps its ends.
static std::vector<VN_Dpoint2D> cornersOf(std::vector<VN_Dpoint2D> points, bool closed)
{
    if (closed) { // start at a corner: the farthest point in a direction that is hardly parallel to an edge
        // In the unit square, the corner (1, 1) wins with 1.618. By u alone, all points of the
        // edge u = 1 would be equal, and the start could lie in the middle of it.
        const auto out = [](const VN_Dpoint2D &p) { return p.u + 0.618034 * p.v; };
        std::rotate(points.begin(),
                    std::max_element(points.begin(), points.end(),
                                     [&](const auto &a, const auto &b) { return out(a) < out(b); }),
                    points.end());
        // The start is repeated so that the closing edge is tested like the others; it is taken
        // off again at the end.
        points.push_back(points.front());
    }
    // Needs at least one point.
    std::vector<VN_Dpoint2D> kept = {points.front()};
    size_t first = 1; // the first point left out since the last kept one
    for (size_t i = 1; i + 1 < points.size(); ++i) {
        const VN_Dpoint2D &from = kept.back(), &to = points[i + 1];
        const double du = to.u - from.u, dv = to.v - from.v, distance = std::hypot(du, dv);
        const auto isOff = [&](const VN_Dpoint2D &p) {
            constexpr double STRAIGHT = 2e-6;
            const double along = (p.u - from.u) * du + (p.v - from.v) * dv;
            // The cross product is the distance from the line times `distance`, hence the scaled
            // tolerance. `along` finds points where the polyline turns back: from (0, 0) over (3,
            // 0) to (1, 0), the cross product is 0, but 3 > 1 keeps the tip.
            return std::fabs((p.u - from.u) * dv - (p.v - from.v) * du) > STRAIGHT * distance ||
                   along < 0.0 || along > distance * distance;
        };
        // Tests all points left out so far, not just the newest. Otherwise a gentle bend, with
        // each step below the tolerance, would be flattened bit by bit.
        if (std::any_of(points.begin() + int64_t(first), points.begin() + int64_t(i) + 1, isOff)) {
            kept.push_back(points[i]);
            first = i + 1;
        }
    }
    if (points.size() > 1)
        kept.push_back(points.back());
    if (closed)
        kept.pop_back();
    return kept;
}

__VN_NurbsCrv *vn_polyline(const std::vector<VN_Dpoint2D> &points, bool closed)
{
    const int count = int(points.size());
    __VN_NurbsCrv *curve = closed ? VN_nurbsCompGetClosedNC(count) : VN_nurbsCompGetOpenNC(count);
    for (int i = 0; curve && i < count; ++i)
        curve->points[i] = {points[i].u, points[i].v, 0.0, 1.0, 0};
    return curve;
}

// Returns the longest side of the bounding box
static double sizeOf(const __VN_NurbsCrv &curve)
{
    VN_Dvector low = {HUGE_VAL, HUGE_VAL, HUGE_VAL}, high = -low;
    for (int i = 0; i < curve.dir.noPoints; ++i) {
        const VN_NurbsPoint &p = curve.points[i];
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    return std::max({high.x - low.x, high.y - low.y, high.z - low.z});
}

// Takes over `line`: it is either returned or disposed of, so the caller must go on with the
// returned curve only.
__VN_NurbsCrv *vn_fittedCurve(__VN_NurbsCrv *line, vn_CurveStyle style, const char *kind)
{
    const int order = std::min(style.order, 4);
    if (order < 3 || line->dir.noPoints < order)
        return line;

    // The tolerance depends on the size, so that small letters keep their shape.
    const double tolerance = std::min(VN_nurbsCrvErrorToleranceGet() / 10, 0.01 * sizeOf(*line));
    __VN_NurbsCrv *fitted = VN_fitNurbsCurve(line, order, tolerance, VN_nurbsCrvAngleDiscontinuityGet());
    if (!fitted) {
        vn_printMessage(VN_SEVERITY_ERROR, "No curve of high degree fits %s: it is linear.", kind);
        return line;
    }
    // The fitted curve has other spans, so its steps are chosen to give about as many samples as there were points.
    const int spans = vn_lastKnot(fitted->dir) - vn_firstKnot(fitted->dir);
    // For example, 40 points and 5 spans give 40 / 5 + 1 = 9 steps in each span, or fewer if
    // style.steps is lower. The upper limit is at least 2, since std::clamp needs limits in order.
    fitted->noStep = std::clamp(line->dir.noPoints / std::max(spans, 1) + 1, 2, std::max(style.steps, 2));
    VN_nurbsCrvDispose(&line);
    return fitted;
}

__VN_NurbsCrv *vn_styledCurve(const std::vector<VN_Dpoint2D> &points, bool closed, vn_CurveStyle style,
                              const char *kind)
{
    // The environment variable makes all curves linear, whatever its value. Only linear curves are
    // reduced to corners; the fit gets every point.
    if (style.order < 3 || getenv("VN_NO_HIGH_DEGREE_TRIM"))
        return vn_polyline(cornersOf(points, closed), closed);
    __VN_NurbsCrv *line = vn_polyline(points, closed);
    return line ? vn_fittedCurve(line, style, kind) : nullptr;
}

// Returns a copy of a curve of an older trim if these points cover all of it, else null
static __VN_NurbsCrv *wholeCurve(const VN_NurbsSrf &srf, const std::vector<VN_Dpoint2D> &points,
                                 const vn_CurveStyle &style, int partIndex)
{
    const __VN_NurbsCrv *curve = style.trim && partIndex >= 0 ? style.trim->curves[partIndex] : nullptr;
    if (!curve || curve->dir.closed)
        return nullptr;
    const auto isAt = [&](double parameter, const VN_Dpoint2D &point) {
        constexpr double SAME = 3e-6;
        const VN_Dvector position = VN_nurbsCrvValue(curve, parameter);
        // Compared in the unit square, so that SAME means the same for any (u, v) range of the
        // surface.
        const VN_Dpoint2D a = vn_toUnitSquare(srf, {position.x, position.y}), b = vn_toUnitSquare(srf, point);
        return std::fabs(a.u - b.u) < SAME && std::fabs(a.v - b.v) < SAME;
    };
    const std::vector<double> samples = vn_nurbsSampleParams(curve->dir, curve->noStep);
    // The middle sample is needed because another path could join the same ends. A stretch that
    // runs against the old curve doesn't match and gets a new curve.
    const bool isWhole =
        !samples.empty() && isAt(samples.front(), points.front()) && isAt(samples.back(), points.back()) &&
        std::any_of(points.begin(), points.end(),
                    [&](const VN_Dpoint2D &point) { return isAt(samples[samples.size() / 2], point); });
    return isWhole ? VN_nurbsCrvCopy(curve) : nullptr;
}

VN_NurbsCompCrv *vn_trimOfLoop(const VN_NurbsSrf &srf, const vn_RegionLoop &loop,
                               const std::vector<vn_CurveStyle> &styles)
{
    auto *composite = static_cast<VN_NurbsCompCrv *>(VN_calloc(1, sizeof(VN_NurbsCompCrv)));
    const int count = int(loop.points.size());
    // `parts` may be shorter than `points`; -1 then stands for no part.
    const auto partOf = [&](int i) { return size_t(i) < loop.parts.size() ? loop.parts[i] : -1; };
    const auto isCorner = [&](int i) {
        // Adding count - 1 makes the last point the one before point 0, so a stretch may run
        // across the start of the list.
        const int before = (i + count - 1) % count;
        return loop.sources[i] != loop.sources[before] || partOf(i) != partOf(before);
    };
    const auto pointAt = [&](int i) { return vn_fromUnitSquare(srf, loop.points[i % count]); };
    const auto styleOf = [&](int i) {
        vn_CurveStyle style = loop.sources[i] < 0 ? vn_linearStyle() : styles[loop.sources[i]];
        // A composite can mix curves of different orders, so the curve of this part decides and
        // not the style of the whole.
        if (style.trim && partOf(i) >= 0) {
            const __VN_NurbsCrv *curve = style.trim->curves[partOf(i)];
            style = {curve->dir.order, curve->noStep, style.trim};
        }
        return style;
    };

    std::vector<int> starts;
    for (int i = 0; i < count; ++i)
        if (isCorner(i))
            starts.push_back(i);
    // If nothing changes along the loop, it becomes a single closed curve.
    const bool closed = starts.empty();
    if (closed)
        starts.push_back(0);
    if (composite)
        composite->curves = static_cast<__VN_NurbsCrv **>(VN_calloc(starts.size(), sizeof(__VN_NurbsCrv *)));
    if (!composite || !composite->curves) {
        free(composite);
        return nullptr;
    }

    composite->boundary = loop.area > 0.0;
    for (size_t i = 0; i < starts.size(); ++i) {
        // Neighbouring stretches share their end point. With 10 points and starts 2 and 6, the
        // stretches are 2 to 6 and 6 to 12, where pointAt turns 10, 11 and 12 into 0, 1 and 2. A
        // single start gives an open curve that ends where it began; a closed one doesn't repeat
        // its first point.
        const int first = starts[i], end = closed                  ? count - 1
                                           : i + 1 < starts.size() ? starts[i + 1]
                                                                   : starts[0] + count;
        std::vector<VN_Dpoint2D> points;
        for (int k = first; k <= end; ++k)
            points.push_back(pointAt(k));
        const vn_CurveStyle style = styleOf(first);
        __VN_NurbsCrv *curve = closed ? nullptr : wholeCurve(srf, points, style, partOf(first));
        if (!curve)
            curve = vn_styledCurve(points, closed, style);
        if (!curve) {
            VN_nurbsCompDispose(&composite);
            return nullptr;
        }
        // `count` grows only when a curve is stored, so after a failure the composite that is
        // disposed of counts finished curves only.
        composite->curves[composite->count++] = curve;
    }
    return composite;
}
