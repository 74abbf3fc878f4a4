// The windows of the host: the picture must follow the panel.

#include <X11/Xutil.h>
#include <X11/keysym.h>
#include <Xm/List.h>
#include <Xm/MessageB.h>
#include <signal.h>
#include <stdlib.h>
#include <sys/wait.h>
#include <tiffio.h>
#include <unistd.h>

#include <array>
#include <fstream>

#include "host/pictures.h"
#include "host/project.h"
#include "host/windows/session.h"
#include "platform/viewkit/widgets.h"
#include "tests/accepted.h"
#include "tests/panel/panel_fixture.h"
#include "tests/panel/shown_texts.h"

// Puts the panel and the session on the tool of the scene fixture, so tests drive real windows and
// compare sampled pixels. Members are built in the order of their declaration: panel and inputs
// must exist before session. inputs is shared with it: tests append files, and what the user
// deletes in the panel vanishes from the list.
class SessionTest : public SceneTest
{
  protected:
    // Returns the pixels of the picture as the user sees them.
    std::vector<unsigned long> picture() const
    {
        const Widget view = find("picture");
        Dimension width, height;
        XtVaGetValues(view, XtNwidth, &width, XtNheight, &height, nullptr);
        XImage *image = XGetImage(app.display, XtWindow(view), 0, 0, width, height, AllPlanes, ZPixmap);
        std::vector<unsigned long> pixels;
        // Takes every fourth pixel of every fourth line: a view of 300 by 200 gives 75 * 50 = 3750
        // samples. A change between the sampled points goes unnoticed.
        for (int y = 0; y < height; y += 4)
            for (int x = 0; x < width; x += 4)
                pixels.push_back(XGetPixel(image, x, y));
        XDestroyImage(image);
        return pixels;
    }

    // Holds the expected pixels by reference. The vector must therefore outlive act(), but an
    // earlier action of the same list may still fill it, since it is read at each poll.
    Action waitForPicture(const std::vector<unsigned long> &expected)
    {
        return wait([&expected, this] { return picture() == expected; });
    }
    Action waitForOtherThan(const std::vector<unsigned long> &former)
    {
        return wait([&former, this] { return picture() != former; });
    }

    Job::Pairs inputs;
    LumacastGUI panel{tool.get()};
    Session session{app, *tool, kit, panel, {inputs}};
};

TEST_F(SessionTest, ThePictureFollowsTheSettingsAndTheFrame)
{
    const auto controls = [] {
        Position y;
        XtVaGetValues(find("pictureWindow*controls"), XtNy, &y, nullptr);
        return y;
    };
    const Position atFirst = controls();
    std::vector<unsigned long> first, changed;
    // Each poll stores the picture in first, so the last poll leaves the accepted one there. An
    // area of a single colour has equal samples at the start and half-way, and doesn't count as a
    // picture.
    const Action waitForShownPicture = wait([&] {
        first = picture();
        const size_t middle = first.size() / 2;
        return first[middle] != first[0];
    });
    act({waitForShownPicture});
    EXPECT_EQ(controls(), atFirst) << "who clicks early would miss them";
    addToAccepted(textsIn(find("pictureWindow*controls")));

    // The picture fits its window at once. Later ones are compared with it.
    const size_t former = first.size();
    act({[] { XtVaSetValues(find("pictureWindow"), XtNwidth, 900, XtNheight, 500, nullptr); },
         wait([&] { return picture().size() != former; }), waitForShownPicture});

    // Switching the shadows off and on again must bring back the very same samples, not merely
    // similar ones. changed is a copy taken in between.
    act({click("toggleshadows"), waitForOtherThan(first), [&] { changed = picture(); }, click("toggleshadows"),
         waitForPicture(first)});
    act({enter("pictureWindow*frame", "20"), key(XK_Return), waitForOtherThan(first),
         enter("pictureWindow*frame", "1"), key(XK_Return), waitForPicture(first)});
    // The click lands in the middle of the slider, yet the frame goes from 1 to 5 and not to the
    // middle of the 48 frames.
    act({click("frameSlider"), waitForOtherThan(first),
         [] { EXPECT_EQ(vk::text(find("pictureWindow*frame")), "5") << "a tenth of the way"; },
         enter("pictureWindow*frame", "1"), key(XK_Return), waitForPicture(first)});
    act({click("togglePreview"), waitForOtherThan(first), click("toggleRender"), waitForPicture(first)});
    EXPECT_NE(changed, first);
}

// Counts the frames whose render has begun, and can act while the next one is rendered.
class CountedRenders : public SessionTest
{
  protected:
    // Puts itself in front of the progress hook that is installed by then and passes every report
    // on to it. The hook is a plain function pointer, so the lambda can't capture anything: shown,
    // begun and meanwhile have to be static, and begun starts anew for each test.
    CountedRenders()
    {
        static void (*shown)(float done);
        shown = DK_Tool::progressShown;
        begun = 0;
        DK_Tool::progressShown = [](float done) {
            begun += done == 0.1f; // reported once per frame, as its render begins
            shown(done);
            // meanwhile is emptied before it is called. A report that arrives during the call
            // can't start it again, and tests can wait for !meanwhile to know that the render was
            // reached.
            if (done == 0.1f && meanwhile)
                std::exchange(meanwhile, nullptr)();
        };
    }

    // Waits long enough for an unneeded render to begin.
    static void rest()
    {
        using Clock = std::chrono::steady_clock;
        // The end is computed when the action runs, so the 300 milliseconds start after the action
        // before it.
        wait([end = Clock::now() + std::chrono::milliseconds(300)] { return Clock::now() > end; })();
    }

    static inline int begun = 0;
    static inline std::function<void()> meanwhile;
};

