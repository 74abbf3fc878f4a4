/*
 * Moves, turns and shapes a spot light, and checks the points that result. The light stands at (5,
 * 0, 0) and looks along -X at (2, 0, 0), so that its own axes differ from those of the world.
 * Which axes a move uses is set in the global VN_glbManip, which the fixture saves and puts back.
 */
#include <gtest/gtest.h>

#include <math.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/database/settings.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/model_types.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"

namespace
{

class LightPlacement : public testing::Test
{
  protected:
    void SetUp() override
    {
        spot->position = {5, 0, 0};
        spot->interest = {2, 0, 0};
    }
    void TearDown() override
    {
        VN_glbManip = former;
        VN_lightDispose(spot);
    }

    static void expectNear(VN_Vector expected, VN_Vector actual)
    {
        EXPECT_LT(length(expected - actual), 1e-5) << actual.x << " " << actual.y << " " << actual.z;
    }

    light *spot = VN_lightAllocate(VN_LIGHT_SPOT);
    // Initialised with the fixture, before a test changes the global modes.
    VN_Manipulation former = VN_glbManip;
};

TEST_F(LightPlacement, MovesAndTurnsInItsOwnAxesOrTheWorlds)
{
    const VN_Vector back = {0, 0, 1}, aboutY = {0, float(M_PI_2), 0}, aboutZ = {0, 0, float(M_PI_2)};
    VN_glbManip.translateMode = VN_glbManip.rotateMode = VN_MANIP_LCL;
    // The light's own Z axis points from the interest to the light, so one unit back leads from x
    // = 5 to 6.
    VN_addLigTrans(spot, &back);
    expectNear({6, 0, 0}, spot->position); // moved away from its interest
    vn_addLigRot(spot, &aboutZ);
    expectNear({2, 0, 0}, spot->interest); // turned about its line of sight

    VN_glbManip.translateMode = VN_glbManip.rotateMode = VN_MANIP_GBL;
    VN_addLitTrans(spot, &back);
    expectNear({2, 0, 1}, spot->interest);
    spot->interest = {2, 0, 0};
    // The interest is 4 units along -X from the light, and a quarter turn about Y brings that to
    // +Z.
    vn_addLigRot(spot, &aboutY);
    expectNear({6, 0, 4}, spot->interest);
    expectNear({6, 0, 0}, spot->position);
}

TEST_F(LightPlacement, TakesItsAreaAlong)
{
    const auto corner = [this](int i) {
        const float *c = spot->areaShape + 3 * i;
        return VN_Vector{c[0], c[1], c[2]};
    };
    spot->area = 1;
    spot->areaScaling = {1, 2, 1};
    EXPECT_EQ(0, VN_lightValidateAreaLight(spot)); // the default shape is a rectangle
    expectNear({4, -2, 0}, corner(0));
    expectNear({6, 2, 0}, corner(2));

    spot->areaRelative = 1; // the area now faces the interest
    EXPECT_EQ(0, VN_lightValidateAreaScaling(spot));
    // The width, which ran along X, now runs along Z.
    expectNear({5, -2, 1}, corner(0));
    expectNear({5, 2, -1}, corner(2));

    spot->areaType = VN_AREA_DISK;
    EXPECT_EQ(0, VN_lightValidateAreaType(spot));
    expectNear({-1, 0, 0}, corner(0)); // the axis of the disk
    EXPECT_EQ(1, spot->areaShape[3]);
}

} // namespace
