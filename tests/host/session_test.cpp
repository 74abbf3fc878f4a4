// Sessions with the host program and a real scene: what the program writes, and how it ends.

#include <gtest/gtest.h>
#include <pty.h>
#include <signal.h>
#include <string.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>
#include <set>
#include <sstream>

#include "core/picture/picture.h"
#include "core/picture/png.h"
#include "core/picture/sample_colour.h"
#include "core/system/binary_file.h"
#include "core/system/process.h"
#include "tests/host/program.h"

namespace fs = std::filesystem;

namespace
{

// The tests of a suite share one database and one working folder, so a test that damages the
// sample scene has to restore it. Signals inherits the set-up, which runs again for that suite
// with a new folder.
class Session : public testing::Test
{
  protected:
    static void SetUpTestSuite()
    {
        // mkdtemp replaces the six X in place, so it needs a string that can be written to.
        std::string name = "/tmp/lumahost_session_XXXXXX";
        folder = mkdtemp(name.data());
        const std::string database = folder + "/db";
        const std::string program = built("sample_scene");
        const char *const make[] = {program.c_str(), database.c_str(), nullptr};
        ASSERT_EQ(VN_runProgram(make), 0);
        // From here on, relative names such as db and x.0001.png mean files in the temporary
        // folder, both for the tests and for the programs they start.
        fs::current_path(folder);
    }

    static void TearDownTestSuite()
    {
        // The process leaves the folder before it is removed, and the next suite starts where this
        // one did.
        fs::current_path(start);
        fs::remove_all(folder);
    }