TEST_F(CountedRenders, OneForASettingThatIsChangedDuringARender)
{
    const std::vector<unsigned long> empty = picture();
    tool->set("_cameraType", "2"); // SIZE_TYPED
    tool->set("_customXres", "1440");
    tool->set("_customYres", "960");
    act({waitForOtherThan(empty)});
    for (const bool isSlow : {false, true}) {
        SCOPED_TRACE(isSlow ? "a slow click" : "a quick click");
        const std::string before = setting("_shadow");
        const std::vector<unsigned long> former = picture();
        begun = 0;
        // Runs within the progress report, so the button must act at once: setButton sends the
        // event directly, while click would only queue its steps.
        meanwhile = [isSlow] {
            setButton(true);
            if (!isSlow)
                setButton(false);
        };
        // The pointer has to be on the button before the render starts, since meanwhile only
        // presses. Flipping _reflection makes the frame out of date and so starts that render.
        std::vector<Action> actions = {point("toggleshadows"),
                                       [this] { tool->_reflection ^= 1, tool->setDirtyFlag(); },
                                       wait([] { return !meanwhile; })};
        // In the slow case the button stays down for 300 milliseconds after the render is reached.
        // A render begun in this time would raise the count to 3.
        if (isSlow)
            actions.insert(actions.end(), {rest, [] { setButton(false); }});
        actions.insert(actions.end(),
                       {wait([&] { return setting("_shadow") != before; }), waitForOtherThan(former), rest});
        act(actions);
        EXPECT_EQ(begun, 2) << "the one that was given up, and that with the new setting";
    }
}

// Scrolling the pages must not interrupt the frame.
TEST_F(CountedRenders, OneForAFrameWhoseSettingsAreOnlyLookedAt)
{
    // The position within the scrolled area: it gets smaller as the pages are scrolled down, for
    // example from 0 to -30.
    const auto top = [] {
        Position y;
        XtVaGetValues(find("settings*Lumacast"), XtNy, &y, nullptr);
        return y;
    };
    const std::vector<unsigned long> empty = picture();
    XtVaSetValues(find("panelWindow"), XtNheight, 300, nullptr);
    act({waitForOtherThan(empty)});
    const struct {
        const char *widget;
        bool byWheel;
    } cases[] = {{"sceneInfo*label", false}, {"pictureWindow*picture", false}, {"sceneInfo*label", true}};
    for (const auto &[widget, byWheel] : cases) {
        SCOPED_TRACE(widget);
        const std::vector<unsigned long> former = picture();
        begun = 0;
        // byWheel is copied under its own name, as not all compilers let a lambda capture a
        // structured binding by reference.
        meanwhile = [&, byWheel = byWheel] {
            const Position before = top();
            if (byWheel) {
                wheelDown()();
            } else {
                setButton(true);
                setButton(false);
            }
            XSync(app.display, False);
            // A render asks isUnwanted whether to go on; here the test asks, up to 100 times. The
            // wheel moves the pages during these calls, which ends the loop early, while after a
            // click all 100 answers have to be no.
            for (int polls = 0; polls < 100 && top() == before; polls++)
                EXPECT_FALSE(DK_Tool::isUnwanted());
            EXPECT_EQ(top() < before, byWheel);
        };
        act({point(widget), [this] { tool->_reflection ^= 1, tool->setDirtyFlag(); },
             wait([] { return !meanwhile; }), waitForOtherThan(former), rest});
        EXPECT_EQ(begun, 1);
    }
}

TEST_F(CountedRenders, NoneInTheSecondRoundOfAnAnimation)
{
    const std::vector<unsigned long> empty = picture();
    act({waitForOtherThan(empty)});
    begun = 0;
    tool->_frameEnd = 4;
    tool->updateDuration();
    int rounds = 0, last = 1;
    act({click("play"), wait([&] {
             const int now = atoi(vk::text(find("pictureWindow*frame")).c_str());
             // A lower number than at the last poll marks a new round: 1 2 3 4 1 counts once, and
             // so does 2 4 1, where 1 and 3 were missed.
             rounds += now < last; // not each frame can be seen on a busy machine
             last = now;
             return rounds == 3;
         }),
         click("play")});
    // Frames 2, 3 and 4 are rendered in the first round, and the rounds after it must show them
    // again without rendering.
    EXPECT_EQ(begun, 3) << "the first frame was there";

    std::vector<unsigned long> full = picture();
    act({choose("size", "half"), waitForOtherThan(full)});
    EXPECT_EQ(begun, 4);
}

// In a window that is too low, the pages scroll. Frames are rendered only when the layout has settled.
TEST_F(SessionTest, ThePagesFollowTheirWindow)
{
    const auto widthOf = [](const char *widget) {
        Dimension width;
        XtVaGetValues(find(widget), XtNwidth, &width, nullptr);
        return width;
    };
    const std::vector<unsigned long> empty = picture();
    act({waitForOtherThan(empty)});
    for (const int height : {800, 691, 300}) {
        const std::vector<unsigned long> former = picture();
        XtVaSetValues(find("panelWindow"), XtNwidth, 900, XtNheight, height, nullptr);
        act({wait([&] { return widthOf("sceneInfo") > 800 && widthOf("Texture_Controls") > 800; }),
             [this] { tool->_reflection ^= 1, tool->setDirtyFlag(); }, waitForOtherThan(former)});
    }

    const auto top = [] {
        Position y;
        XtVaGetValues(find("settings*Lumacast"), XtNy, &y, nullptr);
        return y;
    };
    act({point("sceneInfo*label"), wheelDown(), wait([&] { return top() < -10; })});
}

static std::string labelOf(const char *label)
{
    return labelOf(find(label));
}

// Ignores blanks: a line can end at any of them, or within a path, depending on the length of the folder's name.
static bool says(const char *label, const std::string &words)
{
    const auto joined = [](std::string text) {
        std::erase(text, ' ');
        return text;
    };
    return joined(labelOf(label)).find(joined(words)) != std::string::npos;
}

