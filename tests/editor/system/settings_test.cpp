#include <gtest/gtest.h>
#include <stdlib.h>

#include "core/database/settings.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "editor/system/settings_dialogs.h"

namespace
{

struct WithoutScreen : testing::Test {
    void SetUp() override { VN_standaloneRenderer = 1; }
    void TearDown() override { VN_standaloneRenderer = 0; }
};
using Settings = WithoutScreen;

TEST_F(Settings, SwitchesOfTheEnvironmentCountWhenTheyAreEmptyToo)
{
    VN_glbManip.translateMode = 1;
    VN_manipulationInit();
    VN_animationInfoInit();
    EXPECT_TRUE(VN_glbManip.interactiveFcvUpdate && !VN_glbManip.oldJointRoll && !VN_glbAnim.envOptim);
    EXPECT_EQ(4, VN_glbManip.translateMode);

    setenv("VN_NO_INTERACTIVE_FCV_UPD", "", 1);
    setenv("VN_v3_7_ENVELOP_OPTIM", "0", 1);
    VN_manipulationInit();
    VN_animationInfoInit();
    EXPECT_TRUE(!VN_glbManip.interactiveFcvUpdate && VN_glbAnim.envOptim && !VN_glbAnim.envFirstJoint);
    unsetenv("VN_NO_INTERACTIVE_FCV_UPD");
    unsetenv("VN_v3_7_ENVELOP_OPTIM");
}

TEST_F(Settings, DuplicationFlagsCanBeResetAlone)
{
    VN_duplicationInfoInit(1);
    EXPECT_TRUE(VN_glbDuplic.txt2dGlbShr == 1 && VN_glbDuplic.connectionTo == 1 &&
                VN_glbDuplic.nbCopies == 10);

    VN_glbDuplic.txt2dGlbShr = 0;
    VN_glbDuplic.nbCopies = 3;
    VN_duplicationInfoInit(0);
    EXPECT_TRUE(VN_glbDuplic.txt2dGlbShr == 1 && VN_glbDuplic.nbCopies == 3);
    VN_duplicationInfoInit(1);
}

TEST_F(Settings, ACheckMarkChangesTheSettingBehindIt)
{
    VN_setPrefFlag(160, 5, 7);
    EXPECT_EQ(1, VN_glbManip.scalingMethod);
    VN_setPrefFlag(160, 5, 0);
    VN_setPrefFlag(160, 11, 1);
    EXPECT_EQ(1, VN_glbManip.modellingRelation);
    VN_setPrefFlag(160, 4, 1); // opens a dialog: nothing stands behind it
    VN_manipulationInit();

    VN_setShowFlag(150, 17, 1);
    VN_setShowFlag(150, 18, 1);
    VN_setShowFlag(150, 19, 1);
    EXPECT_TRUE(VN_shwTagUns == 1 && VN_shwConUns == 1 && VN_shwTxt == 0);
    VN_setShowFlag(150, 17, 0);
    VN_setShowFlag(150, 18, 0);
}

TEST_F(Settings, AChoiceInThePreferencesMenuTogglesItsSetting)
{
    const struct {
        int entry;
        const int32_t &setting;
    } entries[] = {{0, VN_hrchCpst},
                   {1, VN_glbManip.hierarchyManip},
                   {2, VN_glbManip.continuousRotation},
                   {3, VN_glbManip.interactiveUpdate},
                   {5, VN_glbManip.scalingMethod},
                   {8, VN_zoomONCursor},
                   {11, VN_glbManip.modellingRelation}};
    for (const auto &entry : entries) {
        const int32_t before = entry.setting;
        VN_Event event = {};
        event.code = entry.entry;
        VN_menuPreference(&event);
        EXPECT_EQ(!before, entry.setting) << entry.entry;
        VN_menuPreference(&event);
        EXPECT_EQ(before, entry.setting) << entry.entry;
    }
}

} // namespace
