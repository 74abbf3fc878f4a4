// The tool with a scene: what it sends to the scene API, and what it puts into the host's image

#include <algorithm>
#include <fstream>

#include "sceneapi/types.h"
#include "tests/accepted.h"
#include "tests/plugin/fake_scene.h"
#include "tests/plugin/tool_fixture.h"

namespace fs = std::filesystem;

// A tool with a small scene: frames 1 to 10, 72 x 50 pixels, no textures. The constructor only
// names the scene, and a test loads it with open(), so a test can change the fake's numbers and
// textures before the tool reads them.
class ToolWithScene : public ToolTest
{
  protected:
    ToolWithScene()
    {
        // A static member, so it would stay set for later tests if the destructor didn't put it
        // back.
        Lumacast::_quillonInitialized = 1;
        // The fake is one global object. Without this, textures, failures and numbers of the test
        // before would still be there.
        fake = {};
        fake.control = {{"PlayCtrlStartFrame", 1},
                        {"PlayCtrlEndFrame", 10},
                        {"PlayCtrlFrameRate", 25},
                        {"RenCtrlXRes", 72},
                        {"RenCtrlYRes", 50},
                        {"RenCtrlPixelRatio", 1},
                        {"RenCtrlRightSFO", 0.1},
                        {"RenCtrlAntiAliasType", -1},
                        {"RenCtrlMRAntiAliasFilterType", 1},
                        {"RenCtrlMRSuperSamplingFlag", 1}};
        fs::create_directories(folder + "/db/SCENES");
        fs::create_directories(pictures());
        // The file stays empty. That is enough for the fake scene, and a shell that gets it as a
        // script ends with success, which the test of the ray tracer needs.
        std::ofstream(folder + "/db/SCENES/shot.1-0.dsc");
        choose(*tool);
    }

    ~ToolWithScene() override
    {
        // The tool must go first, since its scene is counted until it is destroyed. Further tools
        // that a test makes are local to it and are gone by now.
        tool.reset();
        EXPECT_EQ(fake.scenes, 0) << "a scene stays in memory";
        Lumacast::_quillonInitialized = 0;
    }

    std::string pictures() const { return folder + "/db/RENDER_PICTURES"; }

    // Sets the members directly and loads nothing: the scene is read by the open() that follows.
    void choose(Lumacast &chosen)
    {
        chosen._dbPath = folder + "/db";
        chosen._fullScnName = "shot.1-0.dsc";
    }

    // A failed ASSERT leaves only this function and not the test that called it, so errors after a
    // failed open() are consequences of it.
    void open()
    {
        ASSERT_EQ(tool->open(), 1);
        tool->_renderMethod = RENDER_BUILT_IN;
    }

    // Renders a part of the frame and checks that each pixel is at its place.
    void expectPart(int frame, const DK_IRect2 &part) { expectPart(frame, part, frame); }

    // Compares each pixel of the part with the one that the fake renderer gives for that place in
    // the whole frame. `shown` is the frame expected from the scene, which differs from the host's
    // frame outside the scene's range. Positions stay below 256, where framePixel() gives each
    // place its own value.
    void expectPart(int frame, const DK_IRect2 &part, int shown)
    {
        SCOPED_TRACE(testing::Message() << part.min.x << ", " << part.min.y);
        DK_Image image(part);
        DK_IRect2 rect = part;
        // The fraction must have no effect: time 7.9 still shows frame 7. The result 2 alone
        // doesn't prove that there is a picture, as an empty image can come with it too, hence the
        // comparison of pixels.
        ASSERT_EQ(tool->render(frame + 0.9f, image, rect), 2);
        for (int y = part.min.y; y < part.max.y; y++)
            for (int x = part.min.x; x < part.max.x; x++)
                ASSERT_EQ(image.getLine(y - part.min.y)[x - part.min.x], framePixel(shown, x, y))
                    << x << " " << y;
    }

    // Gives bare names, those of subfolders included, in no fixed order. So whole lists are
    // compared only where at most one file is expected. The folder must exist, or the iterator
    // throws.
    static std::vector<std::string> filesIn(const std::string &path)
    {
        std::vector<std::string> names;
        for (const auto &file : fs::recursive_directory_iterator(path))
            names.push_back(file.path().filename());
        return names;
    }
};

TEST_F(ToolWithScene, TakesTheOptionsOfTheScene)
{
    open();

    EXPECT_EQ(tool->_scnName, "shot.1-0");
    // The prefix of the files loses the dot that the scene's name has: "shot.1-0" becomes
    // "shot1-0".
    EXPECT_EQ(tool->_rlePrefix, pictures() + "/shot1-0");
    EXPECT_EQ(std::pair(tool->_frameStart, tool->_frameEnd), std::pair(1, 10));
    EXPECT_EQ(tool->_frameStep, 1);
    EXPECT_EQ(tool->defaultRect(1), DK_IRect2({0, 0}, {72, 50}));
    // The fake scene's antialiasing type is -1, which the tool takes as switched off, with method
    // 0 instead of a negative one.
    EXPECT_EQ(std::pair(int{tool->_antiAliasingActive}, tool->_antiAliasingMethod), std::pair(0, 0));
    EXPECT_FLOAT_EQ(tool->_sfoRight,
                    0.9f); // the scene measures it from the right border, the tool from the left one
}