    // Returns an empty string if the file can't be opened. Some tests rely on this, so a
    // comparison of two missing files would succeed.
    static std::string content(const std::string &path)
    {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    // Set when the program starts, before a suite changes the working folder.
    static inline const fs::path start = fs::current_path();
    static inline std::string folder;
};

TEST_F(Session, TellsWhatTheSceneLacks)
{
    const struct {
        const char *file;
        int bytes; // how much of the file is left; -1: there is no file
        const char *sentence;
    } cases[] = {
        {"MODELS/sample-vase.1-0.hrc", -1, "The model vase (MODELS/sample-vase.1-0) is missing"},
        {"MODELS/sample-vase.1-0.hrc", 2000, "The model vase (MODELS/sample-vase.1-0) is damaged"},
        {"LIGHTS/sample-lamp1.1-0.lig", -1, "The light lamp1 (LIGHTS/sample-lamp1.1-0) is missing"},
        {"LIGHTS/sample-lamp1.1-0.lig", 200, "The light lamp1 (LIGHTS/sample-lamp1.1-0) is damaged"},
        {"CAMERAS/sample-cam_int1.1-0.cam", 150,
         "The camera cam_int1 (CAMERAS/sample-cam_int1.1-0) is damaged"},
        {"TEXTURES2D/sample-ball.1-0.txt", 300, "The texture ball (TEXTURES2D/sample-ball.1-0) is damaged"},
        {"PICTURES/ball.pic", -1, "PICTURES/ball is missing"},
        {"PICTURES/ball.pic", 900, "PICTURES/ball is damaged"},
    };
    for (const auto &[file, bytes, sentence] : cases) {
        SCOPED_TRACE(sentence);
        // The whole file is kept in memory, because the case deletes or shortens it and the last
        // line of the loop writes it back.
        const std::string path = "db/" + std::string(file), original = content(path);
        fs::remove(path);
        if (bytes >= 0)
            std::ofstream(path, std::ios::binary) << original.substr(0, size_t(bytes));

        // Without this, the picture of the case before would satisfy the check that a picture
        // exists.
        fs::remove("x.0001.png");
        const Outcome outcome = lumahost("--frames 1 --size 32x18 --output x db sample");
        // Status 3 comes with a picture: the frame is still written although something in the
        // scene is lacking.
        EXPECT_EQ(outcome.status, 3);
        EXPECT_NE(outcome.output.find(sentence), std::string::npos) << outcome.output;
        // Messages are for users, so they must not name functions such as VN_runProgram.
        EXPECT_EQ(outcome.output.find("VN_"), std::string::npos) << outcome.output;
        EXPECT_TRUE(fs::exists("x.0001.png"));
        std::ofstream(path, std::ios::binary) << original;
    }
    // With all files restored, the same command succeeds. So the failures above came from the
    // cases, and the next test gets a whole scene.
    EXPECT_EQ(lumahost("--frames 1 --size 32x18 --output x db sample").status, 0);
}

// Files of another user may not be readable. When root runs the test, the program is started without root's right to
// read everything.
TEST_F(Session, TellsWhatMayNotBeRead)
{
    // When root starts a program, it gains only the capabilities that the bounding set still has.
    // Without these two, the permissions of files count for root as well.
    const std::string runner = getuid() == 0 ? "setpriv --bounding-set -dac_override,-dac_read_search" : "";
    const struct {
        const char *path;
        int status;
        const char *sentence;
    } cases[] = {
        {"db/SCENES", 1, "The scenes in db/SCENES can't be read: Permission denied."},
        {"db/SCENES/sample.1-0.dsc", 1, "sample.1-0.dsc can't be read: Permission denied."},
        {"db/MODELS/sample-vase.1-0.hrc", 3,
         "The model vase (MODELS/sample-vase.1-0) can't be read (Permission denied)"},
    };
    for (const auto &[path, status, sentence] : cases) {
        const fs::perms before = fs::status(path).permissions();
        fs::permissions(path, fs::perms::none);
        const Outcome outcome = lumahost("--frames 1 --size 32x18 --output x db sample", runner);
        // The permissions come back right after the run, because the second case needs a file
        // inside the folder that the first one has closed.
        fs::permissions(path, before);
        EXPECT_EQ(outcome.status, status) << path;
        EXPECT_NE(outcome.output.find(sentence), std::string::npos) << outcome.output;
    }
}

TEST_F(Session, NamesTheVersionBeforeADamagedOne)
{
    // The test works on a copy, so db keeps its single version of the scene.
    fs::copy("db", "versions", fs::copy_options::recursive);
    const std::string original = content("db/SCENES/sample.1-0.dsc");
    std::ofstream("versions/SCENES/sample.2-0.dsc") << original;
    // Version 10 is the newest by number, but as text 10-0 would sort before 2-0. If versions were
    // compared as text, the whole version 2 would be opened and the damage would go unnoticed.
    std::ofstream("versions/SCENES/sample.10-0.dsc") << original.substr(0, original.size() / 2);
    const Outcome outcome = lumahost("--frames 1 --size 32x18 --output x versions sample");
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.output.find("is damaged. The version before it is whole: sample.2-0."),
              std::string::npos)
        << outcome.output;
    // A version that is named in full is opened even though a newer one exists.
    EXPECT_EQ(lumahost("--frames 1 --size 32x18 --output x versions sample.2-0").status, 0);
}

TEST_F(Session, ProgramsThatMakeScenesAddVersions)
{
    const std::string program = built("sample_scene");
    // The folder again doesn't exist at first, so the first run makes version 1-0 of both scenes
    // and the second run must add 2-0 without replacing them.
    const char *const make[] = {program.c_str(), "again", nullptr};
    EXPECT_EQ(VN_runProgram(make), 0);
    EXPECT_EQ(VN_runProgram(make), 0);
    for (const char *version : {"sample.1-0", "sample.2-0", "close_up.1-0", "close_up.2-0"})
        EXPECT_TRUE(fs::exists(std::string("again/SCENES/") + version + ".dsc")) << version;
}

TEST_F(Session, RendersTheFramesThatSceneOrUserAskFor)
{
    const std::string scene = "db/SCENES/sample.1-0.dsc", original = content(scene),
                      frames = "FRAME 1 48 1 1 ";
    std::string changed = original;
    // This stands before the file is changed: if the text is not found, the test ends and db is
    // still as it was.
    ASSERT_NE(changed.find(frames), std::string::npos);
    changed.replace(changed.find(frames), frames.size(), "FRAME 2 9 1 3 ");
    std::ofstream(scene, std::ios::binary) << changed;

    // The changed scene asks for frames 2 to 9 in steps of 3: 2, 5 and 8, since 11 is past the
    // end. A range in the arguments replaces the step of the scene as well: 3-5 gives each frame,
    // and 3-6/2 gives 3 and 5.
    const struct {
        const char *arguments;
        std::vector<int> frames;
    } cases[] = {{"", {2, 5, 8}}, {"--frames 3-5", {3, 4, 5}}, {"--frames 3-6/2", {3, 5}}};
    for (const auto &[arguments, expected] : cases) {
        // Pictures of the case before would be counted as frames of this one.
        fs::remove_all("steps");
        fs::create_directory("steps");
        // The name of the output ends with a slash, so the pictures in that folder are called
        // after the scene.
        EXPECT_EQ(lumahost(std::string(arguments) + " --size 32x18 --output steps/ db sample").status, 0);
        std::vector<int> actual;
        for (int frame = 1; frame < 50; frame++)
            if (fs::exists("steps/sample.000" + std::to_string(frame) + ".png"))
                actual.push_back(frame);
        EXPECT_EQ(actual, expected) << arguments;
    }
    std::ofstream(scene, std::ios::binary) << original;
}

TEST_F(Session, TakesPicturesAndComesBackFromItsProject)
{
    const uint32_t red = 0xff0000ff;
    ASSERT_TRUE(writePng("red.png", 1, 1, &red));
    const std::string plain = "--frames=7 --size=64x36 ";
    ASSERT_EQ(lumahost(plain + "--output plain db sample").status, 0);
    ASSERT_EQ(lumahost(plain + "--input tiles=red.png --save shot --output first db sample").status, 0);
    // The input has to change the picture. Otherwise the comparisons with first.0007.png below
    // would also succeed if a project lost its input.
    EXPECT_NE(content("first.0007.png"), content("plain.0007.png"));

    // The project was saved with the relative names db and red.png. Opened from another folder, it
    // must still find both.
    fs::create_directory("elsewhere");
    fs::current_path("elsewhere");
    const Outcome again = lumahost("--project ../shot");
    // This comes before the checks, because content reads names relative to the working folder.
    fs::current_path(folder);
    EXPECT_EQ(again.status, 0) << again.output;
    // The project is opened without --output, so the picture is named after the scene and not
    // first, as in the run that saved it.
    EXPECT_EQ(content("elsewhere/sample.0007.png"), content("first.0007.png"));

    // Each save of a scene makes a new version, and old versions are deleted.
    fs::rename("db/SCENES/sample.1-0.dsc", "db/SCENES/sample.5-0.dsc");
    // The project names version 1-0, which is gone for the moment. The run has to take 5-0, say so
    // and still draw the same picture.
    const Outcome later = lumahost("--project shot --output later");
    fs::rename("db/SCENES/sample.5-0.dsc", "db/SCENES/sample.1-0.dsc");
    EXPECT_EQ(later.status, 0) << later.output;
    EXPECT_NE(later.output.find("sample.1-0.dsc, which is gone: sample.5-0.dsc takes its place"),
              std::string::npos)
        << later.output;
    EXPECT_EQ(content("later.0007.png"), content("first.0007.png"));

    // Here the whole database is gone and nothing can take its place, so the run fails and tells
    // which line of the project to change.
    fs::rename("db", "moved");
    const Outcome nowhere = lumahost("--project shot");
    fs::rename("moved", "db");
    EXPECT_EQ(nowhere.status, 1);
    EXPECT_NE(nowhere.output.find("change the line _dbPath of shot"), std::string::npos) << nowhere.output;

    const std::string project = content("shot");
    // input is where the line of the input begins, and settings is where the line after it begins.
    // The three pieces written to older therefore hold the same lines with this one moved to the
    // end.
    const size_t input = project.find("input tiles="), settings = project.find('\n', input) + 1;
    ASSERT_NE(input, std::string::npos);
    // Older projects have their inputs at the end.
    std::ofstream("older") << project.substr(0, input) << project.substr(settings)
                           << project.substr(input, settings - input);
    EXPECT_EQ(lumahost("--project older --output older").status, 0);
    EXPECT_EQ(content("older.0007.png"), content("first.0007.png"));

    // A project that has been cut off must be noticed wherever the cut is: before the last byte,
    // in the middle of the settings, or right before or after the line of the input, where only
    // whole lines are left.
    for (const size_t length :
         {project.size() - 1, project.find("_imgCaching"), project.size() / 2, settings, input}) {
        std::ofstream("cut") << project.substr(0, length);
        const Outcome outcome = lumahost("--project cut");
        EXPECT_EQ(outcome.status, 1) << length;
        EXPECT_NE(outcome.output.find("The project cut is damaged"), std::string::npos) << outcome.output;
    }
}

TEST_F(Session, ProjectsTakeTheSizeOfANewerVersion)
{
    fs::copy("db", "saved", fs::copy_options::recursive);
    // With --frames none the run only saves the project, and _frameEnd=1 keeps the later runs to
    // one frame. The project own takes its size from the scene, while chosen got its size from the
    // user.
    EXPECT_EQ(lumahost("--frames none --set _frameEnd=1 --save own saved sample").status, 0);
    EXPECT_EQ(lumahost("--frames none --set _frameEnd=1 --size 32x18 --save chosen saved sample").status, 0);

    const std::string setup = "saved/SETUP_VANT/sample.1-0.sts", former = "RESOLUTION 960 540 ";
    std::string text = content(setup);
    ASSERT_NE(text.find(former), std::string::npos);
    std::ofstream(setup, std::ios::binary)
        << text.replace(text.find(former), former.size(), "RESOLUTION 24 12 ");
    // The scene now counts as version 2-0, newer than the one that the projects were saved with.
    // Its changed resolution must reach own, which becomes 24 wide, but not chosen, which stays 32
    // wide.
    fs::rename("saved/SCENES/sample.1-0.dsc", "saved/SCENES/sample.2-0.dsc");

    for (const auto &[project, width] : {std::pair("own", 24), {"chosen", 32}}) {
        const std::string name = std::string("newer_") + project;
        EXPECT_EQ(lumahost(std::string("--project ") + project + " --output " + name).status, 0);
        const std::string picture = content(name + ".0001.png");
        // A missing picture is read as an empty string. This ends the test before the index below
        // goes past its end.
        ASSERT_GT(picture.size(), 24u) << project;
        // PNG stores the width in bytes 16 to 19 with the highest byte first. 24 and 32 fit into
        // the last one.
        EXPECT_EQ(uint8_t(picture[19]), width) << project; // the header's last byte of the width
    }
}

TEST_F(Session, DrawsLinesInPlaceOfSurfaces)
{
    std::set<std::string> pictures;
    for (const std::string kind : {"outlines", "edges", "wire"}) {
        EXPECT_EQ(
            lumahost("--frames=7 --size=160x90 --output " + kind + " --lines " + kind + " db sample").status,
            0);
        pictures.insert(content(kind + ".0007.png"));
    }
    // Equal pictures fall together in the set, so three entries mean that each kind of lines looks
    // different.
    EXPECT_EQ(pictures.size(), 3u);
    // One missing picture would count as a third entry, since content returns an empty string for
    // it.
    EXPECT_EQ(pictures.count(""), 0u);
}

TEST_F(Session, RefusesWhatItCannotDoBeforeTheFirstFrame)
{
    // A folder stands where the second frame would go. The run must refuse at the start and not
    // after it has rendered frame 1.
    fs::create_directories("taken.0002.png");
    // In this table, status 1 goes with files and folders that can't be used, and status 2 with
    // options that are wrong, clash or have no effect. Some numbers test the limits: 65536 would
    // turn into 0 if it were cut to 16 bits, and 99999999999 doesn't fit into 32.
    const struct {
        const char *arguments;
        int status;
        const char *sentence;
    } cases[] = {
        {"--frames 1-3 --output taken", 1, "taken.0002.png is there"},
        {"--output /proc/sample", 1, "can't be written to /proc"},
        {"--save /nowhere/shot", 1, "The project /nowhere/shot can't be written"},
        {"--set _renderMethod=9", 2, "VN_MI_TRACER has to name its program"},
        {"--set _renderMethod=3", 2, "no render method 3"},
        {"--lines thick", 2, "takes outlines, edges or wire"},
        {"--lines wire --antialias 3", 2, "--antialias is for surfaces, not for --lines."},
        {"--size 32x18 --set _cameraType=1", 2, "--size and --set _cameraType=1 exclude each other."},
        {"--set _shutterSpeed=2", 2, "_motionBlurActive=1"},
        {"--set _xres=20", 2, "changes no picture: it follows from _cameraType"},
        {"--set _animStretchScale=2", 2, "only with _animStretchActive=1"},
        {"--set _animStretchActive=1 --set _animStretchScale=0", 2,
         "_animStretchScale can't be 0, which is out of its range."},
        {"--set _animStretchRecordScale=2", 2, "follows from _animStretchActive"},
        {"--set _sfoLeft=0.5", 2, "only with _subregionActive=1"},
        {"--set _subregionActive=1 --set _sfoLeft=0.9 --set _sfoRight=0.1", 2, "Nothing of the frame lies"},
        {"--set _shadow=1x", 2, "_shadow takes 0 or 1, not \"1x\"."},
        {"--antialias 2 --set _filterValue=2.5", 2, "_filterValue takes a whole number like 2, not \"2.5\"."},
        {"--set _shadow=65536", 2, "_shadow takes 0 or 1, not \"65536\"."},
        {"--set _cameraType=99999999999", 2, "_cameraType can't be 99999999999, which is out of its range."},
        {"--set _pixelRatio=0", 2, "_pixelRatio has to be more than 0"},
        {"--set _frameStart=3 --set _frameEnd=1", 2, "no frames from 3 to 1"},
        {"--input tiles=/dev/null", 1, "/dev/null has no format that is known"},
    };
    for (const auto &[arguments, status, sentence] : cases) {
        SCOPED_TRACE(arguments);
        const Outcome outcome = lumahost(std::string(arguments) + " db sample");
        EXPECT_EQ(outcome.status, status);
        EXPECT_NE(outcome.output.find(sentence), std::string::npos) << outcome.output;
        EXPECT_EQ(outcome.output.find("done"), std::string::npos) << outcome.output;
    }
}

// In a terminal, a line that is too long would wrap, and each update would begin a new line. The time left is unknown
// until a frame has ended.
TEST_F(Session, ProgressFitsItsTerminalAndPromisesNothingEarly)
{
    for (const unsigned short columns : {20, 200}) {
        // Counts the progress lines seen. While there are none, the picture gets wider: 3000,
        // 6000, 12000 and at last 24000 pixels.
        int shown = 0;
        // A fast machine may finish a picture before the first update.
        for (int width = 3000; shown == 0 && width < 30000; width *= 2) {
            const std::string pixels = std::to_string(width) + "x2000";
            winsize size = {24, columns, 0, 0};
            int terminal;
            // The child gets a terminal of its own with the given number of columns, which a pipe
            // couldn't offer.
            const pid_t host = forkpty(&terminal, nullptr, nullptr, &size);
            if (host == 0) {
                execl(built("lumahost").c_str(), "lumahost", "--frames", "1", "--size", pixels.c_str(),
                      "--output", "narrow", "db", "sample", nullptr);
                // Reached only if execl fails. Without it, the child would go on as a second copy
                // of the test program.
                _exit(127);
            }
            std::string output;
            // The output is read until the terminal closes, and only then is the process waited
            // for. In the other order, the host could block on a full terminal and never end.
            // Reading fails on Linux once the other side is closed, which ends the loop.
            for (char c; read(terminal, &c, 1) == 1;)
                output += c;
            close(terminal);
            int status = -1;
            waitpid(host, &status, 0);
            ASSERT_EQ(0, status) << output;

            // Each update returns to the start of the line and erases it, so this sequence
            // separates one update from the next.
            const std::string clear = "\r\033[K";
            for (size_t start = output.find(clear); start != output.npos; start = output.find(clear, start)) {
                start += clear.size();
                // If no line end follows, the count becomes very large, and substr takes the rest
                // of the output.
                const std::string line = output.substr(start, output.find_first_of("\r\n", start) - start);
                if (line.starts_with("frame 1: ")) {
                    // The line has to be shorter than the terminal, not just as long: with 20
                    // columns, 19 characters are the most.
                    EXPECT_LT(line.size(), columns) << line;
                    EXPECT_EQ(line.npos, line.find(" left")) << line;
                    shown++;
                }
            }
        }
        // If no progress line was seen, the checks in the loop have tested nothing.
        EXPECT_GT(shown, 0);
    }
}

// The picture may be incomplete, for example if the tracer lacks a licence.
TEST_F(Session, TellsThatTheTracerHasFailedThoughThereIsAPicture)
{
    const std::string tracer = fs::absolute("failing");
    // The script lets the real tracer do its work with the same arguments, then reports failure.
    // So there is a complete picture together with a bad exit status.
    std::ofstream(tracer) << "#!/bin/sh\n" << built("flat_tracer") << " \"$@\"\nexit 1\n";
    fs::permissions(tracer, fs::perms::owner_all);
    setenv("VN_MI_TRACER", tracer.c_str(), 1);
    const Outcome outcome = lumahost("--frames 1 --size 32x18 --output x --set _renderMethod=9 db sample");
    // The variable belongs to the test program and passes to each program it starts.
    // RefusesWhatItCannotDoBeforeTheFirstFrame needs it to be unset.
    unsetenv("VN_MI_TRACER");
    EXPECT_EQ(outcome.status, 3);
    EXPECT_NE(outcome.output.find("The external ray tracer has failed"), std::string::npos) << outcome.output;
    EXPECT_TRUE(fs::exists("x.0001.png"));
}

TEST_F(Session, PassesWhatAsksForNothing)
{
    // An option that comes again replaces its earlier value. --lines wire with --antialias 3 is
    // refused elsewhere, but here the last value is 0, which asks for nothing.
    for (const char *options : {"--lines wire --antialias 0", "--lines wire --antialias 3 --antialias 0",
                                "--antialias 3 --antialias 0"}) {
        const Outcome outcome = lumahost(std::string(options) + " --frames none db sample");
        EXPECT_EQ(outcome.status, 0) << options << "\n" << outcome.output;
    }
}

TEST_F(Session, InputsMayMove)
{
    const auto render = [](const std::string &arguments) {
        const Outcome outcome = lumahost("--size 64x36 " + arguments);
        EXPECT_EQ(outcome.status, 0) << outcome.output;
    };
    for (const int frame : {1, 2, 3}) {
        const std::string number = "000" + std::to_string(frame);
        // The shift moves the full byte by one channel per frame, under an alpha of 255:
        // 0xFF0000FF, 0xFF00FF00 and 0xFFFF0000. So each frame of the clip has its own colour, and
        // a wrong one shows.
        const uint32_t colour = 0xFF000000 | 0xFF << (8 * (frame - 1));
        ASSERT_TRUE(writePng(("clip." + number + ".png").c_str(), 1, 1, &colour));
        // Each still is rendered with one fixed file, which makes it the reference for the same
        // frame of the moving clip.
        render("--frames " + std::to_string(frame) + " --input tiles=clip." + number +
               ".png --output still db sample");
    }

    // The four # stand for the number of the frame, so frame 2 takes clip.0002.png. The project
    // film has to keep this pattern and not the name of a single file.
    render("--frames 1-3 --input 'tiles=clip.####.png' --save film --output moving db sample");
    render("--project film --output kept");
    for (const std::string number : {"0001", "0002", "0003"}) {
        const std::string still = content("still." + number + ".png");
        // EXPECT_TRUE with == keeps the bytes of two pictures out of the message if they differ.
        EXPECT_TRUE(content("moving." + number + ".png") == still) << number;
        EXPECT_TRUE(content("kept." + number + ".png") == still) << number;
    }

    // A drawing of lines shows no clip, so it doesn't matter that the clip has ended.
    render("--lines wire --frames 5 --input 'tiles=clip.####.png' --output drawn db sample");

    // In slow motion, the scene is still at frame 2 while the clip continues.
    std::string slow = content("film");
    const std::string scale = "_animStretchRecordScale ";
    // The line of the scale changes from 1 to 2. If it were not found, replace would throw and the
    // test would fail.
    slow.replace(slow.find(scale + "1"), scale.size() + 1, scale + "2");
    std::ofstream("slow") << slow;
    render("--project slow --output slow");
    // At scale 2, frame 3 shows the scene at 1 + (3 - 1) / 2 = 2, but the clip at 3. The reference
    // therefore renders scene frame 2 with the third picture of the clip.
    render("--frames 2 --input tiles=clip.0003.png --output expected db sample");
    EXPECT_TRUE(content("slow.0003.png") == content("expected.0002.png"));

    // The picture for frame 1 is still there, yet the run must fail before it writes anything,
    // because a later frame lacks its input.
    fs::remove("clip.0002.png");
    const Outcome outcome = lumahost("--project film --output never");
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.output.find("clip.0002.png can't be read"), std::string::npos) << outcome.output;
    EXPECT_FALSE(fs::exists("never.0001.png"));
}

