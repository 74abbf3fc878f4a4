// Palettes: commands on their entries, and the pixels that use them

#include "editor/palette/palette_commands.h"

#include <gtest/gtest.h>

#include <filesystem>

// Colours and pixels are written as letters; "a" is the darkest grey. Selected entries are capitals, locked ones are
// followed by "!".
class PaletteCommands : public testing::Test
{
  protected:
    // Entries get levels without gaps: "c" is 2, not 20 as in the painted pictures. The digits in
    // pixels are numbers of entries, so "04" is a row of two pixels with the colours of entries 0
    // and 4.
    void set(const std::string &entries, const std::string &pixels = "")
    {
        // Steps of the former palette would not fit the new one, so they go first.
        work.forgetSteps();
        work.palette = {};
        for (const char c : entries) {
            // The mark belongs to the entry before it and adds none: "ab!C!" makes three entries.
            if (c == '!') {
                work.palette.entries.back().isLocked = true;
                continue;
            }
            const auto level = uint8_t(tolower(c) - 'a');
            work.palette.entries.push_back({{level, level, level, 255}, false, isupper(c) != 0});
        }
        work.palette.background = 1;
        work.picture = {int(pixels.size()), 1, {}};
        for (const char c : pixels)
            work.picture.pixels.push_back(uint16_t(c - '0'));
        work.edit([] {}); // counts the pixels of each entry
    }

    // Returns the entries and the colours of the pixels.
    std::string state() const
    {
        std::string text;
        for (const vn_PaletteEntry &entry : work.palette.entries)
            text += char((entry.isSelected ? 'A' : 'a') + entry.channels[0]);
        // The space is there even without pixels, which is why some expected texts end with one.
        text += " ";
        for (const uint16_t pixel : work.picture.pixels)
            text += char('a' + work.palette.entries[pixel].channels[0]);
        return text;
    }

    vn_PaletteWork work;
    vn_Palette clipboard;
};

TEST_F(PaletteCommands, PixelsFollowOrKeepTheirNumbers)
{
    for (const bool follows : {true, false}) {
        set("abcd", "0123");
        // When pixels follow, they are renumbered from 0123 to 3210 and still look like "abcd".
        // Otherwise they keep their numbers and show the reversed colours.
        EXPECT_TRUE(vn_paletteReverse(work, follows));
        EXPECT_EQ(follows ? "dcba abcd" : "dcba dcba", state());
        VN_gamesUndo(work.steps());
        EXPECT_EQ("abcd abcd", state());
        VN_gamesRedo(work.steps());
        EXPECT_EQ(follows ? "dcba abcd" : "dcba dcba", state());
    }
    set("aBcDe", "01234");
    EXPECT_TRUE(vn_paletteCut(work, &clipboard, /*follows=*/true));
    // B and D are cut. Pixel 1 falls back to "a" and pixel 3 to "c".
    EXPECT_EQ("ace aacce", state()) << "those of missing entries show the one before";
    EXPECT_EQ(2, clipboard.size());
    EXPECT_TRUE(vn_palettePaste(work, clipboard, /*isBefore=*/false, /*follows=*/true));
    EXPECT_EQ("aBDce aacce", state());
}

TEST_F(PaletteCommands, LeaveLockedEntriesAlone)
{
    set("ac!bd");
    // The "c" stays in place 1, and the others are reversed around it in places 0, 2 and 3.
    EXPECT_TRUE(vn_paletteReverse(work, /*follows=*/false));
    EXPECT_EQ("dcba ", state());
    EXPECT_TRUE(vn_paletteSort(work, VN_BY_RGB, /*follows=*/false));
    EXPECT_EQ("acbd ", state());
    set("ab!C!");
    // The only selected entry is locked, so there is nothing to cut and the command reports false.
    EXPECT_FALSE(vn_paletteCut(work, &clipboard, /*follows=*/false));
    set("ABc");
    EXPECT_FALSE(vn_paletteCut(work, &clipboard, /*follows=*/false)) << "two stay";
}

