// The picture of the paint tool: brushes, rotation, the view and undo

#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"
#include "dialogs/dithering.h"
#include "dialogs/resize_clip.h"
#include "dialogs/texture_paint.h"
#include "editor/paint/clips.h"
#include "editor/paint/model_view.h"
#include "editor/paint/tools.h"
#include "tests/editor/paint/painted_picture.h"
#include "tests/geometry/sample_mesh.h"

using namespace dialogs;

using enum dialogs::texture_paint::Item;

// Checks what the paint tool does to the pixels of a clip and what it shows of them in its dialog.
// Small pictures are written as text: the rows run from the top down, y = 0 is the last one, and
// each letter is ten brighter than the one before, from a for 0 to z for 250. The tests set brush,
// selection or mode in the shared session, run dabs inside step() or call a command, then compare
// the letters, often again after undo() and redo(). Those on PaintPictureView work through the
// open dialog, with drags, pixels read from the screen and answers laid down beforehand.
TEST_F(PaintPicture, AStrokeCoversAPixelOnce)
{
    set("aaa");
    // The colour already contains its alpha: a dab on black gives 50 + 0 * 127 / 255 = 50, an f.
    // The second stroke gives 50 + 50 * 127 / 255, about 75, an h. If the second dab of one stroke
    // counted again, the h would appear too early.
    session.colour = {50, 50, 50, 128};
    const auto dabs = [] {
        vn_paintPenDab(1, 0);
        vn_paintPenDab(1, 0);
    };
    step(dabs);
    EXPECT_EQ("afa", rows());
    step(dabs);
    EXPECT_EQ("aha", rows()) << "the next one again";

    set("a");
    step([] {
        for (int i = 0; i < 100; ++i)
            vn_paintSprayDab(0, 0);
    });
    EXPECT_EQ("f", rows()) << "spray builds up to as much";
}

TEST_F(PaintPicture, TheEdgeOfAStrokeIsAsSoftAsThatOfADab)
{
    session.radius = 4;
    session.colour = {250, 250, 250, 255};
    // Paints a line from (10, 0) to (endX, 0) and reads the five pixels above its start as
    // letters. With endX = 10 the line is a single dab. With 20, further dabs overlap the same
    // soft edge, which must not grow harder by adding them up.
    const auto column = [this](int endX) {
        set("aaaaaaaaaaaaaaaaaaaaa|aaaaaaaaaaaaaaaaaaaaa|aaaaaaaaaaaaaaaaaaaaa|aaaaaaaaaaaaaaaaaaaaa|"
            "aaaaaaaaaaaaaaaaaaaaa");
        step([endX] { vn_paintLineWalk(10, 0, endX, 0, /*withFirst=*/true, vn_paintPenDab); });
        std::string text;
        for (int y = 0; y < 5; ++y)
            text += char('a' + (session.clip->picture.at(10, y) & 255) / 10);
        return text;
    };
    EXPECT_EQ("zzzrd", column(10));
    EXPECT_EQ("zzzrd", column(20));
}

TEST_F(PaintPicture, BrushesKeepToSelectionAndChannels)
{
    const auto dab = [] { vn_paintPenDab(2, 1); };
    session.colour = {250, 250, 250, 255};
    session.radius = 2;
    session.isFeathered = false;
    set("aaaaa|aaaaa|aaaaa");
    // The disc around (2, 1) reaches beyond the top and bottom of the three rows, so the brush has
    // to be cut off at the picture.
    step(dab);
    EXPECT_EQ("zzzzz|zzzzz|zzzzz", rows()) << "a disc that leaves the picture";

    set("aaaaa|aaaaa|aaaaa");
    session.hasSelection = true;
    // An area holds its first and last pixels, both included: x from 1 to 2 and y from 0 to 1. The
    // top row, y = 2, therefore stays as it was.
    session.selection = {1, 0, 2, 1};
    session.channels = {false, true, false, false};
    step(dab);
    EXPECT_EQ("aaaaa|aaaaa|aaaaa", rows());
    EXPECT_EQ("aaaaa|azzaa|azzaa", rows(8));

    // In this mode the dab writes alpha although the alpha channel is switched off above, and it
    // leaves the green of the earlier dab alone. The selection still applies.
    session.clip->mode = VN_PAINT_ALPHA;
    session.colour = {0, 0, 0, 0};
    step(dab);
    EXPECT_EQ("aaaaa|azzaa|azzaa", rows(8));
    EXPECT_EQ("zzzzz|zaazz|zaazz", rows(24));
}

