/*
 * Plays sequences of line files in a simulated window and checks the frames shown, the pictures
 * saved and the dialogs that start playback, describe a file or print it. SetUp() draws six frames
 * whose line moves to the right, so the position of the line in a window or picture tells which
 * frame it is. Tests change the shared options, script the mouse or the answers to dialogs, and
 * then call play(). The simulated display and the pause factor are global, so SetUp() prepares
 * them for each test.
 */
#include "editor/render/linefile/playback.h"

#include <algorithm>

#include "core/picture/picture.h"
#include "core/system/collected_errors.h"
#include "dialogs/browser.h"
#include "dialogs/line_file_information.h"
#include "dialogs/line_file_sequence.h"
#include "dialogs/print_line_file.h"
#include "editor/render/linefile.h"
#include "platform/gl/gl_test.h"
#include "tests/editor/dialog_user.h"
#include "tests/render/line_drawings.h"

using namespace dialogs;

// With a display. Frame i is a vertical line, i tenths to the right of the centre.
class LinePlayback : public LineDrawings
{
  protected:
    void SetUp() override
    {
        // The base class comes first, as the frames drawn below need the folder it provides.
        LineDrawings::SetUp();
        unsetenv("DISPLAY");
        gl::resetAll();
        VN_standaloneRenderer = 0;
        // The factor is global. It is kept here so that TearDown() can restore it, and 0 is used
        // while the tests run.
        formerPause = VN_pauseFactor;
        VN_pauseFactor = 0;
        for (int i = 1; i <= 6; ++i) {
            const float x = 0.1f * float(i);
            draw("shot." + std::to_string(i), {{{x, -1}, {x, 1}}}, {1, 0.5f, 0});
        }
        // This width gives pictures 51 pixels high.
        options.width = 101;
        options.end = 6;
        options.isLoop = false;
    }
    void TearDown() override
    {
        dialogUser.end();
        VN_pauseFactor = formerPause;
        LineDrawings::TearDown();
    }

    // Returns the frame that a row of pixels shows, or 0.
    template <class IsLine>
    static int frameIn(int width, IsLine isLine)
    {
        // The centre of the first line pixel is mapped to -1 to 1 and rounded to tenths. In a
        // width of 101, the line of frame 3 is in pixel 65: 2 * 65.5 / 101 - 1 = 0.297, which
        // gives 3.
        for (int x = 0; x < width; ++x)
            if (isLine(x))
                return int(10 * (2 * (x + 0.5) / width - 1) + 0.5);
        return 0;
    }

    // The actions that choose a file in its dialog
    static std::deque<DialogUser::Action> choose(const std::string &file)
    {
        return {DialogUser::typed(browser::NAME, file), {browser::OK}};
    }

    DialogUser dialogUser;

    // The name has no frame number; playback adds those from the options. The result is the
    // window, which is positive, or -1 if there is nothing to play.
    int play() { return VN_linShow(path("shot").c_str(), options); }

    static int shownIn(int window)
    {
        // The mask removes alpha, so that only the colour decides what is black. The line runs
        // from the bottom to the top, so one row is enough.
        const gl::Image image = gl::image(window);
        return frameIn(image.width, [&](int x) { return (image.at(x, 20) & 0xffffff) == 0; });
    }

    line_options options;
    float formerPause = 1;
};

TEST_F(LinePlayback, SavesAllFramesThatItShows)
{
    options.isTimed = false;
    // Frames 1, 3 and 5 are shown, so only these may have a picture.
    options.step = 2;
    options.pictures = path("saved");
    options.alpha = 0.5f;
    EXPECT_LT(0, play());
    for (int frame = 1; frame <= 6; ++frame) {
        SCOPED_TRACE(frame);
        VN_Picture picture = {};
        const std::string name = path("saved." + std::to_string(frame) + ".pic");
        ASSERT_EQ(frame % 2 == 1, std::filesystem::exists(name));
        if (frame % 2 == 0)
            continue;
        ASSERT_EQ(1, VN_pictureRead(name.c_str(), &picture));
        EXPECT_EQ(std::pair(101, 51), std::pair(int(picture.width), int(picture.height)));
        // The line gets the alpha from the options, 0.5 * 255 cut to 127, while the background has
        // another value. Alpha and colour must both show the line in the same place.
        EXPECT_EQ(frame, frameIn(picture.width, [&](int x) { return picture.alpha[x] == 127; }));
        EXPECT_EQ(frame, frameIn(picture.width, [&](int x) { return picture.red[x] == 0; }));
        VN_pictureDispose(&picture);
    }
}