// Each option gets a number of its own, from 2 for the first to 29 for the last, so two options
// that are mixed up show at once. Beginning with 2 also tells a value that was read from a flag
// that is merely 0 or 1.
TEST_F(ToolWithScene, TakesEachOptionFromItsPlace)
{
    const struct {
        const char *name;
        double (*taken)(const Lumacast &from);
    } options[] = {
        {"ZChannelsFlag", [](const Lumacast &from) { return double(from._zChannelFlag); }},
        {"Texture2DFlag", [](const Lumacast &from) { return double(from._texture2d); }},
        {"Texture3DFlag", [](const Lumacast &from) { return double(from._texture3d); }},
        {"ReflectionFlag", [](const Lumacast &from) { return double(from._reflection); }},
        {"RefractionFlag", [](const Lumacast &from) { return double(from._refraction); }},
        {"ShadowFlag", [](const Lumacast &from) { return double(from._shadow); }},
        {"SuperSamplingMaxFilter", [](const Lumacast &from) { return double(from._maxFilterValue); }},
        {"SuperSamplingThreshold", [](const Lumacast &from) { return double(from._divThresholdValue); }},
        {"DitherFlag", [](const Lumacast &from) { return double(from._ditheringActive); }},
        {"DitherNoiseFlag", [](const Lumacast &from) { return double(from._noiseActive); }},
        {"DitherNoiseAmount", [](const Lumacast &from) { return double(from._noiseAmount); }},
        {"MotionBlurFlag", [](const Lumacast &from) { return double(from._motionBlurActive); }},
        {"MotionBlurShutterSpeed", [](const Lumacast &from) { return double(from._shutterSpeed); }},
        {"MotionBlurMinMovement", [](const Lumacast &from) { return double(from._minMovement); }},
        {"LeftSFO", [](const Lumacast &from) { return double(from._sfoLeft); }},
        {"BottomSFO", [](const Lumacast &from) { return double(from._sfoBottom); }},
        {"MRZPicFlag", [](const Lumacast &from) { return double(from._MRzpicFlag); }},
        {"MRMotionBlurFlag", [](const Lumacast &from) { return double(from._MRmotionBlurActive); }},
        {"MRMotionBlurShutterSpeed", [](const Lumacast &from) { return double(from._MRshutterSpeed); }},
        {"MRAntiAliasFlag", [](const Lumacast &from) { return double(from._MRantiAliasingActive); }},
        {"MRAntiAliasMinSamples", [](const Lumacast &from) { return double(from._MRminSamples); }},
        {"MRAntiAliasMaxSamples", [](const Lumacast &from) { return double(from._MRmaxSamples); }},
        {"MRAntiAliasFilterWidth", [](const Lumacast &from) { return double(from._MRwidth); }},
        {"MRAntiAliasFilterHeight", [](const Lumacast &from) { return double(from._MRheight); }},
        {"MRSuperSamplingFlag", [](const Lumacast &from) { return double(from._MRadaptSuperSampActive); }},
        {"MRThresholdOfRed", [](const Lumacast &from) { return double(from._MRred); }},
        {"MRThresholdOfGreen", [](const Lumacast &from) { return double(from._MRgreen); }},
        {"MRThresholdOfBlue", [](const Lumacast &from) { return double(from._MRblue); }}};
    int number = 2;
    for (const auto &option : options)
        fake.control[std::string("RenCtrl") + option.name] = number++;
    // Must come after the numbers are set, because the tool takes them while it opens the scene.
    // Both loops walk the table in the same order, so the second one counts the same numbers
    // again.
    open();
    number = 2;
    for (const auto &option : options)
        EXPECT_EQ(number++, option.taken(*tool)) << option.name;
}

// White on a transparent ground, from border to border at each pixel ratio
TEST_F(ToolWithScene, LinesFillTheFrame)
{
    open();
    for (const int method : {RENDER_WIREFRAME, RENDER_HIDDEN_FACETED, RENDER_HIDDEN_SMOOTH})
        for (const float ratio : {1.0f, 2.0f})
            for (const DK_IRect2 &part : {DK_IRect2({0, 0}, {72, 50}), DK_IRect2({60, 10}, {72, 40})}) {
                SCOPED_TRACE(testing::Message() << method << " ratio " << ratio << " from " << part.min.x);
                tool->_renderMethod = method;
                tool->_pixelRatio = ratio;
                DK_Image image(part);
                DK_IRect2 rect = part;
                ASSERT_EQ(tool->render(7, image, rect), 2);
                // The last pixel of the line is at x = 71 of the frame. The whole frame is
                // therefore checked up to 70, and the part that begins at 60 for min(12, 11) = 11
                // pixels, which also ends at 70.
                const int end = std::min(part.width(), 71 - part.min.x); // polylines leave out the last pixel
                for (int y = 0; y < part.height(); ++y)
                    for (int x = 0; x < end; ++x)
                        EXPECT_EQ(image.getLine(y)[x], part.min.y + y == 24 ? 0xffffffff : 0)
                            << x << ", " << y;
            }
}

