/*
 * Checks the routines for vectors, points, triangles, lines, splines and linear systems against
 * values worked out by hand. Computed coordinates are compared with a tolerance because the
 * arithmetic is in float. Several routines return whether a result exists, and the tests also fix
 * what the output holds when it does not.
 */
#include <gtest/gtest.h>

#include "core/system/vector.h"

constexpr float pi = 3.14159265f;

static void expectVector(const VN_Vector &v, float x, float y, float z, const char *what = "")
{
    EXPECT_NEAR(v.x, x, 1e-5) << what;
    EXPECT_NEAR(v.y, y, 1e-5) << what;
    EXPECT_NEAR(v.z, z, 1e-5) << what;
}

// By rounding, the cosine of the angle between a vector and itself can exceed 1.
TEST(Vector, AngleWithItselfIsNeverNan)
{
    for (int i = 1; i < 500; ++i) {
        const VN_Vector v = {0.37f * i, 1.0f / i, -0.11f * i};
        // The opposite vector tries the other end, where a cosine rounded below -1 would make acos
        // return NaN as well.
        const VN_Vector opposite = {-v.x, -v.y, -v.z};
        EXPECT_NEAR(VN_vectorAngle(&v, &v), 0.0f, 1e-3);
        EXPECT_NEAR(VN_vectorAngle(&v, &opposite), pi, 1e-3);
    }
    // The origin has no length and so no direction; the result is 1 by convention, not the NaN of
    // 0 / 0.
    EXPECT_EQ(VN_vectorCosAngle(&VN_origin, &VN_xAxis), 1.0f);
}

TEST(Vector, AngleAtAPointAndTurnThereDiffer)
{
    const VN_Vector a = {0, 0, 0}, b = {1, 0, 0}, ahead = {2, 0, 0}, left = {1, 1, 0}, right = {1, -1, 0};
    // The angle at b lies between the ways back to a and on to ahead, so a straight path gives pi.
    // The cosine belongs to the turn between a to b and b to ahead, which is 0 there, hence 1. The
    // signed angle is positive for a left turn.
    EXPECT_NEAR(VN_pointsAngle(&a, &b, &ahead), pi, 1e-5);
    EXPECT_NEAR(VN_pointsCosAngle(&a, &b, &ahead), 1.0f, 1e-6);
    EXPECT_NEAR(VN_pointsAngleSigned(&a, &b, &left), pi / 2, 1e-5);
    EXPECT_NEAR(VN_pointsAngleSigned(&a, &b, &right), -pi / 2, 1e-5);
    EXPECT_NEAR(VN_pointsAngleSigned(&a, &b, &ahead), pi, 1e-5);
}

TEST(Vector, TooShortVectorsStay)
{
    // The first vector is below the length that gets normalized and must stay exactly as it is;
    // the other has length 5.
    VN_Vector shortOne = {0.00005f, 0, 0}, v = {3, 4, 0};
    VN_vectorNormalize(&shortOne);
    VN_vectorNormalize(&v);
    EXPECT_EQ(shortOne.x, 0.00005f);
    expectVector(v, 0.6f, 0.8f, 0);
}

TEST(Vector, OrthogonalPartInPlace)
{
    const VN_Vector a = {2, 0, 0};
    VN_Vector b = {5, 3, 4};
    // The part along a is 10 / 4 * a = (5, 0, 0), which leaves (0, 3, 4). The output is also an
    // input, so it must not be written before b has been read.
    ASSERT_EQ(VN_vectorOrthogonize(&a, &b, &b), 1);
    expectVector(b, 0, 3, 4);
    EXPECT_EQ(VN_vectorOrthogonize(&b, &b, &b), 0);
    expectVector(b, 0, 3, 4, "parallel: untouched");
}

