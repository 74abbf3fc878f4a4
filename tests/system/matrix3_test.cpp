/*
 * Checks the 3 by 3 matrix functions by what their results must do: an inverse times its matrix
 * gives the identity, and a packed rotation comes back unchanged. Singular input, zero columns and
 * results written into an argument are covered as well.
 */
#include <gtest/gtest.h>

#include "core/system/vector.h"

using Matrix3 = float[3][3];

static void expectMatrix3(const Matrix3 &m, const Matrix3 &expected, const char *what = "")
{
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            EXPECT_NEAR(m[i][j], expected[i][j], 1e-5) << what << " [" << i << "][" << j << "]";
}

TEST(Matrix3, BothInversesUndoTheMatrix)
{
    const VN_Vector angles = {0.3f, -0.8f, 2.0f};
    Matrix3 rotation;
    VN_matrix3XyzRotation(&angles, rotation);
    // Both need care in an elimination. The permutation begins with a zero, and in the other
    // matrix, whose determinant is 1, the second row minus twice the first is 0 0 1, so rows must
    // be swapped.
    const Matrix3 permutation = {{0, 1, 0}, {0, 0, 1}, {1, 0, 0}}, skew = {{2, 1, 0}, {4, 2, 1}, {1, 0, 8}};

    const Matrix3 *const cases[] = {&rotation, &permutation, &skew};
    for (const Matrix3 *m : cases) {
        Matrix3 inverse, product;
        VN_matrix3Inverse(*m, inverse);
        VN_matrix3Multiply(*m, inverse, product);
        expectMatrix3(product, VN_matrix3ID, "elimination");

        VN_matrix3Copy(*m, inverse);
        VN_matrix3FastInverse(inverse, inverse);
        VN_matrix3Multiply(inverse, *m, inverse);
        expectMatrix3(inverse, VN_matrix3ID, "cofactors, in place");
    }
}

TEST(Matrix3, SingularSaysSoAndGivesNoInverse)
{
    Matrix3 left = {{7, 7, 7}}, copied = {{7, 7, 7}};
    testing::internal::CaptureStderr();
    VN_matrix3Inverse(VN_matrix3Null, left);
    VN_matrix3FastInverse(VN_matrix3Null, copied);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "ERROR: matrix3Inverse: Determinant Null.\n"
                                                      "ERROR: matrix3FastInverse: Determinant Null.\n");
    // The two differ on failure: the first leaves its target alone, the second overwrites it.
    EXPECT_EQ(left[0][0], 7);
    EXPECT_EQ(copied[0][0], 0);
}

TEST(Matrix3, TildeIsTheCrossProduct)
{
    Matrix3 m;
    // The matrix of v times w is the cross product of v and w: the first element is 2 * 6 - 3 * 5
    // = -3.
    VN_matrix3Tilde({1, 2, 3}, m);
    const float w[3] = {4, 5, 6}, expected[3] = {-3, 6, -3};
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(m[i][0] * w[0] + m[i][1] * w[1] + m[i][2] * w[2], expected[i]);
}

TEST(Matrix3, NoiseGoesAndTheRestStays)
{
    Matrix3 m = {{0.99995f, 0.00005f, 0.5f}, {-0.99995f, 0.9f, -0.9f}, {0, 1, -0.00005f}};
    // Values nearer to zero than the first limit become 0, those beyond the second become 1 or -1.
    // So 0.5 and 0.9 stay.
    VN_matrix3RotClean(m, 0.0001f, 0.9999f);
    expectMatrix3(m, {{1, 0, 0.5f}, {-1, 0.9f, -0.9f}, {0, 1, 0}});

    // The first column has length 5 and becomes 0.6, 0.8, 0. Columns are scaled but not made
    // perpendicular: the first and third still aren't.
    const Matrix3 columns = {{3, 0, 0}, {4, 0, 2}, {0, 0, 0}};
    Matrix3 scaled = {{9, 9, 9}, {9, 9, 9}, {9, 9, 9}};
    VN_matrix3Orthonormal(columns, scaled);
    expectMatrix3(scaled, {{0.6f, 9, 0}, {0.8f, 9, 1}, {0, 9, 0}}, "a zero column stays");
}

TEST(Matrix3, RotationSurvivesPackingAndTheLargerMatrix)
{
    const VN_Vector angles = {1.3f, 0.4f, -2.0f};
    Matrix3 m, again;
    VN_Vector u, v;
    float larger[4][4];
    VN_matrix3XyzRotation(&angles, m);
    // Two vectors are enough, as the third axis of a rotation is the cross product of the other
    // two.
    VN_matrix3RotPack(m, &u, &v);
    VN_matrix3RotUnpack(u, v, again);
    expectMatrix3(again, m, "packed");

    VN_matrix3Put(m, larger);
    EXPECT_EQ(larger[3][3], 1);
    EXPECT_EQ(larger[3][0] + larger[0][3], 0);
    VN_matrix3Get(larger, again);
    expectMatrix3(again, m, "put and got");
}