TEST_F(ToolWithScene, GivesTheFrameWholeAndInParts)
{
    open();
    // Another host may render the same frame at the same time: its files must not be touched.
    std::ofstream(pictures() + "/shot1-0.7.pic") << "theirs";

    expectPart(7, {{0, 0}, {72, 50}});
    // Tiles of 11 x 17 don't divide the frame evenly, so those at the right and lower borders are
    // smaller: the last one is 6 x 16 pixels, from (66, 34).
    for (int x = 0; x < 72; x += 11)
        for (int y = 0; y < 50; y += 17)
            expectPart(7, {{x, y}, {std::min(x + 11, 72), std::min(y + 17, 50)}});
    // Another frame after many parts of frame 7: a picture kept from those must not be shown for
    // it.
    expectPart(3, {{0, 0}, {72, 50}});

    // At twice the scale the same scene fills 144 x 100 pixels. The second part has odd borders,
    // which don't fall on whole pixels of the unscaled frame.
    kit.globalScale = 2;
    expectPart(7, {{0, 0}, {144, 100}});
    expectPart(7, {{113, 1}, {144, 99}});

    // Only the other host's file is left, so the tool has removed what it wrote for these frames
    // itself.
    EXPECT_EQ(filesIn(pictures()), std::vector<std::string>{"shot1-0.7.pic"});
    EXPECT_TRUE(messages.empty());
}

TEST_F(ToolWithScene, OutsideTheRangeTheNearestFrameStandsStillOrThereIsNothing)
{
    open();
    // The scene ends with frame 10 and begins with frame 1, so these two are shown for 11 and -3.
    expectPart(11, {{0, 0}, {72, 50}}, 10);
    expectPart(-3, {{0, 0}, {72, 50}}, 1);

    tool->_repeatLastFrame = 0;
    // Forgets what the renders above have sent, so that the last check sees this render alone.
    fake.sent.clear();
    DK_IRect2 rect = tool->defaultRect(1);
    DK_Image image(rect);
    // The ones make sure that the zeros found later were written by the render and weren't there
    // from the start. The lines of an image lie one behind the other, so one pointer reaches all
    // of them.
    std::fill_n(image.getLine(0), 72 * 50, 1u);
    EXPECT_EQ(tool->render(11, image, rect), 2);

    EXPECT_EQ(std::count(image.getLine(0), image.getLine(0) + 72 * 50, 0u), 72 * 50);
    EXPECT_TRUE(fake.sent.empty());
}

// Scripts need the exit status, even if the tool hasn't freed everything.
TEST_F(ToolWithScene, TheHostEndsWithItsOwnStatus)
{
    open();
    // The statement runs in a child process, so exit() doesn't end the tests. Neither the fixture
    // nor the tool is destroyed there: the exit handlers run while the scene is still open. The
    // empty pattern accepts whatever the child prints.
    for (const int status : {0, 7})
        EXPECT_EXIT(
            {
                expectPart(1, {{0, 0}, {72, 50}});
                exit(status);
            },
            testing::ExitedWithCode(status), "");
}

TEST_F(ToolWithScene, FailedRenderSaysSo)
{
    open();
    DK_IRect2 rect = tool->defaultRect(1);
    // Both kinds of failure must look the same to the host: result 0, an image without content, no
    // files and no progress text left behind. The flag is taken back right after the render, so
    // the second round tests only its own failure.
    for (bool *failure : {&fake.renderFails, &fake.renderStops}) {
        *failure = true;
        DK_Image image(rect);
        EXPECT_EQ(tool->render(5, image, rect), 0);
        *failure = false;

        EXPECT_FALSE(image.isFilled());
        // This matters most for the render that stops halfway, since it leaves an unfinished
        // picture on disk.
        EXPECT_TRUE(filesIn(pictures()).empty());
        EXPECT_TRUE(DK_Tool::progress().empty());
    }
}

