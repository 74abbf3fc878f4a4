/*
 * Checks drawing, picking and Bezier handle handling for splines against independent samples of
 * the same curve. The view tests render a spline, then ask whether the pixel at a sampled point is
 * lit, or point there and compare the name that picking returns. The Bezier and first-step tests
 * need no view: they compare keys, sampled positions or recorded GL calls. Most curves come from
 * one seven-key ring around (100, 100), so its centre is a place where nothing should be hit.
 */
#include <algorithm>
#include <cmath>

#include "core/geometry/point_flag.h"
#include "draw/geometry.h"
#include "platform/gl/gl_test.h"
#include "tests/draw/view_of_curves.h"
#include "tests/geometry/sample_spline.h"

static Loop ring(int count)
{
    // Key 0 lies at (180, 100) and the angle grows with i. Dividing by count keeps the last key
    // short of the first, so a closed ring has no duplicate key.
    Loop keys;
    for (int i = 0; i < count; ++i)
        keys.push_back({100 + 80 * std::cos(6.2831853f * float(i) / float(count)),
                        100 + 80 * std::sin(6.2831853f * float(i) / float(count)), 0});
    return keys;
}

// A closed or open ring. With bezier splines, its handles bend it, and one segment is straight.
static SplinePtr makeRing(VN_SplineType type, bool closed)
{
    SplinePtr spline = makeSpline(type, ring(7), closed);
    for (int i = 0; type == VN_SPLINETYPE_BEZIER && i < 7; ++i) {
        VN_SplineKey &key = spline->keys[i];
        // The offset is the radius turned by a quarter and divided by four, so it is tangent to
        // the ring and 20 long. Key 0 at (180, 100) gets (0, 20): its handles are (180, 80) and
        // (180, 120), the outgoing one towards key 1.
        const VN_Vector p = key.position, offset = {(100 - p.y) / 4, (p.x - 100) / 4, 0};
        key.inHandle = {p.x - offset.x, p.y - offset.y, 0};
        key.outHandle = {p.x + offset.x, p.y + offset.y, 0};
    }
    // A key's segment field describes the segment that ends at it, so this straightens the one
    // from key 1 to key 2, although the handles there still point off the chord.
    if (type == VN_SPLINETYPE_BEZIER)
        spline->keys[2].segment = VN_SEGMENT_STRAIGHT;
    return spline;
}

// TEST_F names the suite after its fixture class, so deriving gives these tests their own suite
// while they share the set-up of ViewOfCurves.
struct SplineView : ViewOfCurves {
};

TEST_F(SplineView, ShowsTheCurveAndFindsItsSegments)
{
    for (const VN_SplineType type :
         {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_CARDINAL})
        for (const bool closed : {false, true}) {
            SCOPED_TRACE(std::string(VN_splName[type]) + (closed ? " closed" : ""));
            // Clearing paints with the current colour, so black is set first. Without it, pixels
            // of the previous curve could satisfy isDrawnAt.
            gl::cpack(BLACK);
            gl::clear();
            gl::cpack(WHITE);
            const SplinePtr spline = makeRing(type, closed);
            show([&] { VN_splineDraw(spline.get()); });

            // For these two types a segment runs between the middle two of its four keys, so
            // segment 0 starts at key 1 instead of key 0.
            const bool windowed = type == VN_SPLINETYPE_BSPLINE || type == VN_SPLINETYPE_CARDINAL;
            const int segments = VN_splineNbSegment(spline.get());
            for (int segment = 0; segment < segments; ++segment) {
                for (const float t : {0.01f, 0.3f, 0.7f}) {
                    const VN_Vector at = valueAt(spline, float(segment) + t);
                    EXPECT_TRUE(isDrawnAt(at.x, at.y)) << segment << " " << t;
                }
                const VN_Vector middle = valueAt(spline, float(segment) + 0.5f);
                pointAt(middle.x, middle.y);
                int hit = -1;
                EXPECT_EQ(VN_splineHit(&view, spline.get(), VN_identite, 100, &hit), 1) << segment;
                // The name is the base 100 plus the one-based number of the key where the segment
                // starts. On a closed B-spline, segment 6 starts at key (6 + 1) % 7 = 0 and gives
                // 101.
                EXPECT_EQ(hit, 100 + (segment + (windowed ? 1 : 0)) % 7 + 1) << segment;
            }

            // The centre is far from the curve, so there is no hit and the output argument must
            // keep its old value.
            pointAt(100, 100);
            int hit = -1;
            EXPECT_EQ(VN_splineHit(&view, spline.get(), VN_identite, 0, &hit), 0);
            EXPECT_EQ(hit, -1);
        }
}