TEST(Points, BetweenOwnsItsFirstEndOnly)
{
    // Since the last end is left out, a point where two segments join belongs to one of them. On
    // an upright segment x can't decide, so y must. A segment without length contains nothing, not
    // even its own end.
    const struct {
        VN_Vector p, a, b;
        int between;
        const char *what;
    } cases[] = {
        {{0, 0, 0}, {0, 0, 0}, {2, 0, 0}, 1, "first end"},
        {{2, 0, 0}, {0, 0, 0}, {2, 0, 0}, 0, "last end"},
        {{1, 5, 0}, {1, 0, 0}, {1, 10, 0}, 1, "upright"},
        {{1, 11, 0}, {1, 0, 0}, {1, 10, 0}, 0, "past the upright"},
        {{1, 0.1f, 0}, {0, 0, 0}, {2, 0, 0}, 0, "beside"},
        {{1, 0, 9}, {0, 0, 0}, {2, 0, 4}, 1, "z takes no part"},
        {{1, 1, 0}, {1, 1, 0}, {1, 1, 0}, 0, "no length"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(VN_pointBetween(&c.p, &c.a, &c.b), c.between) << c.what;
}

TEST(Points, InsideTriangleTellsPlaceAndTurn)
{
    // The result is 2 inside, 1 on an edge, and 0 at a corner or outside. Corners listed clockwise
    // turn the sign, which the second check does by swapping b and c.
    const VN_Vector a = {0, 0, 0}, b = {4, 0, 0}, c = {0, 4, 0}, inside = {1, 1, 0}, edge = {2, 0, 0},
                    outside = {3, 3, 0};
    const struct {
        VN_Vector p;
        int result;
    } cases[] = {{inside, 2}, {edge, 1}, {b, 0}, {outside, 0}};
    for (const auto &at : cases) {
        EXPECT_EQ(VN_pointInsideTriangle(&at.p, &a, &b, &c), at.result);
        EXPECT_EQ(VN_pointInsideTriangle(&at.p, &a, &c, &b), -at.result);
    }
    EXPECT_EQ(VN_pointInsideTriangle(&edge, &a, &edge, &b), 0) << "flat triangle";
}

TEST(Points, ColinearTolerances)
{
    // A deviation of 0.00001 passes the strict test, 0.1 passes the tolerant one alone, and 1
    // passes neither.
    const VN_Vector a = {0, 0, 0}, b = {1, 0, 0}, nearly = {2, 0.00001f, 0}, off = {2, 0.1f, 0},
                    far = {2, 1, 0};
    EXPECT_EQ(VN_pointsColinear(&a, &b, &nearly), 1);
    EXPECT_EQ(VN_pointsColinear(&a, &b, &off), 0);
    EXPECT_EQ(VN_pointsColinearDelta(&a, &b, &off), 1);
    EXPECT_EQ(VN_pointsColinearDelta(&a, &b, &far), 0);
}

TEST(Triangle, NormalAreaAndDistance)
{
    const VN_Vector a = {0, 0, 2}, b = {3, 0, 2}, c = {0, 2, 2}, farther = {6, 0, 2};
    VN_Vector normal;
    ASSERT_EQ(VN_triangleNormal(&a, &b, &c, &normal), 1);
    expectVector(normal, 0, 0, 1);
    // The cross product of (3, 0, 0) and (0, 2, 0) has length 6, while the area is 3.
    EXPECT_FLOAT_EQ(VN_areaTriangle3D(a, b, c), 6.0f) << "twice the area";
    // The plane is z = 2 and the point lies 3 below it; the distance carries no sign.
    EXPECT_FLOAT_EQ(VN_pointToPlaneDist({7, 7, -1}, a, b, c), 3.0f);

    // All three points lie on one line, and the normal is set to zero instead of keeping its
    // former value.
    EXPECT_EQ(VN_triangleNormal(&a, &b, &farther, &normal), 0);
    expectVector(normal, 0, 0, 0, "no area");
}

TEST(Line, Intersections)
{
    // A line is a point and a direction, a plane a point and a normal, neither of unit length
    // here: z = 10 - 2t reaches 1 at t = 4.5.
    const VN_Line down = {{1, 2, 10}, {0, 0, -2}};
    const VN_Plane floor = {{5, 5, 1}, {0, 0, 3}};
    expectVector(VN_linePlaneIntersection(&down, &floor), 1, 2, 1);

    // These lines never meet, being at x = 7 and x = 3. Seen along x they cross at y = 4 and z =
    // 1, and x is taken from the first line.
    const VN_Line a = {{7, 0, 1}, {0, 1, 0}}, b = {{3, 4, 0}, {0, 0, 2}};
    VN_Vector at = {};
    ASSERT_EQ(VN_lineLineIntersection(&a, &b, &at), 1);
    expectVector(at, 7, 4, 1);

    // Recognisable values, to show which coordinates are written.
    at = {0, 8, 9};
    EXPECT_EQ(VN_lineLineIntersection(&a, &a, &at), 0);
    expectVector(at, 7, 8, 9, "only x is written for parallels");
}

TEST(Bspline, EndsOfASegmentAndItsSlope)
{
    const VN_Vector p0 = {0, 0, 6}, p1 = {1, 3, 0}, p2 = {4, 0, 0}, p3 = {6, 6, -6};
    VN_Vector at, before, after, slope;
    VN_bsplineInterpolate(&at, 0, &p0, &p1, &p2, &p3);
    // At 0 the point is (p0 + 4 p1 + p2) / 6, so x is (0 + 4 + 4) / 6. At 1 the same weights move
    // on to p1, p2 and p3, giving (1 + 16 + 6) / 6, so successive segments join.
    expectVector(at, 8.0f / 6, 2, 1);
    VN_bsplineInterpolate(&at, 1, &p0, &p1, &p2, &p3);
    expectVector(at, 23.0f / 6, 1.5f, -1);

    VN_bsplineInterpolate(&before, 0.25f, &p0, &p1, &p2, &p3);
    VN_bsplineInterpolate(&after, 0.35f, &p0, &p1, &p2, &p3);
    // Compared with the difference quotient over 0.25 to 0.35, whose middle is 0.3; hence the
    // wider tolerance.
    VN_bsplineTangentInterpolate(&slope, 0.3f, &p0, &p1, &p2, &p3);
    EXPECT_NEAR(slope.x, (after.x - before.x) / 0.1f, 0.02);
    EXPECT_NEAR(slope.y, (after.y - before.y) / 0.1f, 0.02);
    EXPECT_NEAR(slope.z, (after.z - before.z) / 0.1f, 0.02);
}

TEST(Numbers, RemainderIsNeverNegative)
{
    // The fmod of C would give -1 here.
    EXPECT_FLOAT_EQ(VN_myfmod(-1, 4), 3);
    EXPECT_FLOAT_EQ(VN_myfmod(9, 4), 1);
}

TEST(LinearSystem, SolvesSeveralRightHandSidesAfterAnExchange)
{
    // The first pivot is 0: rows 0 and 1 must be exchanged, with their right-hand sides.
    float m[3][5] = {{0, 2, 1, 7, 3}, {1, 1, 1, 6, 3}, {2, 0, 3, 11, 5}};
    // Each row holds three coefficients and then two right-hand sides, which the solutions
    // replace: 1, 2, 3 and 1, 1, 1. Row 0 confirms the first: 2 * 2 + 3 = 7.
    ASSERT_EQ(VN_resolveLinearSystem(m[0], 3, 5, 3), 1);
    const float expected[3][2] = {{1, 1}, {2, 1}, {3, 1}};
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 2; ++j)
            EXPECT_NEAR(m[i][3 + j], expected[i][j], 1e-5) << i << j;

    // The first column is 0 throughout, so no exchange can supply a pivot and 0 is returned.
    float singular[2][3] = {{0, 1, 1}, {0, 2, 1}};
    EXPECT_EQ(VN_resolveLinearSystem(singular[0], 2, 3, 2), 0);
}