// Also where their folder is gone: it may be on a disk of another machine.
TEST_F(ToolWithScene, PicturesOfDepthsStay)
{
    open();
    tool->_zChannelFlag = 1;

    expectPart(7, {{0, 0}, {72, 50}});
    // Only the depths remain, under the scene's prefix and the frame number. The colour picture of
    // the same render is gone.
    EXPECT_EQ(filesIn(pictures()), std::vector<std::string>{"shot1-0.7.Zpic"});

    // Without the folder the render must still succeed, and the depths go to the fixture's folder
    // under the same kind of name.
    fs::remove_all(pictures());
    expectPart(8, {{0, 0}, {72, 50}});
    EXPECT_TRUE(fs::exists(folder + "/shot1-0.8.Zpic"));
}

// Depth files of the former version are kept: new ones get the name of the new version, unless the user has chosen a
// name.
TEST_F(ToolWithScene, PicturesOfDepthsAreNamedAfterTheVersion)
{
    std::ofstream(folder + "/db/SCENES/shot.2-0.dsc");
    for (const auto &[chosen, name] : {std::pair("", "shot2-0"), {"depths", "depths"}}) {
        open();
        if (*chosen)
            tool->set("_outputFileName", chosen);
        // The new version must change both the name and the prefix made from it. A name set by the
        // user stays in both.
        ASSERT_EQ(tool->chooseScene(tool->_dbPath, "shot.2-0.dsc"), 1);
        EXPECT_EQ(tool->_outputFileName, name);
        EXPECT_EQ(tool->_rlePrefix, pictures() + "/" + name);
        // Goes back to the first version, from which the next round starts with open().
        choose(*tool);
    }
}

TEST_F(ToolWithScene, RayTracerRunsOnTheSceneFile)
{
    open();
    tool->_renderMethod = RENDER_RAY_TRACER;
    // Makes the tracer need the frame before the one shown, which the check of the frame range
    // below relies on.
    tool->_MRmotionBlurActive = 1;
    DK_IRect2 rect = tool->defaultRect(1);
    DK_Image image(rect);

    unsetenv("VN_MI_TRACER");
    // A missing command is no failed render: the result is still 2, but the image stays empty and
    // the host gets one message.
    EXPECT_EQ(tool->render(7, image, rect), 2);
    EXPECT_FALSE(image.isFilled());
    EXPECT_EQ(messages,
              std::vector<std::string>{"The VN_MI_TRACER is not set. Cannot start Mental ray tracer\n"});

    setenv("VN_MI_TRACER", "/bin/sh -e", 1); // a command with options; the fake scene file is a shell script
    expectPart(7, {{0, 0}, {72, 50}});
    // With motion blur, frame 7 is sent as the range 6 to 7.
    EXPECT_EQ(std::pair(fake.control["RenCtrlStartFrame"], fake.control["RenCtrlEndFrame"]),
              std::pair(6.0, 7.0));
    // The environment belongs to the whole process, so the command would otherwise still be set in
    // later tests.
    unsetenv("VN_MI_TRACER");
    EXPECT_TRUE(filesIn(pictures()).empty());
}

// All numbers that the scene gets are compared with the accepted ones. No two settings are equal, so that each is seen
// at its place. Options that a render method doesn't have are left unchanged.
TEST_F(ToolWithScene, SendsTheOptionsOfItsMethod)
{
    const struct {
        const char *what;
        int method, antiAliasing;
        int16_t on; // antialiasing, dithering and motion blur
    } cases[] = {{"lines", RENDER_WIREFRAME, QLN_ANTIALIAS_BARTLETT, 1},
                 {"built-in, all off", RENDER_BUILT_IN, QLN_ANTIALIAS_BARTLETT, 0},
                 {"built-in, all on", RENDER_BUILT_IN, QLN_ANTIALIAS_BARTLETT, 1},
                 {"adaptive samples", RENDER_BUILT_IN, QLN_ANTIALIAS_ADAPTIVE, 1},
                 {"ray tracer, all off", RENDER_RAY_TRACER, QLN_ANTIALIAS_BARTLETT, 0},
                 {"ray tracer, all on", RENDER_RAY_TRACER, QLN_ANTIALIAS_BARTLETT, 1}};
    open();
    // One loop for each type of member, as a pointer to a member has a fixed type. The flags get 2
    // to 10, the whole numbers 20 to 23 and the floats 30.5 to 37.5, so a number in the accepted
    // text leads back to one setting. A setting added in the middle of a list shifts the numbers
    // after it and thus changes the accepted text.
    int16_t flag = 2;
    for (int16_t LumacastSettings::*setting :
         {&LumacastSettings::_texture2d, &LumacastSettings::_texture3d, &LumacastSettings::_reflection,
          &LumacastSettings::_refraction, &LumacastSettings::_shadow, &LumacastSettings::_zChannelFlag,
          &LumacastSettings::_MRzpicFlag, &LumacastSettings::_noiseActive,
          &LumacastSettings::_MRadaptSuperSampActive})
        (*tool).*setting = flag++;
    int number = 20;
    for (int LumacastSettings::*setting :
         {&LumacastSettings::_maxFilterValue, &LumacastSettings::_MRminSamples,
          &LumacastSettings::_MRmaxSamples, &LumacastSettings::_MRfilterType})
        (*tool).*setting = number++;
    float size = 30.5f;
    for (float LumacastSettings::*setting :
         {&LumacastSettings::_divThresholdValue, &LumacastSettings::_MRwidth, &LumacastSettings::_MRheight,
          &LumacastSettings::_MRred, &LumacastSettings::_MRgreen, &LumacastSettings::_MRblue,
          &LumacastSettings::_noiseAmount, &LumacastSettings::_minMovement})
        (*tool).*setting = size++;
    tool->_pixelRatio = 1.5f;
    tool->_shutterSpeed = 0.25f;
    tool->_MRshutterSpeed = 0.75f;
    for (const auto &[what, method, antiAliasing, on] : cases) {
        // Each case must list only its own numbers. The settings above stay the same for all of
        // them.
        fake.sent.clear();
        tool->_renderMethod = method;
        tool->_antiAliasingMethod = antiAliasing;
        tool->_filterValue = 1; // has no effect, so the least one that has is sent
        tool->_antiAliasingActive = tool->_ditheringActive = tool->_motionBlurActive = on;
        tool->_MRantiAliasingActive = tool->_MRmotionBlurActive = on;
        // The part is 9, 36, 5 and 10 pixels away from the frame's borders. As all four differ,
        // mixed-up borders are noticed.
        DK_IRect2 part = {{9, 5}, {36, 40}};
        DK_Image image(part);
        tool->render(7, image, part);
        // The numbers are kept in the order in which they were sent, so a change of order shows up
        // as a difference too.
        addToAccepted(what + std::string(":\n") + fake.sent);
    }
}