TEST_F(LinePlayback, SavesPicturesLargerThanTheScreen)
{
    options.isTimed = false;
    options.end = 1;
    // The odd width gives a height of width / 2 + 1, as with 101 and 51. The picture must have its
    // full size although no window of that size fits on the screen.
    options.width = 2 * VN_xmaxscreen + 1;
    options.pictures = path("saved");
    const int window = play();
    EXPECT_EQ(window, gl::winget());
    EXPECT_EQ(1, shownIn(window));
    VN_Picture picture = {};
    ASSERT_EQ(1, VN_pictureRead(path("saved.1").c_str(), &picture));
    EXPECT_EQ(std::pair(options.width, options.width / 2 + 1),
              std::pair(int(picture.width), int(picture.height)));
    EXPECT_EQ(1, frameIn(picture.width, [&](int x) { return picture.red[x] == 0; }));
    VN_pictureDispose(&picture);

    options.width = 20000;
    // A new name, so that no question about replacing pictures can come first.
    options.pictures = path("larger");
    EXPECT_EQ(-1, play()) << "too large, which the user must see before a window covers the message";
}

TEST_F(LinePlayback, AsksBeforeItReplacesPictures)
{
    const std::string old = path("saved.3.pic");
    // The stream is a temporary object, so the three bytes are in the file before playback starts.
    std::ofstream(old) << "old";
    options.isTimed = false;
    options.pictures = path("saved");
    dialogUser.begin();
    // The refusal must come first, since agreeing replaces the file. After a refusal, saved.1.pic
    // must not exist either: the question comes before the first frame is saved, although only the
    // third is in the way.
    for (const bool agrees : {false, true}) {
        dialogUser.answers = {agrees};
        EXPECT_EQ(agrees, play() > 0);
        EXPECT_EQ(agrees, std::filesystem::file_size(old) > 3);
        EXPECT_EQ(agrees, std::filesystem::exists(path("saved.1.pic")));
    }
    EXPECT_EQ(2, dialogUser.asked.size());

    const vn_CollectedErrors told;
    // A folder that doesn't exist makes saving fail, but playback goes on and returns its window.
    options.pictures = path("no/folder/saved");
    EXPECT_LT(0, play());
    ASSERT_EQ(1, told.texts.size()) << "once, not for each frame";
    EXPECT_NE(told.texts[0].find("no/folder/saved.1"), std::string::npos) << told.texts[0];
}

// The middle button stops the playback at once. Then the frames follow the pointer, and after the last one comes the
// first.
TEST_F(LinePlayback, FollowsThePointer)
{
    // Each six pixels from where the button was pressed move one step, and the rest is dropped. 25
    // pixels are four steps, to frame 5; 36 are six, back to frame 1; -13 are two steps back from
    // frame 1, to frame 5. With a step of 5, only frames 1 and 6 are played, so six pixels lead to
    // frame 6.
    const struct {
        int pixels, frame, step = 1;
    } cases[] = {{0, 1}, {5, 1}, {6, 2}, {25, 5}, {36, 1}, {-6, 6}, {-13, 5}, {6, 6, 5}};
    // At this speed time doesn't move the playback, so the distance always counts from frame 1.
    options.fps = 0;
    for (const auto &c : cases) {
        SCOPED_TRACE(c.pixels);
        gl::resetAll();
        gl::play({gl::polls(40), gl::pointer(500, 100), gl::polls(20), gl::press(gl::MIDDLEMOUSE),
                  gl::pointer(500 + c.pixels, 100), gl::release(gl::MIDDLEMOUSE), gl::polls(20),
                  gl::press(gl::LEFTMOUSE), gl::press(gl::RIGHTMOUSE)});
        options.step = c.step;
        const int window = play();
        ASSERT_LT(0, window);
        EXPECT_EQ(c.frame, shownIn(window));
    }
}

