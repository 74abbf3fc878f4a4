/*
 * Checks the 4x4 matrix routines by building matrices, applying them to vectors and comparing the
 * results, mostly within a tolerance. Vectors are rows to the left of the matrix, so the first
 * factor of a product acts first and a translation sits in the fourth row. Expected values often
 * come from a second path, such as a product of single steps or a matrix rebuilt from extracted
 * angles. The Euler extraction also depends on the angles already in its output, as the former
 * pose, and on the global continuousRotation.
 */
#include <cmath>
#include <cstring>
#include <gtest/gtest.h>
#include <string>

#include "core/system/manipulation.h"
#include "core/system/vector.h"

constexpr float pi = 3.14159265f;

using Matrix = float[4][4];

static void expectVector(const VN_Vector &v, const VN_Vector &expected, const std::string &what = "",
                         float tolerance = 1e-5f)
{
    EXPECT_NEAR(v.x, expected.x, tolerance) << what;
    EXPECT_NEAR(v.y, expected.y, tolerance) << what;
    EXPECT_NEAR(v.z, expected.z, tolerance) << what;
}

static void expectMatrix(const Matrix &m, const Matrix &expected, const std::string &what = "",
                         float tolerance = 1e-5f)
{
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            EXPECT_NEAR(m[i][j], expected[i][j], tolerance) << what << " [" << i << "][" << j << "]";
}

static VN_Vector moved(VN_Vector v, const Matrix &m)
{
    VN_vectorMultiplyMatrix(&v, m, &v, 1);
    return v;
}

// Checks that the rows have unit length, are perpendicular to each other and form a right-handed system.
static void expectRotation(const Matrix &m, const std::string &what)
{
    Matrix transposed, product;
    VN_matrixTranspose(m, transposed);
    // The whole 4x4 product is compared, so a translation would fail too: it adds its squared
    // length to element [3][3].
    VN_matrixMultiply(m, transposed, product);
    expectMatrix(product, VN_identite, what);
    // A mirror image also gives the identity above, but its determinant is -1.
    EXPECT_NEAR(VN_matrixDeterminant3(m), 1.0f, 1e-4) << what;
}

// Sets the global switch for one scope. The former value comes back even when an ASSERT leaves the
// test early.
class ContinuousRotation
{
  public:
    explicit ContinuousRotation(int on) { VN_glbManip.continuousRotation = on; }
    ~ContinuousRotation() { VN_glbManip.continuousRotation = former; }

  private:
    int32_t former = VN_glbManip.continuousRotation;
};

TEST(Matrix, FirstFactorActsFirstAndOutputMayBeInput)
{
    const VN_Vector right = {1, 0, 0};
    Matrix move, turn, product;
    VN_matrixTranslation(&right, move);
    VN_matrixZRotation(pi / 2, turn);

    // The origin moves to (1, 0, 0) and the quarter turn takes it to (0, 1, 0). In the other order
    // it would end at (1, 0, 0).
    VN_matrixMultiply(move, turn, product);
    expectVector(moved({0, 0, 0}, product), {0, 1, 0}, "move, then turn");
    Matrix over;
    VN_matrixCopy(turn, over);
    VN_matrixMultiply(move, over, over);
    expectMatrix(over, product, "over the second factor");
    VN_matrixMultiply(move, turn, move);
    expectMatrix(move, product, "over the first factor");
}

TEST(Matrix, RotationsGoFromAxisToAxis)
{
    const struct {
        void (*build)(float, float[4][4]);
        VN_Vector axis, from, to;
    } cases[] = {
        {VN_matrixXRotation, VN_xAxis, VN_yAxis, VN_zAxis},
        {VN_matrixYRotation, VN_yAxis, VN_zAxis, VN_xAxis},
        {VN_matrixZRotation, VN_zAxis, VN_xAxis, VN_yAxis},
    };
    for (const auto &c : cases) {
        Matrix m, about;
        c.build(pi / 2, m);
        expectVector(moved(c.from, m), c.to);
        VN_matrixAxisRotation(pi / 2, &c.axis, about);
        expectMatrix(about, m);
    }
}

