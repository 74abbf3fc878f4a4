#include <algorithm>

#include "core/geometry/cubic.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "draw/geometry.h"
#include "draw/pick_piece.h"
#include "platform/gl/gl.h"

// Draws splines: a segment that bends becomes `step` straight pieces.

static bool isStraight(const VN_Spline *spline, int segment)
{
    return spline->type == VN_SPLINETYPE_LINEAR ||
           (spline->type == VN_SPLINETYPE_BEZIER &&
            spline->keys[(segment + 1) % spline->nbKey].segment == VN_SEGMENT_STRAIGHT);
}

static void addVertex(vn_Lanes position)
{
    const VN_Vector point = toVector(position);
    gl::v3f(&point.x);
}

// Adds the points of a segment up to its first `steps` pieces. Without withStart its first point is left out, as the
// end of the segment before
static void addSegment(const VN_Spline *spline, int segment, bool withStart, int steps)
{
    VN_Vector points[4];
    vn_splineSegmentPoints(spline, segment, points);
    if (isStraight(spline, segment)) {
        if (withStart)
            gl::v3f(&points[0].x);
        gl::v3f(&points[spline->type == VN_SPLINETYPE_LINEAR ? 1 : 3].x);
        return;
    }

    const vn_Lanes control[4] = {toLanes(points[0]), toLanes(points[1]), toLanes(points[2]),
                                 toLanes(points[3])};
    vn_CurveDifferences at = curveDifferences(spline->matrix, control);
    if (withStart)
        addVertex(at.value());
    for (int i = 0; i < steps; ++i) {
        at.advance();
        addVertex(at.value());
    }
}

static void drawSegment(const VN_Spline *spline, int segment, int steps)
{
    gl::bgnline();
    addSegment(spline, segment, /*withStart=*/true, steps);
    gl::endline();
}

static int stepsOf(const VN_Spline *spline)
{
    return std::max(spline->step, 1);
}

void VN_splineDraw(VN_Spline *spline)
{
    const int segments = VN_splineNbSegment(spline);
    if (segments < 1)
        return;

    gl::bgnline();
    for (int segment = 0; segment < segments; ++segment)
        addSegment(spline, segment, segment == 0, stepsOf(spline));
    gl::endline();
}

// Each segment of a b-spline or cardinal curve depends on four keys. A moved key also marks the three keys behind it,
// so the segment's last key tells whether the segment has changed.
static bool isModified(const VN_Spline *spline, int segment)
{
    const auto marked = [&](int offset) {
        return (spline->keys[(segment + offset) % spline->nbKey].flags & VN_POINT_MODIFIED) != 0;
    };
    const bool usesFourKeys = spline->type == VN_SPLINETYPE_BSPLINE || spline->type == VN_SPLINETYPE_CARDINAL;
    return usesFourKeys ? marked(3) : marked(0) || marked(1);
}

void VN_splineDrawModif(VN_Spline *spline)
{
    const int segments = VN_splineNbSegment(spline);
    for (int segment = 0; segment < segments; ++segment)
        if (isModified(spline, segment))
            drawSegment(spline, segment, stepsOf(spline));
}

void VN_splineDrawStart(VN_Spline *spline)
{
    if (VN_splineNbSegment(spline) > 0)
        drawSegment(spline, /*segment=*/0, /*steps=*/1);
}

int VN_splineHit(__VN_Grafport *view, VN_Spline *spline, const float matrix[4][4], int base, int *hit)
{
    const int segment = vn_pickPiece(view, matrix, VN_splineNbSegment(spline),
                                     [&](int segment) { drawSegment(spline, segment, stepsOf(spline)); });
    if (segment < 0)
        return 0;

    const bool usesFourKeys = spline->type == VN_SPLINETYPE_BSPLINE || spline->type == VN_SPLINETYPE_CARDINAL;
    const int end = segment + (usesFourKeys ? 2 : 1);
    *hit = base + (end > spline->nbKey ? end - spline->nbKey : end);
    return 1;
}