// A missing file gives an empty string, just as an empty one does.
static std::string contentOf(const std::string &path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// A PNG ends with its IEND chunk, whose checksum is the same in each file, so one that is still
// being written doesn't pass.
static bool isWhole(const std::string &png)
{
    return contentOf(png).ends_with("IEND\xae\x42\x60\x82");
}

// Shows frames in the window, saves them as the user does and returns the content of the files.
class ShotsOfSession : public SessionTest
{
  protected:
    // The number gives each shot a file of its own, so no question about replacing one comes up
    // and isWhole can't be satisfied by an older shot. The save follows the Return at once and has
    // to deliver the entered frame.
    std::string shot(const char *frame)
    {
        const std::string path = folder + "/" + std::to_string(++shots) + ".png";
        act({enter("pictureWindow*frame", frame), key(XK_Return), click("savePicture"),
             enter("pictureFile*Text", path), click("pictureFile*OK"), wait([&] { return isWhole(path); })});
        return contentOf(path);
    }

  private:
    int shots = 0;
};

TEST_F(ShotsOfSession, HaveThePictureOfTheirNumberOrTheTexturesOwn)
{
    std::vector<std::string> own;
    // The shots without an input are the reference: frames 1 and 9 must differ from them later,
    // and frame 5 must not, as the clip has no picture for it.
    for (const char *frame : {"1", "5", "9"})
        own.push_back(shot(frame));
    for (const char *number : {"0001", "0009"})
        convertPicture(database + "/PICTURES/tiles.pic", folder + "/clip." + number + ".png");
    ASSERT_TRUE(tool->set("input", "ball"));
    // The four # stand for the frame number with leading zeros, so frame 5 asks for clip.0005.png.
    inputs.push_back({"ball", folder + "/clip.####.png"});
    act({wait([this] { return tool->isConnected(0); })});

    EXPECT_NE(shot("1"), own[0]);
    EXPECT_EQ(shot("5"), own[1]);
    EXPECT_TRUE(says("troubles", "clip.0005.png can't be read"));
    EXPECT_NE(shot("9"), own[2]);
    EXPECT_EQ(labelOf("troubles"), "");
}

// A clip may be shorter than the scene, as in slow motion.
TEST_F(ShotsOfSession, AreTheFramesThatTheirProjectRenders)
{
    const std::string clip = folder + "/clip.", project = folder + "/project", frame = folder + "/frame";
    for (const char *number : {"0001", "0002"})
        convertPicture(database + "/PICTURES/tiles.pic", clip + number + ".png");
    convertPicture(database + "/PICTURES/ball.pic", clip + "0003.png");
    ASSERT_TRUE(tool->set("input", "tiles"));
    inputs.push_back({"tiles", clip + "####.png"});
    act({wait([this] { return tool->isConnected(0); })});

    // Runs the host as a separate program on the saved project and returns its exit status: 0
    // without complaint, 3 when a frame is written in spite of one, 1 when a picture within the
    // clip is missing.
    const auto render = [&](const std::string &frames) {
        const std::string call =
            built("lumahost") + " --frames " + frames + " --project " + project + " --output " + frame;
        return WEXITSTATUS(system((call + " >/dev/null 2>&1").c_str()));
    };
    const std::string early = shot("2"), late = shot("20");
    EXPECT_TRUE(says("troubles", "has pictures 1 to 3"));
    act({click("saveProject"), enter("projectFile*Text", project), click("projectFile*OK")});
    EXPECT_EQ(render("2"), 0);
    EXPECT_EQ(render("20"), 3) << "not all is as it should be";
    EXPECT_TRUE(contentOf(frame + ".0002.png") == early);
    EXPECT_TRUE(contentOf(frame + ".0020.png") == late);

    // A gap within the clip weighs more than its early end: saving now brings up an error, and
    // rendering frames 1 to 3 fails. Frame 20 doesn't need the lost picture and comes out as
    // before.
    std::filesystem::remove(clip + "0002.png");
    act({click("saveProject"), click("projectFile*OK"), click("question*OK"), click("error*OK")});
    EXPECT_EQ(render("1-3"), 1);
    EXPECT_EQ(render("20"), 3);
    EXPECT_TRUE(contentOf(frame + ".0020.png") == late);
}

// Each kind of file is removed, comes back damaged, changes and is restored, while two frames are shown in turn.
TEST_F(ShotsOfSession, ShowTheirFilesAsTheyAreAndTellWhatTheyLack)
{
    const std::string logo = folder + "/logo.png", other = folder + "/other.png",
                      tiles = database + "/PICTURES/tiles.pic";
    convertPicture(tiles, logo);
    convertPicture(database + "/PICTURES/ball.pic", other);
    const std::string logoAsItWas = contentOf(logo), tilesAsTheyWere = contentOf(tiles);
    ASSERT_TRUE(tool->set("input", "ball"));
    inputs.push_back({"ball", logo});
    act({wait([this] { return tool->isConnected(0); })});

    const std::string first = shot("1"), second = shot("9");
    ASSERT_NE(first, second);

    // Each case starts from the files that the one before left, so their order counts. isSeen
    // tells whether the frames must differ from the first shots: while logo.png is missing or cut
    // short they must not, so the picture read earlier stays in use.
    const struct {
        const char *what;
        std::string file, content; // the new content; empty: the file is missing
        const char *told;
        bool isSeen;
    } cases[] = {
        {"an input without its file", logo, "", "logo.png can't be read", false},
        {"one that is just being written", logo, logoAsItWas.substr(0, 900), "logo.png", false},
        {"another picture", logo, contentOf(other), "", true},
        {"the former one", logo, logoAsItWas, "", false},
        {"the scene without a picture", tiles, "", "tiles is missing", true},
        {"with it", tiles, tilesAsTheyWere, "", false},
    };
    for (const auto &[what, file, content, told, isSeen] : cases) {
        SCOPED_TRACE(what);
        std::filesystem::remove(file);
        // The unnamed stream is closed at the end of this statement, so the whole content is in
        // the file before the next shot.
        if (!content.empty())
            std::ofstream(file, std::ios::binary) << content;
        for (const char *frame : {"1", "9"}) {
            EXPECT_EQ(shot(frame) == (*frame == '1' ? first : second), !isSeen) << "in frame " << frame;
            const std::string line = labelOf("troubles");
            EXPECT_TRUE(*told ? says("troubles", told) : line.empty()) << line;
        }
    }
}

TEST_F(SessionTest, APictureIsDimmedWhenTheNextOneFails)
{
    const std::vector<unsigned long> empty = picture();
    act({waitForOtherThan(empty)});
    const std::vector<unsigned long> former = picture();
    // The resolution takes effect when the custom camera is switched on. 32000 * 32000 pixels of
    // four bytes are about 4 GB, and this frame is expected to fail.
    tool->set("_customXres", "32000");
    tool->set("_customYres", "32000");
    act({click("toggleUseCustomCamera"), waitForOtherThan(former)});
    const std::vector<unsigned long> dimmed = picture();
    // Adds up the second lowest byte of each sample: 0x204060 counts as 0x40 = 64.
    const auto brightness = [](const std::vector<unsigned long> &pixels) {
        uint64_t sum = 0;
        for (const unsigned long pixel : pixels)
            sum += pixel >> 8 & 255;
        return sum;
    };
    EXPECT_LT(brightness(dimmed), brightness(former));
    act({click("toggleUseVantCamera"), waitForPicture(former)});
}

TEST_F(SessionTest, ThePreviewHasTheShapeOfTheFrame)
{
    std::vector<unsigned long> former = picture();
    act({waitForOtherThan(former), click("toggleUseCustomCamera"), click("togglePreview"),
         [&] { former = picture(); }, enter("xRes", "300"), key(XK_Return),
         wait([&] { return picture() != former; })});
    for (const auto &[camera, size] : {std::pair("toggleUsePellorCamera", "720 x 576"),
                                       std::pair("toggleUseVantCamera", "960 x 540")})
        act({click(camera), wait([size = size] { return labelOf("status").find(size) != std::string::npos; })});
}

// Returns the left, right, bottom and top edge of the red pixels in the upper half: one gem of the mobile.
static std::array<int, 4> redGem(const std::string &path)
{
    DK_Image image = readPicture(path);
    // An empty range to begin with: without any red pixel left stays 300 and right -1, which the
    // caller recognizes by left being larger.
    std::array<int, 4> bounds = {300, -1, 200, -1};
    for (int y = 100; y < 200; y++)
        for (int x = 0; x < 300; x++) {
            const uint32_t pixel = image.getLine(y)[x];
            const uint32_t red = pixel & 255, green = pixel >> 8 & 255, blue = pixel >> 16 & 255;
            // Red must be more than three times as strong as each other channel: 90 passes with 29
            // (87) and fails with 30 (90). Pixels with red up to 80 are left out, whatever their
            // ratio.
            if (red > 80 && green * 3 < red && blue * 3 < red)
                bounds = {std::min(bounds[0], x), std::max(bounds[1], x), std::min(bounds[2], y),
                          std::max(bounds[3], y)};
        }
    return bounds;
}

TEST_F(SessionTest, ThePreviewFramesWhatIsRenderedAtEachPixelRatio)
{
    act({click("toggleUseCustomCamera"), enter("yRes", "200"), key(XK_Return), enter("xRes", "300"),
         key(XK_Return), choose("optionMenuPreview", "pBPrevShaded")});
    for (const std::string ratio : {"0.5", "1", "2"}) {
        SCOPED_TRACE(ratio);
        act({enter("pixelRatio", ratio.c_str()), key(XK_Return)});
        std::vector<std::array<int, 4>> gems;
        // The render comes first, so gems[0] is its gem and gems[1] that of the preview.
        for (const std::string kind : {"Render", "Preview"}) {
            const std::string path = folder + "/" + kind + ratio + ".png", toggle = "toggle" + kind;
            act({click(toggle.c_str()), click("savePicture"), enter("pictureFile*Text", path),
                 click("pictureFile*OK"), wait([&] { return isWhole(path); })});
            gems.push_back(redGem(path));
        }
        // Also guards the comparison below: two pictures without a gem would have equal bounds and
        // pass.
        ASSERT_GT(gems[0][1], gems[0][0]) << "the gem isn't in the render";
        for (int side = 0; side < 4; side++)
            EXPECT_NEAR(gems[0][side], gems[1][side], 4) << "side " << side; // thin tips are blurred in renders
    }
}

TEST_F(SessionTest, ASavedPictureIsTheOneThatIsSeen)
{
    const std::string path = folder + "/seen";
    const std::vector<unsigned long> empty = picture();
    // The save follows the switch to the preview at once, so the first pixel tells which of the
    // two was written.
    act({waitForOtherThan(empty), click("togglePreview"), click("savePicture"),
         enter("pictureFile*Text", path), click("pictureFile*OK")});

    DK_Image saved = readPicture(path + ".png");
    EXPECT_EQ(saved.getLine(0)[0], 0xff000000) << "the preview's background, where renders have tiles";
}

TEST_F(SessionTest, ASavedPictureHasTheSizeOfTheSettingsOrIsNotWritten)
{
    const auto save = [this](const std::string &name) {
        return std::vector<Action>{click("savePicture"), enter("pictureFile*Text", folder + "/" + name),
                                   click("pictureFile*OK")};
    };
    // The cases build on each other: the half size chosen in the second still holds in the third.
    const struct {
        const char *what, *name;
        std::vector<Action> before;
    } cases[] = {
        {"that isn't rendered yet", "due.png", {}},
        {"that is looked at in another size", "half.png", {choose("size", "half")}},
        {"of the preview", "preview.png", {click("togglePreview")}},
    };
    // The width gets no Return, yet the first file must already have it: leaving the field for the
    // save has to be enough.
    act({click("toggleUseCustomCamera"), enter("yRes", "1200"), key(XK_Return), enter("xRes", "2200")});
    for (const auto &[what, name, before] : cases) {
        SCOPED_TRACE(what);
        act(before);
        act(save(name));
        act({wait([&] { return isWhole(folder + "/" + name); })});
        EXPECT_EQ(readPicture(folder + "/" + name).getRect(), (DK_IRect2{{0, 0}, {2200, 1200}}));
    }

    unsetenv("VN_MI_TRACER");
    act({choose("optionMenuRender", "pBMentalRay")});
    act(save("none.png"));
    act({wait([] { return labelOf("status").starts_with("Not saved"); })});
    EXPECT_FALSE(std::filesystem::exists(folder + "/none.png"));
}

TEST_F(SessionTest, FilesAreReplacedOnlyWhenTheUserSaysSo)
{
    const std::string path = folder + "/work.png";
    const std::vector<unsigned long> empty = picture();
    act({waitForOtherThan(empty)});
    for (const auto &[button, dialog] :
         {std::pair("savePicture", "pictureFile*"), std::pair("saveProject", "projectFile*")}) {
        SCOPED_TRACE(button);
        std::ofstream(path) << "work";
        const std::string ok = dialog + std::string("OK"), cancel = dialog + std::string("Cancel");
        act({click(button), enter(dialog + std::string("Text"), path), click(ok), click("question*Cancel"),
             click(cancel)});
        EXPECT_EQ(contentOf(path), "work");

        // No name is typed this time: the dialog still has the one that was cancelled.
        act({click(button), click(ok), click("question*OK")});
        EXPECT_NE(contentOf(path), "work");
    }
}

TEST_F(SessionTest, TheNextFileGoesBesideTheLastOne)
{
    const std::vector<unsigned long> empty = picture();
    // point gives the dialog the keyboard focus without a click into the text field, so the typed
    // b has to get there by itself. The folder is kept and .png added.
    act({waitForOtherThan(empty), click("savePicture"), enter("pictureFile*Text", folder + "/first"),
         click("pictureFile*OK"), click("savePicture"), point("pictureFile*ItemsList"), key(XK_b),
         [] { EXPECT_TRUE(XmListItemExists(find("pictureFile*ItemsList"), vk::Text("first.png"))); },
         click("pictureFile*OK")});
    EXPECT_TRUE(std::filesystem::exists(folder + "/b.png"))
        << "what is typed takes the place of the last name";
}

TEST_F(SessionTest, EachInputGetsThePictureThatIsChosenForIt)
{
    const std::string path = folder + "/kept.project", ball = database + "/PICTURES/ball.pic",
                      tiles = database + "/PICTURES/tiles.pic";
    for (const char *name : {"ball", "tiles"})
        ASSERT_TRUE(tool->set("input", name));
    const Action choose = click("choosePicture"), ok = click("inputFile*OK");
    const std::string file = "inputFile*Text";
    act({click("inputPictures"), clickLine("listInputs", 2), choose, enter(file, tiles), ok, choose,
         enter(file, ball), ok, // the same input is still selected
         clickLine("listInputs", 1), choose, enter(file, tiles), ok, click("inputs*OK"),
         click("togglereflections")});
    for (const auto &[leg, path] : {std::pair(0u, tiles), std::pair(1u, ball)}) {
        const DK_Image shown = tool->getChildImage(1, leg);
        DK_Image chosen;
        ASSERT_TRUE(chosen.read(path.c_str()));
        // Equal sizes are required first, as the comparison reads as many pixels of shown as
        // chosen has.
        ASSERT_TRUE(shown.getDataPtr() && shown.getRect() == chosen.getRect()) << path;
        EXPECT_TRUE(std::equal(chosen.getDataPtr(),
                               chosen.getDataPtr() + chosen.getRect().width() * chosen.getRect().height(),
                               shown.getDataPtr()))
            << path;
    }

    act({click("saveProject"), enter("projectFile*Text", path), click("projectFile*OK")});
    EXPECT_EQ(contentOf(path),
              "Lumacast\ninput ball=" + tiles + "\ninput tiles=" + ball + "\n" + written(*tool));
}

TEST_F(SessionTest, WhatAnInputLosesOfItsPictureIsToldInTheWindow)
{
    const std::string cut = folder + "/cut.tif";
    TIFF *const tiff = TIFFOpen(cut.c_str(), "w");
    // Describes a picture of a single pixel with four samples of 8 bits, the fourth being alpha
    // that isn't multiplied into the colours.
    for (const auto &[which, value] : {std::pair{TIFFTAG_IMAGEWIDTH, 1},
                                       {TIFFTAG_IMAGELENGTH, 1},
                                       {TIFFTAG_BITSPERSAMPLE, 8},
                                       {TIFFTAG_SAMPLESPERPIXEL, 4},
                                       {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB},
                                       {TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG}})
        TIFFSetField(tiff, uint32_t(which), value);
    const uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
    TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &alpha);
    // Red 97, green 98, blue 99 and alpha 128, so the pixel is about half transparent and its
    // alpha matters.
    char pixel[] = "abc\x80";
    TIFFWriteScanline(tiff, pixel, 0, 0);
    TIFFClose(tiff);

    ASSERT_TRUE(tool->set("input", "tiles"));
    std::string told;
    act({click("inputPictures"), click("choosePicture"), enter("inputFile*Text", cut), click("inputFile*OK"),
         [&] { told = labelOf(XmMessageBoxGetChild(find("inputs"), XmDIALOG_MESSAGE_LABEL)); },
         click("inputs*OK")});
    EXPECT_TRUE(told.starts_with("The alpha of cut.tif is left out")) << told;
}

