// Shapes, fills and the paste tool, on a small picture and in the dialog

#include "editor/paint/clips.h"
#include "editor/paint/tools.h"
#include "tests/editor/paint/painted_picture.h"

// Calls the tools directly with coordinates in pixels, so no dialog or pointer is needed. Pictures
// go in and come out as text, with y counted from the bottom row.
class PaintTools : public PaintPicture
{
  protected:
    // Level 250 reads as "z", since 250 / 10 is 25 letters after "a". No picture of these tests
    // contains it beforehand, so each "z" in a result was painted.
    enum : uint8_t { Z = 250 };

    void SetUp() override
    {
        PaintPicture::SetUp();
        session.clip->colours.palette.entries[0].channels = {Z, Z, Z, 255};     // foreground
        // Level 10 reads as "b", which is the letter that stops the fills up to the background
        // below.
        session.clip->colours.palette.entries[15].channels = {10, 10, 10, 255}; // background
        vn_paintCurColSet(gl::LEFTMOUSE);
    }

    template <class Work>
    std::string after(const char *picture, Work work)
    {
        set(picture);
        // The work runs as one recorded undo step, and the picture is read only after the
        // recording has stopped.
        step(work);
        return rows();
    }
};

TEST_F(PaintTools, EllipsesAreWholeAndKeepToTheirRadii)
{
    // The centre of the 7 x 5 picture is (3, 2), so radii of 3 and 2 reach exactly to its edges:
    // columns 0 to 6 and rows 0 to 4. An ellipse that is one pixel too large or too small shows at
    // once.
    const auto draw = [&](void (*tool)(int, int, int, int), int rx, int ry) {
        return after("aaaaaaa|aaaaaaa|aaaaaaa|aaaaaaa|aaaaaaa", [=] { tool(3, 2, rx, ry); });
    };
    EXPECT_EQ("aazzzaa|zzzzzzz|zzzzzzz|zzzzzzz|aazzzaa", draw(vn_paintFillEllipse, 3, 2));
    EXPECT_EQ("aazzzaa|zzaaazz|zaaaaaz|zzaaazz|aazzzaa", draw(vn_paintOutlineEllipse, 3, 2));
    // A radius of 0 still leaves the column of the centre. Filled and outlined ellipses are then
    // the same five pixels.
    EXPECT_EQ("aaazaaa|aaazaaa|aaazaaa|aaazaaa|aaazaaa", draw(vn_paintFillEllipse, 0, 2));
    EXPECT_EQ("aaazaaa|aaazaaa|aaazaaa|aaazaaa|aaazaaa", draw(vn_paintOutlineEllipse, 0, 2));
}

TEST_F(PaintTools, ASelectionCutsTheBorderOfARectangleOff)
{
    session.hasSelection = true;
    // Columns 1 to 4 and rows 0 to 2, both ends included. The rectangle has its border in columns
    // 0 and 3 and rows 0 and 3, so its left and upper sides are cut off. The cut must not be
    // closed by a new border along the selection.
    session.selection = {1, 0, 4, 2};
    EXPECT_EQ("aaaaa|aaaza|aaaza|azzza", after("aaaaa|aaaaa|aaaaa|aaaaa", [] {
                  vn_paintOutlineRectangle({0, 0, 3, 3});
              }));
}

