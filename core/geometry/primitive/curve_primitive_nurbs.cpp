/*
 * Builds circles, arcs and spirals as NURBS curves of order 2 to 4. Each builder gets points from
 * allocate(), places them, and hands the curve to finished(), which makes the knots and drops an
 * invalid curve. Null passes through finished(), so a failure needs no separate path. Arcs have a
 * construction for each order, while spirals of order 2 and 4 are converted from splines. Points
 * run clockwise for circles and from end to start for arcs.
 */
#include <cmath>
#include <initializer_list>

#include "core/geometry/interpolation.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Returns a curve without knots, which finished() makes
static __VN_NurbsCrv *allocate(int order, int points)
{
    __VN_NurbsCrv *curve = order >= 2 && order <= 4 ? VN_nurbsCrvAllocate() : nullptr;
    if (!curve)
        return nullptr;

    curve->points = VN_nurbsPointsAllocate(points);
    if (!curve->points) {
        VN_nurbsCrvDispose(&curve);
        return nullptr;
    }
    curve->dir.order = order;
    curve->dir.noPoints = points;
    if (order == 2)
        curve->noStep = 1;
    return curve;
}

// Makes the knots. If the curve has too few points for its order, disposes of it and returns null
static __VN_NurbsCrv *finished(__VN_NurbsCrv *curve)
{
    if (!curve)
        return nullptr;
    VN_knotsCrvReparametrization(curve);
    if (!vn_nurbsDirValid(&curve->dir))
        VN_nurbsCrvDispose(&curve);
    return curve;
}

// Sets only x and y; z and the weight stay as the allocation or the caller left them.
static void setPosition(VN_NurbsPoint &point, double radius, double angle)
{
    point.x = radius * std::cos(angle);
    point.y = radius * std::sin(angle);
}

__VN_NurbsCrv *VN_nurbsCircle(float radius, int order, int points)
{
    __VN_NurbsCrv *circle = points >= order ? allocate(order, points) : nullptr;
    if (!circle)
        return nullptr;

    const double step = 2.0 * M_PI / points;
    if (order == 4)
        radius = float(radius * vn_bsplineRadiusFactor(std::cos(step)));
    // A uniform quadratic curve touches its control polygon at the middle of each side, so those
    // middles must lie on the circle. With 6 points the radius grows by 1 / cos(30°), about 1.155.
    if (order == 3)
        radius = float(radius / std::cos(step / 2.0));

    for (int i = 0; i < points; ++i) {
        VN_NurbsPoint &point = circle->points[i];
        setPosition(point, radius, -i * step);
        // Rounding leaves tiny values where a point lies on an axis, such as cos(pi / 2); they
        // become exactly 0.
        for (double *coordinate : {&point.x, &point.y})
            if (std::fabs(*coordinate) < 0.000001)
                *coordinate = 0.0;
    }
    circle->dir.closed = 1;
    return finished(circle);
}

// ---- Arcs; they run from the end angle back to the start angle

static __VN_NurbsCrv *linearArc(float radius, double end, double sweep, int steps)
{
    __VN_NurbsCrv *arc = allocate(/*order=*/2, steps + 1);
    // A failed allocation skips the loop, and finished() passes the null on.
    for (int i = 0; arc && i <= steps; ++i)
        setPosition(arc->points[i], radius, end - i * (sweep / steps));
    return finished(arc);
}

// The inner points lie where the tangents of the circle intersect.
static bool setTangentCrossings(__VN_NurbsCrv *arc, float radius, float start, double sweep, int steps)
{
    const double weight = std::fabs(std::cos(sweep / steps));
    if (weight < 0.000001)
        return false;

    float from = start;
    // Fills the array backwards because `from` climbs from the start angle, whose point is the
    // last one. With 1 step the loop doesn't run, so the division by steps - 1 is never reached
    // with 0.
    for (int i = steps - 1; i > 0; --i) {
        const float to = float(from + sweep / (steps - 1));
        const double cosFrom = std::cos(double(from)), sinFrom = std::sin(double(from));
        const double cosTo = std::cos(double(to)), sinTo = std::sin(double(to));
        // This is the sine of the angle between the two radii. It reaches 0 at a half turn, where
        // the tangents are parallel, and is negative just beyond, where they would meet on the
        // wrong side.
        const double determinant = cosFrom * sinTo - sinFrom * cosTo;
        if (determinant < 0.000001)
            return false;

        const double scale = weight * radius / determinant;
        // Coordinates are stored already multiplied by the weight. For a quarter circle from angle
        // 0 in 2 steps, the tangents cross at (r, r), the weight is 0.7071, and the stored x and y
        // are 0.7071 r.
        arc->points[i] = {(sinTo - sinFrom) * scale, (cosFrom - cosTo) * scale, 0.0, weight, 0};
        from = to;
    }
    return true;
}

static __VN_NurbsCrv *quadraticArc(float radius, float start, float end, double sweep, int steps)
{
    __VN_NurbsCrv *arc = allocate(/*order=*/3, steps + 1);
    if (!arc)
        return nullptr;

    setPosition(arc->points[0], radius, end);
    setPosition(arc->points[steps], radius, start);
    if (!setTangentCrossings(arc, radius, start, sweep, steps))
        VN_nurbsCrvDispose(&arc);
    return finished(arc);
}