// Another window may cover the last frame until the user clicks.
TEST_F(LinePlayback, DrawsItsLastFrameAgain)
{
    options.isTimed = false;
    // The redraw event comes while the last frame waits for a click. The click then ends the wait.
    gl::play({gl::polls(20), gl::post(gl::REDRAW, 1), gl::polls(20), gl::press(gl::LEFTMOUSE)});
    int window = 0;
    const std::vector<std::string> calls = gl::record([&] { window = play(); });
    EXPECT_EQ(6, shownIn(window));
    // reshapeviewport() adapts the viewport to the window, as a program does when it has to
    // redraw.
    EXPECT_TRUE(std::ranges::any_of(
        calls, [](const std::string &call) { return call.starts_with("reshapeviewport"); }));
}

TEST_F(LinePlayback, IsWhereItsSpeedBringsIt)
{
    // A place consists of the number of frames, the index and the direction. 15 frames on from
    // index 0 of 10 is 15 mod 10 = 5, and 15 back from index 2 is -13, which must wrap to 7 rather
    // than stay negative. Direction 0 or speed 0 keeps the index.
    const struct {
        vn_PlaybackPosition place;
        double seconds, speed;
        int index;
    } cases[] = {
        {{10, 0, 1}, 1, 15, 5}, {{10, 2, -1}, 1, 15, 7}, {{10, 3, 0}, 9, 30, 3},
        {{1, 0, 1}, 5, 30, 0},  {{6, 4, 1}, 5, 0, 4},
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.index, c.place.after(c.seconds, c.speed));
}

TEST_F(LinePlayback, RefusesWhatItCannotPlay)
{
    const struct {
        int start, end, step, width;
    } cases[] = {{1, -1, 1, 100}, {1, 3, 0, 100}, {3, 1, 1, 100}, {1, 3, 1, 0}, {7, 8, 1, 100}};
    // In turn: a negative end, a step of 0, an end before the start, a width of 0, and frames
    // beyond the six that exist.
    for (const auto &c : cases) {
        options.start = c.start;
        options.end = c.end;
        options.step = c.step;
        options.width = c.width;
        EXPECT_EQ(-1, play()) << c.start << " to " << c.end;
    }
}

// ---- Dialogs

TEST_F(LinePlayback, DialogOffersOnlyWhatGoesTogether)
{
    std::filesystem::current_path(path("")); // where the browser begins
    using enum dialogs::line_file_sequence::Item;
    // Save also switches timing off, which ghosts the rate. Switching timing on again ends saving,
    // so the picture and alpha items are ghosted instead, together with the loop.
    const struct {
        std::deque<DialogUser::Action> actions;
        std::set<int> ghosted;
    } cases[] = {
        {{{SAVE}, {CANCEL}}, {RATE_LABEL, RATE, ALPHA_LABEL, ALPHA_VALUE}},
        {{{SAVE}, {ALPHA}, {CANCEL}}, {RATE_LABEL, RATE}},
        {{{SAVE}, {ALPHA}, {TIMED}, {CANCEL}},
         {PICTURE_LABEL, PICTURE, ALPHA, ALPHA_LABEL, ALPHA_VALUE, LOOP}},
        {{{TIMED}, {CANCEL}}, {RATE_LABEL, RATE, PICTURE_LABEL, PICTURE, ALPHA, ALPHA_LABEL, ALPHA_VALUE}},
    };
    dialogUser.begin();
    __VN_Dialog *dialog = VN_dialogGet(DIALOG);
    for (const auto &c : cases) {
        // The dialog keeps its switches from one run to the next, so each case starts with timing
        // and loop on, and saving and alpha off.
        for (const int item : {int(TIMED), int(SAVE), int(ALPHA), int(LOOP)})
            VN_setStateItem(dialog, item, item == TIMED || item == LOOP);
        dialogUser.dialogs = {choose(path("shot.3.lin")), c.actions};
        EXPECT_EQ(0, vn_dialogLinShow(/*sequence=*/1));
        std::set<int> ghosted;
        // Items are numbered from 1.
        for (int item = 1; item <= dialog->nitems; ++item)
            if (VN_getStateGhost(dialog, item))
                ghosted.insert(item);
        EXPECT_EQ(c.ghosted, ghosted) << c.actions.size();
    }

    const auto typed = DialogUser::typed;
    dialogUser.dialogs = {choose(path("shot.3")),
                          {typed(START, "2"),
                           typed(END, "3"),
                           typed(STEP, "1"),
                           typed(WIDTH, "101"),
                           {SAVE},
                           {ALPHA},
                           typed(PICTURE, path("saved")),
                           typed(BACKGROUND, "7"),
                           typed(BACKGROUND_GREEN, "0.5"),
                           typed(BACKGROUND_BLUE, "0"),
                           typed(ALPHA_VALUE, "1.7"),
                           {PLAY}}};
    EXPECT_EQ(1, vn_dialogLinShow(/*sequence=*/1));
    VN_Picture picture = {};
    ASSERT_EQ(1, VN_pictureRead(path("saved.3").c_str(), &picture));
    // The first pixel is background. Its red of 7 is limited to 1 and gives 255, its green of 0.5
    // gives 127, and its alpha is 0.
    EXPECT_EQ(std::vector<int>({255, 127, 0, 0}),
              std::vector<int>({picture.red[0], picture.green[0], picture.blue[0], picture.alpha[0]}));
    // Pixel 65 is on the line of frame 3. The alpha of 1.7 is limited to 1, so the line is opaque.
    EXPECT_EQ(255, picture.alpha[65]);
    VN_pictureDispose(&picture);
}

