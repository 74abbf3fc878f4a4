#include <algorithm>
#include <cmath>

#include "core/geometry/bound.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline/spline_walk.h"
#include "core/system/vector_operators.h"

// ---- Conversion to straight lines

static void placeKey(VN_SplineKey &key, const VN_Vector &position)
{
    key.inHandle = key.position = key.outHandle = position;
}

static VN_Spline *sampled(VN_Spline *source, int steps)
{
    VN_Spline *line = VN_splineAllocate();
    if (!line)
        return nullptr;

    line->closed = source->closed;
    line->step = 1;
    VN_splineUpdateMatrix(line);

    const int segments = VN_splineNbSegment(source);
    if (segments < 1)
        return line;

    // A limit, since a damaged file can ask for any number of steps.
    constexpr int mostSamples = 1 << 17;
    steps = std::clamp(steps, 1, std::max(mostSamples / segments, 1));
    line->keys = VN_splineKeyAllocate(segments * steps + 1);
    if (!line->keys) {
        VN_splineDispose(&line);
        return nullptr;
    }

    vn_splineWalk(source, steps, VN_matrixPrecision,
                  [&](const VN_Vector &point) { placeKey(line->keys[line->nbKey++], point); });

    // The start of a closed curve is also its end, and is stored as the last key.
    if (line->closed)
        std::copy_n(line->keys + 1, --line->nbKey, line->keys);
    return line;
}

// Returns whether all keys in between are within the tolerance of the line from one key to `to`. The line isn't
// extended beyond its ends
static bool chordFits(const VN_SplineKey *keys, int from, int last, const VN_Vector &to, float tolerance)
{
    const VN_Vector chord = to - keys[from].position;
    const float size = dot(chord, chord);
    for (int i = from + 1; i <= last; ++i) {
        const VN_Vector offset = keys[i].position - keys[from].position;
        const float fraction = size > 0 ? std::clamp(dot(offset, chord) / size, 0.0f, 1.0f) : 0.0f;
        const VN_Vector aside = offset - fraction * chord;
        if (!(dot(aside, aside) <= tolerance * tolerance))
            return false;
    }
    return true;
}

// Drops each key for which the line from the last kept key to the next key stays within the tolerance.
static void dropNearStraight(VN_Spline *line, float tolerance)
{
    VN_SplineKey *keys = line->keys;
    const VN_Vector start = keys[0].position;

    int kept = 1, anchor = 0;
    for (int i = 1; i < line->nbKey; ++i) {
        const bool isLast = i == line->nbKey - 1;
        const bool isNeeded = isLast && !line->closed;
        if (!isNeeded && chordFits(keys, anchor, i, isLast ? start : keys[i + 1].position, tolerance))
            continue;
        keys[kept++] = keys[i];
        anchor = i;
    }
    line->nbKey = kept;
}

VN_Spline *VN_splineConvertToLinear(VN_Spline *spline, int bySteps, int steps, float tolerance)
{
    if (spline->nbKey < 1)
        return nullptr;
    if (spline->type == VN_SPLINETYPE_LINEAR)
        return VN_splineCopy(spline);
    if (bySteps)
        return sampled(spline, std::max(steps < 0 ? spline->step : steps, 1));

    VN_Spline *line = sampled(spline, /*steps=*/100);
    if (line && line->nbKey > 0)
        dropNearStraight(line, std::max(std::abs(tolerance), 0.0001f));
    return line;
}

// ---- Cleanup

static bool isTagged(const VN_SplineKey &key)
{
    return key.flags & VN_POINT_TAGGED;
}

// Tags the keys that lie on a line with their neighbours. mostArea: twice the area of the largest triangle that such
// three keys may form
static void tagStraight(VN_Spline *spline, float mostArea)
{
    const int count = spline->nbKey;
    VN_SplineKey *keys = spline->keys;
    for (int i = 0; i < count; ++i)
        keys[i].flags &= uint16_t(~VN_POINT_TAGGED);

    // The limit protects a closed curve that runs back and forth on one line, which would lose all its keys.
    int remaining = count;
    const int fewest = spline->closed ? 3 : 2;
    const auto tagWhenStraight = [&](int key, int before, int next) {
        const VN_Vector &here = keys[key].position, &a = keys[before].position, &b = keys[next].position;
        if (remaining <= fewest || !VN_pointsColinear(&here, &a, &b) ||
            length(cross(a - here, b - here)) > mostArea)
            return;
        keys[key].flags |= VN_POINT_TAGGED;
        --remaining;
    };

    int before = 0;
    for (int i = 1; i < count - 1; ++i) {
        tagWhenStraight(i, before, i + 1);
        if (!isTagged(keys[i]))
            before = i;
    }

    // At the seam of a closed curve, the neighbours are the nearest keys that aren't dropped.
    if (spline->closed)
        for (const int seam : {0, count - 1}) {
            int last = seam == 0 ? count - 1 : count - 2, next = seam == 0 ? 1 : 0;
            while (last > 0 && isTagged(keys[last]))
                --last;
            while (next < count - 1 && isTagged(keys[next]))
                ++next;
            tagWhenStraight(seam, last, next);
        }
}

// Returns how far tagged keys lie from the lines between the keys that are left.
static float farthestTagged(const VN_Spline &spline)
{
    const int count = spline.nbKey;
    const auto key = [&](int i) -> const VN_SplineKey & { return spline.keys[i % count]; };
    int from = 0;
    while (from < count && isTagged(key(from)))
        ++from;

    float farthest = 0;
    for (int to = from + 1, first = from; to <= first + count; ++to) {
        if (isTagged(key(to)))
            continue;
        const VN_Vector start = key(from).position, offset = key(to).position - start;
        const float size = length(offset);
        for (int i = from + 1; i < to && size > 0; ++i)
            farthest = std::max(farthest, length(cross(key(i).position - start, offset)) / size);
        from = to;
    }
    return farthest;
}

void VN_splineCleanup(VN_Spline *spline)
{
    if (spline->type != VN_SPLINETYPE_LINEAR || spline->nbKey <= 2)
        return;

    VN_Bound box = vn_emptyBound;
    for (int i = 0; i < spline->nbKey; ++i)
        vn_include(&box, spline->keys[i].position);
    const float size = length(vn_highOf(box) - vn_lowOf(box));

    // VN_pointsColinear has a fixed tolerance, in which whole circles lie if they are small. Where a curve would lose
    // its shape, the triangles must also be small compared with the curve. For other curves the fixed tolerance stays
    // alone, since clusters of solids refer to the keys that it leaves.
    tagStraight(spline, /*mostArea=*/INFINITY);
    if (farthestTagged(*spline) > 0.01f * size)
        tagStraight(spline, 1e-5f * size * size);
    VN_splineDeleteSelection(spline);
}
