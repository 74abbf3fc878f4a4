// The whole way of a frame with a real scene: host, tool, scene API, renderer and back.

#include <fenv.h>
#include <gtest/gtest.h>
#include <limits.h>
#include <malloc.h>
#include <sys/wait.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <memory>
#include <stdint.h>

#include "core/matter/texture2d_types.h"
#include "core/picture/png.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "plugin/lumacast.h"
#include "sceneapi/database.h"
#include "sceneapi/settings.h"
#include "sceneapi/texture.h"
#include "sceneapi/texture2d_properties.h"
#include "tests/heard.h"
#include "tests/host/program.h"

namespace fs = std::filesystem;

namespace
{

// Renders frames of a real scene through the tool and compares their pixels. The database is made
// once in a temporary folder and shared by all tests of the suite, so a test that changes its
// pictures has to put them back. Each test gets its own tool, opened on the sample scene at 160 by
// 120 pixels, and may make more beside it.
class Frames : public testing::Test
{
  protected:
    static void SetUpTestSuite()
    {
        // mkdtemp replaces the X's in place, so it needs a buffer that it can write to.
        std::string name = "/tmp/lumacast_frames_XXXXXX";
        folder = mkdtemp(name.data());
        const std::string database = folder + "/db";
        const std::string program = built("sample_scene");
        const char *const make[] = {program.c_str(), database.c_str(), nullptr};
        ASSERT_EQ(VN_runProgram(make), 0);

        Lumacast::_rsrcPath = fs::absolute("rsrc");
        setenv("VN_DBDIR", Lumacast::_rsrcPath.c_str(), 1);
    }

    static void TearDownTestSuite() { fs::remove_all(folder); }

    Frames() : tool(newTool()) {}

    ~Frames() override
    {
        // The tool has to be gone before the folder is examined, since only then must its requests
        // have left nothing there.
        tool.reset();
        for (const auto &file : fs::directory_iterator(folder + "/db/RENDER_PICTURES"))
            EXPECT_EQ(file.path().filename(), "Chapter.rsrc") << "requests leave nothing behind";
    }

    std::unique_ptr<Lumacast> newTool()
    {
        auto fresh = std::make_unique<Lumacast>(kit);
        fresh->init();
        fresh->_dbPath = folder + "/db";
        fresh->_fullScnName = "sample.1-0.dsc";
        fresh->_cameraType = SIZE_TYPED;
        fresh->_customXres = 160;
        fresh->_customYres = 120;
        EXPECT_EQ(fresh->open(), 1);
        fresh->_renderMethod = RENDER_BUILT_IN;
        return fresh;
    }

    // Renders one part of a frame and returns its pixels row by row, width times height of them.
    // The part may reach beyond the frame. Failed checks are reported with the time but don't end
    // the test, so the caller still gets pixels to compare.
    static std::vector<uint32_t> pixelsOf(Lumacast &from, float time, DK_IRect2 part)
    {
        DK_Image image(part);
        EXPECT_EQ(from.render(time, image, part), 2) << time; // 2: handled
        EXPECT_TRUE(image.isFilled()) << time;
        const uint32_t *pixels = image.getDataPtr();
        return {pixels, pixels + part.width() * part.height()};
    }

    // The rectangle follows the tool's size and the scale in kit, so frames of different settings
    // can differ in their number of pixels.
    static std::vector<uint32_t> frame(Lumacast &from, float time)
    {
        return pixelsOf(from, time, from.defaultRect(time));
    }

    static std::string folder;
    // Must stay before tool: members are made in this order, and newTool hands kit to the tool.
    // They end in reverse, so the tool never outlives it.
    DevKit kit;
    std::unique_ptr<Lumacast> tool;
};

std::string Frames::folder;

} // namespace