// Textures whose name begins with "pellorleg", or that have no picture, ask for a picture of the host.
TEST_F(ToolWithScene, HostPicturesLieOnTheTexturesThatAskForThem)
{
    const std::string none = "/db/NO_NAME";
    // One texture that keeps its picture, one that asks by its name and one that has no picture.
    // The slashes in the last name must not keep its file from being written and found again.
    fake.textures = {{"wood", "/pics/wood.1-0"}, {"pellorleg_bg", "/pics/sky"}, {"a/../b", none}};
    open();
    // Inputs are counted without the textures that don't ask: input 0 lies on texture 1, and input
    // 1 on texture 2.
    ASSERT_EQ(tool->numLegs(), 2u);
    EXPECT_EQ(tool->legName(0), "pellorleg_bg");

    float asked = 0;
    const auto source = [&](float time) {
        asked = time;
        DK_Image image({{0, 0}, {2, 1}});
        // A single marked pixel, by which the file is recognised below as the host's picture.
        image.getLine(0)[1] = 77;
        return image;
    };
    tool->connect(0, source);
    tool->connect(1, source);
    for (int frame : {8, 9})
        expectPart(frame, {{0, 0}, {72, 50}});

    // The frame was rendered at 9.9, but the input is asked for the whole frame, just like the
    // scene.
    EXPECT_EQ(asked, 9);
    EXPECT_EQ(fake.textures[0].picture, "/pics/wood.1-0");
    for (int texture : {1, 2}) {
        DK_Image picture;
        const std::string name = fake.textures[texture].picture;
        // The name has the user's number and the frame in it, so users who share a folder and
        // frames that follow each other don't overwrite each other's files. The scene gets the
        // name without ".pic", which is added here for reading.
        EXPECT_TRUE(name.starts_with(folder) && name.ends_with("-" + std::to_string(getuid()) + ".9"))
            << name;
        ASSERT_TRUE(picture.read((name + ".pic").c_str())) << name;
        EXPECT_EQ(picture.getLine(0)[1], 77u);
    }

    // An empty source disconnects the input. The next render must give the texture its own picture
    // back, or the scene would go on showing the host's last one.
    tool->connect(0, {});
    expectPart(10, {{0, 0}, {72, 50}});
    EXPECT_EQ(fake.textures[1].picture, "/pics/sky");

    // Cleaning up gives every texture its own picture back, removes the inputs and deletes the
    // files written for them.
    tool->_textures.CleanupTextures();
    EXPECT_EQ(fake.textures[2].picture, none);
    EXPECT_EQ(tool->numLegs(), 0u);
    for (const std::string &file : filesIn(folder))
        EXPECT_FALSE(file.ends_with(".pic")) << file;
}

