/*
 * Inserts a key into a linear or bezier segment: a parameter is turned into a segment and a place
 * t in it, the new key is computed from the segment's control points, and the handles next to it
 * are shortened to match.
 */
#include "core/geometry/spline/spline_refine.h"

#include "core/geometry/spline.h"
#include "core/system/vector_operators.h"

static VN_Vector between(const VN_Vector &from, const VN_Vector &to, float t)
{
    return from + t * (to - from);
}

bool vn_splineSplitSegment(VN_Spline *spline, int segment, float t)
{
    VN_Vector p[4];
    vn_splineSegmentPoints(spline, segment, p);
    if (spline->type == VN_SPLINETYPE_LINEAR) {
        const VN_Vector point = between(p[0], p[1], t);
        return VN_splineAddPoint(spline, segment + 1, &point) != nullptr;
    }

    const bool isStraight = spline->keys[(segment + 1) % spline->nbKey].segment == VN_SEGMENT_STRAIGHT;
    if (isStraight) {
        const VN_Vector point = between(p[0], p[3], t);
        VN_SplineKey *key = VN_splineAddPoint(spline, segment + 1, &point);
        if (!key)
            return false;
        key->constraint = VN_HANDLES_FREE;
        // The mark belongs to the segment that ends at a key. The former end key keeps its own, so
        // both halves stay straight.
        key->segment = VN_SEGMENT_STRAIGHT;
        VN_splineTouch(spline);
        return true;
    }

    // De Casteljau's algorithm, which also gives the control points of both halves.
    const VN_Vector a = between(p[0], p[1], t), b = between(p[1], p[2], t), c = between(p[2], p[3], t);
    const VN_Vector ab = between(a, b, t), bc = between(b, c, t);
    const VN_Vector point = between(ab, bc, t);
    VN_SplineKey *key = VN_splineAddPoint(spline, segment + 1, &point);
    if (!key)
        return false;

    key->inHandle = ab;
    key->outHandle = bc;
    key->constraint = VN_HANDLES_MIRRORED;
    key->segment = VN_SEGMENT_CURVED;
    spline->keys[segment].outHandle = a;
    // The new key is already counted, so the former end key is now at segment + 2. Splitting
    // closing segment 3 of a curve with 4 keys leaves 5 keys, and (3 + 2) % 5 leads back to key 0.
    spline->keys[(segment + 2) % spline->nbKey].inHandle = c;

    // VN_splineAddPoint updated lengths and path keys before the handles were set.
    VN_splineTouch(spline);
    return true;
}

int splineRefinement(VN_Spline *spline, float u)
{
    const bool passesThroughKeys =
        spline->type == VN_SPLINETYPE_LINEAR || spline->type == VN_SPLINETYPE_BEZIER;
    // Negated so that NaN is refused too. The end of the curve, where u equals the number of
    // segments, is also refused.
    if (!passesThroughKeys || !(u >= 0 && u < VN_splineNbSegment(spline)))
        return 0;

    const int segment = int(u);
    const float t = u - segment;
    return t >= 0.0001f && t <= 0.9999f ? vn_splineSplitSegment(spline, segment, t) : 0;
}
