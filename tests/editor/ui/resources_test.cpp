/*
 * Checks the built resource files for mistakes that would show up only in use: panels whose groups
 * or titles don't fit, letters used twice, dialog numbers used twice, icons that are absent or too
 * large, and sliders tied to the wrong text edit. The pages come from modulePages, and the dialogs
 * from the global list VN_systemDialog. The tests only look at this data, apart from VN_resdir,
 * which one of them redirects to the built files.
 */
#include <gtest/gtest.h>

#include <cctype>
#include <cstring>
#include <string>
#include <utility>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/dialog/field.h"
#include "core/dialog/menu.h"
#include "core/picture/file_icon.h"
#include "core/picture/picture.h"
#include "core/system/process.h"
#include "editor/ui/canvas.h"
#include "tests/editor/module_pages.h"

// The files that the system reads at its start, as the build has made them
namespace
{

struct Resources : testing::Test {
    static void SetUpTestSuite() { ASSERT_EQ(5, modulePages().size()); }
};

// All letters have the same width, so the length of a text is enough.
int width(const char *text)
{
    return VN_texwidth * int(strlen(text));
}

// letters: those that press a button together with Alt
std::string checkPanel(const VN_Irect &zone, const VN_Group *groups, int count, std::string &letters)
{
    // Faults are gathered in one text, so that a single comparison with "" reports all of them.
    // The caller's letters grow with each control, which lets a second call find clashes with the
    // first panel.
    std::string result;
    for (const VN_Group *group = groups; group < groups + count; ++group) {
        const std::string name = " group " + std::to_string(group->id);
        if (group->y1 < zone.ymin || group->y2 > zone.ymax || group->x1 < zone.xmin || group->x2 > zone.xmax)
            result += name + " leaves its panel;";
        for (const VN_Control *control = group->controls; control < group->controls + group->count; ++control) {
            // Lower case makes "S" and "s" the same key.
            const char letter = char(tolower(control->mnemonic[0]));
            if (control->mnemonicType != VN_MNEMONIC_NONE && letters.find(letter) != letters.npos)
                result += name + " has the letter of another;";
            if (control->mnemonicType != VN_MNEMONIC_NONE)
                letters += letter;
            // A title needs 8 pixels besides its letters: ten letters of 9 pixels fit a control
            // that is 98 wide, but not one of 97.
            if (control->x1 < group->x1 || control->x2 > group->x2 ||
                width(control->label) + 8 > control->x2 - control->x1)
                result += name + " is too narrow for " + control->label + ";";
        }
    }
    return result;
}

TEST_F(Resources, PanelsHoldTheirGroupsAndThoseTheirTexts)
{
    for (int i = 0; i < 5; ++i) {
        const VN_Canvas *page = modulePages()[size_t(i)];
        ASSERT_TRUE(page);
        EXPECT_EQ(i, page->number);
        // Starts empty for each page but serves both of its panels: a letter may return on another
        // page, not in the other panel.
        std::string letters;
        EXPECT_EQ("", checkPanel(page->panelZone1, page->groups1, page->groupCount1, letters)) << page->name;
        EXPECT_EQ("", checkPanel(page->panelZone2, page->groups2, page->groupCount2, letters)) << page->name;
    }
}

TEST_F(Resources, EveryDialogIsFoundByItsNumber)
{
    EXPECT_LT(0, VN_systemNbdial);
    // Goes through the list by reference because addresses are compared: of two dialogs with one
    // number, VN_dialogGet can return only one, so the other fails here.
    for (__VN_Dialog &dialog : VN_systemDialog)
        EXPECT_EQ(&dialog, VN_dialogGet(dialog.number)) << dialog.number << " stands in the files twice";
    EXPECT_EQ(nullptr, VN_dialogGet(-5));
}

TEST_F(Resources, ChaptersOfDatabasesHaveIcons)
{
    std::string folder = built("rsrc");
    char *const former = std::exchange(VN_resdir, folder.data());
    for (const char *name : {"dirIcon", "scnIcon", "aniIcon", "camIcon", "clsIcon", "latIcon", "ligIcon",
                             "mtrIcon", "hrcIcon", "palIcon", "sfkIcon", "skyIcon", "stsIcon", "stcIcon",
                             "shpIcon", "txtIcon", "t3DIcon", "wavIcon", "expIcon", "spdIcon", "noIcon"}) {
        VN_PictureRGBA *icon = VN_dbChapterIconGet(name);
        ASSERT_TRUE(icon) << name;
        EXPECT_TRUE(icon->width <= 75 && icon->height <= 75) << name;
        VN_pictureDisposeRGBA(&icon);
    }
    VN_resdir = former;
}

// ---- Dialogs

TEST_F(Resources, SlidersAndArrowsServeTextEditsThatKnowThem)
{
    for (const __VN_Dialog &dialog : VN_systemDialog)
        for (int i = 0; i < dialog.nitems; ++i) {
            const VN_Scroll &item = dialog.items[i];
            const bool isSlider = item.type == VN_ITEM_HSLIDER || item.type == VN_ITEM_VSLIDER;
            // The type of an item decides what its data points to, so the cast may only follow the
            // check of the type. Items that are neither sliders nor arrows get 0, which stands for
            // no text edit.
            const int edit = isSlider                      ? static_cast<VN_SliderData *>(item.data)->textItem
                             : item.type == VN_ITEM_ARROWS ? static_cast<VN_ArrowData *>(item.data)->textItem
                                                           : 0;
            if (!edit)
                continue;
            // Item numbers start at 1, hence the index edit - 1. This must hold before the data of
            // that item is read as a VN_TextEdit below.
            ASSERT_TRUE(edit <= dialog.nitems && dialog.items[edit - 1].type == VN_ITEM_TEXTEDIT)
                << dialog.number << " item " << i + 1;
            if (isSlider) {
                // The link of a slider goes both ways: if item 5 names text edit 3, items[2] must
                // name slider 5. For arrows only the way to the edit is checked.
                EXPECT_EQ(i + 1, static_cast<VN_TextEdit *>(dialog.items[edit - 1].data)->linkedSlider)
                    << dialog.number;
            }
        }
}

} // namespace
