/*
 * Turns curves into beziers, converts beziers between the two layouts, and moves or classifies
 * their handles. The conversions build a new curve with newBezier and fill its keys segment by
 * segment, so each step writes the out-handle of one key and the in-handle of the next. The index
 * of the next key wraps around, which serves the closing segment of a closed curve; on open curves
 * mirrorEndHandles then sets the two outer handles. The source curve is left unchanged, whereas
 * VN_bezierMovePoint and VN_bezierSetMaximumConstraint work in place.
 */
#include <cmath>

#include "core/geometry/cubic.h"
#include "core/geometry/spline.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

// Conversion of bezier curves between two layouts: handles are part of the keys, or, in an expanded curve, each handle
// is a key of its own, with three keys for each segment. Also converts other types of curves to bezier.

static VN_Spline *newBezier(int closed, int step, int nbKeys)
{
    VN_Spline *spline = VN_splineAllocate();
    if (!spline)
        return nullptr;

    spline->closed = int16_t(closed);
    spline->type = VN_SPLINETYPE_BEZIER;
    spline->step = step;
    // Needs the type and the step, so it comes after both.
    VN_splineUpdateMatrix(spline);
    spline->keys = VN_splineKeyAllocate(nbKeys);
    // A count of 0 tells the callers that there was no memory for the keys, or that none were
    // asked for.
    spline->nbKey = spline->keys ? nbKeys : 0;
    return spline;
}

// At the ends of an open curve, the outer handle mirrors the inner one.
static void mirrorEndHandles(VN_Spline *spline)
{
    // Needs at least one key. With a single key, `first` and `last` are the same, and its
    // out-handle decides.
    VN_SplineKey &first = spline->keys[0], &last = spline->keys[spline->nbKey - 1];
    first.constraint = last.constraint = VN_HANDLES_SYMMETRIC;
    first.inHandle = 2 * first.position - first.outHandle;
    last.outHandle = 2 * last.position - last.inHandle;
}

VN_Spline *VN_bezierExpand(VN_Spline *spline)
{
    if (spline->type != VN_SPLINETYPE_BEZIER)
        return VN_splineCopy(spline);
    if (spline->nbKey < 1)
        return nullptr;

    // Rounded like this, since surfaces in existing files were made with these values.
    constexpr float THIRD = 0.33333f, TWO_THIRDS = 0.66667f;
    // An open curve of 4 keys has 3 segments and gives 10 points; a closed one has 4 segments and
    // gives 12.
    const int keys = spline->nbKey, points = spline->closed ? 3 * keys : 3 * keys - 2;
    VN_Spline *expanded = newBezier(spline->closed, spline->step, points);
    if (!expanded || expanded->nbKey == 0) {
        VN_splineDispose(&expanded);
        return nullptr;
    }

    for (int i = 0; i < keys; ++i) {
        // On an open curve `next` wraps to the first key at the last step, but the loop ends there
        // before it is used.
        const VN_SplineKey &key = spline->keys[i], &next = spline->keys[(i + 1) % keys];
        VN_SplineKey *point = &expanded->keys[3 * i];
        point[0].position = key.position;
        if (3 * i + 1 >= points)
            break;

        // The shape is stored in the key at which the segment ends. The stored handles of a
        // straight segment are ignored, and points at thirds of the chord take their place.
        const bool isStraight = next.segment == VN_SEGMENT_STRAIGHT;
        const VN_Vector chord = next.position - key.position;
        point[1].position = isStraight ? key.position + THIRD * chord : key.outHandle;
        point[2].position = isStraight ? key.position + TWO_THIRDS * chord : next.inHandle;
    }
    return expanded;
}

VN_Spline *VN_bezierShrink(VN_Spline *expanded)
{
    if (expanded->type != VN_SPLINETYPE_BEZIER)
        return VN_splineCopy(expanded);

    const int points = expanded->nbKey;
    // The reverse of the count in VN_bezierExpand: 10 open points or 12 closed ones give 4 keys.
    // Zero needs its own case, since (0 - 1) / 3 + 1 is 1 in integer division.
    const int keys = points == 0 ? 0 : expanded->closed ? points / 3 : (points - 1) / 3 + 1;
    VN_Spline *spline = newBezier(expanded->closed, expanded->step, keys);
    if (!spline || spline->nbKey == 0)
        return spline;

    for (int i = 0; i < keys; ++i) {
        const VN_SplineKey *point = &expanded->keys[3 * i];
        // Inner keys keep the constraint VN_HANDLES_UNSET from the zeroed array;
        // VN_bezierSetMaximumConstraint can derive one from the handles.
        spline->keys[i].position = point[0].position;
        if (3 * i + 1 < points)
            spline->keys[i].outHandle = point[1].position;
        // This is the handle before the next key. In the closing segment it belongs to the first key.
        if (3 * i + 2 < points && (i + 1 < keys || expanded->closed))
            spline->keys[(i + 1) % keys].inHandle = point[2].position;
    }

    if (!expanded->closed)
        mirrorEndHandles(spline);
    return spline;
}