// The requested frames are those of the slowed scene, in any order of the options.
TEST_F(Session, SlowsTheSceneDown)
{
    const std::string on = "--set _animStretchActive=1 ", slower = "--set _animStretchScale=2 ";
    // The scene has frames 1 to 48. At scale 2 around frame 1 they fill 1 to 96. Around pivot 10,
    // the start is 10 + (1 - 10) * 2 = -8 and the end is 10 + (49 - 10) * 2 - 1 = 87. The cases
    // with --project read what earlier ones have saved, so their order matters.
    const struct {
        std::string arguments;
        const char *range;
    } cases[] = {
        {slower + on + "--save slow db sample", "_frameStart 1\n_frameEnd 96\n"},
        {on + slower + "--set _animStretchPivot=10 --save moved db sample", "_frameStart -8\n_frameEnd 87\n"},
        {"--frames 3 --save third " + on + slower + "db sample", "_frameStart 3\n_frameEnd 3\n"},
        {"--project slow --set _animStretchScale=0.5 --save kept", "_frameStart 1\n_frameEnd 24\n"},
        {"--project slow --set _animStretchActive=0 --save kept", "_frameStart 1\n_frameEnd 48\n"},
        {"--project third --set _animStretchActive=0 --save kept", "_frameStart 2\n_frameEnd 2\n"},
    };
    for (const auto &[arguments, range] : cases) {
        SCOPED_TRACE(arguments);
        const Outcome outcome = lumahost("--frames none --size 64x36 " + arguments);
        EXPECT_EQ(outcome.status, 0) << outcome.output;
        // The name of the project is the word after --save, whose seven characters include the
        // space.
        std::istringstream words(arguments.substr(arguments.find("--save ") + 7));
        std::string project;
        words >> project;
        EXPECT_NE(content(project).find(range), std::string::npos);
    }

    // The project third holds only frame 3 of the slowed scene, which must look like frame 2 of
    // the scene at its own speed.
    ASSERT_EQ(lumahost("--project third --output slow").status, 0);
    ASSERT_EQ(lumahost("--frames 2 --size 64x36 --output own db sample").status, 0);
    EXPECT_TRUE(content("slow.0003.png") == content("own.0002.png"));
}

