/*
 * Checks the solver for cubics, the search for places where a spline has a given coordinate, and
 * the insertion of keys. The search returns a list of texts that the caller has to free, which
 * takeTexts does while it copies them. Keys that are inserted must leave the curve as it was, so
 * it is compared with an untouched twin or copy.
 */
#include <gtest/gtest.h>
#include <stdlib.h>
#include <string>

#include "core/deform/point_remap.h"
#include "core/geometry/spline/spline_refine.h"
#include "core/system/textlist.h"
#include "tests/geometry/sample_spline.h"

TEST(SolveCubic, FindsTheRealRoots)
{
    // Coefficients go from the constant term up, and the polynomial is set equal to `value`: 2 + t
    // * t * t = 10 gives 2. A multiple root is expected once. The order of the roots counts too,
    // since they are compared one by one.
    const struct {
        const char *why;
        float c[4], value;
        std::vector<float> roots;
    } cases[] = {{"nothing to solve", {0, 0, 0, 0}, 3, {}},
                 {"a line", {-2, 4, 0, 0}, 0, {0.5f}},
                 {"a parabola", {-4, 0, 1, 0}, 0, {2, -2}},
                 {"a parabola that stays above", {4, 0, 1, 0}, 0, {}},
                 {"three roots", {-6, 11, -6, 1}, 0, {3, 2, 1}},
                 {"another value", {2, 0, 0, 1}, 10, {2}},
                 {"a double root", {2, -3, 0, 1}, 0, {-2, 1}},
                 {"a triple root", {-1, 3, -3, 1}, 0, {1}},
                 {"close roots", {-0.12f, 0.74f, -1.5f, 1}, 0, {0.6f, 0.5f, 0.4f}},
                 {"hardly a cubic", {-2, 0, 8, 1e-5f}, 0, {0.5f, -0.5f, -8e5f}}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.why);
        float coefficients[4], roots[3];
        // The solver gets a copy, because it takes its coefficients through a pointer that isn't
        // const.
        std::copy_n(c.c, 4, coefficients);
        ASSERT_EQ(VN_solveCubic(coefficients, roots, c.value), int(c.roots.size()));
        // Beyond 1 the tolerance grows with the root: the one at -8e5 may be off by 80, about what
        // a float can give after such a division.
        for (size_t i = 0; i < c.roots.size(); ++i)
            EXPECT_NEAR(roots[i], c.roots[i], 1e-4f * std::max(1.0f, std::abs(c.roots[i])));
    }
}

// Takes over the list: each text, the entries and the list itself are freed. Without a list the
// result is empty.
static std::vector<std::string> takeTexts(VN_IntersectionList *list)
{
    std::vector<std::string> texts;
    for (int i = 0; list && i < list->count; ++i) {
        texts.push_back(list->entries[i].text);
        free(list->entries[i].text);
    }
    if (list)
        free(list->entries);
    free(list);
    return texts;
}

TEST(SplineCrossings, AreListedWhereTheCurveHasTheValue)
{
    SplinePtr line = makeSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {2, 0, 0}, {4, 0, 0}});
    // VN_CROSS_X uses only the first of the three values. x = 1 is half-way along the first
    // segment, so the text ends with the parameter 0.5.
    EXPECT_EQ(takeTexts(VN_intersectionPerform(line.get(), VN_CROSS_X, 1, 9, 9, /*insert=*/0)),
              (std::vector<std::string>{"  0)     1.00000  0.00000  0.00000     0.50000"}));
    EXPECT_EQ(takeTexts(VN_intersectionPerform(line.get(), VN_CROSS_X, 2, 9, 9, /*insert=*/0)).size(), 2u)
        << "both segments end there";
    EXPECT_EQ(VN_intersectionPerform(line.get(), VN_CROSS_X, 5, 0, 0, /*insert=*/0), nullptr);

    for (const VN_SplineType type : {VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_CARDINAL}) {
        SplinePtr curve =
            type == VN_SPLINETYPE_BEZIER
                ? makeBezier(true)
                : makeSpline(type, {{0, 0, 0}, {4, 0, 1}, {4, 4, 2}, {0, 4, 0}}, /*closed=*/true);
        // makeSpline has already set up the matrix with a tension of 0.5. The crossings must still
        // lie at y = 2.2 after this change.
        curve->tension = 0.8f;
        const auto texts =
            takeTexts(VN_intersectionPerform(curve.get(), VN_CROSS_Y, 9, 2.2f, 9, /*insert=*/0));
        EXPECT_EQ(texts.size(), 2u) << type;
        for (const std::string &text : texts) {
            float x, y;
            // %*d skips the number of the entry and isn't counted, so two fields are expected.
            ASSERT_EQ(sscanf(text.c_str(), "%*d) %f %f", &x, &y), 2);
            EXPECT_NEAR(y, 2.2f, 1e-4f) << type;
        }
    }
}

