/*
 * Checks how interface colours are set up for a number of bit planes, turned into what the current
 * display type draws, and saved, kept in slots and loaded again. The masks, colour tables and
 * display type are globals, so TearDown resets the bit planes and the display type and then runs
 * VN_colorInit, before the screen goes. The last test covers the point colours, which remember the
 * class set last.
 */
#include <fstream>
#include <vector>

#include "core/model/graflist/colour.h"
#include "core/model/graflist/gprops.h"
#include "core/model/view.h"
#include "core/system/hardware.h"
#include "draw/colour_map.h"
#include "draw/colours.h"
#include "draw/interface_colours.h"
#include "tests/gl/screen.h"

struct InterfaceColours : Screen {
    void TearDown() override
    {
        VN_bitPlanes = 0;
        VN_currentDisplayType = VN_DISPLAY_WIRE;
        VN_colorInit();
        Screen::TearDown();
    }

    static std::vector<int> mapEntry(int index)
    {
        int16_t colour[3];
        gl::getmcolor(index, &colour[0], &colour[1], &colour[2]);
        return {colour[0], colour[1], colour[2]};
    }
};

// Clearing planes through one mask must not touch what was drawn through another.
TEST_F(InterfaceColours, ShareThePlanesWithoutOverlap)
{
    for (const int planes : {8, 12}) {
        SCOPED_TRACE(planes);
        VN_bitPlanes = planes;
        VN_colorInit();
        EXPECT_EQ(0, VN_select7WM & VN_unselectWM);
        EXPECT_EQ(VN_objectWM, VN_select7WM | VN_unselectWM);
        EXPECT_EQ(VN_color12, VN_color12 & VN_unselectWM);
        EXPECT_EQ(VN_colorNB, VN_colorLast - VN_colorFirst + 1);
        // With 8 planes the grid may share planes with the objects; with 12 it must have its own.
        EXPECT_TRUE(planes == 8 || !(VN_gridWM & VN_objectWM));
    }
}

TEST_F(InterfaceColours, ComeOutAsTheDisplayOfTheViewAsks)
{
    gl::cmode();
    gl::gconfig();
    // The last index picks the component: 222 should come back as blue for a selected object, 111
    // as red for VN_color4.
    VN_selectCol[1][2] = 222;
    VN_colorGet[3][0] = 111;
    const auto drawn = [](int displayType, int index) {
        VN_currentDisplayType = displayType;
        VN_winColour(index);
        return gl::getcolor();
    };
    EXPECT_EQ(77, drawn(VN_DISPLAY_WIRE, 77));
    EXPECT_EQ(0, drawn(VN_DISPLAY_ROTO_W, VN_viewField3));
    EXPECT_EQ(3, drawn(VN_DISPLAY_ROTO_SH, VN_color1));
    EXPECT_EQ(3, drawn(VN_DISPLAY_SHADE, 77)) << "stays as it was";

    openAnew();
    int16_t red, green, blue;
    VN_currentDisplayType = VN_DISPLAY_GHOST;
    VN_winColour(VN_color4 + VN_select2WM);
    gl::gRGBcolor(&red, &green, &blue);
    EXPECT_EQ(222, blue) << "selected";
    VN_winColour(VN_color4);
    gl::gRGBcolor(&red, &green, &blue);
    EXPECT_EQ(111, red) << "the user's colour";
}

TEST_F(InterfaceColours, ReturnFromAFile)
{
    const std::string path = testing::TempDir() + "colours.map";
    gl::mapcolor(496, 1, 2, 3);
    // drawmode chooses the planes whose map mapcolor and getmcolor work on, so entry 3 here
    // belongs to the pop-up planes.
    gl::drawmode(gl::PUPDRAW);
    gl::mapcolor(3, 4, 5, 6);
    gl::drawmode(gl::NORMALDRAW);
    ASSERT_EQ(1, VN_colorMapSave(path.c_str()));

    VN_colorMapStore(/*slot=*/1);
    gl::mapcolor(496, 0, 0, 0);
    VN_colorMapRestore(/*slot=*/1);
    EXPECT_EQ((std::vector<int>{1, 2, 3}), mapEntry(496));

    // The loaded map has to wait until a window exists and show up in the one opened next.
    gl::resetAll(); // without a window
    ASSERT_EQ(1, VN_colorMapLoad(path.c_str()));
    open(0, 0, 20, 20);
    EXPECT_EQ((std::vector<int>{1, 2, 3}), mapEntry(496));
    gl::drawmode(gl::PUPDRAW);
    EXPECT_EQ((std::vector<int>{4, 5, 6}), mapEntry(3));
}

TEST_F(InterfaceColours, StayWhenAFileIsDamaged)
{
    const std::string path = testing::TempDir() + "colours.map";
    gl::mapcolor(0, 9, 9, 9);
    ASSERT_EQ(1, VN_colorMapSave(path.c_str()));
    std::ifstream file(path, std::ios::binary);
    const std::string good{std::istreambuf_iterator<char>(file), {}};
    // A header of 512 bytes and 8 bytes for each of 501 colours, 4520 in all. The bytes changed
    // below lie in the header.
    ASSERT_EQ(512u + 501 * 8, good.size());
    // Differs from the 9 in the file, so a load that wrote entries before it found the damage
    // would show.
    gl::mapcolor(0, 7, 7, 7);

    std::string narrow = good, flat = good;
    narrow[7] = 3;
    flat[8] = 0, flat[9] = 2; // fewer rows than there are colours in the pop-up planes
    for (const std::string &bad : {narrow, flat, good.substr(0, good.size() - 1), std::string()}) {
        std::ofstream(path, std::ios::binary) << bad;
        testing::internal::CaptureStderr();
        EXPECT_EQ(0, VN_colorMapLoad(path.c_str()));
        EXPECT_NE("", testing::internal::GetCapturedStderr());
        EXPECT_EQ((std::vector<int>{7, 7, 7}), mapEntry(0));
    }
}

TEST(PointColours, AreSetOnceUntilTheClassChangesOrIsForced)
{
    static int16_t palette[501][3] = {};
    VN_GpropsGbl shared = VN_gpropsGblDef;
    shared.palette = palette;
    vn_pointColoursStart(&shared);

    EXPECT_EQ(VN_changePointColor(5, /*force=*/0), 1);
    EXPECT_EQ(VN_changePointColor(5, /*force=*/0), 0);
    EXPECT_EQ(VN_changePointColor(5, /*force=*/1), 1);
    EXPECT_EQ(VN_changePointColor(9 + 700, /*force=*/0),
              1); // beyond the palette: grey, and no read past the end of the array
    // shared ends with this test, so its address must not stay behind.
    vn_pointColoursStart(nullptr);
}