TEST_F(Frames, ComeBackInAnyOrderAndAtAnyTime)
{
    const auto fifth = frame(*tool, 5), twentieth = frame(*tool, 20), first = frame(*tool, 1);
    // If the scene stood still, all comparisons below would hold without proving anything.
    ASSERT_NE(fifth, twentieth);
    ASSERT_NE(fifth, first);

    const struct {
        const char *what;
        float time;
        const std::vector<uint32_t> &expected;
    } cases[] = {{"again, after later and earlier ones", 5, fifth},
                 {"between two frames it is the one before", 5.9f, fifth},
                 {"backwards", 1, first},
                 {"long before the animation", -30, first}};
    for (const auto &test : cases)
        EXPECT_TRUE(frame(*tool, test.time) == test.expected) << test.what;

    EXPECT_TRUE(frame(*tool, 400) == frame(*tool, 49)) << "long after it";
    EXPECT_TRUE(frame(*newTool(), 20) == twentieth) << "by another tool beside the first";
}

TEST_F(Frames, InTilesAreTheWholeFrame)
{
    for (const float scale : {1.0f, 1.3f, 0.5f}) {
        SCOPED_TRACE(scale);
        kit.globalScale = scale;
        const DK_IRect2 all = tool->defaultRect(7);
        const auto fullPicture = pixelsOf(*tool, 7, all);

        size_t wrong = 0;
        for (int y = 0; y < all.max.y; y += 50)
            for (int x = 0; x < all.max.x; x += 61) {
                // The upper bounds are exclusive, and the last tiles are cut at the frame's
                // border. At scale 1, the columns are 0 to 61, 61 to 122 and 122 to 160, and the
                // rows end at 50, 100 and 120, which makes 9 tiles.
                const DK_IRect2 tile{{x, y}, {std::min(x + 61, all.max.x), std::min(y + 50, all.max.y)}};
                const auto pixels = pixelsOf(*tool, 7, tile);
                for (int row = 0; row < tile.height(); row++)
                    for (int column = 0; column < tile.width(); column++)
                        wrong += pixels[row * tile.width() + column] !=
                                 fullPicture[(y + row) * all.width() + x + column];
            }
        EXPECT_EQ(wrong, 0u);
    }
}

TEST_F(Frames, AreWholeWhereTheSceneIsSetUpForFields)
{
    const auto fullPicture = frame(*tool, 7);
    ASSERT_EQ(QLN_sceneSetRenCtrlFieldRenderFlag(&tool->_scene, 1), 0);
    EXPECT_TRUE(frame(*tool, 7) == fullPicture);
}

TEST_F(Frames, AreEmptyBesideTheirBorder)
{
    const auto fullPicture = frame(*tool, 7);
    // The first part is 70 by 70 pixels, of which 50 by 60 lie in the frame; the others must be 0.
    // The second crosses the opposite corner, and the last two lie wholly outside.
    for (const DK_IRect2 &part : {DK_IRect2({-20, -10}, {50, 60}), DK_IRect2({150, 100}, {190, 140}),
                                  DK_IRect2({200, 10}, {250, 60}), DK_IRect2({-50, 0}, {-10, 50})}) {
        const auto pixels = pixelsOf(*tool, 7, part);
        size_t wrong = 0, at = 0;
        for (int y = part.min.y; y < part.max.y; y++)
            for (int x = part.min.x; x < part.max.x; x++)
                wrong +=
                    pixels[at++] != (x >= 0 && x < 160 && y >= 0 && y < 120 ? fullPicture[y * 160 + x] : 0);
        EXPECT_EQ(wrong, 0u) << part.min.x;
    }
}

TEST_F(Frames, AtTheScaleOfTheHostAreThoseOfThatSize)
{
    // Half of 160 by 120 is 80 by 60, the size that is set directly below.
    kit.globalScale = 0.5f;
    const auto half = frame(*tool, 9);

    kit.globalScale = 1;
    tool->_customXres = 80;
    tool->_customYres = 60;
    EXPECT_TRUE(frame(*tool, 9) == half);
}

TEST_F(Frames, AreTheSameAfterTheProjectWasSaved)
{
    tool->_antiAliasingActive = 1;
    tool->_filterValue = 3;
    tool->_animStretchScale = 2;
    tool->StretchAnimation();
    const auto saved = frame(*tool, 20);

    const std::unique_ptr<FILE, int (*)(FILE *)> project(tmpfile(), fclose);
    tool->write(project.get());
    rewind(project.get());
    Lumacast restored(kit);
    restored.init();
    restored.read(project.get());

    // StretchAnimation isn't called for the restored tool, so read alone has to bring back the
    // stretched animation as well as the settings.
    EXPECT_TRUE(frame(restored, 20) == saved);
}

