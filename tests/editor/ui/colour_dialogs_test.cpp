#include <gtest/gtest.h>

#include <utility>

#include "core/matter/matter_start.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/colour.h"
#include "editor/render/atmosphere_dialogs.h"
#include "editor/system/settings_dialogs.h"
#include "platform/gl/gl.h"
#include "tests/editor/dialog_user.h"

using User = DialogUser;

// Items of a dialog: its first colour component, the model's button, OK and Cancel
struct ColourDialog {
    void (*run)();
    int first, model, ok, cancel;
    float *colour[3];
};

static std::vector<ColourDialog> dialogs()
{
    VN_RenControl &control = VN_defaultControl;
    return {
        {vn_dialogFading, 14, 11, 34, 33, {&control.fade.fdred, &control.fade.fdgreen, &control.fade.fdblue}},
        {vn_dialogFog, 17, 14, 30, 29, {&control.fog.fored, &control.fog.fogreen, &control.fog.foblue}},
        {vn_dialogAmbiance, 6, 18, 4, 5, {&control.ambiencr, &control.ambiencg, &control.ambiencb}}};
}

TEST(AtmosphereDialogs, KeepAColourInEachModelAndTakeItBack)
{
    VN_matterInit();
    for (const ColourDialog &dialog : dialogs()) {
        const auto &[red, green, blue] = dialog.colour;
        PresentUser user;
        *red = 1, *green = .5f, *blue = .25f;
        // Through HLS, HSV and RGB again; the green becomes another
        user.dialogs = {{{dialog.model},
                         {dialog.model},
                         {dialog.model},
                         User::typed(dialog.first + 4, ".75"),
                         {dialog.ok}}};
        if (dialog.first == 6)
            user.dialogs = {
                {{dialog.model}, {dialog.model}, {dialog.model}, User::typed(9, ".75"), {dialog.ok}}};
        dialog.run();
        EXPECT_NEAR(*red, 1, 1e-5);
        EXPECT_NEAR(*green, .75, 1e-5);
        EXPECT_NEAR(*blue, .25, 1e-5);
        EXPECT_EQ(user.seen[1][dialog.model], "HLS");

        user.dialogs = {{User::typed(dialog.first, "0"), {dialog.cancel}}};
        dialog.run();
        EXPECT_EQ(*red, 1);
    }
}

TEST(AtmosphereDialogs, DistancesStayAsExactAsTheyWere)
{
    VN_matterInit();
    PresentUser user;
    VN_Fog &fog = VN_defaultControl.fog;
    fog.fostrt = 12.34567f;
    user.dialogs = {{{1}, User::typed(5, "77"), {30}}};
    vn_dialogFog();
    EXPECT_EQ(fog.fostrt, 12.34567f);
    EXPECT_EQ(fog.fostop, 77);
    EXPECT_EQ(fog.fogactiv, 1);
}

static int greenOf(int index)
{
    short red, green, blue;
    gl::getmcolor(index, &red, &green, &blue);
    return green;
}

TEST(DesktopColours, ChangeAtOnceAndComeBack)
{
    const std::string resources = built("rsrc");
    char *const formerDirectory = std::exchange(VN_resdir, const_cast<char *>(resources.c_str()));
    PresentUser user;
    const int title = VN_windowTitle, former = greenOf(title), users = VN_colorFirst + 2;
    user.dialogs = {{{18}, User::typed(9, "1"), {40}, User::typed(9, ".5"), {1}}};
    vn_dialogBackgroundColor();
    EXPECT_EQ(greenOf(title), 255);
    EXPECT_EQ(greenOf(users), 128);
    EXPECT_EQ(VN_colorGet[2][1], 128);

    user.dialogs = {{{18}, User::typed(9, "0"), {5}, {2}}};
    vn_dialogBackgroundColor();
    EXPECT_EQ(greenOf(title), 255) << "cancelled, also the default colours";
    EXPECT_EQ(greenOf(users), 128);

    user.dialogs = {{{18}, {5}, {1}}};
    vn_dialogBackgroundColor();
    EXPECT_EQ(greenOf(title), former);
    VN_resdir = formerDirectory;
}
