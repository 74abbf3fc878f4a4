/*
 * Draws one line from the start of a curve to the end of its first display step, by forward
 * differences through spline->matrix, which VN_splineUpdateMatrix must have filled for the current
 * type, tension and step.
 */
#include "core/geometry/cubic.h"
#include "core/geometry/spline.h"
#include "platform/gl/gl.h"

// The first step of the curve as it is displayed; all of a straight segment
void VN_splineDrawStart(VN_Spline *spline)
{
    if (VN_splineNbSegment(spline) < 1)
        return;

    VN_Vector points[4];
    vn_splineSegmentPoints(spline, 0, points);

    VN_Vector start = points[0], end = points[1];
    // A bezier curve with a segment has at least two keys, so keys[1] exists.
    if (spline->type == VN_SPLINETYPE_BEZIER && spline->keys[1].segment == 2) {
        end = points[3];
    } else if (spline->type != VN_SPLINETYPE_LINEAR) {
        const vn_Lanes control[4] = {toLanes(points[0]), toLanes(points[1]), toLanes(points[2]),
                                     toLanes(points[3])};
        vn_CurveDifferences at = curveDifferences(spline->matrix, control);
        start = toVector(at.value());
        at.advance();
        end = toVector(at.value());
    }

    gl::bgnline();
    gl::v3f(&start.x);
    gl::v3f(&end.x);
    gl::endline();
}