TEST_F(PaletteCommands, SwapGroupsAndGradate)
{
    set("ABcde", "04");
    // Keeps the selected group A and B for the swap, for which D and E are selected next.
    EXPECT_TRUE(vn_paletteHold(work.palette));
    work.palette.entries[3].isSelected = work.palette.entries[4].isSelected = true;
    EXPECT_TRUE(vn_paletteSwap(work, /*follows=*/true));
    // The groups change places as a whole. The pixels follow, so they still show "a" and "e".
    EXPECT_EQ("DEcab ae", state());

    set("aBCDe");
    // The ends belong to the gradation: three selected entries get the levels 10, 15 and 20, which
    // read as K, P and U.
    EXPECT_TRUE(vn_paletteGradate(work, {10, 10, 10, 255}, {20, 20, 20, 255}));
    EXPECT_EQ("aKPUe ", state());
}

TEST_F(PaletteCommands, CleanUp)
{
    set("abab", "0123");
    EXPECT_TRUE(vn_paletteMerge(work));
    // Merging redirects the pixels to the first of equal entries but keeps the entries. That shows
    // only in the next step, where two of them are unused and go.
    EXPECT_EQ("abab abab", state());
    EXPECT_TRUE(vn_paletteRemoveUnused(work));
    EXPECT_EQ("ab abab", state());
    EXPECT_TRUE(vn_paletteResize(work, 5));
    EXPECT_EQ(5, work.palette.size());
    EXPECT_TRUE(vn_paletteResize(work, 2));
    EXPECT_EQ("ab abab", state());
    EXPECT_FALSE(vn_paletteResize(work, 1));
}

TEST_F(PaletteCommands, AreUndoneAmongTheStepsOfTheirHost)
{
    // Stands for a host with a history of its own, in which its steps and those of the palette
    // alternate.
    VN_UndoList steps;
    work.sharedUndoSteps = &steps;
    set("abc");
    vn_paletteResize(work, 4);
    // The added entry is selected, and state() would write it as a capital.
    work.palette.entries[3].isSelected = false;
    work.picture = {4, 1, {0, 1, 2, 3}}; // painted since then
    VN_startRemember(&steps);
    // Exchanging the pixel with the stored value serves undo and redo alike. The value 0 is stored
    // here, before the pixel becomes 2 below.
    VN_insertUndoNode(
        &steps, {2, [this, former = uint16_t(0)]() mutable { std::swap(work.picture.pixels[0], former); }});
    VN_stopRemember(&steps);
    work.picture.pixels[0] = 2;
    vn_paletteReverse(work, /*follows=*/true);
    EXPECT_EQ("acba cbca", state());

    VN_gamesUndo(&steps);
    EXPECT_EQ("abca cbca", state());
    VN_gamesUndo(&steps);
    EXPECT_EQ("abca abca", state());
    VN_gamesUndo(&steps);
    // Undoing the resize would remove entry 3, but pixel 3 has used it since the picture was
    // replaced.
    EXPECT_EQ("abca abca", state()) << "an entry stays that pixels use since";
    // The local list ends with this test, while work lives on in the fixture until later.
    work.sharedUndoSteps = nullptr;
}

TEST_F(PaletteCommands, ComeBackFromFiles)
{
    const std::string path = std::filesystem::temp_directory_path() / "palette_test.pal";
    const vn_Palette made = vn_defaultPalette();
    ASSERT_EQ(256, made.size());
    EXPECT_EQ((vn_Channels{0, 255, 255, 255}), made.entries[8 + 16 * 8].channels);
    ASSERT_TRUE(vn_writePalette(path, made));
    vn_Palette read;
    ASSERT_TRUE(vn_readPalette(path, &read));
    for (int i = 0; i < 256; ++i)
        EXPECT_EQ(made.shown(i), read.shown(i)) << i;
    // A file that ends too early must be refused, not read in part.
    std::filesystem::resize_file(path, 100);
    EXPECT_FALSE(vn_readPalette(path, &read));
    std::filesystem::remove(path);
}
