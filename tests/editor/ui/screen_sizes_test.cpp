// The pages of the modules on displays of all sizes

#include <gtest/gtest.h>

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <deque>
#include <string>
#include <utility>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/dialog/field.h"
#include "core/matter/camera.h"
#include "core/model/active_module.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/status.h"
#include "dialogs/current_frame.h"
#include "dialogs/texture_paint.h"
#include "draw/graphic_start.h"
#include "draw/interface_colours.h"
#include "editor/system/hardware.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/follow_display.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/module.h"
#include "editor/ui/status.h"
#include "editor/view/layout.h"
#include "platform/gl/gl_test.h"
#include "platform/gl/screen_size.h"
#include "tests/built.h"
#include "tests/editor/module_pages.h"
#include "tests/editor/transcript.h"

namespace
{

struct Size {
    int width, height, detail;
};

// The program's pages, read for a screen of this size
class ScreenOf : public testing::TestWithParam<Size>
{
  protected:
    void SetUp() override
    {
        // The new size must have reached VN_xmaxscreen and VN_ymaxscreen before the window is
        // opened, since its position is taken from them. So the size is set first, then the
        // hardware is checked.
        unsetenv("DISPLAY");
        gl::resetAll();
        const Size size = GetParam();
        gl::screensize(size.width, size.height, size.detail);
        VN_checkHardware();
        gl::noborder();
        gl::prefposition(0, VN_xmaxscreen, 0, VN_ymaxscreen);
        VN_sysid = gl::winopen("main");
        VN_graphicInit();
        VN_eventInitPos();
        // The former dialogs and views are put aside, so that a test sees only what is read for
        // its own screen size. TearDown puts them back.
        dialogs = std::exchange(VN_systemDialog, {});
        layout = VN_template;

        VN_canvasReadColor(built("rsrc/Colours.rsrc").c_str(), /*verbose=*/1);
        // The order matters: the count of pages read so far becomes the number of the next, from 0
        // for Model to 4 for Tools, and the tests put pages[i] into VN_network[i].
        for (const char *name : {"Model", "Motion", "Actor", "Matter", "Tools"})
            pages.push_back(
                kept(VN_canvasRead(built((std::string("rsrc/") + name + ".rsrc").c_str()).c_str(),
                                   /*verbose=*/1, /*lists=*/nullptr, /*listCount=*/0, int(pages.size()))));
        VN_windowReadInit(built("rsrc/Views.rsrc").c_str());
    }
    void TearDown() override
    {
        // The vector is created with new and is not destroyed at exit, so what the layouts point
        // to can still be reached after the last test.
        static auto &layouts = *new std::vector<decltype(layout)>; // kept, like the pages
        layouts.push_back(std::exchange(VN_template, layout));
        // Replacing the list wouldn't call VN_dialogDispose, so this has to come first.
        for (__VN_Dialog &dialog : VN_systemDialog)
            VN_dialogDispose(&dialog);
        VN_systemDialog = dialogs;
        VN_sysid = 0;
        // Leaves the globals as the reset display needs them; otherwise later tests in the same
        // process would go on with the size, colours and positions of this one.
        gl::resetAll();
        VN_checkHardware();
        VN_colorInit();
        VN_eventInitPos();
        VN_canvasReadColor(built("rsrc/Colours.rsrc").c_str(), /*verbose=*/1);
    }

    // The canvasPart is what VN_fndCanvasPart must answer for a press in the middle of the area.
    struct Part {
        std::string name;
        VN_Irect area;
        VN_CanvasPart canvasPart;
    };