// Elsewhere in this dialog, Home and End go to the first and last file of the list.
TEST_F(SessionTest, HomeAndEndMoveInATypedFileName)
{
    ASSERT_TRUE(tool->set("input", "tiles"));
    std::string typed;
    // bc becomes abc after Home and a, then abcd after End and d. If End did not reach the field,
    // d would follow the a: adbc.
    act({click("inputPictures"), click("choosePicture"), enter("inputFile*Text", "bc"), key(XK_Home),
         key(XK_a), key(XK_End), key(XK_d), [&] { typed = vk::text(find("inputFile*Text")); },
         click("inputFile*Cancel"), click("inputs*OK")});
    EXPECT_EQ("abcd", typed);
}

TEST_F(SessionTest, ANewVersionKeepsTheUsersWorkAndAnotherSceneHasItsOwn)
{
    const std::string scenes = database + "/SCENES/", second = scenes + "sample.2-0.dsc";
    // Makes a second version of the scene out of the first that differs only in its last frame, 30
    // instead of 48. It is written to disk later, once the user's work exists.
    std::string text = contentOf(scenes + "sample.1-0.dsc");
    const std::string frames = "FRAME 1 48 1 1 ";
    ASSERT_NE(text.find(frames), std::string::npos);
    text.replace(text.find(frames), frames.size(), "FRAME 1 30 1 1 ");

    const std::vector<unsigned long> empty = picture();
    std::vector<unsigned long> plain, tiled, own;
    ASSERT_TRUE(tool->set("input", "tiles"));
    // Gathers the user's work: another picture for tiles, no shadows and an animation twice as
    // long. plain and tiled are kept on the way.
    act({waitForOtherThan(empty), [&] { plain = picture(); }, click("inputPictures"), click("choosePicture"),
         enter("inputFile*Text", database + "/PICTURES/ball.pic"), click("inputFile*OK"), click("inputs*OK"),
         waitForOtherThan(plain), [&] { tiled = picture(); }, click("toggleshadows"), waitForOtherThan(tiled),
         click("toggleAnimStretch"), enter("scale", "2"), key(XK_Return)});
    own = picture();

    std::ofstream(second) << text;
    // Nothing is selected in the browser, so OK takes the newest version of the same scene. Its
    // first frame must look like own, which shows that the work was carried over.
    act({click("scenePushButton"), click("Scene_Browser*OK"), waitForPicture(own)});
    EXPECT_EQ(setting("_fullScnName"), "sample.2-0.dsc");
    EXPECT_EQ(setting("_frameEnd"), "60") << "30 of the new version, twice as long";
    EXPECT_EQ(setting("_shadow"), "0");
    EXPECT_TRUE(tool->isConnected(0));

    std::filesystem::remove(second); // only the first version is left
    // Defaults reset the settings but leave the inputs: the last frame is 48 again and shadows are
    // on, while tiles is still connected.
    act({click("pBDefaultSettings"), click("question*OK"), waitForOtherThan(own)});
    EXPECT_EQ(setting("_fullScnName"), "sample.1-0.dsc");
    EXPECT_EQ(setting("_frameEnd"), "48");
    EXPECT_EQ(setting("_shadow"), "1");
    EXPECT_TRUE(tool->isConnected(0));
    EXPECT_NE(picture(), plain) << "the tiles have another picture";

    // Now no version of the scene is left on disk, and the one in memory has to serve. No question
    // comes, as the settings are already the defaults; shadows off then gives own again.
    std::filesystem::remove(scenes + "sample.1-0.dsc");
    act({click("pBDefaultSettings"), click("toggleshadows"), waitForPicture(own)});
    EXPECT_TRUE(tool->_sceneLoaded);

    act({click("scenePushButton"), clickLine("listScenes", 1), click("Scene_Browser*OK"),
         click("question*OK"), waitForOtherThan(own)});
    EXPECT_EQ(setting("_scnName"), "close_up.1-0");
    EXPECT_EQ(setting("_shadow"), "1");
    EXPECT_EQ(tool->numLegs(), 0u);
}

