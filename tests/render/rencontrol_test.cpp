/*
 * Feeds values to the VN_validRenControl functions and checks what they answer and what they leave
 * in the control. Some values are refused, some are pulled into range, and some change other
 * settings as well, such as the height that follows the width. The functions find the camera
 * through the global VN_procData, so the fixture puts its own camera there for the length of a
 * test.
 */
#include <gtest/gtest.h>

#include <stdlib.h>

#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/system/thread.h"

namespace
{

constexpr int REFUSED = 4; // the answer to a value that isn't possible now

// The settings of a new scene and its camera, with an aspect of 4 to 3
class RenderSettings : public testing::Test
{
  protected:
    void SetUp() override
    {
        // The fade, the fog and the tracer have initialisers of their own and are set up
        // separately.
        VN_renControlInit(&control);
        VN_fadeInit(&control.fade);
        VN_fogInit(&control.fog);
        VN_mentalRayInit(&control.tracer);
        VN_resetCamera(&camera, VN_CAMERA_PERSPECTIVE);
        camera.aspect = 4.0f / 3;
        VN_procData->camera = &camera;
    }
    void TearDown() override
    {
        // The camera is a member of the fixture, so the global pointer must not outlive it.
        VN_procData->camera = nullptr;
        for (char *text : {control.rleprefx, control.prescrpt, control.pstscrpt, control.tracer.mroutnam})
            free(text);
    }

    // Zeroed so that text pointers which no call sets are null, which free accepts.
    VN_RenControl control = {};
    VN_Camera camera = {};
};

} // namespace

TEST_F(RenderSettings, HeightFollowsWidthAspectAndPixels)
{
    const struct {
        int width, fields;
        float ratio;
        int height;
    } cases[] = {
        {500, 0, 1, 375},    {500, 1, 1, 374}, // both fields get the same number of lines
        {720, 0, 0.9f, 486}, {-5, 0, 1, 1},    {1, 1, 1, 2}, {500, 0, 0, 1},
    };
    for (const auto &c : cases) {
        // Fields and ratio come first, since the check of the height follows the call for the
        // width.
        VN_validRenControlOnFields(&control, c.fields);
        VN_validRenControlRatio(&control, c.ratio);
        EXPECT_EQ(0, VN_validRenControlXRes(&control, c.width));
        EXPECT_EQ(c.height, control.yres) << c.width << " wide";
    }

    // With the automatic height off, a height of its own is accepted and stays.
    EXPECT_EQ(0, VN_validRenControlAutoY(&control, 0));
    EXPECT_EQ(0, VN_validRenControlYRes(&control, 77));
    EXPECT_EQ(77, control.yres);
}

TEST_F(RenderSettings, HeightWaitsForACamera)
{
    VN_procData->camera = nullptr;
    EXPECT_EQ(REFUSED, VN_validRenControlYRes(&control, 77));
    EXPECT_EQ(424, control.yres);
    EXPECT_EQ(REFUSED, VN_validRenControlXRes(&control, 600));
    EXPECT_EQ(600, control.xres); // it is stored nevertheless
    EXPECT_EQ(424, control.yres);
}

TEST_F(RenderSettings, HardwareHasAnAntialiasingOfItsOwn)
{
    // Changing the output also replaces the antialiasing with one that the new output can do; a
    // refused request leaves it alone.
    VN_validRenControlOutput(&control, VN_RENDER_DEPTH_CUE);
    EXPECT_EQ(VN_ANTIALIAS_HARDWARE, control.antalias);
    EXPECT_EQ(REFUSED, VN_validRenControlAAlias(&control, VN_ANTIALIAS_ADAPTIVE));
    EXPECT_EQ(VN_ANTIALIAS_HARDWARE, control.antalias);

    VN_validRenControlOutput(&control, VN_RENDER_BUILT_IN);
    EXPECT_EQ(VN_ANTIALIAS_FIXED, control.antalias);
    EXPECT_EQ(REFUSED, VN_validRenControlAAlias(&control, VN_ANTIALIAS_HARDWARE));
    EXPECT_EQ(0, VN_validRenControlAAlias(&control, VN_ANTIALIAS_ADAPTIVE));
    EXPECT_EQ(VN_ANTIALIAS_ADAPTIVE, control.antalias);
}

TEST_F(RenderSettings, ValuesStayInTheirRanges)
{
    // Cut to 16 bits, 1 << 16 would be 0, so the check has to come before any narrowing.
    for (const int unknown : {-1, VN_RENDER_TRACER + 1, 1 << 16}) // scene files have no word for these
        EXPECT_EQ(REFUSED, VN_validRenControlOutput(&control, unknown));
    EXPECT_EQ(VN_RENDER_BUILT_IN, control.output);

    // Sampling is pulled into the range from 2 to 5, whereas an impossible first field is refused.
    VN_validRenControlSampling(&control, 1);
    EXPECT_EQ(2, control.sampling);
    VN_validRenControlSampling(&control, 9);
    EXPECT_EQ(5, control.sampling);
    EXPECT_EQ(REFUSED, VN_validRenControlFirstField(&control, 2));

    control.lftsfo = 0.25f;
    control.rgtsfo = 0.1f;
    VN_validRenControlSfoRes(&control, 1);
    // The two shares are taken off the width: 500 * (1 - 0.25 - 0.1) is 325.
    EXPECT_EQ(325, control.sfoxres);

    // Textures as a whole stay on as long as either the 2D or the 3D ones are on.
    control.do2dtxt = 0;
    VN_validRenControlDoTxt(&control);
    EXPECT_EQ(1, control.dotxt);
    control.do3dtxt = 0;
    VN_validRenControlDoTxt(&control);
    EXPECT_EQ(0, control.dotxt);
}
