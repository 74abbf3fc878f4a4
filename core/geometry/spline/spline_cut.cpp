#include <algorithm>
#include <cmath>

#include "core/geometry/point_numbers.h"
#include "core/geometry/spline.h"
#include "core/system/vector_operators.h"

// Cutting a curve in two, and joining two curves.

// The end keys of an open b-spline or cardinal curve lie beyond it.
static bool hasOuterKeys(const VN_Spline *spline)
{
    return spline->type == VN_SPLINETYPE_BSPLINE || spline->type == VN_SPLINETYPE_CARDINAL;
}

static void copySettings(const VN_Spline *from, VN_Spline *to)
{
    to->closed = 0;
    to->type = from->type;
    to->tension = from->tension;
    to->step = from->step;
    VN_splineUpdateMatrix(to);
}

static bool makeRoom(VN_Spline *spline, int count)
{
    spline->keys = VN_splineKeyAllocate(count);
    spline->nbKey = spline->keys ? count : 0;
    return spline->keys;
}

// ---- Cut

static void numberPiece(int32_t *numbers, int count, int first, int pieceCount)
{
    for (int i = 0; numbers && i < count; ++i)
        numbers[i] = i >= first && i < first + pieceCount ? i - first : -1;
}

void VN_splineCut(VN_Spline *spline, VN_Spline *a, VN_Spline *b, int *keepA, int *keepB, VN_Hvector pick,
                  int key)
{
    if (spline->closed)
        return;

    const int count = spline->nbKey;
    const bool sharesKeys = hasOuterKeys(spline);
    const int fewest = sharesKeys ? 4 : 2; // the fewest keys that a piece can have
    int countA = 0, firstB = 0;
    if (key >= 1 && key < count) {
        const auto squaredDistanceTo = [&](int i) {
            const VN_Vector offset = VN_Vector{pick.x, pick.y, pick.z} - spline->keys[i].position;
            return dot(offset, offset);
        };
        const int cut = squaredDistanceTo(key - 1) < squaredDistanceTo(key) ? key - 1 : key;

        // For b-spline and cardinal curves, both pieces also need the keys on each side of the cut.
        countA = cut + 1 + sharesKeys;
        firstB = cut - sharesKeys;
    }

    if (countA < fewest || count - firstB < fewest || !makeRoom(a, countA) || !makeRoom(b, count - firstB)) {
        *keepA = *keepB = 0;
        return;
    }
    std::copy_n(spline->keys, a->nbKey, a->keys);
    std::copy_n(spline->keys + firstB, b->nbKey, b->keys);
    for (VN_Spline *piece : {a, b}) {
        copySettings(spline, piece);
        piece->phantom = 0;
    }

    numberPiece(VN_gblIndex, count, /*first=*/0, a->nbKey);
    numberPiece(VN_gblIndex2, count, firstB, b->nbKey);
}

// ---- Merge

// Returns a curve with the keys of a and those of b, without the first `skipped` keys of b
static VN_Spline *chained(const VN_Spline *a, const VN_Spline *b, int skipped)
{
    VN_Spline *merged = VN_splineAllocate();
    if (!merged)
        return nullptr;

    copySettings(a, merged);
    if (!makeRoom(merged, a->nbKey + b->nbKey - skipped)) {
        VN_splineDispose(&merged);
        return nullptr;
    }
    std::copy_n(a->keys, a->nbKey, merged->keys);
    std::copy_n(b->keys + skipped, b->nbKey - skipped, merged->keys + a->nbKey);
    return merged;
}

static void shiftNumbers(int count, int offset)
{
    for (int i = 0; VN_gblIndex2 && i < count; ++i)
        VN_gblIndex2[i] += offset;
}

// Returns the strongest constraint that the handles already fulfil
static int16_t constraintOf(const VN_SplineKey &key)
{
    constexpr float fraction = 0.01f; // of short handles, for which the fixed tolerances are too wide
    const VN_Vector in = key.position - key.inHandle, out = key.outHandle - key.position, bend = in - out;
    const float largest = std::max({std::abs(bend.x), std::abs(bend.y), std::abs(bend.z)});
    if (largest <= std::min(0.0001f, fraction * (length(in) + length(out))))
        return VN_HANDLES_SYMMETRIC;
    const bool aligned = VN_pointsColinear(&key.inHandle, &key.position, &key.outHandle) &&
                         length(cross(in, out)) <= fraction * length(in) * length(out);
    return aligned ? VN_HANDLES_ALIGNED : VN_HANDLES_FREE;
}

VN_Spline *VN_bezierMerge(VN_Spline *a, VN_Spline *b, int mode, VN_Vector *offset)
{
    if (a->closed || b->closed || a->nbKey < 1 || b->nbKey < 1 || mode < VN_MERGE_STRAIGHT ||
        mode > VN_MERGE_END_KEYS)
        return nullptr;

    const bool joinsEnds = mode == VN_MERGE_END_KEYS;
    VN_Spline *merged = chained(a, b, joinsEnds);
    if (!merged)
        return nullptr;

    shiftNumbers(b->nbKey, a->nbKey - joinsEnds);
    if (mode == VN_MERGE_STRAIGHT)
        merged->keys[a->nbKey].segment = VN_SEGMENT_STRAIGHT;
    if (!joinsEnds)
        return merged;

    VN_SplineKey &joint = merged->keys[a->nbKey - 1];
    *offset = joint.position - b->keys[0].position;
    joint.outHandle = b->keys[0].outHandle + *offset;
    joint.constraint = constraintOf(joint);
    for (int i = a->nbKey; i < merged->nbKey; ++i) {
        VN_SplineKey &key = merged->keys[i];
        key.inHandle += *offset;
        key.position += *offset;
        key.outHandle += *offset;
    }
    if (VN_gblIndex)
        VN_gblIndex[a->nbKey - 1] = -1; // the joint counts as the first key of b
    return merged;
}

VN_Spline *VN_splineMerge(VN_Spline *a, VN_Spline *b, float blend)
{
    if (a->type == VN_SPLINETYPE_BEZIER) {
        VN_Vector offset;
        return VN_bezierMerge(a, b, VN_MERGE_CURVED, &offset);
    }

    // The last three keys of a and the first three of b are blended.
    const int shared = hasOuterKeys(a) ? 3 : 0;
    if (a->nbKey < shared || b->nbKey < shared)
        return nullptr;
    VN_Spline *merged = chained(a, b, shared);
    if (!merged)
        return nullptr;

    merged->phantom = a->phantom;
    for (int i = 0; i < shared; ++i) {
        VN_Vector &position = merged->keys[a->nbKey - shared + i].position;
        position += blend * (b->keys[i].position - position);
    }

    shiftNumbers(b->nbKey, a->nbKey - shared);
    for (int i = 0; VN_gblIndex2 && i < shared; ++i)
        VN_gblIndex2[i] = -1;
    return merged;
}