TEST(SplineCrossings, BecomeKeysOfTheSameCurve)
{
    // One segment goes up, down and up again, and crosses the line three times
    SplinePtr curve = makeSpline(VN_SPLINETYPE_BEZIER, {{0, 0, 0}, {3, 1, 0}, {6, 0, 0}});
    // The control points of the first segment now have the y values 0, 3, -2 and 1, which gives
    // three crossings of 0.5. The second segment falls straight from 1 to 0 and adds one, so the 3
    // keys become 7.
    curve->keys[0].outHandle = {1, 3, 0};
    curve->keys[1].inHandle = {2, -2, 0};
    SplinePtr former(VN_splineCopy(curve.get()));

    int32_t map[3] = {0, 1, 2};
    // The map starts with the present numbers, and the insertion moves them on. Three new keys
    // come before former key 1, which becomes 4, and a fourth before former key 2, which becomes
    // 6.
    VN_gblIndex = map;
    VN_IntersectionList *list = VN_intersectionPerform(curve.get(), VN_CROSS_Y, 0, 0.5f, 0, /*insert=*/1);
    VN_gblIndex = nullptr;
    ASSERT_NE(list, nullptr);
    takeTexts(list);

    ASSERT_EQ(curve->nbKey, 7);
    EXPECT_EQ(map[1], 4);
    EXPECT_EQ(map[2], 6);
    for (const int key : {1, 2, 3, 5})
        EXPECT_NEAR(curve->keys[key].position.y, 0.5f, 1e-5f) << key;
    EXPECT_NEAR(VN_splineLength(curve.get()), VN_splineLength(former.get()), 1e-3f);

    EXPECT_EQ(VN_intersectionPerform(curve.get(), VN_CROSS_Y, 0, 0.5f, 0, /*insert=*/1), nullptr)
        << "they have their keys";
}

TEST(SplineRefinement, KeepsTheShape)
{
    for (const bool closed : {false, true})
        for (int segment = 0; segment < 3 + closed; ++segment) {
            SplinePtr curve = makeBezier(closed), former = makeBezier(closed);
            ASSERT_EQ(splineRefinement(curve.get(), segment + 0.25f), 1);
            ASSERT_EQ(curve->nbKey, 5);
            for (float t = 0; t < 1; t += 0.1f) {
                // The new key splits the segment at a quarter, and each part again runs from 0 to
                // 1. For t = 0.4 the first part matches the former curve at 0.1 and the second at
                // 0.25 + 0.3 = 0.55.
                EXPECT_LT(apart(valueAt(curve, segment + t), valueAt(former, segment + 0.25f * t)), 1e-5f);
                EXPECT_LT(
                    apart(valueAt(curve, segment + 1 + t), valueAt(former, segment + 0.25f + 0.75f * t)),
                    1e-5f);
            }
        }

    SplinePtr line = makeSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {2, 0, 0}});
    // No key is added outside the spline, at its end or almost on a key that exists, as at
    // 0.00005. The result 0 tells the caller so.
    for (const float u : {-0.5f, 0.00005f, 1.0f, 1.5f})
        EXPECT_EQ(splineRefinement(line.get(), u), 0) << u;
    EXPECT_EQ(splineRefinement(line.get(), 0.5f), 1);
    EXPECT_EQ(line->keys[1].position.x, 1);
}