TEST_F(SessionTest, AnotherSceneTakesThePlaceOfTheUsersWorkOnlyWhenHeAgrees)
{
    enum { CLOSE_UP = 1, SAMPLE };
    const auto choose = [](int scene, const char *answer) {
        std::vector<Action> actions = {click("scenePushButton"), clickLine("listScenes", scene),
                                       click("Scene_Browser*OK")};
        if (answer)
            actions.push_back(click(answer));
        act(actions);
    };
    const auto addInput = [this] {
        ASSERT_TRUE(tool->set("input", "ball"));
        inputs.push_back({"ball", database + "/PICTURES/tiles.pic"});
    };
    // The number of inputs is tested first, so isConnected(0) is asked only when input 0 exists.
    const auto hasInput = [this] { return tool->numLegs() == 1 && tool->isConnected(0); };
    const auto hasSetting = [this] { return setting("_shadow") == "0"; };
    const struct {
        const char *what;
        std::vector<Action> work;
        std::function<bool()> isThere;
    } cases[] = {
        {"a setting", {click("toggleshadows")}, hasSetting},
        {"an input alone", {addInput, wait(hasInput)}, hasInput},
    };
    // Cancel must leave work and scene alone, and OK must discard both. The return to SAMPLE
    // restores the start for the next case.
    for (const auto &[what, work, isThere] : cases) {
        SCOPED_TRACE(what);
        act(work);
        choose(CLOSE_UP, "question*Cancel");
        EXPECT_TRUE(isThere());
        EXPECT_EQ(setting("_scnName"), "sample.1-0");

        choose(CLOSE_UP, "question*OK");
        EXPECT_FALSE(isThere());
        EXPECT_EQ(setting("_scnName"), "close_up.1-0");
        choose(SAMPLE, nullptr); // no question, as nothing would be lost
        EXPECT_EQ(setting("_scnName"), "sample.1-0");
    }
}