TEST_F(Frames, OfWhatFormulasMoveHaveMotionBlur)
{
    ASSERT_EQ(system((built("gear_train") + " " + folder + "/db >/dev/null").c_str()), 0);
    tool->_fullScnName = "gear_train.1-0.dsc";
    ASSERT_EQ(tool->open(), 1);
    const auto sharp = frame(*tool, 10);
    tool->_motionBlurActive = 1;
    tool->_shutterSpeed = 5;
    tool->_minMovement = 0.01f;
    EXPECT_FALSE(frame(*tool, 10) == sharp);
    // Blur needs the scene at other moments than frame 10, and what the formulas moved for it must
    // be moved back.
    tool->_motionBlurActive = 0;
    EXPECT_TRUE(frame(*tool, 10) == sharp) << "the scene is at its own time again";
}

// Slow motion affects all kinds of motion alike.
TEST_F(Frames, OfASlowedSceneAreThoseOfTheScene)
{
    const struct {
        const char *program, *scene;
    } cases[] = {
        {"sample_scene", "sample"},           // keys
        {"gear_train", "gear_train"},         // formulas
        {"ripples", "ripples"},               // waves
        {"custom_effects", "custom_effects"}, // one effect has a keyed value, and one depends on the time
        {"fountain", "fountain"}};            // particles
    for (const auto &[program, scene] : cases) {
        SCOPED_TRACE(scene);
        tool->_fullScnName = scene + std::string(".1-0.dsc");
        // The database is shared by the suite: the sample is there from the start, and another
        // test may have made the gear train already.
        if (!fs::exists(folder + "/db/SCENES/" + tool->_fullScnName)) {
            ASSERT_EQ(system((built(program) + " " + folder + "/db >/dev/null").c_str()), 0);
        }
        ASSERT_EQ(tool->open(), 1);
        const auto fifth = frame(*tool, 5), sixth = frame(*tool, 6);
        EXPECT_NE(fifth, sixth);

        tool->_animStretchScale = 2;
        tool->StretchAnimation();
        // At a stretch of 2, frame n of the scene comes at 2 * (n - 1) + 1, so 5 is found at 9 and
        // 6 at 11. Frame 10 shows the scene at 5.5, and must differ from both neighbours for each
        // kind of motion.
        const auto between = frame(*tool, 10);
        EXPECT_TRUE(frame(*tool, 9) == fifth);
        EXPECT_TRUE(frame(*tool, 11) == sixth);
        EXPECT_FALSE(between == fifth || between == sixth) << "it stands still for a frame";

        tool->ResetAnimation();
        EXPECT_TRUE(frame(*tool, 5) == fifth);
    }
}

// The floor's tiles become red by a picture of the host, and are restored without it.
TEST_F(Frames, ShowThePicturesOfTheHost)
{
    const auto own = frame(*tool, 3);
    int tiles = 0;
    // Past the last texture there is no name, and value_or then supplies the one searched for, so
    // the loop ends even if no texture is called tiles.
    while (tool->_textures.GetTexName(tiles).value_or("tiles") != "tiles")
        tiles++;
    ASSERT_EQ(tool->_textures.CreateLegForTexElemIndex(tiles), 1);

    tool->connect(0, [](float) {
        DK_Image image({{0, 0}, {8, 8}});
        std::fill_n(image.getLine(0), 64, 0xff0000ffu);
        return image;
    });
    const auto red = frame(*tool, 3);
    const auto isRed = [](uint32_t pixel) {
        return (pixel & 255) > 40 && (pixel >> 8 & 255) < 20 && (pixel >> 16 & 255) < 20;
    };
    // Shading darkens the red, so isRed accepts more than 40 of 255 if green and blue stay under
    // 20. The limit of 160 * 12 pixels is a tenth of the frame.
    EXPECT_GT(std::count_if(red.begin(), red.end(), isRed), 160 * 12);

    // An empty function disconnects the input.
    tool->connect(0, {});
    EXPECT_TRUE(frame(*tool, 3) == own);
}

