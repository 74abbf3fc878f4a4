/*
 * Checks the functions that compute projection and viewing matrices as plain arrays. One test
 * sends a point through each matrix and compares it with a place worked out by hand, another
 * compares the matrices with those that the drawing layer loads for the same arguments, and the
 * last one converts a point from a viewport to normalised coordinates and back. Points are row
 * vectors, so translations stand in the last row of a matrix.
 */
#include "draw/view_matrix.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <vector>

#include "core/system/matrix.h"
#include "platform/gl/gl_test.h"

// A point multiplied by a matrix and divided by w.
static std::vector<float> through(const float m[4][4], float x, float y, float z)
{
    // The point has w = 1, which is why the last row is added as it is.
    float p[4];
    for (int j = 0; j < 4; j++)
        p[j] = x * m[0][j] + y * m[1][j] + z * m[2][j] + m[3][j];
    // There is no guard against w = 0. The points of the cases are chosen so that it doesn't
    // occur, for instance z = -3 gives w = 3 in the perspective of 90 degrees.
    return {p[0] / p[3], p[1] / p[3], p[2] / p[3]};
}

static void expectNear(const std::vector<float> &expected, const std::vector<float> &actual, const char *what)
{
    for (size_t i = 0; i < 3; i++)
        EXPECT_NEAR(expected[i], actual[i], 1e-5) << what << " " << i;
}

TEST(ViewMatrix, CarriesPointsToTheirPlaces)
{
    // Angles are in tenths of a degree, except for vn_matrixGlRotDeg. Visible depth runs along
    // negative z: with near 1 and far 5, z = -5 becomes 1. For the eyes that meet at distance 2,
    // depth 2 between 1 and 9 gives 10/8 - 18/(8 * 2) = 0.125. The last three cases and "no axis"
    // have arguments that define no matrix, and expect the identity.
    const struct {
        const char *what;
        std::function<void(float[4][4])> build;
        std::vector<float> point, position;
    } cases[] = {
        {"level box",
         [](float m[4][4]) { VN_matrixGlOrtho2(0, 10, 0, 20, m); },
         {10, 5, 0.5f},
         {1, -0.5f, -0.5f}},
        {"box", [](float m[4][4]) { VN_matrixGlOrtho(0, 10, 0, 20, 1, 5, m); }, {5, 0, -5}, {0, -1, 1}},
        {"frustum", [](float m[4][4]) { vn_matrixGlWindow(-1, 3, -1, 1, 1, 3, m); }, {3, 1, -1}, {1, 1, -1}},
        {"90 degrees",
         [](float m[4][4]) { VN_matrixGlPerspective(900, 1, 1, 3, m); },
         {3, -3, -3},
         {1, -1, 1}},
        {"x to y", [](float m[4][4]) { vn_matrixGlRot(900, 'Z', m); }, {1, 0, 0}, {0, 1, 0}},
        {"y to z", [](float m[4][4]) { vn_matrixGlRotDeg(90, 'x', m); }, {0, 1, 0}, {0, 0, 1}},
        {"no axis", [](float m[4][4]) { vn_matrixGlRotDeg(90, 'w', m); }, {1, 2, 3}, {1, 2, 3}},
        {"polar", [](float m[4][4]) { VN_matrixGlPolarview(5, 900, 900, 0, m); }, {0, 0, 1}, {0, 1, -5}},
        {"from above",
         [](float m[4][4]) { VN_matrixGlLookat(0, 5, 0, 0, 0, 0, 0, m); },
         {0, 0, -1},
         {0, 1, -5}},
        {"from the side, twisted",
         [](float m[4][4]) { VN_matrixGlLookat(5, 0, 0, 0, 0, 0, 900, m); },
         {0, 0, -1},
         {0, -1, -5}},
        {"parallel eyes",
         [](float m[4][4]) { VN_matrixStereoPerspective(900, 1, 1, 3, 0, 0.5f, m); },
         {1.5f, 0, -1},
         {1, 0, -1}},
        {"eyes that meet",
         [](float m[4][4]) { VN_matrixStereoPerspective(900, 1, 1, 9, 2, 0.5f, m); },
         {0, 0, -2},
         {0, 0, 0.125f}},
        {"no extent", [](float m[4][4]) { VN_matrixGlOrtho2(3, 3, 0, 1, m); }, {1, 2, 3}, {1, 2, 3}},
        {"no opening", [](float m[4][4]) { VN_matrixGlPerspective(0, 1, 1, 3, m); }, {1, 2, 3}, {1, 2, 3}},
        {"nothing deep",
         [](float m[4][4]) { vn_matrixGlWindow(-1, 1, -1, 1, 3, 3, m); },
         {1, 2, 3},
         {1, 2, 3}},
    };
    for (const auto &test : cases) {
        // Not initialised, so a builder must write the identity itself when it can't use its
        // arguments.
        float m[4][4];
        test.build(m);
        expectNear(test.position, through(m, test.point[0], test.point[1], test.point[2]), test.what);
    }
}

// The matrices that are computed as data must be those that the drawing layer uses.
TEST(ViewMatrix, AgreesWithTheWindow)
{
    gl::resetAll();
    gl::canvas(10, 10);
    const auto compare = [](const char *what, const std::function<void()> &load,
                            const std::function<void(float[4][4])> &build) {
        float own[4][4], windows[4][4];
        // Starts from the identity, so that nothing of the comparison before is left, even if load
        // multiplies the current matrix.
        gl::loadmatrix(VN_identite);
        load();
        gl::getmatrix(windows);
        build(own);
        EXPECT_TRUE(VN_matrixEqual(own, windows)) << what;
    };
    compare(
        "ortho2", [] { gl::ortho2(-3, 10, 4, 20); },
        [](float m[4][4]) { VN_matrixGlOrtho2(-3, 10, 4, 20, m); });
    compare(
        "ortho", [] { gl::ortho(-3, 10, 4, 20, 1, 7); },
        [](float m[4][4]) { VN_matrixGlOrtho(-3, 10, 4, 20, 1, 7, m); });
    compare(
        "perspective", [] { gl::perspective(456, 1.5f, 1, 7); },
        [](float m[4][4]) { VN_matrixGlPerspective(456, 1.5f, 1, 7, m); });
    compare(
        "stereo", [] { VN_stereoPerspective(456, 1.5f, 1, 7, 3, 0.2f); },
        [](float m[4][4]) { VN_matrixStereoPerspective(456, 1.5f, 1, 7, 3, 0.2f, m); });
    gl::resetAll();
}

TEST(ViewMatrix, ViewportsAndBack)
{
    // Left, right, bottom, top. The y of 75 is a quarter of the way from 50 to 150, thus 2 * 0.25
    // - 1 = -0.5.
    const float viewport[] = {100, 300, 50, 150};
    VN_Vector n;
    VN_viewportToNormalized(300, 75, 4, viewport, 0, 4, &n);
    expectNear({1, -0.5f, 1}, {n.x, n.y, n.z}, "normalised");
    float x, y, z;
    VN_normalizedToViewport(&n, viewport, 0, 4, &x, &y, &z);
    expectNear({300, 75, 4}, {x, y, z}, "back");
}