// The texture is deleted from the scene and comes back later. A project that was saved in between must still contain
// the input.
TEST_F(SessionTest, AnInputWaitsForATextureThatIsGoneFromTheScene)
{
    const std::string scenes = database + "/SCENES/", logo = database + "/PICTURES/ball.pic",
                      project = folder + "/project", content = contentOf(scenes + "sample.1-0.dsc");
    std::string without = content;
    const size_t chapter = without.find("CHAPTER TEXTURES2D NBELEM 2");
    ASSERT_NE(chapter, std::string::npos);
    for (const std::string line : {"       sample-tiles.1-0 ; \n", "       10 1 401 ; \n"}) {
        ASSERT_NE(without.find(line, chapter), std::string::npos);
        without.erase(without.find(line, chapter), line.size());
    }
    // The search for the count starts behind the chapter's name, since TEXTURES2D has a 2 itself.
    // NBELEM 2 becomes NBELEM 1, in keeping with the texture that was taken out.
    without.replace(without.find('2', chapter + strlen("CHAPTER TEXTURES2D")), 1, "1");
    int version = 1;
    const auto load = [&](const std::string &scene) {
        // Each load writes a higher version, 2 to 5 in this test, because the browser takes the
        // newest when nothing is selected.
        std::ofstream(scenes + "sample." + std::to_string(++version) + "-0.dsc") << scene;
        act({click("scenePushButton"), click("Scene_Browser*OK")});
    };
    const auto tells = [](bool expected) {
        return wait([=] { return says("troubles", "The scene has no texture tiles") == expected; });
    };
    const Action isConnected = wait([this] { return tool->numLegs() == 1 && tool->isConnected(0); });

    ASSERT_TRUE(tool->set("input", "tiles"));
    inputs.push_back({"tiles", logo});
    act({isConnected});
    load(without);
    act({tells(true), click("saveProject"), enter("projectFile*Text", project), click("projectFile*OK"),
         click("error*OK")});
    EXPECT_NE(contentOf(project).find("\ninput tiles=" + logo + "\n"), std::string::npos);
    load(content);
    act({isConnected, tells(false)});

    load(without);
    // This time the user deletes the inputs while the texture is missing. The complaint must go,
    // and the texture's return must not bring the input back.
    act({tells(true), click("texturesTab"), click("pBDeleteAllLegs"), tells(false), click("settingsTab")});
    load(content);
    EXPECT_TRUE(inputs.empty()) << "the user has deleted it";
    EXPECT_EQ(tool->numLegs(), 0u);
}