TEST_F(PaintPicture, ColoursMixWithTheirNeighbours)
{
    session.radius = 2;
    session.colour = {0, 0, 0, 255};
    set("aaaaa|aaaaa|aaiaa|aaaaa|aaaaa");
    step([] { vn_paintBlurDab(2, 2); });
    // The middle pixel of 80 comes down to the forties and its four direct neighbours rise to 10
    // or more, while the diagonal ones still read as a.
    EXPECT_EQ("aaaaa|aabaa|abeba|aabaa|aaaaa", rows());
    set("aaaaaa|aaaaaa|aaaaia|aaaaaa");
    step([] { vn_paintBlurDab(3, 1); });
    // The bright pixel lies at (4, 1), beside the middle of the dab. Its right neighbour at x = 5
    // is two pixels from that middle, at the rim of the brush, and still reads as a, unlike the
    // other three neighbours.
    EXPECT_EQ("aaaaaa|aaaaba|aaabea|aaaaba", rows());

    set("aaaaa|aaaaa|aaiaa|aaaaa|aaaaa");
    session.radius = 0;
    step([] { vn_paintBlurDab(2, 2); });
    EXPECT_EQ("aaaaa|aaaaa|aaiaa|aaaaa|aaaaa", rows()) << "too small to have neighbours";
}

TEST_F(PaintPicture, LuminanceBrightensAndDarkens)
{
    set("k");
    session.colour[3] = 255;
    // The direction is chosen before the stroke, as the dab itself is given only a place.
    vn_paintLuminanceWeights(/*darkens=*/false);
    step([] { vn_paintLuminanceDab(0, 0); });
    EXPECT_EQ(0xff6a6a6a, session.clip->picture.at(0, 0));
    vn_paintLuminanceWeights(/*darkens=*/true);
    step([] { vn_paintLuminanceDab(0, 0); });
    // From 100 to 106 and back; rounding to whole bytes may cost one, so an exact match isn't
    // asked for.
    EXPECT_NEAR(100, int(session.clip->picture.at(0, 0) & 255), 1);
}

TEST_F(PaintPicture, UndoGivesBackEachStroke)
{
    session.clip->picture = {40, 35, std::vector<uint32_t>(size_t(40 * 35), 0xff000000)};
    session.radius = 3;
    session.colour = {200, 100, 50, 255};
    std::vector<std::vector<uint32_t>> states = {session.clip->picture.pixels};
    // All strokes end at (20, 5) and so overlap, and the last one repeats the path of the second.
    // Undo has to bring back what earlier strokes left there, not the empty picture.
    for (const auto &[x, y] : {std::pair(0, 0), {15, 16}, {39, 34}, {15, 16}}) {
        // A different red for each stroke, 190, 180, 170 and 160, keeps the repeated path from
        // giving the same pixels twice.
        session.colour[0] = uint8_t(session.colour[0] - 10);
        step([x, y] { vn_paintLineWalk(x, y, 20, 5, /*withFirst=*/true, vn_paintPenDab); });
        states.push_back(session.clip->picture.pixels);
    }
    // states[i] is the picture after i strokes, so the comparison comes before the undo that leads
    // to states[i - 1].
    for (size_t i = states.size() - 1; i > 0; --i) {
        EXPECT_EQ(states[i], session.clip->picture.pixels);
        undo();
    }
    EXPECT_EQ(states[0], session.clip->picture.pixels);
    redo();
    EXPECT_EQ(states[1], session.clip->picture.pixels);
}