// Pixels without a surface have no distance. This shows whether depths belong to the right pixels.
TEST_F(Session, PutsDepthsBesideItsPictures)
{
    // The triangle fills half of a square and is symmetric neither from left to right nor from top
    // to bottom, so depths in mirrored rows or columns would miss its pixels.
    std::ofstream("leaf.obj") << "v -1 -1 0\nv 1 -1 0\nv -1 1 0\nf 1 2 3\n";
    ASSERT_EQ(lumahost("--convert leaf.obj db").status, 0);
    for (const std::string options :
         {"", " --set _subregionActive=1 --set _sfoLeft=0.25 --set _sfoTop=0.5"}) {
        SCOPED_TRACE(options);
        const Outcome outcome =
            lumahost("--pic --set _zChannelFlag=1 --size 40x30 --output leaf" + options + " db leaf");
        ASSERT_EQ(outcome.status, 0) << outcome.output;

        VN_PictureRGBA *leaf = VN_PictureRGBAAllocate(0, 0);
        ASSERT_TRUE(VN_pictureReadRGBA("leaf.0001", leaf));
        // The pointer closes the file even if an assertion ends the test early.
        const std::unique_ptr<FILE, int (*)(FILE *)> file(fopen("leaf.0001.Zpic", "rb"), fclose);
        ASSERT_TRUE(file);
        BinaryReader depths{file.get()};
        int covered = 0, wrong = 0;
        // The depths begin with the row that comes last in the picture, so y runs downwards while
        // the file is read from its start.
        for (int y = 29; y >= 0; y--)
            for (int x = 0; x < 40; x++) {
                const bool isCovered = leaf->pixels[y * 40 + x] >> 24 != 0;
                covered += isCovered;
                // One depth is read for each pixel, covered or not, to keep file and picture in
                // step. A pixel is wrong if only one of the two shows a surface.
                wrong += isCovered != (depths.next<float>() != vn_noDistance);
            }
        // An empty picture with no depths would have no wrong pixels either, so some of the 1200
        // must be covered.
        EXPECT_GT(covered, 50);
        EXPECT_EQ(wrong, 0);
        EXPECT_FALSE(depths.ended);
        // Nothing may follow the 40 x 30 depths.
        EXPECT_EQ(getc(file.get()), EOF);
        VN_pictureDisposeRGBA(&leaf);
    }
    // The depths belong beside the picture, so none may stay behind in the database.
    for (const fs::directory_entry &each : fs::directory_iterator("db/RENDER_PICTURES"))
        EXPECT_NE(each.path().extension(), ".Zpic");
}