// Only the last of the 39999 segments has any length, so a correct hit must carry the name 39999,
// which is more than a signed 16-bit integer can hold.
TEST_F(SplineView, FindsSegmentsBeyondTheNumberOfNames)
{
    SplinePtr spline = makeSpline(VN_SPLINETYPE_LINEAR, {});
    spline->nbKey = 40000;
    spline->keys = VN_splineKeyAllocate(spline->nbKey);
    for (int i = 0; i < 39999; ++i)
        spline->keys[i].position = {20, 20, 0};
    spline->keys[39999].position = {20, 120, 0};

    float aside[4][4];
    VN_matrixCopy(VN_identite, aside);
    // Row 3 holds the translation: the long segment moves from x = 20 to x = 70, so the point (70,
    // 80) hits it only if the matrix is applied.
    aside[3][0] = 50;
    pointAt(70, 80);
    int hit = -1;
    EXPECT_EQ(VN_splineHit(&view, spline.get(), aside, 0, &hit), 1);
    EXPECT_EQ(hit, 39999);
}

TEST_F(SplineView, ShowsOnlyWhatHasMoved)
{
    const struct {
        VN_SplineType type;
        std::vector<int> marked; // the marked keys
        // The range is half open: marking key 2 of the linear ring shows segments 1 and 2, the two
        // that meet there, and leaves out segment 3.
        int from, to;            // the segments that are drawn
    } cases[] = {{VN_SPLINETYPE_LINEAR, {2}, 1, 3},
                 {VN_SPLINETYPE_BEZIER, {0}, 0, 1},
                 {VN_SPLINETYPE_BSPLINE, {3, 4, 5}, 0, 3}}; // as when key 3 was moved: all segments that it affects
    for (const auto &c : cases) {
        SCOPED_TRACE(VN_splName[c.type]);
        gl::cpack(BLACK);
        gl::clear();
        gl::cpack(WHITE);
        const SplinePtr spline = makeRing(c.type, /*closed=*/false);
        for (const int key : c.marked)
            spline->keys[key].flags |= VN_POINT_MODIFIED;
        show([&] { VN_splineDrawModif(spline.get()); });
        for (int segment = 0; segment < VN_splineNbSegment(spline.get()); ++segment) {
            const VN_Vector middle = valueAt(spline, float(segment) + 0.5f);
            // Comparing for equality also fails when an unmarked segment gets drawn.
            EXPECT_EQ(isDrawnAt(middle.x, middle.y), segment >= c.from && segment < c.to) << segment;
        }
    }
}

// ---- Bezier handles

TEST(Bezier, FindsOutHowItsHandlesGoTogether)
{
    const struct {
        VN_Vector in, out; // relative to the key
        int constraint;
        const char *guards;
    } cases[] = {{{-1, 0, 0}, {1, 0, 0}, VN_HANDLES_SYMMETRIC, "mirrored"},
                 {{-1, 0, 0}, {1, 0.005f, 0}, VN_HANDLES_SYMMETRIC, "nearly so"},
                 {{-1, 0, 0}, {2, 0, 0}, VN_HANDLES_ALIGNED, "of two lengths"},
                 {{-1, 0, 0}, {0, 1, 0}, VN_HANDLES_FREE, "a corner"}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.guards);
        SplinePtr spline = makeSpline(VN_SPLINETYPE_BEZIER, {{0, 0, 0}, {5, 3, 0}, {20, 0, 0}});
        VN_SplineKey &key = spline->keys[1];
        key.inHandle = {5 + c.in.x, 3 + c.in.y, 0};
        key.outHandle = {5 + c.out.x, 3 + c.out.y, 0};
        // The strictest constraint that the handles already meet is expected. Handles at (-1, 0)
        // and (2, 0) are opposite but unequal, so they are aligned and not symmetric; a deviation
        // of 0.005 is still tolerated.
        VN_bezierSetMaximumConstraint(spline.get());
        EXPECT_EQ(key.constraint, c.constraint);
    }
}

