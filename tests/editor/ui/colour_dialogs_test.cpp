/*
 * Runs the atmosphere and colour dialogs with scripted users and compares the settings behind them
 * afterwards. A script goes into user.dialogs first; the call of the dialog then plays it up to
 * its Ok or Cancel. The atmosphere tests read their results from the global VN_defaultControl, the
 * last test reads them from the colour map of the screen.
 */
#include <gtest/gtest.h>

#include <utility>

#include "core/matter/matter_start.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/colour.h"
#include "dialogs/ambience.h"
#include "dialogs/depth_fading.h"
#include "dialogs/desktop_colours.h"
#include "dialogs/layered_fog.h"
#include "draw/interface_colours.h"
#include "editor/render/atmosphere_dialogs.h"
#include "editor/system/settings_dialogs.h"
#include "platform/gl/gl.h"
#include "tests/editor/dialog_user.h"

using User = DialogUser;

struct ColourDialog {
    void (*run)();
    int red, green, model, ok, cancel;
    float *colour[3];
};

// The dialogs number their items differently, so each passes its own Item enumeration. The
// pointers lead into VN_defaultControl and let a test set and read the colour itself.
template <class Item>
static ColourDialog colourDialog(void (*run)(), float &red, float &green, float &blue)
{
    return {run, Item::RED, Item::GREEN, Item::COLOUR_MODEL, Item::OK, Item::CANCEL, {&red, &green, &blue}};
}

static std::vector<ColourDialog> colourDialogs()
{
    VN_RenControl &c = VN_defaultControl;
    return {colourDialog<dialogs::depth_fading::Item>(vn_dialogFading, c.fade.fdred, c.fade.fdgreen,
                                                      c.fade.fdblue),
            colourDialog<dialogs::layered_fog::Item>(vn_dialogFog, c.fog.fored, c.fog.fogreen, c.fog.foblue),
            colourDialog<dialogs::ambience::Item>(vn_dialogAmbiance, c.ambiencr, c.ambiencg, c.ambiencb)};
}

TEST(AtmosphereDialogs, KeepAColourInEachModelAndRestoreItWhenCancelled)
{
    VN_matterInit();
    for (const ColourDialog &dialog : colourDialogs()) {
        const auto &[red, green, blue] = dialog.colour;
        PresentUser user;
        *red = 1, *green = .5f, *blue = .25f;
        // Switches through HLS and HSV back to RGB, and changes the green.
        user.dialogs = {
            {{dialog.model}, {dialog.model}, {dialog.model}, User::typed(dialog.green, ".75"), {dialog.ok}}};
        dialog.run();
        // The colour has been converted between models, so it is compared with a tolerance. After
        // Cancel, below, it must be exactly the former number.
        EXPECT_NEAR(*red, 1, 1e-5);
        EXPECT_NEAR(*green, .75, 1e-5);
        EXPECT_NEAR(*blue, .25, 1e-5);
        EXPECT_EQ(user.seen[1][dialog.model], "HLS");

        user.dialogs = {{User::typed(dialog.red, "0"), {dialog.cancel}}};
        dialog.run();
        EXPECT_EQ(*red, 1);
    }
}

TEST(AtmosphereDialogs, DistancesStayAsExactAsTheyWere)
{
    using enum dialogs::layered_fog::Item;
    VN_matterInit();
    PresentUser user;
    VN_Fog &fog = VN_defaultControl.fog;
    fog.fostrt = 12.34567f;
    // Only the end is typed. The start must come back bit for bit, not as a number read again from
    // its field.
    user.dialogs = {{{ACTIVE}, User::typed(END, "77"), {OK}}};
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
    using enum dialogs::desktop_colours::Item;
    const std::string resources = built("rsrc");
    // VN_resdir only borrows the characters of resources, so it is put back before that string is
    // destroyed.
    char *const formerDirectory = std::exchange(VN_resdir, const_cast<char *>(resources.c_str()));
    PresentUser user;
    // The third user colour is at VN_colorFirst + 2 in the colour map and in row 2 of VN_colorGet.
    const int title = VN_windowTitle, former = greenOf(title), users = VN_colorFirst + 2;
    user.dialogs = {
        {{WINDOW_TITLE}, User::typed(GREEN, "1"), {THIRD_USER_COLOUR}, User::typed(GREEN, ".5"), {OK}}};
    vn_dialogBackgroundColor();
    EXPECT_EQ(greenOf(title), 255);
    // .5 * 255 = 127.5 is rounded up.
    EXPECT_EQ(greenOf(users), 128);
    EXPECT_EQ(VN_colorGet[2][1], 128);

    // Cancel returns to the colours at the opening of this dialog, thus to the 255 accepted above
    // and not to the default.
    user.dialogs = {{{WINDOW_TITLE}, User::typed(GREEN, "0"), {DEFAULT}, {CANCEL}}};
    vn_dialogBackgroundColor();
    EXPECT_EQ(greenOf(title), 255) << "cancelled, also the default colours";
    EXPECT_EQ(greenOf(users), 128);

    user.dialogs = {{{WINDOW_TITLE}, {DEFAULT}, {OK}}};
    vn_dialogBackgroundColor();
    EXPECT_EQ(greenOf(title), former);
    VN_resdir = formerDirectory;
}