// Returns the point on the tangent at an end that is `length` radii away
static VN_Hvector handle(const VN_NurbsPoint &end, double length)
{
    return {float(end.x + end.y * length), float(end.y - end.x * length), 0.0f, 1.0f};
}

// Interpolates points of the circle, with its tangents at the ends
static __VN_NurbsCrv *cubicArc(float radius, double end, double sweep, int steps)
{
    const int spans = steps - 2;
    // A sweep of 0 or a full turn per span would make sin(half) zero in the division below. At
    // least 3 steps are needed, since the two tangent points use up two of them.
    if (spans < 1 || radius == 0.0f || sweep == 0.0 || std::fabs(2.0 * M_PI - sweep / spans) < 0.0001)
        return nullptr;

    __VN_NurbsCrv *data = allocate(/*order=*/4, spans + 1);
    if (!data)
        return nullptr;
    for (int i = 0; i <= spans; ++i)
        setPosition(data->points[i], radius, end - i * (sweep / spans));

    const double half = sweep / spans / 2.0;
    // The usual handle length for a cubic over one span: for a quarter circle, half is pi / 4 and
    // the length about 0.5523 radii.
    const double length = (1.0 - std::cos(half)) * 4.0 / (std::sin(half) * 3.0); // in multiples of the radius
    const VN_Hvector second = handle(data->points[0], length);
    const VN_Hvector secondLast = handle(data->points[spans], -length);

    // With a single span, two points and their tangents define the whole curve.
    __VN_NurbsCrv *arc = spans > 1 ? VN_besselEndNurbsCrv(data, VN_ENDS_GIVEN, second, secondLast)
                                   : allocate(/*order=*/4, /*points=*/4);
    if (arc && spans == 1) {
        arc->points[0] = data->points[0];
        arc->points[1] = {second.x, second.y, 0.0, 1.0, 0};
        arc->points[2] = {secondLast.x, secondLast.y, 0.0, 1.0, 0};
        arc->points[3] = data->points[1];
    }
    // The data points are copied or interpolated by now, and are released even if no arc was made.
    VN_nurbsCrvDispose(&data);
    return finished(arc);
}

__VN_NurbsCrv *VN_nurbsArc(float radius, float start, float end, int order, int steps)
{
    const double sweep = end < start ? end - start + 2.0 * M_PI : end - start;
    __VN_NurbsCrv *arc = nullptr;
    if (steps > 0 && steps < INT16_MAX) {
        if (order == 2)
            arc = linearArc(radius, end, sweep, steps);
        if (order == 3)
            arc = quadraticArc(radius, start, end, sweep, steps);
        if (order == 4)
            arc = cubicArc(radius, end, sweep, steps);
    }

    // Covers an order outside 2 to 4 and a step count out of range as well as a failed
    // construction.
    if (!arc)
        VN_statusDisplayMessage("It can't be made with these values: change them.", VN_SEVERITY_ERROR);
    return arc;
}

// ---- Spirals

static __VN_NurbsCrv *quadraticSpiral(float startRadius, float endRadius, float start, float end,
                                      float height, int steps)
{
    __VN_NurbsCrv *spiral = steps > 0 && steps < INT16_MAX ? allocate(/*order=*/3, steps + 1) : nullptr;
    if (!spiral)
        return nullptr;

    const float step = (end - start) / steps, rise = height / steps;
    const float factor = float(vn_bsplineRadiusFactor(std::fabs(std::cos(step))));
    const float widening = (endRadius - startRadius) * factor / steps;
    // The first point lies one step before the start in angle, radius and height, so height starts
    // at -rise and the second point at 0.
    float angle = start - step, radius = startRadius * factor - widening, z = -rise;
    for (int i = 0; i <= steps; ++i) {
        setPosition(spiral->points[i], radius, angle);
        spiral->points[i].z = z;
        angle += step;
        radius += widening;
        z += rise;
    }
    return finished(spiral);
}

__VN_NurbsCrv *VN_nurbsSpiral(float startRadius, float endRadius, float start, float end, float height,
                              int order, int steps)
{
    __VN_NurbsCrv *spiral = nullptr;
    if (order == 3) {
        spiral = quadraticSpiral(startRadius, endRadius, start, end, height, steps);
    } else if (order == 2 || order == 4) {
        const VN_SplineType type = order == 2 ? VN_SPLINETYPE_LINEAR : VN_SPLINETYPE_BSPLINE;
        VN_Spline *spline = VN_splineSpiral(type, startRadius, endRadius, start, end, height, steps);
        // The spline is only an intermediate and is still owned here, hence the disposal after the
        // conversion.
        spiral = VN_spline2NurbsCrvKeepCurve(spline);
        VN_splineDispose(&spline);
    }
    // The points were made from start to end; reversing them gives spirals the same direction as
    // the other NURBS curves.
    if (spiral)
        VN_nurbsCrvInverse(spiral);
    return spiral;
}