static void setStraightHandles(const VN_Spline *source, VN_Spline *bezier)
{
    // On an open curve the last step also writes a closing segment, from the last key to the
    // first. mirrorEndHandles replaces the two handles that this sets.
    for (int i = 0; i < bezier->nbKey; ++i) {
        VN_SplineKey &key = bezier->keys[i], &next = bezier->keys[(i + 1) % bezier->nbKey];
        const VN_Vector from = source->keys[i].position;
        const VN_Vector chord = source->keys[(i + 1) % bezier->nbKey].position - from;
        key.position = from;
        key.outHandle = from + 0.3333333f * chord;
        next.inHandle = from + 0.6666667f * chord;
        next.segment = VN_SEGMENT_STRAIGHT;
        next.constraint = VN_HANDLES_FREE;
    }
}

// Converts the control points of each segment to the bezier basis
static void convertBasis(const VN_Spline *source, VN_Spline *bezier)
{
    float basis[4][4], bezierBasis[4][4], inverse[4][4], change[4][4];
    VN_splineBasisMatrix(source->type, source->tension, basis);
    VN_matrixBezier(bezierBasis);
    VN_matrixInverse(bezierBasis, inverse);
    // Both bases must give the same curve, so bezierBasis x new points = basis x old points. Hence
    // the new points are inverse(bezierBasis) x basis x old points, and each row of `change` holds
    // the weights for one bezier point.
    VN_matrixMultiply(inverse, basis, change);

    // An open source of 6 keys gives 4 bezier keys but has only 3 segments. For the last key the
    // controls are 3, 4, 5 and, wrapped, 0. Key 0 does no harm, since the fourth control has no
    // weight in the start of a b-spline or cardinal segment, nor in its direction there.
    for (int i = 0; i < bezier->nbKey; ++i) {
        vn_Lanes controls[4];
        for (int k = 0; k < 4; ++k)
            controls[k] = toLanes(source->keys[(i + k) % source->nbKey].position);

        VN_SplineKey &key = bezier->keys[i];
        // Row 3 of `change`, the end of the segment, isn't needed, since it is the position of the
        // next key.
        key.position = toVector(weightedSum(change[0], controls));
        key.outHandle = toVector(weightedSum(change[1], controls));
        bezier->keys[(i + 1) % bezier->nbKey].inHandle = toVector(weightedSum(change[2], controls));
        // These curves pass through their joints without a change of direction or speed, so the
        // two handles of a key mirror each other.
        key.constraint = VN_HANDLES_SYMMETRIC;
        key.segment = VN_SEGMENT_CURVED;
    }
}

VN_Spline *VN_splineConvertToBezier(VN_Spline *spline)
{
    if (spline->type == VN_SPLINETYPE_BEZIER)
        return spline->nbKey > 0 ? VN_splineCopy(spline) : nullptr;

    // The end keys of an open b-spline or cardinal curve aren't on the curve.
    const bool isLinear = spline->type == VN_SPLINETYPE_LINEAR;
    // An open curve of 6 keys becomes 4 bezier keys; with 2 keys or fewer nothing is left, and the
    // result is null.
    const int keys = isLinear || spline->closed ? spline->nbKey : spline->nbKey - 2;
    VN_Spline *bezier = keys > 0 ? newBezier(spline->closed, /*step=*/10, keys) : nullptr;
    if (!bezier || bezier->nbKey == 0) {
        VN_splineDispose(&bezier);
        return nullptr;
    }

    (isLinear ? setStraightHandles : convertBasis)(spline, bezier);
    if (!bezier->closed)
        mirrorEndHandles(bezier);
    return bezier;
}

// ---- Finding constraints and straight segments from the handles