TEST_F(LinePlayback, DialogTellsWhatAFileHolds)
{
    std::filesystem::current_path(path("")); // where the browser begins
    using enum dialogs::line_file_information::Item;
    dialogUser.begin();
    dialogUser.dialogs = {choose(path("shot.2")), {{EXIT}}};
    EXPECT_EQ(1, vn_dialogLinInfo());
    std::map<int, std::string> shown = dialogUser.seen.back();
    // The dialog may show only the end of a long path.
    EXPECT_TRUE(path("shot.2").ends_with(shown[NAME])) << shown[NAME];
    // These are the texts of five items in a row, starting with COMMENT, so their order here must
    // be that of the items.
    const char *const expected[] = {"No comment...", "3.7", "2", "1", "floating point   32 bit   Monochrome"};
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(expected[i], shown[COMMENT + i]);
    // Only the browser is answered here, as no second dialog may open for a file that can't be
    // read.
    dialogUser.dialogs = {choose("/nowhere/shot")};
    EXPECT_EQ(0, vn_dialogLinInfo());
}

TEST_F(LinePlayback, DialogPrintsAsItsSwitchesSay)
{
    using enum dialogs::print_line_file::Item;
    const auto install = [this](const char *program, const std::string &script) {
        std::ofstream(path(program)) << "#!/bin/sh\n" << script << "\n";
        std::filesystem::permissions(path(program), std::filesystem::perms::owner_all);
    };
    // These scripts stand in for the system's printing commands: one names a single printer, the
    // other keeps what it is sent in a file.
    install("lpstat", "echo room5 accepts requests");
    install("lp", "cat >" + path("pages"));
    // The folder comes first, so that its scripts are found before the real commands. The former
    // path stays behind it, as the scripts need cat.
    setenv("PATH", (folder + ":" + getenv("PATH")).c_str(), 1);
    dialogUser.begin();
    dialogUser.dialogs = {{DialogUser::typed(NAME, path("shot.1.lin")), {MIRROR_X}, {BOX}, {ROUND}, {PRINT}}};
    vn_dialogLaserWriter();
    const std::string pages = content("pages");
    // The pieces belong to the switches: in PostScript, 1 setlinecap means round ends, closepath
    // closes the box, and the negative number is an x that has been mirrored.
    for (const char *piece : {"1 setlinecap\n", "closepath", "\n-21"})
        EXPECT_NE(pages.npos, pages.find(piece)) << piece << " isn't in " << pages;
}