TEST_F(PaintPicture, WholePicturesTurnAndComeBack)
{
    const struct {
        const char *what, *rows;
        void (*change)();
    } cases[] = {
        {"counter-clockwise", "bdf|ace", [] { vn_paintRotateCommand(/*counterClockwise=*/true); }},
        {"clockwise", "eca|fdb", [] { vn_paintRotateCommand(/*counterClockwise=*/false); }},
        {"left and right", "ba|dc|fe", [] { vn_paintMirrorCommand(/*leftRight=*/true); }},
        {"top and bottom", "ef|cd|ab", [] { vn_paintMirrorCommand(/*leftRight=*/false); }},
        {"by half, with an odd size", "dc|fe|ba", vn_paintOffsetHalfCommand},
    };
    for (const auto &[what, expected, change] : cases) {
        set("ab|cd|ef");
        change();
        EXPECT_EQ(expected, rows()) << what;
        undo();
        EXPECT_EQ("ab|cd|ef", rows()) << what;
        redo();
        EXPECT_EQ(expected, rows()) << what;
        undo();
    }
    // Three rows can't be halved: the first call moves them up by one, with wrapping. Moving up by
    // one again would leave them two rows off, so the second call has to move them the other way.
    vn_paintOffsetHalfCommand();
    vn_paintOffsetHalfCommand();
    EXPECT_EQ("ab|cd|ef", rows()) << "a second time is the way back";

    session.clip->picture.ratio = 2; // wide pixels
    vn_paintRotateCommand(/*counterClockwise=*/true);
    // Width and height change places, so the ratio becomes its reciprocal, 1 / 2.
    EXPECT_EQ(0.5f, session.clip->picture.ratio);
}

TEST_F(PaintPicture, WhatLiesInsideASelectionTurns)
{
    session.hasSelection = true;
    set("zzzzzz|zabczz|zzzzzz|zzzzzz|zzzzzz");
    session.selection = {0, 2, 4, 4};
    vn_paintMirrorCommand(/*leftRight=*/true);
    EXPECT_EQ("zzzzzz|zcbazz|zzzzzz|zzzzzz|zzzzzz", rows());
    vn_paintRotateCommand(/*counterClockwise=*/true);
    // Turned about its middle, the 5 by 3 area would cover y from 1 to 5, but the top row is 4, so
    // it is moved down to 0 to 4. The row cba now stands upright at x = 2, with a on top. The c
    // and a on either side are left from the row as it was.
    EXPECT_EQ("zzzzzz|zcaazz|zzbzzz|zzczzz|zzzzzz", rows()) << "away from the border, whole";
    EXPECT_EQ((vn_PaintArea{1, 0, 3, 4}), session.selection);
    undo();
    EXPECT_EQ("zzzzzz|zcbazz|zzzzzz|zzzzzz|zzzzzz", rows());
    // The turn has changed the selection as well, so the area is set anew to turn the same pixels
    // the other way.
    session.selection = {0, 2, 4, 4};
    vn_paintRotateCommand(false);
    EXPECT_EQ("zzzzzz|zccazz|zzbzzz|zzazzz|zzzzzz", rows());
    undo();

    // The area is 6 by 5 and would need six rows once turned. The picture has five, so nothing
    // changes.
    session.selection = {0, 0, 5, 4};
    vn_paintRotateCommand(/*counterClockwise=*/true);
    EXPECT_EQ("zzzzzz|zcbazz|zzzzzz|zzzzzz|zzzzzz", rows()) << "it doesn't fit";
}

TEST_F(PaintPicture, TheGridBeginsInItsCorner)
{
    session.clip->picture = {100, 40, std::vector<uint32_t>(4000)};
    const struct {
        vn_PaintGrid::Origin origin;
        int x, y;
    } cases[] = {{vn_PaintGrid::BOTTOM_LEFT, 0, 0},
                 {vn_PaintGrid::BOTTOM_RIGHT, 3, 0},
                 {vn_PaintGrid::TOP_LEFT, 0, 7},
                 {vn_PaintGrid::TOP_RIGHT, 3, 7},
                 {vn_PaintGrid::OFFSETS, 5, 15}};
    // The expected numbers fit cells of 16 by 16: the right edge gives 99 % 16 = 3 and the top
    // edge 39 % 16 = 7. Only OFFSETS takes the offsets as given, and there 16 is cut to 15, the
    // last place inside a cell.
    for (const auto &[origin, x, y] : cases) {
        session.grid.origin = origin;
        if (origin == vn_PaintGrid::OFFSETS) {
            session.grid.xOffset = 5;
            session.grid.yOffset = 16;
        }
        vn_paintGridFit();
        EXPECT_EQ(std::pair(x, y), std::pair(session.grid.xOffset, session.grid.yOffset)) << origin;
    }
    session.grid.columns = 1000;
    session.grid.rows = 0;
    vn_paintGridFit();
    // Cells are at least 1 and at most one less than the size of the picture: 1000 columns become
    // 99 at a width of 100.
    EXPECT_EQ(std::pair(99, 1), std::pair(session.grid.columns, session.grid.rows));
}