static bool isNearZero(const VN_Dvector &v)
{
    // An absolute limit in scene units, for each coordinate. The callers pass multiples of the
    // deviation, so a handle may be 0.01 off in constraintOf, but only about 0.0033 in isStraight.
    constexpr double NEAR = 0.01;
    return std::fabs(v.x) <= NEAR && std::fabs(v.y) <= NEAR && std::fabs(v.z) <= NEAR;
}

static int16_t constraintOf(const VN_SplineKey &key)
{
    // The symmetric case is tested first, since symmetric handles are also aligned. With the key
    // at 1 and handles at 0 and 2, the sum is 2 - 0 - 2 = 0.
    if (isNearZero(2.0 * toDouble(key.position) - toDouble(key.inHandle) - toDouble(key.outHandle)))
        return VN_HANDLES_SYMMETRIC;
    const bool aligned = VN_pointsColinearDelta(&key.inHandle, &key.position, &key.outHandle);
    return aligned ? VN_HANDLES_ALIGNED : VN_HANDLES_FREE;
}

// A segment is straight if its handles divide the chord into thirds.
static bool isStraight(const VN_SplineKey &from, const VN_SplineKey &to)
{
    const VN_Dvector start = toDouble(from.position), end = toDouble(to.position);
    // Multiplied by 3 to avoid dividing: from 0 to 3, the handles belong at 1 and 2, and 3 x 1 - 0
    // - 3 and 3 x 2 - 0 - 6 are both 0.
    return isNearZero(3.0 * toDouble(from.outHandle) - 2.0 * start - end) &&
           isNearZero(3.0 * toDouble(to.inHandle) - start - 2.0 * end);
}

void VN_bezierSetMaximumConstraint(VN_Spline *spline)
{
    if (spline->type != VN_SPLINETYPE_BEZIER)
        return;

    for (int i = 0; i < spline->nbKey; ++i) {
        VN_SplineKey &key = spline->keys[i];
        key.constraint = constraintOf(key);
        // The segment that ends at key 0 exists only in a closed curve, where it starts at the
        // last key.
        if ((i > 0 || spline->closed) && isStraight(spline->keys[i > 0 ? i - 1 : spline->nbKey - 1], key))
            key.segment = VN_SEGMENT_STRAIGHT;
    }
}

// ---- Point numbers with handles: three for each key

static VN_Vector &handlePoint(VN_SplineKey &key, int handle)
{
    return handle == 0 ? key.inHandle : handle == 1 ? key.position : key.outHandle;
}

void VN_bezierGetPoint(VN_Spline *spline, int index, VN_Vector *point)
{
    // The sign needs its own test, since -1 / 3 is 0 and would pass as the first key. For an index
    // out of range, *point isn't written.
    if (index >= 0 && index / 3 < spline->nbKey)
        *point = handlePoint(spline->keys[index / 3], index % 3);
}

// Returns the place of the other handle that the key's constraint requires
static VN_Vector oppositeHandle(const VN_SplineKey &key, const VN_Vector &handle, const VN_Vector &other)
{
    if (key.constraint == VN_HANDLES_SYMMETRIC || key.constraint == VN_HANDLES_MIRRORED)
        return 2 * key.position - handle;
    if (key.constraint != VN_HANDLES_ALIGNED)
        return other;

    VN_Vector offset = key.position - handle;
    // An aligned handle keeps its own length and takes only the direction. With the key at 0, a
    // handle moved to -2 and the other 3 away, the offset 2 is scaled by 3 / 2, and the other
    // lands at 3.
    const float reach = length(other - key.position), size = length(offset);
    // Prevents a division by zero when the handle is moved onto its key.
    if (size > 0.0001f)
        offset = reach / size * offset;
    return key.position + offset;
}

int VN_bezierMovePoint(VN_Spline *spline, int index, const VN_Vector *point)
{
    if (index < 0 || index / 3 >= spline->nbKey)
        return 0;

    VN_SplineKey &key = spline->keys[index / 3];
    if (index % 3 == 1) {
        // Taken before the position changes. Both handles move by the same offset, so the
        // constraint between them still holds.
        const VN_Vector offset = *point - key.position;
        key.inHandle += offset;
        key.outHandle += offset;
        key.position = *point;
    } else {
        // 2 - index % 3 swaps 0 and 2, the in-handle and the out-handle.
        VN_Vector &other = handlePoint(key, 2 - index % 3);
        handlePoint(key, index % 3) = *point;
        // `other` still holds its old place here, from which oppositeHandle takes the length to
        // keep.
        other = oppositeHandle(key, handlePoint(key, index % 3), other);
    }
    VN_splineTouch(spline);
    return 1;
}
