/*
 * Calls the setters that check values of textures and lights, and verifies what they accept,
 * correct or refuse. A result of 0 means that a value was taken, possibly after a correction,
 * while a refused crop or method keeps its old value. The crop tests write a picture file first,
 * because the limits of a crop window come from its size. The other tests build their records
 * directly.
 */
#include <gtest/gtest.h>

#include <math.h>
#include <stdio.h>

#include <string>

#include "core/anim/attribute_value.h"
#include "core/anim/fcurve_types.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/picture/dither.h"
#include "core/picture/picture.h"

enum { REFUSED = 4 }; // by the checked setters

// A texture with a picture of its own, of which the right part is left after cropping.
class Crops : public testing::Test
{
  protected:
    void TearDown() override { remove(path.c_str()); }

    // Writes a picture of this size and points the texture at it. The name stays owned by path.
    // Both ends of a window are inclusive, so 480 rows start uncropped as 0 to 479.
    void show(int width, int height)
    {
        VN_Picture picture = {};
        picture.width = int16_t(width);
        picture.height = int16_t(height);
        VN_pictureMakeGradation(&picture, 0, 0, 0, 9, 9, 9, 9, 9, 9, 9, 9, 9);
        ASSERT_EQ(1, VN_pictureWrite(path.c_str(), &picture, /*comment=*/nullptr));
        VN_pictureDispose(&picture);
        texture.fileName = path.data();
        texture.cropV[0] = 0;
        texture.cropV[1] = int16_t(height - 1);
    }

    std::string path = testing::TempDir() + "crops.pic";
    __VN_LclMap texture = {};
};

TEST_F(Crops, StayInThePicture)
{
    const struct {
        const char *what;
        // The ends are limited to the picture, sorted, and moved apart if equal: 700 and 10 become
        // 10 and 639. At the last column there is no room on the right, so the left end moves to
        // 638 instead. A picture one column wide can't be cropped, and cropping stays off when the
        // window covers everything.
        int width, u0, u1, expected0, expected1, on;
    } cases[] = {
        {"beyond the edge, in the wrong order", 640, 700, 10, 10, 639, 1},
        {"empty at the last column", 640, 639, 639, 638, 639, 1},
        {"empty", 640, 5, 5, 5, 6, 1},
        {"the whole picture", 640, 0, 639, 0, 639, 0},
        {"a column", 1, 7, 7, 0, 0, 0},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        show(c.width, 480);
        texture.cropU[0] = int16_t(c.u0);
        texture.cropU[1] = int16_t(c.u1);
        EXPECT_EQ(0, VN_validTxt2dCropU(&texture));
        EXPECT_EQ(c.expected0, texture.cropU[0]);
        EXPECT_EQ(c.expected1, texture.cropU[1]);
        EXPECT_EQ(c.on, texture.cropOn);
    }

    // Rows are stored from the top, while the values count from the bottom
    EXPECT_EQ(0, VN_validTxt2dCropV(&texture, 79, 0));
    EXPECT_EQ(400, texture.cropV[0]);
    // Value 0 means row 479, which is also the lower end. A window may not be empty, so the upper
    // end becomes 478.
    EXPECT_EQ(0, VN_validTxt2dCropV(&texture, 0, 0));
    EXPECT_EQ(478, texture.cropV[0]);

    // Without the file there is no size to check against, so the call is refused and the row
    // stays.
    remove(path.c_str());
    EXPECT_EQ(REFUSED, VN_validTxt2dCropV(&texture, 9, 0));
    EXPECT_EQ(478, texture.cropV[0]);
}

// A new texture has an empty crop window, which means the whole picture.
TEST_F(Crops, BeginWithTheWholePicture)
{
    const struct {
        // Setting one end fills in the other three from the picture of 256 by 200. The vertical
        // minimum 50 becomes the bottom row 199 - 50 = 149.
        int attribute, integer, set, left, right, top, bottom;
    } cases[] = {
        {VN_FCV_TEXTURE2D_CROP_U_MINIMUM, 0, 100, 100, 255, 0, 199},
        {VN_FCV_TEXTURE2D_CROP_U_MAXIMUM, 255, 100, 0, 100, 0, 199},
        {VN_FCV_TEXTURE2D_CROP_V_MINIMUM, 0, 50, 0, 255, 0, 149},
        {VN_FCV_TEXTURE2D_CROP_V_MAXIMUM, 199, 50, 0, 255, 149, 199},
    };
    show(256, 200);
    for (const auto &c : cases) {
        SCOPED_TRACE(c.attribute);
        texture.cropOn = 0;
        texture.cropU[0] = texture.cropU[1] = texture.cropV[0] = texture.cropV[1] = 0;
        VN_AttributeValue value = {};
        ASSERT_EQ(1, VN_text2dGetParam(c.attribute, &texture, nullptr, &value));
        EXPECT_EQ(c.integer, value.value.i);
        value.value.i = c.set;
        ASSERT_EQ(1, VN_text2dSetParam(c.attribute, &texture, &value));
        EXPECT_EQ(c.left, texture.cropU[0]);
        EXPECT_EQ(c.right, texture.cropU[1]);
        EXPECT_EQ(c.top, texture.cropV[0]);
        EXPECT_EQ(c.bottom, texture.cropV[1]);
        EXPECT_EQ(1, texture.cropOn);
        ASSERT_EQ(1, VN_text2dGetParam(c.attribute, &texture, nullptr, &value));
        EXPECT_EQ(c.set, value.value.i);
    }
}

