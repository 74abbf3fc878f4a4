/*
 * Checks the matrix and vector helpers for camera space: inverting a transform, reporting one that
 * can't be inverted, and scaling a direction to unit length. The matrices come from the ordinary
 * matrix routines, and each result is compared with a known answer.
 */
#include "core/mrTrans/translation/camera_space.h"

namespace
{

TEST(CameraSpace, TransformsAreInvertedHoweverSmall)
{
    const VN_Vector angles = {0.3f, -1.2f, 2}, position = {2, 4, 6};
    for (const float size : {1.0f, 2.0f, 0.0001f}) {
        const VN_Vector scaling = {size, size, size * 3};
        float m[4][4], inverse[4][4], product[4][4];
        VN_matrixScalRotTrans(&scaling, &angles, &position, m);
        ASSERT_TRUE(vn_inverseTransform(m, inverse)) << size;
        VN_matrixMultiply(m, inverse, product);
        // The entries of the inverse grow as the size shrinks, and rounding errors grow with them,
        // so the tolerance is 1e-6 for size 2 but 0.02 for size 0.0001.
        for (int i = 0; i < 16; ++i)
            EXPECT_NEAR(VN_identite[i / 4][i % 4], product[i / 4][i % 4], 2e-6f / size) << size << " " << i;
    }
}

TEST(CameraSpace, FlatTransformsAreToldAndLeaveTheIdentity)
{
    const VN_Vector angles = {0.3f, -1.2f, 2}, turn = {1, 2, 3}, position = {2, 4, 6}, scaling = {5, 0, 3};
    float flat[4][4], turned[4][4], m[4][4], inverse[4][4];
    VN_matrixScalRotTrans(&scaling, &angles, &position, flat);
    VN_matrixXyzRotation(&turn, turned);
    VN_matrixMultiply(turned, flat, m); // no row is zero, yet it can't be inverted
    testing::internal::CaptureStderr();
    EXPECT_FALSE(vn_inverseTransform(m, inverse));
    EXPECT_EQ("mental ray: WARNING: cannot invert singular object transform matrix\n",
              testing::internal::GetCapturedStderr());
    // The output is filled on failure too, so callers don't read an uninitialized matrix.
    EXPECT_TRUE(VN_matrixEqual(VN_identite, inverse));
}

TEST(CameraSpace, NoDirectionLooksAlongZ)
{
    const struct {
        VN_Vector v, unit;
    } cases[] = {{{0, 0, 0}, {0, 0, 1}},
                 {{1e-10f, 0, 0}, {0, 0, 1}},
                 {{3, 0, 4}, {0.6f, 0, 0.8f}},
                 {{0, 1e-8f, 0}, {0, 1, 0}}};
    // A length of 1e-8 still gives a direction, while 1e-10 counts as none and becomes the z axis.
    for (const auto &test : cases) {
        const VN_Vector unit = vn_unitVector(test.v);
        EXPECT_NEAR(0, VN_vectorDistance(&test.unit, &unit), 1e-6f);
    }
}

} // namespace