TEST_F(PaintTools, FloodsGoAsFarAsTheirColourOrTheBackground)
{
    // A fill spreads to the four direct neighbours only. With toBackground it crosses all other
    // colours: from (0, 2) in "cdb|eab|bbc" it takes c, d, e and a, but not the "c" in the lower
    // right corner, which lies behind the "b" pixels.
    const struct {
        const char *what, *before;
        int x, y;
        bool toBackground;
        const char *expected;
    } cases[] = {
        {"from inside a ring", "ccccc|cdddc|cdcdc|cdddc|ccccc", 2, 2, false, "ccccc|cdddc|cdzdc|cdddc|ccccc"},
        {"round corners", "cdcdc|cdcdc|ccccc", 0, 2, false, "zdzdz|zdzdz|zzzzz"},
        {"not across a corner", "cdd|dcc|ccc", 0, 2, false, "zdd|dcc|ccc"},
        {"up to the background", "cdb|eab|bbc", 0, 2, true, "zzb|zzb|bbc"},
        {"not on the background", "cdb|eab|bbc", 2, 2, true, "cdb|eab|bbc"},
    };
    for (const auto &[what, before, x, y, toBackground, expected] : cases)
        EXPECT_EQ(expected, after(before, [x = x, y = y, to = toBackground] { vn_paintFloodFill(x, y, to); }))
            << what;
}

// ---- Drags

class PaintToolsView : public PaintPictureView
{
  protected:
    void SetUp() override
    {
        PaintPictureView::SetUp();
        // The same "z" as above, but set directly in the session instead of through the palette.
        session.colour = {250, 250, 250, 255};
    }

    // Drags along these pixels with a button.
    template <class Tool>
    std::string drag(int button, const std::vector<std::pair<int, int>> &path, Tool tool, int key = 0)
    {
        // The pointer must be on the first pixel before the button goes down, as the press decides
        // where the drag begins.
        std::vector<gl::Step> steps = {pointAt(path[0].first, path[0].second), gl::press(button)};
        // The key goes to the very front, so that it is already held when the button is pressed.
        if (key)
            steps.insert(steps.begin(), gl::press(key));
        for (const auto &[x, y] : path)
            steps.push_back(pointAt(x, y));
        steps.push_back(gl::release(button));
        gl::play(steps);
        // The dialog handles events until it reports the press on its picture. If the press missed
        // the picture, this loop would not end.
        while (VN_dialogHandleEvent(session.dialog)->code != dialogs::texture_paint::PICTURE) {
        }
        // The tool gets no coordinates. It follows the rest of the simulated drag by itself until
        // the button is released.
        tool();
        return rows();
    }
};

TEST_F(PaintToolsView, ShapesFollowThePointerAndKeys)
{
    session.radius = 0;
    const char *empty = "aaaaaa|aaaaaa|aaaaaa|aaaaaa";
    const auto draw = [&](void (*tool)(), int key) {
        set(empty);
        // The pointer goes beyond the end, to (5, 3), and back to (4, 2). Nothing of the larger
        // shape on the way may remain.
        return drag(gl::LEFTMOUSE, {{1, 0}, {5, 3}, {4, 2}}, tool, key);
    };
    EXPECT_EQ("aaaaaa|aaaaza|aazzaa|azaaaa", draw(vn_paintLineTool, 0));
    // Shift keeps the line straight: from (1, 0) to (4, 2) it is wider than high, so it stays in
    // row 0.
    EXPECT_EQ("aaaaaa|aaaaaa|aaaaaa|azzzza", draw(vn_paintLineTool, gl::LEFTSHIFTKEY));
    EXPECT_EQ("aaaaaa|azzzza|azzzza|azzzza", draw(vn_paintRectangleTool, 0));
    EXPECT_EQ("aaaaaa|azzzza|azaaza|azzzza", draw(vn_paintRectangleTool, gl::LEFTCTRLKEY));
    undo();
    EXPECT_EQ(empty, rows());
}

TEST_F(PaintToolsView, AClickTakesTheSelectionAway)
{
    drag(gl::RIGHTMOUSE, {{1, 0}, {3, 2}, {2, 1}}, vn_paintSelectRectangle);
    EXPECT_TRUE(session.hasSelection);
    // Left, low, right and top, with the last two included. The release at (2, 1) counts, not the
    // farther point (3, 2).
    EXPECT_EQ((vn_PaintArea{1, 0, 2, 1}), session.selection);
    drag(gl::RIGHTMOUSE, {{1, 1}}, vn_paintSelectRectangle);
    EXPECT_FALSE(session.hasSelection);
}