// The floor's tiles play a series of pictures. A picture of the host must replace all of them.
TEST_F(Frames, ShowThePicturesOfTheHostOnTexturesThatMove)
{
    const std::string pictures = folder + "/db/PICTURES/", red = folder + "/red.png";
    for (const auto &[frame, picture] :
         {std::pair("1", "tiles"), std::pair("2", "ball"), std::pair("3", "tiles")})
        fs::copy(pictures + picture + ".pic", pictures + "walk.000" + frame + ".pic");
    // The stream is a temporary, which is closed at the end of this statement, so the list is
    // complete before a scene reads it.
    std::ofstream(pictures + "list") << pictures << "tiles\n"
                                     << pictures << "ball\n"
                                     << pictures << "tiles\n";
    const std::vector<uint32_t> pixels(64, 0xff0000ffu);
    ASSERT_TRUE(writePng(red.c_str(), 8, 8, pixels.data()));

    std::string told;
    // Collects only what is more severe than a plain message. It is declared after told, so it
    // stops listening before the string goes away.
    const Heard heard([&told](const vn_Message &message) {
        told += message.kind > VN_SEVERITY_MESSAGE ? std::string(message.text) + "\n" : "";
    });
    // shownSecond is the picture that belongs to frame 2: the still one doesn't change, the
    // numbered series goes from walk.1 to walk.0002, and the script has ball in its second line.
    const struct {
        const char *scene, *picture, *shownSecond;
        int animation;
    } cases[] = {{"still", "tiles", "tiles", VN_T2D_STILL},
                 {"numbered", "walk.1", "walk.0002", VN_T2D_NUMBERED},
                 {"script", "list", "ball", VN_T2D_SCRIPT}};
    std::vector<uint32_t> allRed;
    for (const auto &[scene, picture, shownSecond, animation] : cases) {
        SCOPED_TRACE(scene);
        // A tool of its own edits the scene and saves it under a new name, so the tool under test
        // gets the change only by opening that scene.
        const auto maker = newTool();
        std::vector<QLN_Elem> textures(maker->_textures.count());
        QLN_sceneGetTexture2D(&maker->_scene, int(textures.size()), textures.data());
        const auto names = maker->_textures.names();
        // The position of the name is used as an index into the handles, so both lists must have
        // the same order.
        const QLN_Elem &tiles = textures[std::ranges::find(names, "tiles") - names.begin()];
        ASSERT_EQ(QLN_texture2DSetAnim(&maker->_scene, &tiles, animation), 0);
        ASSERT_EQ(QLN_texture2DSetPicName(&maker->_scene, &tiles, (pictures + picture).c_str()), 0);
        ASSERT_EQ(QLN_sceneSaveAs(&maker->_database, &maker->_scene, scene), 0);

        tool->_fullScnName = scene + std::string(".1-0.dsc");
        ASSERT_EQ(tool->open(), 1);
        // Frame 2 has to be rendered last, because the next line looks for its picture among those
        // in use.
        const auto third = frame(*tool, 3), second = frame(*tool, 2);
        EXPECT_GT(std::ranges::count(tool->picturesInUse(), pictures + shownSecond + ".pic"), 0);
        told.clear();
        ASSERT_EQ(tool->set("input", "tiles"), 1);
        tool->connect(0, [&pixels](float) {
            DK_Image image({{0, 0}, {8, 8}});
            std::ranges::copy(pixels, image.getLine(0));
            return image;
        });
        const auto withInput = frame(*tool, 2);
        EXPECT_EQ(told, "");
        EXPECT_FALSE(withInput == second);
        // The first case fills allRed. The later ones must match it, since the host's picture
        // hides whatever the animation would have shown.
        EXPECT_TRUE(allRed.empty() || withInput == allRed);
        allRed = withInput;

        tool->connect(0, {});
        EXPECT_TRUE(frame(*tool, 3) == third);
        EXPECT_TRUE(frame(*tool, 2) == second);

        const Outcome outcome = lumahost("--size 64x48 --frames 2-3 --input tiles=" + red + " --output " +
                                         folder + "/red " + folder + "/db " + scene);
        EXPECT_EQ(outcome.status, 0) << outcome.output;
    }
}