TEST_F(Session, TellsWhereDepthsAre)
{
    // The step of 2 leaves frames 1 and 3, the two that the message has to name.
    const std::string render = "--set _zChannelFlag=1 --size 40x30 --frames 1-3/2 --output shot ";
    Outcome outcome = lumahost(render + "--set _outputFilePath=new/depths --save project db sample");
    EXPECT_EQ(outcome.status, 0);
    // The folder was given as a relative name, but the message must show the full path. The files
    // are named after scene and version, and the number of the frame has no leading zeros.
    const std::string depths = fs::current_path() / "new/depths/sample1-0.";
    EXPECT_NE(outcome.output.find(", depths: " + depths + "1.Zpic to " + depths + "3.Zpic, in "),
              std::string::npos)
        << outcome.output;
    EXPECT_TRUE(fs::exists(depths + "3.Zpic"));

    // The second run has to make the folder again, and it can know of it only from the project.
    fs::remove_all("new");
    EXPECT_EQ(lumahost("--project project --frames 3").status, 0);
    EXPECT_TRUE(fs::exists(depths + "3.Zpic")) << "the project names the folder";

    // The path names a file that exists, so no folder can be made there.
    outcome = lumahost(render + "--set _outputFilePath=db/SCENES/sample.1-0.dsc db sample");
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.output.find("Depths can't be written to "), std::string::npos) << outcome.output;
}