TEST_F(PaintPicture, PicksKeepTheChannelsThatAreOff)
{
    session.channels = {true, false, false, false};
    // Red is the lowest byte of a pixel. As the only channel switched on, it comes from the second
    // value, 0x88, and the other three bytes stay those of the first.
    EXPECT_EQ(0x11223388u, vn_paintFilterColorPick(0x11223344, 0x55667788));
    session.clip->colours.palette.entries[0].channels = {255, 100, 0, 128};
    EXPECT_TRUE(vn_paintCurColSet(gl::LEFTMOUSE));
    // 255 * 128 / 255 = 128 and 100 * 128 / 255 = 50, rounded. The brushes expect colours in this
    // form.
    EXPECT_EQ((std::array<uint8_t, 4>{128, 50, 0, 128}), session.colour) << "times its alpha";
    EXPECT_FALSE(vn_paintCurColSet(gl::RIGHTMOUSE));
}

// ---- In the dialog

TEST_F(PaintPictureView, AStrokeFollowsThePointer)
{
    session.colour = {250, 250, 250, 255};
    // Three places are reported, and the stroke fills the pixels between them.
    drag({{0, 0}, {3, 0}, {3, 2}}, vn_paintPenStroke);
    EXPECT_EQ("aaaz|aaaz|zzzz", rows());
    EXPECT_EQ(0xfafafau, seen(3, 1));
    EXPECT_EQ(0u, seen(1, 1));
    undo();
    EXPECT_EQ("aaaa|aaaa|aaaa", rows()) << "as one step";
}

TEST_F(PaintPictureView, AStrokeKeepsToTheGridWhereThatIsAskedFor)
{
    set("aaaaaaaaaaaa");
    // The picture has a new size, so the view must be fitted again before places on the screen are
    // turned into pixels.
    vn_paintViewFit();
    session.colour = {250, 250, 250, 255};
    session.grid.columns = 4;
    session.grid.snaps = true;
    drag({{1, 0}, {6, 0}}, vn_paintPenStroke);
    // With columns of 4, the drag from 1 to 6 becomes one from 0 to 8: 1 goes down to 0, and 6,
    // halfway between 4 and 8, goes up.
    EXPECT_EQ("zzzzzzzzzaaa", rows());
}

TEST_F(PaintPictureView, AColourIsPickedAsOneStep)
{
    set("abcd");
    vn_paintViewFit();
    // The reference belongs to the first name only: palette follows the clip, while former is a
    // copy that keeps the state before the pick.
    const vn_Palette &palette = session.clip->colours.palette, former = palette;
    const auto pick = [] { vn_paintPickColor2D(gl::LEFTMOUSE); };
    drag({{1, 0}, {2, 0}, {3, 0}}, pick);
    // The entry follows the pointer, and the last pixel passed, d, stands for 30.
    EXPECT_EQ((vn_Channels{30, 30, 30, 255}), palette.entries[0].channels);
    undo();
    EXPECT_EQ(former, palette);

    session.clip->colours.palette.entries[0].isLocked = true;
    drag({{1, 0}, {2, 0}}, pick);
    EXPECT_EQ(former.entries[0].channels, palette.entries[0].channels) << "it is locked";
}