TEST_F(SessionTest, AComplaintStandsInItsDialogUntilTheMistakeIsMended)
{
    const auto complaint = [] {
        return labelOf(XmMessageBoxGetChild(find("Sub_Region_Controls"), XmDIALOG_MESSAGE_LABEL));
    };
    const std::vector<unsigned long> empty = picture();
    // 100 percent from the left is refused, and the dialog stays open for the correction. 30 is
    // accepted and takes the message away before OK is clicked.
    act({waitForOtherThan(empty), click("pBSubRegion"), enter("textFPercentLeft", "100"),
         click("Sub_Region_Controls*OK"), wait([&] { return complaint().starts_with("Left has to be"); }),
         enter("textFPercentLeft", "30"), key(XK_Return),
         [&] { EXPECT_FALSE(complaint().starts_with("Left")); }, click("Sub_Region_Controls*OK")});
    EXPECT_TRUE(labelOf("status").starts_with("Frame 1 of"));

    // Gives the page a text colour that can be recognized, so the last check shows that the status
    // line has returned to it after the complaint.
    constexpr Pixel ofText = 0x202020;
    XtVaSetValues(find("pictureWindow*page"), XmNforeground, ofText, nullptr);
    act({enter("pictureWindow*frame", "99"), key(XK_Return),
         [] { EXPECT_TRUE(labelOf("status").starts_with("There are frames 1 to 48")); }, key(XK_Escape),
         [] { EXPECT_TRUE(labelOf("status").starts_with("Frame 1 of")); }});
    Pixel colour;
    XtVaGetValues(find("status"), XmNforeground, &colour, nullptr);
    EXPECT_EQ(colour, ofText);
}

TEST_F(SessionTest, AComplaintMovesNothingInItsDialog)
{
    // Coordinates on the screen, so both a moved window and a moved button within it would be
    // noticed.
    const auto positionNow = [] {
        Position x, y;
        XtTranslateCoords(find("Antialiasing_Controls*Cancel"), 0, 0, &x, &y);
        return std::pair(x, y);
    };
    const auto isTold = [] {
        const Widget dialog = find("Antialiasing_Controls");
        return labelOf(XmMessageBoxGetChild(dialog, XmDIALOG_MESSAGE_LABEL)).find("Div Threshold") == 0;
    };
    std::pair<Position, Position> before;
    act({click("pbAntiAliasing"), click("toggleAdaptiveSupersampling"), [&] { before = positionNow(); },
         enter("divThresholdText*field", "none"), key(XK_Return), wait(isTold),
         [&] { EXPECT_EQ(positionNow(), before); }, click("Antialiasing_Controls*Cancel")});
}

TEST_F(SessionTest, APartOfTheFrameIsTheSameInTheWindowAndInRendersOfItsProject)
{
    const std::string project = folder + "/part", seen = folder + "/seen.png",
                      rendered = folder + "/rendered";
    const std::vector<unsigned long> empty = picture();
    std::vector<unsigned long> fullPicture, part;
    // The project is saved while the picture is shown at quarter size; the size on view must not
    // get into its renders. Afterwards region and size are set back, so loading the project has
    // something to restore.
    act({waitForOtherThan(empty), [&] { fullPicture = picture(); }, click("pBSubRegion"),
         enter("textFPixelLeft", "102"), click("Sub_Region_Controls*OK"), click("toggleSubRegion"),
         waitForOtherThan(fullPicture), [&] { part = picture(); }, click("savePicture"),
         enter("pictureFile*Text", seen), click("pictureFile*OK"), choose("size", "quarter"),
         waitForOtherThan(part), click("saveProject"), enter("projectFile*Text", project),
         click("projectFile*OK"), click("toggleSubRegion"), choose("size", "full"),
         waitForPicture(fullPicture)});

    const std::string host = built("lumahost") + " --frames 1 --project " + project + " --output " + rendered;
    // The files must be equal to the last byte. The second run switches the region off and must
    // differ, which shows that the first match depends on it.
    EXPECT_EQ(system((host + " >/dev/null").c_str()), 0);
    EXPECT_EQ(contentOf(rendered + ".0001.png"), contentOf(seen));
    EXPECT_EQ(system((host + " --set _subregionActive=0 >/dev/null").c_str()), 0);
    EXPECT_NE(contentOf(rendered + ".0001.png"), contentOf(seen));

    loadProject(*tool, project);
    panel.update();
    tool->setDirtyFlag();
    EXPECT_TRUE(vk::isOn(find("toggleSubRegion")));
    act({waitForPicture(part)});
}