// Sends signals to running host programs. Files with hidden names serve as the sign of unfinished
// work: they show when a frame has begun, and whether a process has cleaned up behind itself.
class Signals : public Session
{
  protected:
    // Sends the signals during the first frame, and returns the signal that ended the process
    static int stop(const char *size, std::initializer_list<int> signals)
    {
        // Pictures of an earlier case would spoil the checks of which frames exist.
        for (int frame = 1; frame <= 50; ++frame)
            fs::remove(pictureOf(frame));
        // Stays 1 if the program ends without a word about its last frame.
        lastFrame = 1;
        // Without --default-signal, the program would ignore SIGINT if a shell runs the tests in the background.
        const std::string command = "echo $$; exec env --default-signal " + built("lumahost") +
                                    " --frames 1-50 --output big --size " + std::string(size) +
                                    " db sample 2>&1";
        FILE *program = popen(command.c_str(), "r");
        int process = 0;
        EXPECT_EQ(fscanf(program, "%d", &process), 1);
        // Waits for the hidden folder of a frame; other hidden files exist only before. If the process ends without
        // one, the loop must end, too
        siginfo_t ended = {};
        // WNOHANG returns at once, with si_pid still 0 while the process runs. WNOWAIT leaves an
        // ended process in place, because pclose needs its status.
        while (hiddenFiles("db/RENDER_PICTURES") == 0 &&
               waitid(P_PID, id_t(process), &ended, WEXITED | WNOHANG | WNOWAIT) == 0 && !ended.si_pid)
            usleep(1000);
        char line[1000];
        for (const int signal : signals) {
            kill(process, signal);
            // Without this wait, a second SIGINT could arrive before the first was handled, and
            // the two could merge into one. If no message comes, the loop ends with the output.
            while (fgets(line, sizeof line, program)) // until the program has noticed the signal
                if (const char *told = strstr(line, "Stops after frame ")) {
                    lastFrame = atoi(told + strlen("Stops after frame "));
                    break;
                }
        }
        // Reads the rest so that the program can't block on a full pipe while pclose waits for it.
        while (getc(program) != EOF) {
        }
        const int status = pclose(program);
        // The result is 0 if the process ended by itself, which no caller expects.
        return WIFSIGNALED(status) ? WTERMSIG(status) : 0;
    }