TEST_F(Frames, ThatAreLookedAtInSmallLeaveTheDepthsOfFullOnes)
{
    const std::string location = folder + "/depths";
    fs::create_directory(location);
    tool->_outputFilePath = location;
    tool->_zChannelFlag = 1;
    // areNew tells whether the frame writes its depths, and values how many the file holds
    // afterwards. The first small frame finds no file and writes 80 * 60 depths. The full one
    // replaces them. The next small one must leave the full depths alone, and depthsFile is then
    // empty. A full frame writes again.
    const struct {
        float scale;
        uintmax_t values;
        bool areNew;
    } cases[] = {{0.5f, 80 * 60, true}, {1, 160 * 120, true}, {0.5f, 160 * 120, false}, {1, 160 * 120, true}};
    for (const auto &[scale, values, areNew] : cases) {
        kit.globalScale = scale;
        frame(*tool, 1);
        EXPECT_EQ(fs::file_size(location + "/sample1-0.1.Zpic"), values * sizeof(float));
        EXPECT_EQ(tool->depthsFile().empty(), !areNew);
    }
}

// If a picture changes during a film, later frames use the new picture, or none if it was deleted. This is reported
// once.
TEST_F(Frames, TellFromWhereOnAPictureIsAnother)
{
    std::string told;
    const Heard heard([&told](const vn_Message &message) {
        told += message.kind > VN_SEVERITY_MESSAGE ? std::string(message.text) + "\n" : "";
    });
    const std::string pictures = folder + "/db/PICTURES/";
    const auto copy = [&](const std::string &from, const std::string &to) {
        fs::copy(from, pictures + to, fs::copy_options::overwrite_existing);
    };
    // The picture is kept aside under another name, as other tests of the suite need it.
    copy(pictures + "tiles.pic", "tiles.kept");
    frame(*tool, 1);
    frame(*tool, 2);
    EXPECT_EQ("", told);

    copy(pictures + "ball.pic", "tiles.pic");
    frame(*tool, 3);
    fs::rename(pictures + "ball.pic", pictures + "ball.kept");
    frame(*tool, 4);
    // Frame 5 is compared with this text, so it must repeat neither report, nor add one about the
    // pictures that are back in place.
    const std::string changes = told;
    EXPECT_NE(told.npos, told.find("tiles has changed: frame 3 is the first")) << told;
    EXPECT_NE(told.npos, told.find("ball has vanished: frame 4 is the first")) << told;

    fs::rename(pictures + "ball.kept", pictures + "ball.pic");
    fs::rename(pictures + "tiles.kept", pictures + "tiles.pic");
    frame(*tool, 5);
    EXPECT_EQ(changes, told);
}