TEST(Checks, AShaderKeepsATextureOutOfReflections)
{
    __VN_UDF shader = {};
    __VN_LclMap texture = {};
    texture.method = VN_T2D_UV;
    texture.shader = &shader;
    texture.diffuse = texture.refMap = 1;
    EXPECT_EQ(REFUSED, VN_validTxt2dMethod(&texture, VN_T2D_TRACED_REFLECTION));
    EXPECT_EQ(VN_T2D_UV, texture.method);
    EXPECT_EQ(0, VN_validTxt2dMethod(&texture, VN_T2D_SPHERICAL));

    texture.shader = nullptr;
    // With the shader gone the same method is accepted, and it switches the diffuse share off.
    EXPECT_EQ(0, VN_validTxt2dMethod(&texture, VN_T2D_TRACED_REFLECTION));
    EXPECT_EQ(0, texture.diffuse);
    EXPECT_EQ(1, texture.refMap); // the strength of the reflection
}

TEST(Checks, PositionsOfARampStayInOrder)
{
    __VN_Texture3D texture = {};
    texture.fct1 = 0.2f;
    texture.fct2 = 0.5f;
    texture.fct3 = 0.9f;
    // Each position is limited by its neighbours, and the outer ones by 0 and 1 as well: 0.95
    // stops at fct3, which is 0.9.
    VN_validTxt3dFct2(&texture, 0.95f);
    EXPECT_EQ(0.9f, texture.fct2);
    VN_validTxt3dFct1(&texture, 2);
    EXPECT_EQ(0.9f, texture.fct1);
    VN_validTxt3dFct3(&texture, 1.2f);
    EXPECT_EQ(1, texture.fct3);
    VN_validTxt3dFct1(&texture, -1);
    EXPECT_EQ(0, texture.fct1);
}

TEST(Checks, AreaLightsKeepShapeAndRadiusTogether)
{
    light *lamp = VN_lightAllocate(VN_LIGHT_POINT);
    EXPECT_EQ(REFUSED, VN_lightValidateAreaType(lamp)); // the light has no area yet
    lamp->area = 1;
    EXPECT_EQ(0, VN_lightValidateAreaLight(lamp));
    EXPECT_EQ(VN_AREA_RECTANGLE, lamp->areaType);

    // The x scale serves as the radius: a sphere keeps it in areaShape[0], a disk in areaShape[3],
    // behind its axis.
    lamp->areaScaling.x = 7;
    lamp->areaType = VN_AREA_SPHERE;
    EXPECT_EQ(0, VN_lightValidateAreaType(lamp));
    EXPECT_EQ(7, lamp->areaShape[0]);
    lamp->areaScaling.x = 9;
    lamp->areaType = VN_AREA_DISK;
    EXPECT_EQ(0, VN_lightValidateAreaScaling(lamp));
    EXPECT_EQ(9, lamp->areaShape[3]);
    lamp->areaType = 12;
    EXPECT_EQ(REFUSED, VN_lightValidateAreaScaling(lamp));

    lamp->type = VN_LIGHT_INFINITE;
    EXPECT_EQ(REFUSED, VN_lightValidateAreaLight(lamp));
    EXPECT_EQ(REFUSED, VN_validLightShadowType(lamp, VN_SHADOW_MAP)); // only spot lights can have shadow maps
    EXPECT_EQ(VN_SHADOW_NONE, lamp->shadowType);
    EXPECT_EQ(REFUSED, VN_lightSunValidateDateTime(lamp));
    VN_lightDispose(lamp);

    light *sun = VN_lightAllocate(VN_LIGHT_SUN);
    // Checking the date also places the sun, at distance 20 from the origin.
    EXPECT_EQ(0, VN_lightSunValidateDateTime(sun));
    EXPECT_NEAR(20, hypotf(sun->position.x, hypotf(sun->position.y, sun->position.z)), 0.001);
    VN_lightDispose(sun);
}