    static std::string pictureOf(int frame)
    {
        // The number is filled up to four digits: 7 gives big.0007.png.
        const std::string number = std::to_string(frame);
        return "big." + std::string(4 - number.size(), '0') + number + ".png";
    }

    static inline int lastFrame; // as the program reported it

    static size_t hiddenFiles(const char *path)
    {
        size_t count = 0;
        for (const fs::directory_entry &entry : fs::directory_iterator(path))
            count += entry.path().filename().native().starts_with(".");
        return count;
    }

    // Unfinished work may lie in the database or in the working folder, where the pictures go.
    static size_t hiddenFiles() { return hiddenFiles("db/RENDER_PICTURES") + hiddenFiles("."); }
};

TEST_F(Signals, EndTheProcessAsTheyAsk)
{
    // The quick size lets the frame end soon after a single SIGINT. The endless one takes so long
    // that only a signal that breaks off the frame can end the process.
    const char *const quick = "1600x1200", *const endless = "8000x8000 --antialias 4";
    const struct {
        const char *size;
        std::initializer_list<int> signals;
        bool endsFrame;
    } cases[] = {{quick, {SIGINT}, true}, {endless, {SIGINT, SIGINT}, false}, {endless, {SIGTERM}, false}};
    for (const auto &[size, signals, endsFrame] : cases) {
        SCOPED_TRACE(size);
        // The process must die by the signal and not just exit, so that whoever started it can
        // tell why it ended.
        EXPECT_EQ(stop(size, signals), *signals.begin());
        EXPECT_EQ(fs::exists(pictureOf(lastFrame)), endsFrame);
        EXPECT_FALSE(fs::exists(pictureOf(lastFrame + 1)));
        EXPECT_EQ(hiddenFiles(), 0u);
    }
}