// The folder saved in a project may not exist on this machine, and disks can be full.
TEST_F(ToolWithScene, HostPicturesGoToTheFirstFolderThatTakesThem)
{
    fake.textures = {{"pellorleg_a", "/pics/a"}, {"pellorleg_b", "/pics/b"}};
    open();
    for (const unsigned leg : {0, 1})
        tool->connect(leg, [](float) { return DK_Image({{0, 0}, {2, 1}}); });
    // Renders the same frame each time, so a picture already written for this frame in another
    // folder must not count as done. Both textures must name a file that exists in the expected
    // folder.
    const auto expectIn = [&](const std::string &folder) {
        expectPart(3, {{0, 0}, {72, 50}});
        for (const FakeScene::Texture &texture : fake.textures) {
            EXPECT_TRUE(texture.picture.starts_with(folder + "/")) << texture.picture;
            EXPECT_TRUE(fs::exists(texture.picture + ".pic")) << texture.picture;
        }
    };

    expectIn(folder);
    const std::string own = folder + "/own";
    fs::create_directory(own);
    tool->_textures._outputDir = own;
    expectIn(own);
    // The chosen folder is still set but no longer there, so the pictures must go to the fixture's
    // folder again.
    fs::remove_all(own);
    expectIn(folder);
    // Now neither the chosen folder nor the temporary one exists, which leaves /var/tmp.
    setenv("TMPDIR", "/nonexistent", 1);
    expectIn("/var/tmp");

    // No pictures may be left in the folders used before.
    tool->_textures.CleanupTextures();
    for (const std::string &file : filesIn(folder))
        EXPECT_FALSE(file.ends_with(".pic")) << file;
}

// Replaces each frame of the host by the frame of the scene shown there. The list is passed by
// value, so the caller's own stays as it is.
static std::vector<double> sceneFrames(const Lumacast &tool, std::vector<double> frames)
{
    for (double &frame : frames)
        frame = tool.sceneFrame(frame);
    return frames;
}

TEST_F(ToolWithScene, ProjectBringsSceneInputsAndTimeBack)
{
    fake.textures = {{"wood", "/pics/wood"}, {"pellorleg_bg", "/pics/sky"}};
    open();
    EXPECT_EQ(tool->_textures.CreateLegForTexElemIndex(0), 1);
    // A texture has at most one input: the second try is refused with 0.
    EXPECT_EQ(tool->_textures.CreateLegForTexElemIndex(0), 0);
    tool->_animStretchOffset = 3;
    tool->_animStretchScale = 2;
    tool->StretchAnimation();
    const std::string project = written(*tool);

    Lumacast restored(kit);
    // Reading must load the scene by itself, as there is no call of open() for this tool.
    restored.read(fileWith(project).get());
    EXPECT_EQ(restored._sceneLoaded, 1);
    // Offset 3 puts scene frame 1 at 4, and scale 2 makes each frame last two. So frame 13 shows 1
    // + (13 - 4) / 2 = 5.5. Ten frames become twenty, from 4 to 23.
    EXPECT_EQ(sceneFrames(restored, {4, 12, 13, 22}), (std::vector<double>{1, 5, 5.5, 10}));
    EXPECT_EQ(std::pair(restored._frameStart, restored._frameEnd), std::pair(4, 23));
    ASSERT_EQ(restored.numLegs(), 2u);
    // The input that was made by hand comes after the one that the texture's name asks for, in the
    // same order as before saving.
    EXPECT_EQ(restored.legName(1), "wood");

    // The original range must be known after reading, although the project was saved with the
    // stretched one.
    restored.ResetAnimation();
    EXPECT_EQ(sceneFrames(restored, {1, 5, 10}), (std::vector<double>{1, 5, 10}));
    EXPECT_EQ(std::pair(restored._frameStart, restored._frameEnd), std::pair(1, 10));

    Lumacast copy(kit);
    copy.copy(&restored);
    EXPECT_EQ(copy._sceneLoaded, 1);
    EXPECT_EQ(copy.numLegs(), 2u);
}

// The last frame of the scene can't be computed back from so few.
TEST_F(ToolWithScene, AProjectInQuickMotionStillKnowsAllFrames)
{
    open();
    tool->_animStretchScale = 0.35f;
    tool->StretchAnimation();
    // Ten frames at scale 0.35 make 3.5, of which 3 are left. Going back from these gives 3 /
    // 0.35, about 8.6 and not 10.
    EXPECT_EQ(tool->_frameEnd, 3);

    Lumacast restored(kit);
    restored.read(fileWith(written(*tool)).get());
    restored.ResetAnimation();
    EXPECT_EQ(std::pair(restored._frameStart, restored._frameEnd), std::pair(1, 10));
}