    // Returns all parts of a page that react to presses.
    static std::vector<Part> partsOf(const VN_Canvas &page)
    {
        const VN_ScreenZones &zones = vn_screenZones;
        std::vector<Part> parts = {
            {"colours", colourBox(), VN_CANVAS_COLORBOX},  {"play box", playBox(), VN_CANVAS_PLAYBOX},
            {"mode box", modeBox(), VN_CANVAS_MODEBOX},    {"status", zones.statusBox, VN_CANVAS_STATUSBOX},
            {"frame", zones.frameBox, VN_CANVAS_FRAMEBOX}, {"modules", page.titleZone, VN_CANVAS_MODULES}};
        parts.push_back({"timeline", zones.timeline, VN_CANVAS_TIMELINE});
        // The frame box takes the right end of the timeline's zone. Both edges belong to an area,
        // so with a frame box from 900 the timeline ends at 899.
        parts.back().area.xmax = zones.frameBox.xmin - 1;
        for (int i = 0; i < VN_template.nbViews; ++i)
            parts.push_back({VN_template.views[i].name, VN_template.views[i].frame, VN_CANVAS_VIEWS});
        const auto add = [&](const VN_Group *groups, int count, VN_CanvasPart panel) {
            for (int i = 0; i < count; ++i)
                for (int k = 0; k < groups[i].count; ++k) {
                    const VN_Control &control = groups[i].controls[k];
                    // A VN_Irect takes both x edges first and then both y edges.
                    parts.push_back({control.label, {control.x1, control.x2, control.y1, control.y2}, panel});
                }
        };
        add(page.groups1, page.groupCount1, VN_CANVAS_PANEL1);
        add(page.groups2, page.groupCount2, VN_CANVAS_PANEL2);
        return parts;
    }

    void expectSound(); // checks that all parts are inside, apart and clickable

    // The index is the number of the module.
    std::vector<VN_Canvas *> pages;