// This includes a tracer that hangs, ignores the signal, or was started by a script.
TEST_F(Signals, EndTheExternalTracerToo)
{
    const std::string tracer = fs::absolute("tracer"), number = fs::absolute("number");
    // The inner shell ignores SIGTERM, and sleep inherits that through exec along with the process
    // number. The backslashes keep the script from filling in its own number. So ending only the
    // script, or asking politely, would leave sleep running.
    std::ofstream(tracer) << "#!/bin/sh\nsh -c \"trap '' TERM; echo \\$\\$ > " << number
                          << "; exec sleep 1000\" &\nwait\n";
    fs::permissions(tracer, fs::perms::owner_all);
    setenv("VN_MI_TRACER", tracer.c_str(), 1);
    const pid_t host = fork();
    if (host == 0) {
        execl(built("lumahost").c_str(), "lumahost", "--frames", "1", "--set", "_renderMethod=9", "db",
              "sample", nullptr);
        _exit(127);
    }
    // Stays 0 until the script has written the number. The loop waits for at most 300 seconds.
    int sleeper = 0;
    for (int i = 0; i < 30000 && sleeper == 0; ++i) {
        usleep(10000);
        std::ifstream(number) >> sleeper;
    }
    unsetenv("VN_MI_TRACER");
    kill(host, SIGTERM);
    int status = 0;
    waitpid(host, &status, 0);
    EXPECT_EQ(SIGTERM, WIFSIGNALED(status) ? WTERMSIG(status) : 0);
    // This comes after the host has been ended and waited for, so a failure here leaves no host
    // behind.
    ASSERT_GT(sleeper, 0);
    // The file in /proc vanishes with the process, and content then returns an empty string. A
    // process that has ended but was not yet waited for shows the state Z after its name in
    // parentheses, and counts as gone.
    const auto isGone = [=] {
        const std::string state = content("/proc/" + std::to_string(sleeper) + "/stat");
        return state.empty() || state.find(") Z") != state.npos;
    };
    for (int i = 0; i < 30000 && !isGone(); ++i) // a busy machine may take a moment to end the process
        usleep(10000);
    EXPECT_TRUE(isGone());
}

// Ctrl+C in a terminal signals all processes of the program. The tracer must still finish its frame.
TEST_F(Signals, LeaveTheExternalTracerItsFrame)
{
    const std::string tracer = fs::absolute("tracer");
    // The tracer reports that it has begun, then holds back its frame until the test creates
    // heard. So the signal surely arrives in the middle of the frame.
    std::ofstream(tracer) << "#!/bin/sh\ntouch begun\nuntil [ -e heard ]; do sleep 0.1; done\nexec "
                          << built("flat_tracer") << " \"$@\"\n";
    fs::permissions(tracer, fs::perms::owner_all);
    setenv("VN_MI_TRACER", tracer.c_str(), 1);
    const pid_t host = fork();
    if (host == 0) {
        // The host leads a process group of its own, so the signal to the group below spares the
        // test program.
        setpgid(0, 0);
        if (!freopen("said", "w", stderr))
            _exit(127);
        execl(built("lumahost").c_str(), "lumahost", "--frames", "1-9", "--size", "32x18", "--output",
              "traced", "--set", "_renderMethod=9", "db", "sample", nullptr);
        _exit(127);
    }
    // Once begun exists, the child has also set up its group, which the kill below needs.
    for (int i = 0; i < 30000 && !fs::exists("begun"); ++i)
        usleep(10000);
    unsetenv("VN_MI_TRACER");
    // The negative number addresses the whole group, as a terminal does for Ctrl+C.
    kill(-host, SIGINT);
    for (int i = 0; i < 30000 && content("said").find("Stops after frame 1") == std::string::npos; ++i)
        usleep(10000);
    // Releases the tracer, but only after the host has noticed the signal. Otherwise the frame
    // could end first, and frame 2 would begin.
    std::ofstream("heard");
    waitpid(host, nullptr, 0);
    EXPECT_TRUE(fs::exists("traced.0001.png"));
    EXPECT_FALSE(fs::exists("traced.0002.png"));
}

TEST_F(Signals, ThatNobodyCanAnswerLeaveSomethingForTheNextRun)
{
    // A process can't catch SIGKILL, so it has no chance to remove its hidden files.
    EXPECT_EQ(stop("8000x8000 --antialias 4", {SIGKILL}), SIGKILL);
    // Makes sure that there is something to remove; the next run must then clear it although it
    // renders another picture.
    EXPECT_NE(hiddenFiles(), 0u);
    EXPECT_EQ(lumahost("--frames 1 --size 32x18 --output x db sample").status, 0);
    EXPECT_EQ(hiddenFiles(), 0u);
}

} // namespace