TEST_F(PaintToolsView, LineFillsLeaveNoRowOut)
{
    set("abca|abca|abca|abca");
    session.clip->colours.palette.entries[0].channels = {250, 250, 250, 255};
    // The pointer jumps from row 0 to row 3 in one step, so the tool has to fill rows 1 and 2 on
    // its own. In each row only the "b" under the pointer changes, because "a" and "c" beside it
    // end the fill.
    drag(gl::LEFTMOUSE, {{1, 0}, {1, 3}},
         [] { vn_paintLineFillTool(/*isRow=*/true, /*toBackground=*/false); });
    EXPECT_EQ("azca|azca|azca|azca", rows());
    undo();
    EXPECT_EQ("abca|abca|abca|abca", rows());
}

TEST_F(PaintToolsView, ThePasteStaysWhereTheButtonIsReleased)
{
    set("zz|yy");
    vn_paintClipboardCopy({0, 0, 1, 1});
    set("aaaa|aaaa|aaaa|aaaa");
    // Released at (1, 2), the 2 x 2 picture covers columns 1 and 2 of rows 1 and 0, so it hangs
    // below the pointer.
    EXPECT_EQ("aaaa|aaaa|azza|ayya",
              drag(gl::LEFTMOUSE, {{0, 3}, {3, 3}, {1, 2}}, [] { vn_paintPasteTool(gl::LEFTMOUSE); }));
    undo();
    EXPECT_EQ("aaaa|aaaa|aaaa|aaaa", rows()) << "and nowhere else";
    // With alpha 128 of 255, about half of a level arrives over black: 250 becomes 125 and 240
    // becomes 120. Both read as "m".
    session.colour[3] = 128;
    EXPECT_EQ("aaaa|aaaa|amma|amma",
              drag(gl::MIDDLEMOUSE, {{1, 2}}, [] { vn_paintPasteTool(gl::MIDDLEMOUSE); }));
    EXPECT_EQ("aaaa|aaaa|amma|amma",
              drag(gl::RIGHTMOUSE, {{0, 2}}, [] { vn_paintPasteTool(gl::RIGHTMOUSE); }))
        << "below a picture that hides it";
}

// The clipboard comes from a clip with another palette.
TEST_F(PaintToolsView, ColoursByNumberFindTheirEntries)
{
    set("ab");
    vn_PaintClip &clip = *session.clip;
    const auto entry = [](uint8_t level) { return vn_PaletteEntry{{level, level, level, 255}}; };
    clip.mode = VN_PAINT_INDEXES;
    clip.unreduced = clip.picture;
    clip.colours.palette.entries = {entry(0), entry(100), entry(200)};
    clip.colours.picture = {2, 1, {1, 2}};
    // Must come before the palette is replaced: the clipboard now holds the levels 100 and 200,
    // which were entries 1 and 2.
    vn_paintClipboardCopy({0, 0, 1, 0});
    clip.colours.palette.entries = {entry(200), entry(50)};
    clip.colours.picture = {2, 1, {1, 1}};
    // The numbers of the pixels were written directly, so the count of pixels for each entry has
    // to be renewed.
    clip.colours.countPixels();
    // Row 1 is just above this picture of one row, as the paste hangs below the pointer.
    drag(gl::LEFTMOUSE, {{0, 1}}, [] { vn_paintPasteTool(gl::LEFTMOUSE); });
    EXPECT_EQ("ku", rows());
    // Level 200 is found as entry 0 of the new palette. Level 100 isn't there and is appended as
    // entry 2, which the undo takes away again.
    EXPECT_EQ((std::vector<uint16_t>{2, 0}), clip.colours.picture.pixels);
    EXPECT_EQ(3, clip.colours.palette.size());
    undo();
    EXPECT_EQ(2, clip.colours.palette.size());
    EXPECT_EQ((std::vector<uint16_t>{1, 1}), clip.colours.picture.pixels);
}
