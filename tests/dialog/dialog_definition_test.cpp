/*
 * Feeds dialog descriptions as text to vn_dialogRead and checks the resulting __VN_Dialog: its
 * place on the screen, the typed data of its items, what is left of damaged input, and whether a
 * copy is independent. Placement depends on global screen variables, so the fixture sets a screen
 * of 1280 by 1024 before each test and disposes of the dialog afterwards.
 */
#include <gtest/gtest.h>

#include <stdlib.h>
#include <string>

#include "core/dialog/dialog.h"
#include "core/dialog/menu.h"
#include "core/system/hardware.h"

namespace
{

struct DialogDefinition : testing::Test {
    void SetUp() override
    {
        VN_screenRes = 0;
        VN_xmaxscreen = 1279, VN_ymaxscreen = 1023;
    }
    void TearDown() override
    {
        VN_screenRes = 0;
        VN_dialogDispose(&dialog);
    }
    void read(std::string text)
    {
        FILE *file = fmemopen(text.data(), text.size(), "r");
        vn_dialogRead(file, &dialog);
        fclose(file);
    }
    // Item numbers start at 1, as in the text. The cast is unchecked, so the caller must name the
    // type that belongs to the item.
    template <class Data> const Data &data(int item) const
    {
        return *static_cast<const Data *>(dialog.items[item - 1].data);
    }
    __VN_Dialog dialog = {};
};

TEST_F(DialogDefinition, StandsInTheMiddleOfTheScreenWithItsItems)
{
    read("77,\"Cube\",4,3,2,100,40,500,240,\n"
         "1,2,\"Cancel\",110,50,190,76,0\n"
         "2,5,\"10.0\",110,90,190,116,101,MIN,20.5,0,31\n"
         "3,2,\"OK\",300,50,380,76,0\n"
         "4,2,\"EXIT\",200,50,280,76,0");

    // The text gives a width of 500 - 100 = 400, so x1 is (1279 - 400) / 2 = 439 and x2 is 439 +
    // 400. Items keep their distance to the dialog: 110 - 100 = 10 gives 449.
    EXPECT_EQ(439, dialog.x1);
    EXPECT_EQ(839, dialog.x2);
    EXPECT_EQ(449, dialog.items[0].x1);
    EXPECT_EQ(dialog.y1 + 10, dialog.items[0].y1);
    EXPECT_EQ(3, dialog.defaultItem);
    EXPECT_EQ(1, dialog.active);
    EXPECT_EQ(3, dialog.cancelItem) << "the last of its kind";
    EXPECT_EQ(-1, dialog.window);

    const auto &edit = data<VN_TextEdit>(2);
    EXPECT_STREQ("10.0", edit.text);
    EXPECT_EQ(VN_FIELD_FLOAT, edit.fieldType);
    EXPECT_EQ(-2147483648.0f, edit.min);
    EXPECT_EQ(20.5f, edit.max);
    EXPECT_EQ(31, edit.frame);
}

TEST_F(DialogDefinition, ShrinksWithASmallScreen)
{
    VN_screenRes = 1;
    VN_xmaxscreen = 1023, VN_ymaxscreen = 767;
    read("77,\"\",1,0,0,0,0,400,200,1,2,\"OK\",100,50,200,90,0");
    // A screen of 1024 by 768 shrinks widths to 0.8, 400 to 320, and heights to 0.75, 40 to 30.
    EXPECT_EQ(320, dialog.x2 - dialog.x1);
    EXPECT_EQ(80, dialog.items[0].x1 - dialog.x1);
    EXPECT_EQ(80, dialog.items[0].x2 - dialog.items[0].x1);
    EXPECT_EQ(30, dialog.items[0].y2 - dialog.items[0].y1);
}

TEST_F(DialogDefinition, HoldsWhatADamagedFileStillTells)
{
    read("77,\"Cut\",12336,0,0,0,0,400,200,1,1\n2,3,\"Marked\",10,10,90,30,1\n3,12,\"\",10,40,90,66\n9\n1\n500\n0\nFirst\n");
    // The header announces 12336 items, but the text ends long before. ASSERT stops here, as the
    // lines below index the first three.
    ASSERT_LE(3, dialog.nitems);
    EXPECT_GE(4, dialog.nitems);
    EXPECT_EQ(nullptr, dialog.items[0].data);
    EXPECT_EQ(1, data<VN_CheckData>(2).state);
    EXPECT_STREQ("First", data<VN_PopupData>(3).menu->entries[0].label);
}

TEST_F(DialogDefinition, CopiesHaveTextsOfTheirOwn)
{
    read("77,\"Template\",2,0,0,0,0,400,200,1,0,\"Colour\",10,10,90,30,0 2,5,\"1\",10,40,90,66,1,0,1,0");
    __VN_Dialog copy;
    vn_dialCopy(&dialog, &copy);
    // Written after copying, so a text shared by both dialogs would show up in copy.
    data<VN_TitleData>(1).title[0] = 'V';
    data<VN_TextEdit>(2).text[0] = '2';
    EXPECT_STREQ("Template", copy.title);
    EXPECT_STREQ("Colour", static_cast<VN_TitleData *>(copy.items[0].data)->title);
    EXPECT_STREQ("1", static_cast<VN_TextEdit *>(copy.items[1].data)->text);
    VN_dialogDispose(&copy);
}

} // namespace
