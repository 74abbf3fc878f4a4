/*
 * Checks how a page description becomes a canvas with zones, groups, controls and menus, and how a
 * point is traced back to a control. Each test hands text to read(), which passes it through a
 * temporary file to VN_canvasRead(). The layout depends on global spacings and screen sizes, so
 * SetUp() fixes the spacings before a page is read and TearDown() puts the screen values back for
 * the next test.
 */
#include <gtest/gtest.h>

#include <stdio.h>
#include <stdlib.h>
#include <string>
#include <unistd.h>

#include "core/dialog/dialog.h"
#include "core/dialog/menu.h"
#include "core/system/hardware.h"
#include "draw/interface_colours.h"
#include "editor/ui/canvas.h"
#include "editor/ui/menu.h"
#include "tests/editor/module_pages.h"

namespace
{

// A page with one group in the left panel and two in the right one
const char *const page = "# A remark\n"
                         "2 0\nActor\n128 998 1151 1023\n0\nunused\n"
                         "0 81 127 1000\n1\n"
                         "240 0 1\n150 4\n%Show\n9150\n1\n2\n3\nPoints\n3\nLines\n"
                         "1152 81 1279 1000\n2\n"
                         "3 1 3\n0 2\nMove-X\n1 2\nMove-Y\n2 2\nMove-Z\n"
                         "10 1 1\n0 0 Single\n"
                         "128 81 1151 997\n128 0 1151 78\n0\n";

struct Page : testing::Test {
    void SetUp() override
    {
        // The process id keeps test programs that run at the same time from overwriting each
        // other's page.
        snprintf(path, sizeof path, "/tmp/canvas_test.%d", getpid());
        VN_baseline = 16;
        VN_margin = 20;
        vn_zonGrpHoff = 4, vn_zonGrpVoff = 6, vn_grpCtrHoff = 3, vn_grpCtrVoff = 2;
        vn_tPFamillyW = 110, vn_tPFamillyH = 24, vn_sFFamillyW = 110, vn_sFFamillyH = 40;
    }
    void TearDown() override
    {
        VN_screenRes = 0;
        VN_xmaxscreen = 1279, VN_ymaxscreen = 1023;
        VN_activeCanvas = nullptr;
        unlink(path);
    }
    VN_Canvas *read(const char *text)
    {
        // Mode "w" empties the file, so a test can read several pages in turn. It must be closed
        // before the canvas is read, or the text could still be in the buffer.
        FILE *file = fopen(path, "w");
        fputs(text, file);
        fclose(file);
        return kept(VN_canvasRead(path, /*verbose=*/1, /*lists=*/nullptr, /*listCount=*/0, /*module=*/2));
    }
    char path[40];
};

TEST_F(Page, HasItsGroupsBelowEachOtherInTheirPanels)
{
    const VN_Canvas *canvas = read(page);
    EXPECT_EQ(2, canvas->number);
    EXPECT_STREQ("Actor", canvas->name);
    EXPECT_EQ(997, canvas->viewArea.ymax);
    EXPECT_EQ(78, canvas->statusZone.ymax);
    ASSERT_EQ(1, canvas->groupCount1);
    EXPECT_STREQ("Show", canvas->groups1[0].controls[0].label);
    EXPECT_STREQ("Lines", canvas->groups1[0].controls[0].menu->entries[1].label);

    ASSERT_EQ(2, canvas->groupCount2);
    const VN_Group &move = canvas->groups2[0], &single = canvas->groups2[1];
    // The panel ends at 1000 and vn_zonGrpVoff is 6, so the first group's upper edge is at 994.
    // Three controls of height 40, each with a gap of 2, and a last gap of 2 make it 128 high. Its
    // lower edge is thus at 866, and the next group starts at 860.
    EXPECT_EQ(1000 - 6, move.y2);
    EXPECT_EQ(3 * (2 + 40) + 2, move.y2 - move.y1);
    EXPECT_EQ(move.y1 - 6, single.y2);
    EXPECT_EQ(move.x2 - 3, move.controls[1].x2) << "at the edge of the screen";
    EXPECT_STREQ("Single", single.controls[0].label);
}

TEST_F(Page, IsFittedToASmallScreen)
{
    VN_screenRes = 1;
    VN_xmaxscreen = 1023, VN_ymaxscreen = 767;
    const VN_Canvas *canvas = read(page);
    // The page is laid out for 1280 x 1024, so heights shrink by 768 / 1024 = 0.75 and widths by
    // 1024 / 1280 = 0.8. This gives 748 for the title and 921 + 1 = 922 for the panel.
    EXPECT_EQ(int(998 * 0.75), canvas->titleZone.ymin);
    EXPECT_EQ(int(1152 * 0.8) + 1, canvas->panelZone2.xmin);
}

// Modes and settings can mark entries before the panel exists. Marks for other modules are kept until theirs is read.
TEST_F(Page, HasTheMarksThatWereSetBeforeIt)
{
    VN_menuStateSet(/*module=*/2, /*group=*/240, /*menuId=*/9150, /*entry=*/1, VN_MARK_CHECKED,
                    /*state=*/1);
    VN_menuStateSet(/*module=*/3, /*group=*/240, /*menuId=*/9150, /*entry=*/0, VN_MARK_CHECKED,
                    /*state=*/1);
    EXPECT_EQ(1, VN_menuStateGet(/*module=*/2, /*group=*/240, /*menuId=*/9150, /*entry=*/1, VN_MARK_CHECKED));
    const __VN_Menu *menu = read(page)->groups1[0].controls[0].menu;
    // Entry 0 was marked for module 3 only, and read() loads the page as module 2, so the mark
    // must not show up here.
    EXPECT_EQ(0, menu->entries[0].check);
    EXPECT_EQ(1, menu->entries[1].check);
    EXPECT_EQ(1, VN_menuStateGet(/*module=*/3, /*group=*/240, /*menuId=*/9150, /*entry=*/0, VN_MARK_CHECKED));
}

TEST_F(Page, IsReadAsFarAsItGoes)
{
    const std::string content = page;
    // The page is cut off after 0, 7, 14 and so on characters. Even an empty file has to give a
    // canvas; only a file that can't be opened gives null.
    for (size_t length = 0; length < content.size(); length += 7)
        EXPECT_NE(nullptr, read(content.substr(0, length).c_str()));
    EXPECT_EQ(nullptr, VN_canvasRead("/no/such/page", /*verbose=*/0, /*lists=*/nullptr, /*listCount=*/0,
                                     /*module=*/0));
}

TEST_F(Page, SaysWhatLiesUnderThePointer)
{
    VN_Canvas *canvas = read(page);
    const VN_Control &y = canvas->groups2[0].controls[1];
    // The points lie in pairs on both sides of a part's edge: 18 from the left is still part 1, 19
    // is not. The last one is just right of the control but within the group's margin of 3, so the
    // group is found without a control.
    const struct {
        int x, y, control, part;
    } positions[] = {{y.x1 + 18, y.y2 - 18, 1, 1},
                     {y.x1 + 19, y.y2 - 18, 1, 0},
                     {y.x1 + vn_left_box, y.y1 + 4, 1, 2},
                     {y.x1 + vn_left_box, y.y1 + 3, 1, 0},
                     {y.x2 + 1, y.y1, -1, 0}};
    for (const auto &position : positions) {
        VN_Group *group;
        VN_Control *control;
        int part;
        vn_groupFindIt(canvas, /*zone=*/0, position.x, position.y, &group, &control, &part);
        ASSERT_EQ(&canvas->groups2[0], group);
        EXPECT_EQ(position.control, control ? control->id : -1);
        EXPECT_EQ(position.part, part);
        // The group still points to the first call's result, so null proves that a search in the
        // other zone resets it.
        vn_groupFindIt(canvas, /*zone=*/1, position.x, position.y, &group, &control, &part);
        EXPECT_EQ(nullptr, group);
    }
}

} // namespace
