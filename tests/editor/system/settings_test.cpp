/*
 * Checks the start values of the global settings for manipulation, animation and duplication, and
 * the switches for the shown parts of a scene. The settings are plain globals, so each test calls
 * their init functions or setters, looks at the fields and then puts back what it changed.
 */
#include <gtest/gtest.h>
#include <stdlib.h>

#include "core/database/settings.h"
#include "core/database/shown_parts.h"
#include "core/model/current_scene.h"
#include "core/model/model_types.h"
#include "core/system/process.h"

namespace
{

struct WithoutScreen : testing::Test {
    void SetUp() override { VN_standaloneRenderer = 1; }
    void TearDown() override { VN_standaloneRenderer = 0; }
};
using Settings = WithoutScreen;

TEST_F(Settings, SwitchesOfTheEnvironmentCountWhenTheyAreEmptyToo)
{
    // Another mode than the start value, so that the check below proves that the init function
    // sets it.
    VN_glbManip.translateMode = VN_MANIP_GBL;
    VN_manipulationInit();
    VN_animationInfoInit();
    EXPECT_TRUE(VN_glbManip.interactiveFcvUpdate && !VN_glbManip.oldJointRoll && !VN_glbAnim.envOptim);
    EXPECT_EQ(VN_MANIP_DRG, VN_glbManip.translateMode);

    setenv("VN_NO_INTERACTIVE_FCV_UPD", "", 1);
    // The variable counts as set whatever it contains, so even "0" turns the switch on.
    setenv("VN_v3_7_ENVELOP_OPTIM", "0", 1);
    VN_manipulationInit();
    VN_animationInfoInit();
    EXPECT_TRUE(!VN_glbManip.interactiveFcvUpdate && VN_glbAnim.envOptim && !VN_glbAnim.envFirstJoint);
    unsetenv("VN_NO_INTERACTIVE_FCV_UPD");
    unsetenv("VN_v3_7_ENVELOP_OPTIM");
}

TEST_F(Settings, DuplicationFlagsCanBeResetAlone)
{
    VN_duplicationInfoInit(/*full=*/1);
    EXPECT_TRUE(VN_glbDuplic.txt2dGlbShr == 1 && VN_glbDuplic.connectionTo == 1 &&
                VN_glbDuplic.nbCopies == 10);

    VN_glbDuplic.txt2dGlbShr = 0;
    VN_glbDuplic.nbCopies = 3;
    VN_duplicationInfoInit(/*full=*/0);
    // Without 'full' the flag goes back to 1, but the number of copies stays 3 instead of becoming
    // 10.
    EXPECT_TRUE(VN_glbDuplic.txt2dGlbShr == 1 && VN_glbDuplic.nbCopies == 3);
    VN_duplicationInfoInit(/*full=*/1);
}

// Each scene has its own switch for nulls, which follows the setting.
TEST_F(Settings, PartsOfTheSceneAreShownByTheirNumbers)
{
    vn_setPartShown(VN_SHOWN_UNSELECTED_CONES, 1);
    vn_setPartShown(VN_SHOWN_NULLS, 0);
    EXPECT_TRUE(VN_shwConUns == 1 && VN_shwNul == 0 && !vn_isShown(VN_SHOWN_NULLS));
    // Without a current scene only the global switches can be checked.
    if (const VN_GrafList *list = vn_currentGrafList()) {
        EXPECT_EQ(0, list->nullDisplay);
    }
    vn_setPartShown(VN_SHOWN_UNSELECTED_CONES, 0);
    vn_setPartShown(VN_SHOWN_NULLS, 1);
}

} // namespace