// Changes that a scene may get while a project lies on disk
TEST_F(ToolWithScene, InputsStayOnTheirTextures)
{
    // Two textures share one picture here, so the picture's name alone doesn't tell which of them
    // the input belongs to.
    const std::vector<FakeScene::Texture> saved = {{"wood", "/db/PICTURES/wood"},
                                                   {"pellorleg_bg", "/db/PICTURES/sky"},
                                                   {"tiles", "/db/PICTURES/tiles"},
                                                   {"brick", "/db/PICTURES/tiles"}};
    fake.textures = saved;
    open();
    // Removes the input that the scene brought along, so the project holds only the one on
    // "tiles". When it is read, the saved input comes first and the one of "pellorleg_bg" is added
    // behind it.
    tool->_textures.DeleteAllLegs();
    ASSERT_EQ(tool->set("input", "tiles"), 1);
    const std::string project = written(*tool);

    using Textures = std::vector<FakeScene::Texture>;
    // "tiles" was saved as texture 2. It moves to 3 with one more texture, and to 1 with one less
    // or in the moved database, where the folder of its picture has changed as well. Where it is
    // gone, its input must vanish and not pass to the texture that now has its number.
    const struct {
        const char *what;
        Textures now;
        std::vector<std::string> inputs;
    } cases[] = {
        {"as it was", saved, {"tiles", "pellorleg_bg"}},
        {"one more", {{"new", "/db/PICTURES/new"}, saved[0], saved[1], saved[2]}, {"tiles", "pellorleg_bg"}},
        {"one less", {saved[1], saved[2]}, {"tiles", "pellorleg_bg"}},
        {"its own is gone", {saved[0], saved[1], {"new", "/db/PICTURES/new"}}, {"pellorleg_bg"}},
        {"the database was moved",
         {{"wood", "/new/PICTURES/wood"},
          {"tiles", "/new/PICTURES/tiles"},
          {"pellorleg_bg", "/new/PICTURES/sky"}},
         {"tiles", "pellorleg_bg"}},
    };
    for (const auto &[what, now, inputs] : cases) {
        SCOPED_TRACE(what);
        // Must be set before the project is read, since reading opens the scene and looks for the
        // textures.
        fake.textures = now;
        Lumacast restored(kit);
        restored.read(fileWith(project).get());
        restored._renderMethod = RENDER_BUILT_IN;
        ASSERT_EQ(restored.numLegs(), inputs.size());
        for (unsigned leg = 0; leg < inputs.size(); leg++)
            EXPECT_EQ(restored.legName(leg), inputs[leg]);

        restored.connect(0, [](float) { return DK_Image({{0, 0}, {1, 1}}); });
        DK_IRect2 rect = restored.defaultRect(1);
        DK_Image image(rect);
        restored.render(1, image, rect);
        // Only input 0 is connected, so exactly the texture of that name may have another picture
        // after the render. This shows that the input also acts on the texture whose name it
        // bears.
        for (size_t texture = 0; texture < now.size(); texture++)
            EXPECT_EQ(fake.textures[texture].picture != now[texture].picture, now[texture].name == inputs[0])
                << now[texture].name;
    }
}

// They are kept while the scene is missing. When the user opens a scene, its own inputs count.
TEST_F(ToolWithScene, InputsWaitForTheirSceneAndNoOther)
{
    fake.textures = {{"wood", "/pics/wood"}, {"tiles", "/pics/tiles"}};
    open();
    ASSERT_EQ(tool->set("input", "tiles"), 1);
    const std::string project = written(*tool);
    const fs::path scene = folder + "/db/SCENES/shot.1-0.dsc", away = folder + "/away";

    // The scene can't be found while the project is read. Writing the project again must still
    // contain the input, or saving it on such a machine would lose it.
    fs::rename(scene, away);
    Lumacast restored(kit);
    restored.read(fileWith(project).get());
    EXPECT_NE(written(restored).find("_numTextureLegs 1\nindex 1\norigFileName /pics/tiles\n"),
              std::string::npos);

    fs::rename(away, scene);
    ASSERT_EQ(restored.open(), 1) << "chosen by the user";
    // Neither texture asks for an input by its name, so a scene opened by the user has none. The
    // waiting one must not come back, nor be written again.
    EXPECT_EQ(restored.numLegs(), 0u);
    EXPECT_NE(written(restored).find("_numTextureLegs 0\n"), std::string::npos);
}

TEST_F(ToolWithScene, ACopyHasTheInputsOfTheOther)
{
    fake.textures = {{"wood", "/pics/wood"}, {"tiles", "/pics/tiles"}};
    open();
    ASSERT_EQ(tool->set("input", "tiles"), 1);
    tool->connect(0, [](float) { return DK_Image({{0, 0}, {1, 1}}); });
    expectPart(1, {{0, 0}, {72, 50}});
    // Makes sure that the texture really bears the host's picture, as the last check of this test
    // would otherwise hold without any work done.
    ASSERT_NE(fake.textures[1].picture, "/pics/tiles");

    Lumacast other(kit);
    choose(other);
    ASSERT_EQ(other.open(), 1);
    ASSERT_EQ(other.set("input", "wood"), 1);
    // The copy replaces the input on "tiles" by one on "wood". It takes over the place of the
    // input but not its connection, and "tiles" must get its own picture back first, because its
    // input is lost here.
    tool->copy(&other);

    ASSERT_EQ(tool->numLegs(), 1u);
    EXPECT_EQ(tool->legName(0), "wood");
    EXPECT_FALSE(tool->isConnected(0));
    EXPECT_EQ(fake.textures[1].picture, "/pics/tiles");
}