// Looks at the direct children of the root window, where top-level windows stay as long as no
// window manager puts frames around them. Returns the last match, or 0.
static Window windowWith(Display *display, const std::string &title)
{
    Window root, parent, *windows = nullptr;
    unsigned count = 0;
    XQueryTree(display, DefaultRootWindow(display), &root, &parent, &windows, &count);
    Window result = 0;
    for (unsigned i = 0; i < count; i++) {
        char *name = nullptr;
        XFetchName(display, windows[i], &name);
        result = name && name == title ? windows[i] : result;
        XFree(name);
    }
    XFree(windows);
    return result;
}

// Closes the window as a window manager does.
static void closeWindow(Display *display, Window window)
{
    // Sends the client message by which a window manager asks a program to close a window. The
    // program decides what to do, unlike after XDestroyWindow, so it can still ask the user.
    XEvent event = {};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = static_cast<long>(XInternAtom(display, "WM_DELETE_WINDOW", False));
    XSendEvent(display, window, False, NoEventMask, &event);
}

TEST_F(SessionTest, TaskBarsNameTheWindowsByTheirTitles)
{
    for (const char *window : {"panelWindow", "pictureWindow"}) {
        char *title = nullptr, *inTaskBar = nullptr;
        XFetchName(app.display, XtWindow(find(window)), &title);
        XGetIconName(app.display, XtWindow(find(window)), &inTaskBar);
        EXPECT_STREQ(inTaskBar, title);
        XFree(title);
        XFree(inTaskBar);
    }
}

TEST_F(SessionTest, ClosingAWindowAsksBeforeChangesAreLost)
{
    const std::vector<unsigned long> empty = picture();
    act({waitForOtherThan(empty), click("toggleshadows"),
         [this] { closeWindow(app.display, XtWindow(find("panelWindow"))); }, click("question*Cancel")});
    EXPECT_TRUE(app.isRunning());
}

// Starts the panel, calls `end` and returns the exit status.
class PanelProgram : public SceneTest
{
  protected:
    // Runs the program as a child process on the same display while the test's own event loop
    // polls it. The callback gets the window 0 if the program ended before showing one.
    int run(std::vector<const char *> arguments, const std::function<void(pid_t, Window)> &end)
    {
        const std::string program = built("lumahost");
        arguments.insert(arguments.begin(), {"lumahost", "--panel"});
        arguments.push_back(nullptr);
        const pid_t host = fork();
        // Between fork and exec the child must leave the X connection it shares with the test
        // alone. _exit also skips the exit handlers, which belong to the parent.
        if (host == 0) {
            execv(program.c_str(), const_cast<char **>(arguments.data()));
            _exit(127);
        }
        int status = 0;
        bool ended = false;
        // waitpid gives the status once; a later call for the same child fails. The flag remembers
        // the success, so status keeps its value however often this is asked.
        const auto hasEnded = [&] { return ended = ended || waitpid(host, &status, WNOHANG) == host; };
        // An early end counts, too, or a program that fails at its start would hold up the test
        // until the time is over.
        act({wait([&] { return hasEnded() || windowWith(app.display, "Picture"); }),
             [&] { end(host, windowWith(app.display, "Picture")); }, wait(hasEnded)});
        if (!ended)
            kill(host, SIGKILL);
        EXPECT_TRUE(ended);
        return status;
    }
};

TEST_F(PanelProgram, EndsByASignalWhileItsWindowsAreOpen)
{
    const int status = run({database.c_str(), "sample"}, [](pid_t host, Window) { kill(host, SIGTERM); });
    EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGTERM);
}

TEST_F(PanelProgram, OpensAProjectWhoseInputsAreGoneAndClosesWithoutAQuestion)
{
    const std::string project = folder + "/project";
    // One input has a texture but no file, the other not even a texture. Nothing answers a
    // question here, so one on closing would keep the program running.
    saveProject(*tool, {{"ball", folder + "/gone.png"}, {"no such texture", folder + "/gone.png"}}, project);
    const int status = run({"--project", project.c_str()},
                           [this](pid_t, Window window) { closeWindow(app.display, window); });
    EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 0);
}

TEST_F(SceneTest, AFrameThatNobodyWantsIsGivenUpBeforeItsFirstLine)
{
    static int questions;
    static float done;
    questions = 0;
    // Says yes to the first question alone. A render that went on asking after it would raise the
    // count above 1.
    DK_Tool::isUnwanted = [] { return ++questions == 1; };
    DK_Tool::progressShown = [](float fraction) { done = fraction; };
    DK_IRect2 rect = tool->defaultRect(1);
    DK_Image image(rect);
    EXPECT_EQ(tool->render(1, image, rect), 0);
    EXPECT_FALSE(image.isFilled());
    EXPECT_EQ(questions, 1);
    EXPECT_FLOAT_EQ(done, 0.1f); // the part before the first line

    // Without hooks the render runs through, into the same image, so giving up has left nothing
    // behind that hinders the next one.
    DK_Tool::isUnwanted = nullptr;
    DK_Tool::progressShown = nullptr;
    EXPECT_EQ(tool->render(1, image, rect), 2);
    EXPECT_TRUE(image.isFilled());
}
