/*
 * Tests cutting, merging and shaking curves, and the renumbering of points that cuts and merges
 * cause. A test builds sample curves, edits them, and compares keys or curve values with those of
 * the curves it started from. PointNumbers has to exist before the edit whose numbers are checked,
 * because the edit reports them through the globals VN_gblIndex and VN_gblIndex2. The random test
 * seeds drand48 twice alike and draws the expected shakes itself.
 */
#include <gtest/gtest.h>
#include <numeric>
#include <stdlib.h>

#include "core/geometry/point_flag.h"
#include "core/geometry/point_numbers.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_spline.h"

using Numbers = std::vector<int32_t>;

// The numbers of points before an edit, and the new numbers that the edit gives them
class PointNumbers
{
  public:
    // The globals point straight into a and b, so neither vector may be resized while the object
    // lives. Two such objects must not overlap either, since the destructor clears both globals
    // whoever set them.
    PointNumbers(size_t countA, size_t countB) : a(countA), b(countB)
    {
        std::iota(a.begin(), a.end(), 0);
        std::iota(b.begin(), b.end(), 0);
        VN_gblIndex = a.data();
        VN_gblIndex2 = b.data();
    }
    ~PointNumbers() { VN_gblIndex = VN_gblIndex2 = nullptr; }

    Numbers a, b;
};

// Key i lies at x = i, so an x also tells the segment; key 4 is (4, 0, 1). The uneven y and z keep
// neighbouring segments out of one line.
static Loop zigzag(int count)
{
    Loop keys;
    for (int i = 0; i < count; ++i)
        keys.push_back({float(i), float(i % 2), float(i % 3)});
    return keys;
}

TEST(SplineCut, LeavesTwoPiecesOfTheSameCurve)
{
    // The pieces share the key at the cut, or three keys for B-spline and cardinal curves. Five
    // linear keys picked at 1.1 are cut at key 1, into keys 0 to 1 and 1 to 4: 2 + 4 = 5 + 1. The
    // B-spline picked at 1.9 gives 4 + 4 = 5 + 3.
    const struct {
        const char *why;
        VN_SplineType type;
        int keys, key;
        float pickX;
        int keysA, keysB; // 0: the cut is refused
    } cases[] = {{"nearer the key before", VN_SPLINETYPE_LINEAR, 5, 2, 1.1f, 2, 4},
                 {"nearer the key behind", VN_SPLINETYPE_BEZIER, 5, 2, 1.9f, 3, 3},
                 {"a piece of one key", VN_SPLINETYPE_LINEAR, 3, 1, 0.1f, 0, 0},
                 {"beyond the curve", VN_SPLINETYPE_LINEAR, 5, 5, 4, 0, 0},
                 {"in front of it", VN_SPLINETYPE_LINEAR, 5, 0, 0, 0, 0},
                 {"pieces share three keys", VN_SPLINETYPE_BSPLINE, 5, 2, 1.9f, 4, 4},
                 {"a piece without a segment", VN_SPLINETYPE_BSPLINE, 5, 2, 1.1f, 0, 0},
                 {"the last key", VN_SPLINETYPE_CARDINAL, 7, 6, 6, 0, 0},
                 {"a long one", VN_SPLINETYPE_CARDINAL, 9, 4, 3.9f, 6, 6}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.why);
        SplinePtr curve = makeSpline(c.type, zigzag(c.keys)), a(VN_splineAllocate()), b(VN_splineAllocate());
        // With y and z of the key nearest in x, the pick is off that key in x alone: 1.9 gives
        // (1.9, 0, 2), which is 0.1 from key 2.
        const VN_Vector nearest = curve->keys[std::min(int(c.pickX + 0.5f), c.keys - 1)].position;
        const PointNumbers numbers(size_t(c.keys), size_t(c.keys));
        // Both start at 1, so a refused cut has to clear them.
        int keepA = 1, keepB = 1;
        VN_splineCut(curve.get(), a.get(), b.get(), &keepA, &keepB, {c.pickX, nearest.y, nearest.z, 1},
                     c.key);

        EXPECT_EQ(keepA, c.keysA > 0);
        EXPECT_EQ(keepB, c.keysB > 0);
        ASSERT_EQ(a->nbKey, c.keysA);
        ASSERT_EQ(b->nbKey, c.keysB);
        if (c.keysA == 0)
            continue;

        const int before = VN_splineNbSegment(a.get());
        ASSERT_EQ(before + VN_splineNbSegment(b.get()), VN_splineNbSegment(curve.get()));
        // u counts the segments of the uncut curve. In the first case the front piece has 1
        // segment, so u = 1.2 is looked up at 0.2 in the back piece.
        for (float u = 0; u < VN_splineNbSegment(curve.get()); u += 0.3f)
            EXPECT_LT(apart(u < before ? valueAt(a, u) : valueAt(b, u - before), valueAt(curve, u)), 1e-5f)
                << u;

        // In the first case key 1 keeps its number in the front piece, and key 4 becomes key 3 of
        // the back piece.
        EXPECT_EQ(numbers.a[size_t(c.keysA) - 1], c.keysA - 1);
        EXPECT_EQ(numbers.a.back(), -1) << "it is in the other piece";
        EXPECT_EQ(numbers.b.front(), -1);
        EXPECT_EQ(numbers.b.back(), c.keysB - 1);
    }
}