  private:
    std::deque<__VN_Dialog> dialogs;
    VN_Canvas layout;
};

// Edges belong to their areas: one that ends at 99 and one that starts at 100 are apart, but if
// both contain 100, they overlap.
bool overlap(const VN_Irect &a, const VN_Irect &b)
{
    return a.xmin <= b.xmax && b.xmin <= a.xmax && a.ymin <= b.ymax && b.ymin <= a.ymax;
}

// Checks the pages against the present VN_xmaxscreen, vn_screenZones and VN_template, so after a
// change of size vn_followDisplay must have run. The parts are collected anew in each call,
// because their areas move with the display.
void ScreenOf::expectSound()
{
    for (VN_Canvas *page : pages) {
        const std::vector<Part> parts = partsOf(*page);
        for (const Part &part : parts) {
            const VN_Irect &area = part.area;
            const std::string what = std::string(page->name) + ": " + part.name;
            EXPECT_TRUE(area.xmin >= 0 && area.xmax <= VN_xmaxscreen && area.ymin >= 0 &&
                        area.ymax <= VN_ymaxscreen && area.xmin < area.xmax && area.ymin < area.ymax)
                << what;
            // A part is told from the others by its address, since two controls may have the same
            // title.
            for (const Part &other : parts)
                EXPECT_TRUE(&other == &part || !overlap(area, other.area)) << what << " over " << other.name;

            const int x = (area.xmin + area.xmax) / 2, y = (area.ymin + area.ymax) / 2;
            EXPECT_EQ(part.canvasPart, VN_fndCanvasPart(page, x, y)) << what;
            // For the panels the answer so far only names the panel; the control under the point
            // has to be looked up in its groups as well.
            if (part.canvasPart != VN_CANVAS_PANEL1 && part.canvasPart != VN_CANVAS_PANEL2)
                continue;
            VN_Group *group;
            VN_Control *control;
            int corner;
            vn_groupFindIt(page, part.canvasPart == VN_CANVAS_PANEL1, x, y, &group, &control, &corner);
            EXPECT_TRUE(control && control->label == part.name) << what;
        }
    }
}

TEST_P(ScreenOf, HasAllPartsInsideAndApartAndTheyAnswer)
{
    expectSound();
}

TEST_P(ScreenOf, IsFollowedWhenItsSizeChanges)
{
    // A copy, because vn_followDisplay changes the frame itself. This view reaches to the right,
    // so it must take up the whole growth of 301 pixels.
    const VN_Irect former = VN_template.views[2].frame;
    // The modules need their pages before the display is followed. They lose them again at the end
    // of the test, so that no later test meets pages made for this screen.
    for (int i = 0; i < VN_MODULE_COUNT; ++i)
        VN_network[i].canvas = pages[size_t(i)];
    VN_activeCanvas = pages[0];
    const Size size = GetParam();
    gl::screensize(size.width + 301, size.height + 77, size.detail);
    EXPECT_TRUE(vn_followDisplay());
    // The largest coordinate is one less than the width: 1024 + 301 gives 1325 columns, and the
    // last is 1324.
    EXPECT_EQ(size.width + 300, VN_xmaxscreen);
    EXPECT_EQ(former.xmax + 301, VN_template.views[2].frame.xmax);
    expectSound();

    // Also below an open dialog
    gl::play({gl::post(gl::REDRAW, VN_sysid)});
    __VN_Dialog *dialog = VN_dialogOpen(dialogs::current_frame::DIALOG);
    VN_dialogDraw(dialog);
    gl::screensize(size.width, size.height, size.detail);
    // The queued REDRAW gives the dialog an event to return with. On the way it must have followed
    // the display by itself, so that vn_followDisplay then finds nothing left to do and returns
    // false.
    VN_dialogGetEvent(dialog);
    EXPECT_EQ(size.width - 1, VN_xmaxscreen);
    EXPECT_FALSE(vn_followDisplay());
    VN_dialogClose(dialog);
    expectSound();
    VN_activeCanvas = nullptr;
    for (int i = 0; i < VN_MODULE_COUNT; ++i)
        VN_network[i].canvas = nullptr;
}

bool isBox(const VN_Scroll &item)
{
    return item.type == VN_ITEM_CHECKBOX || item.type == VN_ITEM_RADIO;
}

// Programs draw into areas and put lists on top of them.
bool isCanvas(const VN_Scroll &item)
{
    return item.type == VN_ITEM_AREA || item.type == VN_ITEM_TEXTVIEW;
}

// The text of edits doesn't count: it can have been changed, and long text scrolls.
bool hasText(const VN_Scroll &item)
{
    return item.type == VN_ITEM_LABEL || item.type == VN_ITEM_BUTTON || isBox(item);
}

// Only items with a title may have their data read as VN_TitleData; the others count as 0 wide.
int textWidth(const VN_Scroll &item)
{
    return hasText(item) ? VN_texwidth * int(strlen(static_cast<VN_TitleData *>(item.data)->title)) : 0;
}

// Returns the area in which an item is drawn. The text of a check box is to its right.
VN_Irect extent(const VN_Scroll &item)
{
    // A text view takes up 20 more pixels to its right than its x2 says.
    const int bar = item.type == VN_ITEM_TEXTVIEW ? 20 : 0;
    // Measured from the left edge of the box: at x1 = 100, eight letters of 9 pixels end at 100 +
    // 28 + 72 = 200, however small x2 is. For other items the 0 loses against x2.
    const int text =
        isBox(item) ? item.x1 + (VN_screenRes == VN_SCREEN_SMALL ? 24 : 28) + textWidth(item) : 0;
    return {item.x1, std::max(item.x2 + bar, text), item.y1 - (item.type == VN_ITEM_LABEL ? 3 : 0), item.y2};
}

// Returns all faults of a dialog as one text, which is empty if there are none. Items are named by
// their numbers, which start at 1.
std::string checkItems(const __VN_Dialog &dialog)
{
    const VN_Irect body = {dialog.x1, dialog.x2, dialog.y1, dialog.y2};
    std::string result;
    for (int i = 0; i < dialog.nitems; ++i) {
        const VN_Scroll &item = dialog.items[i];
        const std::string name = " " + std::to_string(i + 1);
        // Hidden items and placeholders need no room, but they keep their place in the count, so
        // the numbers of the items after them don't shift.
        if (item.type == VN_ITEM_PLACEHOLDER || !item.visible)
            continue;
        const VN_Irect own = extent(item);
        if (item.number != i + 1)
            result += name + " has another number;";
        if (own.xmin < body.xmin || own.xmax > body.xmax || own.ymin < body.ymin || own.ymax > body.ymax ||
            own.xmin >= own.xmax || own.ymin >= own.ymax)
            result += name + " leaves the dialog;";
        // The text of a box lies outside its x1 to x2 and is already part of its extent. A button
        // keeps 10 pixels free: one that is 100 wide holds ten letters of 9 pixels, but not
        // eleven.
        if (!isBox(item) && textWidth(item) > item.x2 - item.x1 - (item.type == VN_ITEM_BUTTON ? 10 : 0))
            result += name + " is too narrow for its text;";
        // Comparing only with earlier items reports each pair once.
        for (int j = 0; j < i; ++j) {
            const VN_Scroll &other = dialog.items[j];
            if (other.type != VN_ITEM_PLACEHOLDER && other.visible && !(isCanvas(item) && isCanvas(other)) &&
                overlap(own, extent(other)))
                result += name + " lies over " + std::to_string(j + 1) + ";";
        }
    }
    return result;
}

void expectSoundDialogs()
{
    // Above y2 another 20 pixels must fit on the screen: at a height of 768, where the last row is
    // 767, y2 may be 747 at most.
    for (const __VN_Dialog &dialog : VN_systemDialog) {
        EXPECT_EQ("", checkItems(dialog)) << "dialog " << dialog.number;
        EXPECT_TRUE(dialog.x1 >= 0 && dialog.x2 <= VN_xmaxscreen && dialog.y1 >= 0 &&
                    dialog.y2 + 20 <= VN_ymaxscreen)
            << dialog.number << " " << dialog.title << ": " << dialog.x2 - dialog.x1 << " x "
            << dialog.y2 - dialog.y1;
    }
}

TEST_P(ScreenOf, HoldsAllDialogsWhoseItemsKeepApartAndHaveRoomForTheirTexts)
{
    expectSoundDialogs();
}

// The program can move to another display or into a part of this one. Letters and boxes must then get the matching
// size.
TEST_P(ScreenOf, ChangesToOtherSizesAndBack)
{
    for (int i = 0; i < VN_MODULE_COUNT; ++i)
        VN_network[i].canvas = pages[size_t(i)];
    VN_activeCanvas = pages[0];
    // Writes all areas into one text, so that two states of the pages can be compared at once and
    // a difference shows the name of the part.
    const auto positions = [&] {
        std::string all;
        for (VN_Canvas *page : pages)
            for (const Part &part : partsOf(*page))
                if (part.canvasPart != VN_CANVAS_VIEWS) // areas may differ by a pixel
                    all += part.name + " " + std::to_string(part.area.xmin) + " " +
                           std::to_string(part.area.ymin) + " " + std::to_string(part.area.xmax) + " " +
                           std::to_string(part.area.ymax) + "\n";
        return all;
    };
    const std::string before = positions();
    // Ends with the size that the test began with, as the comparison after the loop needs. The
    // steps change the detail as well as the size.
    for (const Size &size :
         {Size{1920, 1080, 2}, Size{1600, 900, 1}, Size{1360, 768, 1}, Size{960, 1080, 1}, GetParam()}) {
        SCOPED_TRACE(std::to_string(size.width) + " x " + std::to_string(size.height));
        gl::screensize(size.width, size.height, size.detail);
        // The result isn't checked, because the first step changes nothing when the test itself
        // runs at 1920 x 1080 with detail 2.
        vn_followDisplay();
        expectSound();
        expectSoundDialogs();
    }
    EXPECT_EQ(before, positions());
    VN_activeCanvas = nullptr;
    for (int i = 0; i < VN_MODULE_COUNT; ++i)
        VN_network[i].canvas = nullptr;
}

TEST_P(ScreenOf, KeepsAWindowOnADialogOnItsItem)
{
    gl::play({gl::post(gl::REDRAW, VN_sysid)});
    __VN_Dialog *dialog = VN_dialogOpen(dialogs::texture_paint::DIALOG);
    // Must be set before the dialog is drawn; its window is then the parent of the one opened
    // below.
    dialog->ownWindow = 1;
    VN_dialogDraw(dialog);
    // A reference, so after the change of size it gives the item's new place, with which the
    // window is compared.
    const VN_Scroll &area = dialog->items[dialogs::texture_paint::PICTURE - 1];
    const int window = gl::swinopen(dialog->window);
    // Positions count from the corner of the parent window, and the window stays one pixel inside
    // the item: in a dialog at 300, an item from 320 to 520 gives 21 to 219.
    gl::winposition(area.x1 + 1 - dialog->x1, area.x2 - 1 - dialog->x1, area.y1 + 1 - dialog->y1,
                    area.y2 - 1 - dialog->y1);

    // Chosen so that the display really changes for every size in the list: a small one becomes
    // 1920 x 1080, and any other becomes 1024 x 768.
    const bool isSmall = VN_screenRes == VN_SCREEN_SMALL;
    gl::screensize(isSmall ? 1920 : 1024, isSmall ? 1080 : 768, /*detail=*/1);
    EXPECT_TRUE(vn_followDisplay());
    int x, y, width, height;
    // The origin and size are those of the current window, so it has to be selected first. The
    // origin counts from the corner of the screen, hence dialog->x1 isn't subtracted here.
    gl::winset(window);
    gl::getorigin(&x, &y);
    gl::getsize(&width, &height);
    EXPECT_EQ(area.x1 + 1, x);
    EXPECT_EQ(area.y1 + 1, y);
    // The last column is x + width - 1: a window at 321 that is 199 wide ends at 519, one pixel
    // before an item's edge at 520.
    EXPECT_EQ(area.x2 - 1, x + width - 1);
    EXPECT_EQ(area.y2 - 1, y + height - 1);
    VN_dialogClose(dialog);
}

TEST_P(ScreenOf, ShowsMessagesInTheirPlaces)
{
    VN_canvasDraw(pages[0], /*full=*/1);
    // With its 90 slashes the message has 110 characters, which puts the room for messages to the
    // test on narrow displays.
    VN_displayStatusError(("The file " + std::string(90, '/') + " is missing").c_str());
    VN_displayMouse("Select", "Unselect", "Toggle");
    transcriptScreen();
}

// Loading a scene with its picture format must not change its look.
TEST_P(ScreenOf, ShowsANewSceneAsItsPictureFormatHasIt)
{
    // The number of a view isn't the index of its camera, so it is converted first. The comparison
    // is exact: the default aspect must equal the value in the table, not just come near it.
    const VN_Camera &camera = vn_camDefaults[VN_camIdConvert(VN_VIEW_PERSPECTIVE)];
    EXPECT_EQ(VN_fmtAspect[camera.pictureFormat], camera.aspect);
}

// Runs each test of ScreenOf once for every size, from the least one that is supported upwards.
INSTANTIATE_TEST_SUITE_P(Displays, ScreenOf,
                         testing::Values(Size{gl::LEAST_WIDTH, gl::LEAST_HEIGHT, 1}, Size{1024, 768, 1},
                                         Size{1280, 1024, 1}, Size{1366, 768, 1}, Size{1920, 1080, 1},
                                         Size{2560, 1440, 1}, Size{1920, 1080, 2}),
                         [](const auto &size) {
                             // Test names must be unique and may hold only letters, digits and
                             // underscores. Multiplying by the detail keeps the two displays of
                             // 1920 x 1080 apart: the one with detail 2 is called 3840x2160.
                             return std::to_string(size.param.width * size.param.detail) + "x" +
                                    std::to_string(size.param.height * size.param.detail);
                         });

} // namespace