TEST_F(PaintPictureView, PlacesStayWhereTheUserZooms)
{
    const VN_Irect area = vn_paintViewArea();
    const int width = area.xmax - area.xmin + 1;
    EXPECT_EQ(32, vn_paintView.zoom);
    for (const int zoom : {7, 1, 12, 40, 3}) {
        const int x = area.xmin + width / 3, y = area.ymin + 11;
        const auto before = vn_paintToPicture(x, y);
        vn_paintZoomAt(zoom, x, y);
        // 32 is the largest zoom, so a request for 40 ends there.
        EXPECT_EQ(std::min(zoom, 32), vn_paintView.zoom);
        EXPECT_EQ(before, vn_paintToPicture(x, y));
    }
    // One screen pixel left of the area belongs to the picture pixel before panX. At the zoom of 3
    // left by the loop, a division that rounds towards zero would give panX itself.
    EXPECT_EQ(std::pair(vn_paintView.panX - 1, vn_paintView.panY),
              vn_paintToPicture(area.xmin - 1, area.ymin));

    session.clip->picture = {2 * width, 10, std::vector<uint32_t>(size_t(20 * width), 0xffffff)};
    vn_paintViewFit();
    EXPECT_EQ(1, vn_paintView.zoom);
    EXPECT_NEAR(width / 2, vn_paintView.panX, 1) << "what is too large is seen in its middle";
}

// Between the middles of pixels, where the corners of the polygon lie in the picture
TEST_F(PaintPictureView, APolygonIsOutlinedWhereItShowsThePicture)
{
    __VN_LclMap *texture = VN_textureAllocate();
    texture->uRepeat = texture->vRepeat = 1;
    session.clip->texture = texture;
    session.clip->isGlobal = true;
    session.showsPicture = session.showsHandles = true;
    texture->method = VN_T2D_UV;
    VN_Mesh *mesh = makeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, {{0, 1, 2}}).release();
    const float corners[][2] = {{0.5f, 0.5f}, {2.5f, 0.5f}, {2.5f, 2.5f}};
    for (int i = 0; i < 3; ++i) {
        // The corners lie in the middles of pixels, and dividing by the picture's size, 4 by 3,
        // turns them into texture coordinates.
        mesh->polygons[0].nodes[i].u = corners[i][0] / 4;
        mesh->polygons[0].nodes[i].v = corners[i][1] / 3;
    }
    session.model = VN_modelAllocate("sheet");
    VN_modelAddDefinition(session.model, VN_MODELTYPE_MESH, mesh);
    vn_3Dmodel();
    const auto outline = [] {
        std::string text;
        for (int y = 2; y >= 0; --y)
            for (int x = 0; x < 4; ++x)
                text += (seen(x, y) ? "#" : ".") + std::string(x == 3 && y > 0 ? "|" : "");
        return text;
    };
    vn_paintOverlaysRedraw();
    EXPECT_EQ("....|....|....", outline()) << "it isn't selected";
    vn_paintFlagClipPolygons(gl::LEFTMOUSE);
    EXPECT_EQ("..#.|.##.|###.", outline());
    // A third of the texture's height is one of its three rows. The lowest row of the outline
    // leaves the picture and isn't drawn.
    texture->vOffset = -1.0f / 3;
    vn_paintOverlaysRedraw();
    EXPECT_EQ("....|..#.|.##.", outline()) << "a pixel further down";
    vn_viewpolys.clear();
    VN_modelDispose(&session.model, VN_WITHOUT_BROTHERS);
    // The clip holds a plain pointer to the texture, which would dangle once the texture is
    // disposed of.
    session.clip->texture = nullptr;
    VN_txt2dDispose(/*model=*/nullptr, &texture);
}

TEST_F(PaintPictureView, ARubberBoxLeavesNoTrace)
{
    const vn_PaintArea box = {1, 0, 3, 2};
    vn_paintRubberBox(box);
    EXPECT_EQ(0x2020ffu, seen(1, 0));
    EXPECT_EQ(0x2020ffu, seen(3, 2));
    EXPECT_EQ(0u, seen(2, 1));
    // Drawing the same box a second time takes it away, so the two calls must be given the same
    // area.
    vn_paintRubberBox(box);
    for (int x = 0; x < 4; ++x)
        EXPECT_EQ(0u, seen(x, 0));
}