TEST(Matrix, ScalingRotationTranslationInThatOrder)
{
    const VN_Vector s = {2, 3, 4}, r = {0.3f, -0.2f, 1.0f}, t = {5, 6, 7};
    Matrix steps, next, combined;
    VN_matrixScaling(&s, steps);
    VN_matrixXRotation(r.x, next);
    VN_matrixMultiply(steps, next, steps);
    VN_matrixYRotation(r.y, next);
    VN_matrixMultiply(steps, next, steps);
    VN_matrixZRotation(r.z, next);
    VN_matrixMultiply(steps, next, steps);
    VN_matrixTranslation(&t, next);
    VN_matrixMultiply(steps, next, steps);

    VN_matrixScalRotTrans(&s, &r, &t, combined);
    expectMatrix(combined, steps);

    VN_Vector scaling, angles = {}, translation;
    VN_matrixExtractTransformations(combined, &scaling, &angles, &translation);
    expectVector(scaling, s);
    expectVector(angles, r);
    expectVector(translation, t);

    // A mirror image can be split into several scalings and rotations. Whichever are found must give the same matrix.
    for (const VN_Vector mirrored : {VN_Vector{-2, 3, 4}, VN_Vector{2, -3, 4}, VN_Vector{-2, -3, -4}}) {
        // A scaling of (-2, 3, 4) equals one of (2, -3, 4) followed by a half turn about Z, so the
        // factors found are put together again and not compared with those given.
        VN_matrixScalRotTrans(&mirrored, &r, &t, combined);
        VN_matrixExtractTransformations(combined, &scaling, &angles, &translation);
        VN_matrixScalRotTrans(&scaling, &angles, &translation, steps);
        expectMatrix(steps, combined);
    }
}

TEST(Matrix, PointsAreMovedAndDirectionsNot)
{
    const VN_Vector way = {10, -20, 30};
    Matrix m;
    VN_matrixTranslation(&way, m);

    VN_Vector points[3] = {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}};
    VN_vectorMultiplyMatrix(points, m, points, 2);
    expectVector(points[0], {11, -18, 33});
    expectVector(points[1], {14, -15, 36});
    expectVector(points[2], {7, 8, 9}, "beyond the count");

    // With a fourth component of 0 the translation row adds nothing, so the direction comes back
    // exactly.
    VN_Hvector direction = {1, 2, 3, 0};
    VN_hvectorMultiplyMatrix(&direction, m, &direction, 1);
    EXPECT_TRUE(direction.x == 1 && direction.y == 2 && direction.z == 3);

    float corners[8][3];
    for (int i = 0; i < 8; ++i)
        std::ranges::copy(std::array{float(i), 10.0f * float(i), 100.0f}, corners[i]);
    VN_bboxMultiplyMatrix(corners, m, corners);
    for (int i = 0; i < 8; ++i) {
        EXPECT_EQ(corners[i][0], float(i) + way.x);
        EXPECT_EQ(corners[i][1], 10 * float(i) + way.y);
        EXPECT_EQ(corners[i][2], 100 + way.z);
    }
}

TEST(Matrix, InverseExchangesRowsAndRefusesSingular)
{
    // Needs a row exchange at the first column and at a later one.
    Matrix m = {{0, 2, 0, 0}, {1, 0, 0, 0}, {0, 0, 0, 1}, {3, 0, 4, 0}}, inverse, product;
    ASSERT_EQ(VN_matrixInverse(m, inverse), 1);
    VN_matrixMultiply(m, inverse, product);
    expectMatrix(product, VN_identite);
    ASSERT_EQ(VN_matrixInverse(m, m), 1);
    expectMatrix(m, inverse, "in place");

    const Matrix flat = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0, 0}, {5, 6, 7, 1}};
    EXPECT_EQ(VN_matrixInverse(flat, m), 0);
    // m still holds the inverse from the in-place call: a refused inversion leaves its output
    // alone.
    expectMatrix(m, inverse, "untouched");
    // On the same input this one differs: it also returns 0 but leaves the identity in the output.
    EXPECT_EQ(VN_matrixTransposeInverse(flat, m), 0);
    expectMatrix(m, VN_identite);
}

TEST(Matrix, NormalsStaySquareToTheirSurface)
{
    const VN_Vector s = {1, 5, 2}, r = {0.4f, 1.0f, -0.7f}, t = {9, 9, 9};
    Matrix m, forNormals;
    VN_matrixScalRotTrans(&s, &r, &t, m);
    ASSERT_EQ(VN_matrixTransposeInverse(m, forNormals), 1);

    // The edge (1, -1, 0) and the normal (1, 1, 0) start perpendicular. Under the scaling alone, m
    // would make them (1, -5, 0) and (1, 5, 0), with a product of -24. The transposed inverse
    // makes the normal (1, 0.2, 0), and 1 - 1 is 0. Taking b - a removes the translation.
    const VN_Vector a = moved({0, 0, 0}, m), b = moved({1, -1, 0}, m), n = moved({1, 1, 0}, forNormals);
    EXPECT_NEAR((b.x - a.x) * n.x + (b.y - a.y) * n.y + (b.z - a.z) * n.z, 0, 1e-5);
}

TEST(Matrix, RigidInverseInPlace)
{
    const VN_Vector s = {1, 1, 1}, r = {0.4f, 1.0f, -0.7f}, t = {1, 2, 3};
    Matrix m, inverse;
    VN_matrixScalRotTrans(&s, &r, &t, m);
    // With a scaling of 1 the matrix is rigid, so the general inverse can serve as reference. It
    // must be taken before the next call overwrites m.
    ASSERT_EQ(VN_matrixInverse(m, inverse), 1);
    VN_matrixOrthoNormalInverse(m, m);
    expectMatrix(m, inverse);
}