// The stretched range doesn't begin at the pivot.
TEST_F(ToolWithScene, StretchScalesItsRangeAndMovesTheRest)
{
    open();
    tool->_animStretchStart = 20;
    tool->_animStretchPivot = 40;
    tool->_animStretchEnd = 60;
    tool->_animStretchOffset = 6;
    tool->_animStretchScale = 2;

    tool->StretchAnimation();
    // Scene frame 40, the pivot, moves by 6 to 46. Within the range, frame 26 shows 40 + (26 - 46)
    // / 2 = 30. The range 20 to 60 thus lies at 6 to 86, and what is outside keeps its speed:
    // frames before it move by 14, so -14 shows 0, and those after it by 26, so 116 shows 90.
    EXPECT_EQ(sceneFrames(*tool, {-14, 6, 26, 46, 86, 116}), (std::vector<double>{0, 20, 30, 40, 60, 90}));
    tool->ResetAnimation();
    EXPECT_EQ(sceneFrames(*tool, {-14, 46}), (std::vector<double>{-14, 46}));

    // Scales are rounded numbers, but whole frames must stay whole.
    tool->_animStretchScale = 1.1f;
    tool->StretchAnimation();
    // The reset has taken back the offset, but range and pivot still count: 40 + (62 - 40) / 1.1 =
    // 60. The float nearest to 1.1 is slightly larger, so without rounding the result would lie
    // just below 60.
    EXPECT_EQ(sceneFrames(*tool, {62}), (std::vector<double>{60}));
}

TEST_F(ToolWithScene, SlowMotionBeginsWithTheFirstFrameOfEachScene)
{
    // The same tool opens one scene after the other, so the pivot must follow the first frame of
    // each. With first frame 1001 the range becomes 1001 to 1020, and frame 1019 shows 1010.
    for (const int first : {0, 1, 1001}) {
        SCOPED_TRACE(first);
        fake.control["PlayCtrlStartFrame"] = first;
        fake.control["PlayCtrlEndFrame"] = first + 9;
        open();
        // There is no call of StretchAnimation() here: set() must apply these settings at once.
        tool->set("_animStretchActive", "1");
        tool->set("_animStretchScale", "2");
        EXPECT_EQ(std::pair(tool->_frameStart, tool->_frameEnd), std::pair(first, first + 19));
        EXPECT_EQ(sceneFrames(*tool, {first + 0.0, first + 18.0}),
                  (std::vector<double>{first + 0.0, first + 9.0}));
    }
}

TEST_F(ToolWithScene, SlowMotionOfAPartBeginsWithItsFirstFrame)
{
    // Without a pivot of its own, the range is stretched from its start, so frame 20 stays 20.
    // With pivot 10 the range begins at 10 + (20 - 10) * 2 = 30, everything before it moves by 10,
    // and frame 20 shows 10. With pivot 1 it begins at 39, which leaves 1. The last case sets the
    // pivot first: a start that is set later must not replace it.
    const struct {
        std::vector<std::pair<const char *, const char *>> settings;
        double shown; // at frame 20
    } cases[] = {{{{"_animStretchStart", "20"}}, 20},
                 {{{"_animStretchStart", "20"}, {"_animStretchPivot", "10"}}, 10},
                 {{{"_animStretchPivot", "1"}, {"_animStretchStart", "20"}}, 1}};
    for (const auto &[settings, shown] : cases) {
        fake.control["PlayCtrlStartFrame"] = 1;
        // Opening the scene again keeps the pivot of one case from reaching the next.
        open();
        tool->set("_animStretchActive", "1");
        tool->set("_animStretchScale", "2");
        for (const auto &[name, value] : settings)
            tool->set(name, value);
        EXPECT_EQ(sceneFrames(*tool, {20}), std::vector<double>{shown}) << settings.back().first;
    }
}

TEST_F(ToolWithScene, SceneNamesLoseTheirSuffix)
{
    // Only the suffix of a scene file is cut off. The ".2-0" is a version and belongs to the name.
    for (const auto &[file, name] :
         {std::pair{"shot.dscx", "shot"}, {"plain", "plain"}, {"a.2-0", "a.2-0"}}) {
        std::ofstream(folder + "/db/SCENES/" + file);
        // The old scene must be given up before the next one is made, or the destructor of the
        // fixture would find it still counted. In the first round there is no scene yet, so this
        // must work without one too.
        tool->SceneDestroy();
        tool->_fullScnName = file;
        EXPECT_EQ(tool->SceneInit(), 1);
        EXPECT_EQ(tool->_scnName, name);
    }

    tool->SceneDestroy();
    tool->_fullScnName = "missing";
    EXPECT_EQ(tool->SceneInit(), 0);
}