TEST_F(PaintPictureView, APictureIsReducedToAPaletteAndRestored)
{
    using enum dialogs::dithering::Item;
    const vn_PaintClip &clip = *session.clip;
    set("bkt");
    user.dialogs = {{{PLAIN}, {OK}}}; // without dithering
    vn_paintSetMode(VN_PAINT_INDEXES);
    EXPECT_EQ(VN_PAINT_INDEXES, clip.mode);
    // Sixteen even greys lie 17 apart: 10 becomes 17, 100 becomes 102 and 190 becomes 187, so only
    // t changes its letter.
    EXPECT_EQ("bks", rows()) << "there are 16 greys";

    const int black = 15;
    session.colourEntry = black;
    step([] { vn_paintPenDab(1, 0); });
    EXPECT_EQ("bas", rows());
    EXPECT_EQ(1, clip.colours.palette.entries[black].useCount);
    session.clip->colours.palette.entries[black].channels = {100, 100, 100, 255};
    vn_paintNotifyForegroundChanged(/*isDragged=*/false);
    EXPECT_EQ("bks", rows()) << "pixels follow their entry";

    user.answers = {0};
    vn_paintSetMode(VN_PAINT_RGBA);
    EXPECT_EQ(VN_PAINT_INDEXES, clip.mode) << "the user wants to keep what was painted";
    user.answers = {1};
    vn_paintSetMode(VN_PAINT_RGBA);
    EXPECT_EQ(VN_PAINT_RGBA, clip.mode);
    // The t is back, not the s of its grey: the full colours from before the reduction return, and
    // what was painted with indexes is given up.
    EXPECT_EQ("bkt", rows());

    undo();
    EXPECT_EQ(VN_PAINT_INDEXES, clip.mode);
    undo();
    EXPECT_EQ("bks", rows());
    // The letters alone would also match the recoloured entry. The count shows that this undo took
    // back the dab; the change of the entry made no step of its own.
    EXPECT_EQ(0, clip.colours.palette.entries[black].useCount);
    undo();
    EXPECT_EQ(VN_PAINT_RGBA, clip.mode);
    EXPECT_EQ("bkt", rows());
}

TEST_F(PaintPictureView, AnotherModeDrawsNothingBesideTheDialog)
{
    set("bt");
    vn_paintClipboardCopy({0, 0, 1, 0});
    const VN_Scroll &preview = session.dialog->items[CLIPBOARD - 1];
    // Reads 20 by 20 pixels of whichever window is current, at the place the preview has within
    // the dialog. Drawing meant for the dialog but sent to the main window would show up here.
    const auto below = [&] { // its place if counted from the main window's corner
        std::vector<uint32_t> pixels(20 * 20);
        const int x = preview.x1 - session.dialog->x1 + 20, y = preview.y1 - session.dialog->y1 + 20;
        gl::lrectread(x, y, x + 19, y + 19, pixels.data());
        return pixels;
    };
    gl::winset(VN_sysid);
    const std::vector<uint32_t> before = below();
    vn_paintSetMode(VN_PAINT_ALPHA);
    EXPECT_EQ(before, below());
}

TEST_F(PaintPictureView, CopiesMadeOfIndexesCanReturnToFullColour)
{
    vn_PaintClip &clip = *session.clip;
    set("bt");
    user.dialogs = {{{dithering::PLAIN}, {dithering::OK}}};
    vn_paintSetMode(VN_PAINT_INDEXES);
    vn_paintClipboardCopy({0, 0, 1, 0});
    user.dialogs = {{{resize_clip::FILTER}, user.typed(resize_clip::WIDTH, "4"), {resize_clip::OK}}};
    vn_paintClipResize(clip);
    // The widened indexes are repeated, not mixed, as a value between two indexes would name an
    // unrelated entry.
    EXPECT_EQ("bbss", rows());
    // The use counts must follow the new size: the entry of the first pixel is now used twice.
    EXPECT_EQ(2, clip.colours.palette.entries[clip.colours.picture.pixels[0]].useCount);
    user.answers = {1};
    vn_paintSetMode(VN_PAINT_RGBA);
    // The full colours kept beside the indexes were widened too, so t returns here.
    EXPECT_EQ("bbtt", rows());

    session.clip = vn_paintClipFromClipboard();
    EXPECT_EQ(VN_PAINT_INDEXES, session.clip->mode);
    user.answers = {1};
    vn_paintSetMode(VN_PAINT_RGBA);
    // The copy was made while the clip held indexes, so its full colours are those of the palette,
    // and the s stays.
    EXPECT_EQ("bs", rows());
}