TEST(Bezier, StraightSegmentsAreFoundByTheirHandles)
{
    for (const bool closed : {false, true}) {
        SplinePtr line = makeSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}}, closed);
        SplinePtr spline(VN_splineConvertToBezier(line.get()));
        // The conversion may have set these fields, so they are reset to make the result depend on
        // the handles alone.
        for (int i = 0; i < 3; ++i)
            spline->keys[i].segment = VN_SEGMENT_CURVED;
        // This bends the segment from key 1 to key 2, which is recorded in key 2. Key 0 records
        // the closing segment, so it stays curved when the spline is open and has none.
        spline->keys[1].outHandle.x += 0.1f;
        VN_bezierSetMaximumConstraint(spline.get());
        EXPECT_EQ(spline->keys[0].segment, closed ? VN_SEGMENT_STRAIGHT : VN_SEGMENT_CURVED);
        EXPECT_EQ(spline->keys[1].segment, VN_SEGMENT_STRAIGHT);
        EXPECT_EQ(spline->keys[2].segment, VN_SEGMENT_CURVED);
    }
}

TEST(Bezier, IsTheSameCurveWithItsHandlesAsKeys)
{
    for (const bool closed : {false, true}) {
        const SplinePtr spline = makeBezier(closed); // has a straight segment
        SplinePtr expanded(VN_bezierExpand(spline.get()));
        // Each segment contributes its start key and two handles: four segments give 12 keys when
        // closed, while three give 9 plus the final key when open.
        ASSERT_EQ(expanded->nbKey, closed ? 12 : 10);
        const SplinePtr back(VN_bezierShrink(expanded.get()));
        ASSERT_EQ(back->nbKey, 4);
        // The 41 samples cover the whole parameter range, both ends included, so the curves are
        // compared by shape and not by their handles.
        for (int i = 0; i <= 40; ++i) {
            const float u = float(i) / 40 * float(VN_splineNbSegment(spline.get()));
            EXPECT_LT(apart(valueAt(spline, u), valueAt(back, u)), 1e-4) << u;
        }
    }
    const SplinePtr empty = makeSpline(VN_SPLINETYPE_BEZIER, {});
    EXPECT_EQ(VN_bezierExpand(empty.get()), nullptr);
}

// Compares the GL calls recorded for the first step of a curve. A straight segment is one step
// whatever the step count, while a curved one is divided by it.
TEST(SplineDrawStart, ShowsTheFirstStep)
{
    const auto drawn = [](const SplinePtr &curve) {
        return gl::record([&] { VN_splineDrawStart(curve.get()); });
    };
    SplinePtr line = makeSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {2, 0, 0}, {4, 0, 0}});
    const std::vector<std::string> firstSide = drawn(line);
    EXPECT_EQ(firstSide.size(), 4u);

    SplinePtr bezier(VN_splineConvertToBezier(line.get()));
    EXPECT_EQ(drawn(bezier), firstSide) << "a straight segment";
    // Key 1 holds the type of the segment that arrives from key 0, which is the one drawn here.
    bezier->keys[1].segment = VN_SEGMENT_CURVED;
    bezier->step = 1;
    VN_splineUpdateMatrix(bezier.get());
    EXPECT_EQ(drawn(bezier).size(), 4u);
    // With two steps the first ends halfway along the segment, so the recorded calls must differ
    // from those of the full side. The matrix is updated after the step changes and before
    // drawing.
    bezier->step = 2;
    VN_splineUpdateMatrix(bezier.get());
    EXPECT_NE(drawn(bezier), firstSide) << "half of a curved one";
    // Three keys are too few for a cubic B-spline segment, which needs four, so nothing may be
    // drawn.
    EXPECT_TRUE(drawn(makeSpline(VN_SPLINETYPE_BSPLINE, {{0, 0, 0}, {2, 0, 0}, {4, 0, 0}})).empty());
}
