#include <gtest/gtest.h>

#include <math.h>
#include <stdlib.h>

#include <memory>

#include "core/system/matrix.h"
#include "core/system/vector.h"
#include "core/tt/txt3d.h"

namespace
{

struct Free {
    void operator()(VN_Txt3d *txt) const { free(txt); }
};
using Texture = std::unique_ptr<VN_Txt3d, Free>;

VN_RGBA grey(float value)
{
    return {value, value, value, 1};
}

// Sets a colour ramp that returns nearly the value that was looked up.
void setGreys(VN_Txt3d *txt, float p1 = 0.25f, float p2 = 0.5f, float p3 = 0.75f)
{
    VN_ttSetColorMap(txt, grey(0), grey(0.25f), grey(0.5f), grey(0.75f), grey(1), p1, p2, p3);
}

float valueAt(const Texture &txt, VN_Vector point)
{
    VN_RGBA colour;
    VN_ttApplyTxt3d(txt.get(), &point.x, &colour);
    return colour.red;
}

} // namespace

// These values were computed independently: the pattern of a stored scene must stay the same.
TEST(SolidTexture, NoiseIsTheSameOnEveryMachine)
{
    VN_ttnInitNoise();
    EXPECT_NEAR(0.5313731, VN_ttnGetNoise(0, 0, 0), 1e-6);
    EXPECT_NEAR(0.6136107, VN_ttnGetNoise(0.3f, -1.7f, 12.25f), 1e-6);
    EXPECT_NEAR(0.4151234, VN_ttnGetNoise(-5000.125f, 333.3f, 0.01f), 1e-6);
    EXPECT_NEAR(0.5059743, VN_ttnGetNoise(1000, -2000.5f, 30000.75f), 1e-6);
}

TEST(SolidTexture, KindsShowTheirPatterns)
{
    const VN_Vector point = {0.3f, -1.75f, 12.25f};
    const Texture marble(VN_ttMakeMarble(2, 0.5f, 0.7f, 4, 1)), wood(VN_ttMakeWood(2, 0.5f, 0.7f, 1)),
        cloud(VN_ttMakeCloud(8, 1.5f));
    for (const Texture *txt : {&marble, &wood, &cloud})
        setGreys(txt->get());
    EXPECT_NEAR(0.7632958, valueAt(marble, point), 0.001);
    EXPECT_NEAR(0.6854413, valueAt(wood, point), 0.001);
    EXPECT_NEAR(0.6001733, valueAt(cloud, point), 0.001);

    // A shift of the texture's placement must shift the pattern by the same amount
    float shift[4][4];
    const VN_Vector offset = {-0.3f, 1.75f, -12.25f};
    VN_matrixTranslation(&offset, shift);
    VN_ttSetTform(cloud.get(), shift);
    EXPECT_NEAR(valueAt(cloud, {0.6f, -3.5f, 24.5f}), 0.6001733, 0.001);
}

TEST(SolidTexture, RampHoldsItsColoursAtTheirPositions)
{
    const Texture txt(VN_ttMakeCloud(1, 1));
    const struct {
        float p1, p2, p3;
        int entry;
        float value;
    } cases[] = {
        {0.25f, 0.5f, 0.75f, 255, 0.25f},  {0.25f, 0.5f, 0.75f, 1023, 1},
        {0.25f, 0.5f, 0.75f, 383, 0.375f},                           // halfway between two colours
        {0, 0.5f, 0.75f, 0, 0.25f},                                  // the first colour isn't used
        {0.25f, 0.5f, 1, 1023, 0.75f},                               // nor is the last one
        {0.5f, 0.5f, 0.75f, 510, 0.25f},                             // a hard edge between two colours
        {0.5f, 0.5f, 0.75f, 511, 0.5f},    {-3, 7, NAN, 1023, 0.5f}, // as in a damaged file
    };
    for (const auto &c : cases) {
        setGreys(txt.get(), c.p1, c.p2, c.p3);
        EXPECT_NEAR(c.value, txt->colorMap[c.entry].red, 0.002) << c.p1 << " entry " << c.entry;
    }
}

TEST(SolidTexture, DamagedValuesStayInTheRecord)
{
    for (int count : {-5, 0, 9, 1 << 30}) {
        const Texture txt(VN_ttMakeMarble(INFINITY, 1, 1, count, -1e30f));
        setGreys(txt.get());
        const float value = valueAt(txt, {NAN, 1e30f, -1e30f});
        EXPECT_GE(value, 0);
        EXPECT_LE(value, 1);
    }
}