TEST(SplineMerge, ChainsTheKeys)
{
    SplinePtr a = makeSpline(VN_SPLINETYPE_LINEAR, zigzag(3)),
              b = makeSpline(VN_SPLINETYPE_LINEAR, zigzag(4));
    const PointNumbers numbers(3, 4);
    SplinePtr merged(VN_splineMerge(a.get(), b.get(), /*blend=*/1));
    // Linear curves are put end to end without a shared key, so 3 + 4 = 7 and the keys of b move
    // up by 3.
    ASSERT_EQ(merged->nbKey, 7);
    EXPECT_EQ(apart(merged->keys[6].position, b->keys[3].position), 0);
    EXPECT_EQ(numbers.b, (Numbers{3, 4, 5, 6}));
}

TEST(SplineMerge, BlendsTheThreeKeysWhereWindowedCurvesMeet)
{
    for (const float blend : {0.0f, 1.0f}) {
        SplinePtr a = makeSpline(VN_SPLINETYPE_BSPLINE, zigzag(5)),
                  b = makeSpline(VN_SPLINETYPE_BSPLINE, zigzag(6));
        const PointNumbers numbers(5, 6);
        SplinePtr merged(VN_splineMerge(a.get(), b.get(), blend));
        // The last three keys of a and the first three of b become one set, so 5 + 6 - 3 = 8. The
        // set lands at keys 2 to 4.
        ASSERT_EQ(merged->nbKey, 8);
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(
                apart(merged->keys[2 + i].position, blend ? b->keys[i].position : a->keys[2 + i].position),
                0);
        // The blended keys of b count as gone even at blend 1, where their positions win.
        EXPECT_EQ(numbers.b, (Numbers{-1, -1, -1, 5, 6, 7}));
    }

    SplinePtr a = makeSpline(VN_SPLINETYPE_BSPLINE, zigzag(5)),
              few = makeSpline(VN_SPLINETYPE_BSPLINE, zigzag(2));
    // Two keys are fewer than the three to blend, so the merge is refused on either side.
    EXPECT_EQ(VN_splineMerge(a.get(), few.get(), 0), nullptr);
    EXPECT_EQ(VN_splineMerge(few.get(), a.get(), 0), nullptr);
}

TEST(BezierMerge, AppendsOrJoins)
{
    SplinePtr a = makeBezier(), b = makeBezier(), closed = makeBezier(true);
    VN_Vector offset{};
    EXPECT_EQ(VN_bezierMerge(a.get(), closed.get(), VN_MERGE_CURVED, &offset), nullptr);

    SplinePtr straight(VN_bezierMerge(a.get(), b.get(), VN_MERGE_STRAIGHT, &offset));
    ASSERT_EQ(straight->nbKey, 8);
    // The new link is segment 3, between the last key of a and the first of b; 3.5 is its middle.
    EXPECT_LT(apart(valueAt(straight, 3.5f), {0, 2, 0}), 1e-5f);

    // Set up only now, so that the numbers record the second merge alone.
    const PointNumbers numbers(4, 4);
    SplinePtr joined(VN_bezierMerge(a.get(), b.get(), VN_MERGE_END_KEYS, &offset));
    ASSERT_EQ(joined->nbKey, 7);
    EXPECT_EQ(apart(offset, {0, 4, 0}), 0);
    // The joined curve shares one key, 4 + 4 - 1 = 7, so b starts at parameter 3, moved by the
    // offset that the merge reported.
    for (float u = 0; u < 3; u += 0.2f) {
        EXPECT_LT(apart(valueAt(joined, u), valueAt(a, u)), 1e-5f) << u;
        EXPECT_LT(apart(valueAt(joined, 3 + u), valueAt(b, u) + offset), 1e-5f) << u;
    }
    EXPECT_EQ(joined->keys[3].constraint, VN_HANDLES_FREE) << "it has a corner";
    EXPECT_EQ(numbers.a, (Numbers{0, 1, 2, -1}));
    EXPECT_EQ(numbers.b, (Numbers{3, 4, 5, 6}));
}

TEST(SplineRandomize, ShakesAlikeWhenSeededAlike)
{
    for (const VN_SplineType type : {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BEZIER}) {
        SplinePtr curve = makeSpline(type, Loop(3));
        // All keys start at the origin, so a position afterwards is the shake itself. Only the
        // tagged middle key may move.
        curve->keys[1].flags = VN_POINT_TAGGED;
        const VN_Vector amplitude = {2, 4, 0};
        srand48(7);
        VN_splineRandomize(curve.get(), &amplitude, /*passes=*/1, /*taggedOnly=*/1);

        srand48(7);
        const VN_SplineKey &key = curve->keys[1];
        for (const VN_Vector *point : {&key.position, &key.inHandle, &key.outHandle}) {
            if (type == VN_SPLINETYPE_LINEAR)
                srand48(7); // the handles of this key lie in it
            EXPECT_NEAR(point->x, 2 * (drand48() - 0.5), 1e-6);
            EXPECT_NEAR(point->y, 4 * (drand48() - 0.5), 1e-6);
            // The amplitude is 0, but a number must still be drawn, or the x of the next point
            // would be compared with the wrong one.
            EXPECT_EQ(point->z, 0 * drand48());
        }
        EXPECT_EQ(apart(curve->keys[0].position, {}) + apart(curve->keys[2].position, {}), 0);
    }
}