// All poses in steps of 30 degrees, including those with gimbal lock, where Y is turned by 90 degrees. The angles found
// may differ but must give the same rotation. If the former pose is known, the same angles must be found.
TEST(MatrixExtract, AnglesGiveTheSameRotation)
{
    const ContinuousRotation on(1);
    // Thirteen values per axis from -180 to 180 degrees make 2197 poses; y of -3 and 3 are the
    // locked ones.
    for (int x = -6; x <= 6; ++x)
        for (int y = -6; y <= 6; ++y)
            for (int z = -6; z <= 6; ++z) {
                const VN_Vector pose = {x * pi / 6, y * pi / 6, z * pi / 6};
                const std::string what =
                    std::to_string(x) + " " + std::to_string(y) + " " + std::to_string(z);
                Matrix m, again;
                VN_matrixXyzRotation(&pose, m);

                VN_Vector angles = {};
                VN_matrixExtractXyzRotation(m, &angles);
                VN_matrixXyzRotation(&angles, again);
                expectMatrix(again, m, what, 1e-4f);

                angles = pose;
                VN_matrixExtractXyzRotation(m, &angles);
                expectVector(angles, pose, what, 1e-3f);
            }
}

TEST(MatrixExtract, AHalfTurnFromTheStartIsPositive)
{
    for (const int on : {0, 1}) {
        const ContinuousRotation setting(on);
        const float halfTurns[3][4][4] = {{{1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, -1, 0}, {0, 0, 0, 1}},
                                          {{-1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, 0}, {0, 0, 0, 1}},
                                          {{-1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
        for (int axis = 0; axis < 3; ++axis) {
            // From 0, pi and -pi are equally near and give the same matrix. A half turn about Y
            // also equals half turns about X and Z together, so (pi, 0, pi) would be the same
            // rotation but is not accepted.
            VN_Vector angles = {};
            VN_matrixExtractXyzRotation(halfTurns[axis], &angles);
            expectVector(angles, {axis == 0 ? pi : 0, axis == 1 ? pi : 0, axis == 2 ? pi : 0});
        }
    }
}

// A model that turns through 90 degrees must not jump just before.
TEST(MatrixExtract, NearlyLockedAnglesKeepTheRotation)
{
    for (float beside : {0.1f, 0.01f, 0.001f, 0.0003f, 0.0001f, 0.00001f})
        for (int i = 0; i < 50; ++i) {
            const VN_Vector pose = {0.37f * i, (i % 2 ? 1 : -1) * (pi / 2 - beside), 0.71f * i};
            Matrix m, again;
            VN_matrixXyzRotation(&pose, m);
            VN_Vector angles = {};
            VN_matrixExtractXyzRotation(m, &angles);
            VN_matrixXyzRotation(&angles, again);
            // The elements that tell X and Z apart shrink with cos Y, which is about beside, so
            // rounding weighs more here and the tolerance is wider.
            expectMatrix(again, m, std::to_string(beside), 4e-4f);
        }
}

TEST(MatrixExtract, WholeTurnsStayOnlyWithContinuousRotation)
{
    // One whole turn more in X and two fewer in Z give the same matrix, so only the starting
    // angles can tell the extraction about them.
    const VN_Vector pose = {0.3f, -0.2f, 1.0f}, turned = {0.3f + 2 * pi, -0.2f, 1.0f - 4 * pi};
    Matrix m;
    VN_matrixXyzRotation(&pose, m);

    for (int on : {0, 1}) {
        const ContinuousRotation setting(on);
        VN_Vector angles = turned;
        VN_matrixExtractXyzRotation(m, &angles);
        expectVector(angles, on ? turned : pose);
    }
}

TEST(MatrixExtract, LockedAnglesShareTheChange)
{
    const ContinuousRotation on(1);
    const VN_Vector pose = {0.7f, pi / 2, 0.1f};
    Matrix m;
    VN_matrixXyzRotation(&pose, m);
    // With Y at 90 degrees the matrix fixes only X - Z, here 0.7 - 0.1 = 0.6. The former angles
    // have 0.5 - 0.1 = 0.4, so 0.2 is missing. X takes +0.1 and Z takes -0.1, which gives 0.6 and
    // 0.0.
    VN_Vector angles = {0.5f, 0, 0.1f};
    VN_matrixExtractXyzRotation(m, &angles);
    expectVector(angles, {0.6f, pi / 2, 0.0f}, "", 1e-3f);
}

TEST(MatrixExtract, YawPitchRoll)
{
    for (const VN_Vector &pose : {VN_Vector{0.4f, 2.5f, -2.0f}, VN_Vector{-1.2f, -0.3f, 0.9f},
                                  VN_Vector{pi / 2, 0, 2.2f}, VN_Vector{-pi / 2, 0, -2.2f}}) {
        Matrix roll, pitch, yaw, m;
        VN_matrixZRotation(pose.z, roll);
        VN_matrixXRotation(pose.x, pitch);
        VN_matrixYRotation(pose.y, yaw);
        // Roll about Z acts first, then pitch about X, then yaw about Y. The vector holds them as
        // z, x and y.
        VN_matrixMultiply(roll, pitch, m);
        VN_matrixMultiply(m, yaw, m);

        // No former pose goes in here. With a pitch of 90 degrees yaw and roll share one axis, and
        // the whole turn is expected in roll.
        VN_Vector out;
        VN_matrixExtractYawPitchRoll(m, &out);
        expectVector(out, pose, "", 1e-3f);
    }
}

// All have length 1, for example 0.2304 + 0.36 + 0.4096, because results are compared with them
// directly. Parallel and opposite pairs are included.
static const VN_Vector directions[] = {
    {1, 0, 0},  {-1, 0, 0},           {0, 1, 0},         {0, -1, 0},      {0, 0, 1},
    {0, 0, -1}, {0.48f, 0.6f, 0.64f}, {-0.6f, 0, -0.8f}, {0, 0.8f, -0.6f}};

TEST(MatrixAlign, TurnsAnyDirectionOntoTheAxis)
{
    const struct {
        void (*align)(const VN_Vector *, float[4][4]);
        VN_Vector axis;
    } cases[] = {{VN_matrixXAlign, VN_xAxis}, {VN_matrixYAlign, VN_yAxis}, {VN_matrixZAlign, VN_zAxis}};
    for (const auto &c : cases)
        for (const VN_Vector &v : directions) {
            Matrix m;
            c.align(&v, m);
            expectVector(moved(v, m), c.axis);
            expectRotation(m, "align");
        }
}

// Parallel axes, or a second axis of length 0, must not flatten the model.
TEST(MatrixAlign, FramesAreRotationsForEveryPair)
{
    for (const VN_Vector &main : directions)
        for (const VN_Vector &hint : directions)
            for (float size : {0.0f, 1.0f, 7.0f}) {
                const VN_Vector other = {hint.x * size, hint.y * size, hint.z * size};
                Matrix m;
                // main is met exactly, while other only shows the side for the second axis.
                // VN_matrixAlignYAxes takes the exact one as its second argument.
                ASSERT_EQ(VN_matrixAlignAxes(&main, &other, m), 1);
                expectRotation(m, "X first");
                expectVector(moved(VN_xAxis, m), main);
                ASSERT_EQ(VN_matrixAlignYAxes(&other, &main, m), 1);
                expectRotation(m, "Y first");
                expectVector(moved(VN_yAxis, m), main);
            }

    Matrix m;
    // The part along X is dropped from (1, 5, 0), and (0, 5, 0) brought to length 1 is the Y axis.
    const VN_Vector mostlyY = {1, 5, 0};
    ASSERT_EQ(VN_matrixAlignAxes(&VN_xAxis, &mostlyY, m), 1);
    expectMatrix(m, VN_identite, "Y on the side of y");

    m[0][0] = 8;
    EXPECT_EQ(VN_matrixAlignYAxes(&VN_xAxis, &VN_origin, m), 0);
    EXPECT_EQ(m[0][0], 8);
    // With a main axis of length 0 both return 0, but VN_matrixAlignYAxes keeps m and
    // VN_matrixAlignAxes writes to it.
    EXPECT_EQ(VN_matrixAlignAxes(&VN_origin, &VN_xAxis, m), 0);
    EXPECT_EQ(m[0][0], 1);
}

TEST(Matrix, SymmetryMirrors)
{
    const VN_Vector n = {0.6f, 0.8f, 0};
    Matrix m;
    VN_matrixSymmetry(&n, m);
    // This point is n plus 5 along z, and only the part along n changes its sign. The next point
    // is perpendicular to n, so it lies in the mirror plane and stays.
    expectVector(moved({0.6f, 0.8f, 5}, m), {-0.6f, -0.8f, 5});
    expectVector(moved({-0.8f, 0.6f, 0}, m), {-0.8f, 0.6f, 0});
}

TEST(Matrix, DumpShowsRows)
{
    char text[512] = {};
    FILE *file = fmemopen(text, sizeof text, "w");
    VN_matrixDump(file, VN_identite, "M");
    fclose(file);
    EXPECT_NE(strstr(text, "DUMP matrix: M\n| 1.000000 0.000000 0.000000 0.000000 |\n"), nullptr) << text;
}