// Four processes render the same frames of one database at the same time
TEST_F(Frames, AreWholeForEveryHost)
{
    std::vector<FILE *> hosts;
    // popen doesn't wait, so the four processes overlap. In the command, 2>&1 comes before
    // >/dev/null: errors go to the pipe, and the normal output is dropped.
    for (const char *name : {"a", "b", "c", "d"})
        hosts.push_back(popen((built("lumahost") + " --frames 4-6 --size 160x120 --output " + folder + "/" +
                               name + " " + folder + "/db sample 2>&1 >/dev/null")
                                  .c_str(),
                              "r"));
    for (FILE *host : hosts) {
        // Reads until the process closes its end, since a process that fills the pipe would
        // otherwise wait for a reader while pclose waits for the process.
        while (getc(host) != EOF) {
        }
        EXPECT_EQ(WEXITSTATUS(pclose(host)), 0);
    }

    const auto content = [](const std::string &path) {
        std::ifstream file(path, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    for (const char *number : {".0004.png", ".0005.png", ".0006.png"}) {
        const std::string expected = content(folder + "/a" + number);
        // A file that can't be read gives an empty string, and four empty ones would be equal.
        EXPECT_GT(expected.size(), 1000u);
        for (const char *name : {"/b", "/c", "/d"})
            EXPECT_TRUE(content(folder + name + number) == expected) << name << number;
    }
}

// A host may trap floating-point exceptions, and use another rounding mode. The frames must be the same, and both
// settings must be restored.
TEST_F(Frames, AreTheSameHoweverTheHostComputes)
{
    const auto fullPicture = frame(*tool, 7);
    const std::string project = [&] {
        const std::unique_ptr<FILE, int (*)(FILE *)> file(tmpfile(), fclose);
        tool->write(file.get());
        // After writing, the position is at the end of the file, so ftell gives the length of the
        // text.
        std::string text(size_t(ftell(file.get())), 0);
        rewind(file.get());
        EXPECT_EQ(text.size(), fread(text.data(), 1, text.size(), file.get()));
        return text;
    }();

    constexpr int traps = FE_DIVBYZERO | FE_INVALID | FE_OVERFLOW;
    std::unique_ptr<Lumacast> other;
    // The calls build on each other: the first makes the tool that the others use, open and set
    // prepare what render shows, and the last destroys it. Their order must be kept.
    const struct {
        const char *what;
        std::function<bool()> isRight;
    } calls[] = {
        {"a new one", [&] { return (other = std::make_unique<Lumacast>(kit)) != nullptr; }},
        {"init", [&] { return other->init(), true; }},
        {"read",
         [&] {
             const std::unique_ptr<FILE, int (*)(FILE *)> file(tmpfile(), fclose);
             fputs(project.c_str(), file.get());
             rewind(file.get());
             other->read(file.get());
             return other->_sceneLoaded == 1;
         }},
        {"open", [&] { return other->open() == 1; }},
        {"set", [&] { return other->set("_animStretchScale", "1.1") == 1; }},
        {"set back", [&] { return other->set("_animStretchScale", "1") == 1; }},
        {"whyUseless", [&] { return other->whyUseless("_filterValue").size() < 1000; }},
        {"chosen", [&] { return other->chosen() == tool->chosen(); }},
        {"copy", [&] { return other->copy(tool.get()), true; }},
        {"defaultRect", [&] { return other->defaultRect(7) == tool->defaultRect(7); }},
        {"render", [&] { return frame(*other, 7) == fullPicture; }},
        {"the scene API",
         [&] {
             QLN_sceneSetRenCtrlRlePrefix(&other->_scene, (folder + "/api").c_str());
             return QLN_sceneRender(&other->_scene) == 0;
         }},
        {"the end", [&] { return other.reset(), true; }},
    };
    fenv_t plain;
    fegetenv(&plain);
    for (const auto &[what, isRight] : calls) {
        // An exception flag that is still raised could trap as soon as its trap is enabled, and
        // would then be blamed on the call under test.
        feclearexcept(FE_ALL_EXCEPT);
        feenableexcept(traps);
        fesetround(FE_UPWARD);
        const bool wasRight = isRight();
        // Both settings are read before the plain ones return, and the checks come after that, so
        // the test framework itself runs without traps and with the usual rounding.
        const int trapsNow = fegetexcept(), roundingNow = fegetround();
        fesetenv(&plain);
        EXPECT_TRUE(wasRight) << what;
        EXPECT_EQ(traps, trapsNow) << what;
        EXPECT_EQ(FE_UPWARD, roundingNow) << what;
    }
}

TEST_F(Frames, ComeFromOneSceneAtATime)
{
    int scenes = 0, now = 0;
    QLN_sceneGetNb(&scenes);
    const auto before = frame(*tool, 8);
    for (int i = 0; i < 5; i++)
        ASSERT_EQ(tool->open(), 1);
    // Five more scenes were opened, yet the count must be the same, so each open has to give up
    // the scene before it.
    QLN_sceneGetNb(&now);
    EXPECT_EQ(now, scenes) << "former scenes stay in memory";
    tool->_renderMethod = RENDER_BUILT_IN;
    EXPECT_TRUE(frame(*tool, 8) == before);
}

// A leak grows with each round of frames. The memory that a thread keeps for its next frame doesn't, although some
// threads take part only later.
TEST_F(Frames, KeepNoMemory)
{
    tool->_customXres = tool->_customYres = 16;
    int64_t least = INT64_MAX;
    for (int round = 0; round < 6; round++) {
        const size_t before = mallinfo2().uordblks;
        for (int time = 1; time <= 20; time++)
            frame(*tool, static_cast<float>(time));
        // Memory kept for later makes some rounds grow but not all, so the smallest growth of six
        // rounds is judged. The limit is 8000 bytes for 20 frames, and a leak of 400 bytes per
        // frame reaches it. The signed type allows for a round that frees more than it takes.
        least = std::min(least, int64_t(mallinfo2().uordblks) - int64_t(before));
    }
    EXPECT_LT(least, 20 * 400);
}

// The memory, files and threads of the process may grow in the first rounds, and must then stay the same. A deleted
// scene leaves its number unused, since an old handle must not refer to a new scene.
TEST_F(Frames, LeaveNothingInTheProcess)
{
    // Listing /proc/self/fd opens a descriptor too. It is part of both counts, so it doesn't
    // affect their comparison.
    const auto entries = [](const char *directory) {
        return std::distance(fs::directory_iterator(directory), fs::directory_iterator());
    };
    // Goes from database to picture without a tool. Removing the picture also proves that it was
    // written, and destroying the scene is what keeps the rounds from adding up.
    const auto renderByApi = [] {
        const std::string database = folder + "/db", pictures = folder + "/api";
        int opened;
        QLN_Scene scene;
        ASSERT_EQ(QLN_databaseLoad(database.c_str(), &opened), 0);
        ASSERT_EQ(QLN_sceneCreate(&scene), 0);
        ASSERT_EQ(QLN_sceneLoad(&opened, "sample.1-0", &scene), 0);
        QLN_sceneSetRenCtrlRlePrefix(&scene, pictures.c_str());
        QLN_sceneSetRenCtrlRenderType(&scene, RENDER_BUILT_IN);
        QLN_sceneSetRenCtrlEndFrame(&scene, 1);
        QLN_sceneSetRenCtrlXRes(&scene, 16);
        QLN_sceneSetRenCtrlYRes(&scene, 12);
        EXPECT_EQ(QLN_sceneRender(&scene), 0);
        EXPECT_TRUE(fs::remove(pictures + ".1.pic"));
        EXPECT_EQ(QLN_sceneDestroy(&scene), 0);
    };
    const auto render = [this] {
        tool->_customXres = tool->_customYres = 16;
        frame(*tool, 1);
    };

    const struct {
        const char *what;
        std::function<void()> work;
    } cases[] = {
        {"scenes", [&] { renderByApi(); }},
        {"scenes of a tool", [&] { EXPECT_EQ(tool->open(), 1), render(); }},
        {"tools", [&] { tool = newTool(), render(); }},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.what);
        ptrdiff_t files = 0, threads = 0;
        // A thread allocates its working memory in the first frame that needs the thread, which may be any frame. A
        // leak shows in each stretch.
        long leastGrowth = LONG_MAX;
        for (int stretch = 0; stretch < 4; ++stretch) {
            const size_t memory = mallinfo2().uordblks;
            for (int round = 0; round < 8; ++round)
                test.work();
            // The smallest growth of the four stretches must stay under 12000 bytes, or 1500 for
            // each of the 8 rounds. The difference is taken unsigned and turned signed, so
            // shrinking memory counts as negative growth.
            leastGrowth = std::min(leastGrowth, long(mallinfo2().uordblks - memory));
            // The first stretch may still open files and start threads. Its end is the mark that
            // the three later stretches must not move.
            if (stretch == 0) {
                files = entries("/proc/self/fd");
                threads = entries("/proc/self/task");
            }
        }
        EXPECT_LT(leastGrowth, 8 * 1500);
        EXPECT_EQ(entries("/proc/self/fd"), files);
        EXPECT_EQ(entries("/proc/self/task"), threads);
    }
}
