// Whole runs, with the stand-in for the external ray tracer and with programs that misbehave.

#include <chrono>
#include <fstream>
#include <thread>

#include "core/anim/fcurve_types.h"
#include "core/mrTrans/tracer_run.h"
#include "core/mrTrans/tracer_run/pipe.h"
#include "core/mrTrans/tracer_run/tile_window.h"
#include "core/system/event.h"
#include "platform/gl/gl_test.h"
#include "tests/built.h"
#include "tests/render/rendered_scene.h"

namespace
{

class TracerRun : public RenderedScene
{
  protected:
    void SetUp() override
    {
        RenderedScene::SetUp();
        VN_mentalRayInit(&VN_defaultControl.tracer);
        VN_defaultControl.tracer.mroutfrm = VN_defaultControl.jump = 0;
        for (char **script : {&VN_defaultControl.prescrpt, &VN_defaultControl.pstscrpt})
            VN_strSet(script, nullptr);
        VN_strSet(&VN_defaultControl.tracer.mroutnam, path("scene").c_str());
        addSquare("sign", paint("red", 1, 0, 0), 2, 0);
        setTracer(built("flat_tracer"));
    }

    void TearDown() override
    {
        unsetenv("VN_MI_TRACER");
        RenderedScene::TearDown();
    }

    static void setTracer(const std::string &command) { setenv("VN_MI_TRACER", command.c_str(), 1); }

    // A tracer that does this, as lines of the shell
    void setScript(const std::string &lines)
    {
        const std::string name = path("tracer");
        std::ofstream(name) << "#!/bin/sh\n" << lines << "\n";
        std::filesystem::permissions(name, std::filesystem::perms::owner_all);
        setTracer(name);
    }

    // What is told meanwhile
    static std::string run()
    {
        testing::internal::CaptureStderr();
        VN_sequenceRenderMental(1);
        return testing::internal::GetCapturedStderr();
    }

    bool exists(const std::string &name) const { return std::filesystem::exists(path(name)); }
};

TEST_F(TracerRun, FramesBecomePictures)
{
    VN_defaultControl.rendfrm = 3;
    VN_defaultControl.rfrminc = 2;
    EXPECT_NE(std::string::npos, run().find("Frame 3: 1 objects, 1 polygons"));
    for (const int frame : {1, 3}) {
        VN_Picture shot = {};
        ASSERT_EQ(1, VN_pictureRead((pictureName(frame) + ".pic").c_str(), &shot));
        ASSERT_EQ(64, shot.width);
        EXPECT_EQ((std::vector<int>{255, 0, 0, 255}), at(shot, 32, 32));
        EXPECT_EQ((std::vector<int>{0, 0, 0, 0}), at(shot, 2, 2));
        VN_pictureDispose(&shot);
    }
    EXPECT_FALSE(exists("shot.2.pic"));
}

TEST_F(TracerRun, WithoutATracerTheSceneIsWritten)
{
    unsetenv("VN_MI_TRACER");
    EXPECT_NE(std::string::npos, run().find("the render goes into a file"));
    EXPECT_TRUE(exists("scene.mi"));
}

// Several machines share a sequence: each waits for its picture before it takes the next frame. A tracer may read on before
// it draws, or never write.
TEST_F(TracerRun, SharedSequencesComeToAnEnd)
{
    VN_defaultControl.rendfrm = 2;
    VN_defaultControl.jump = 1;
    run();
    EXPECT_TRUE(exists("shot.1.pic") && exists("shot.2.pic"));
    EXPECT_FALSE(exists("shot.1.pic.sema") || exists("shot.2.pic.sema"));

    std::filesystem::remove(path("shot.2.pic"));
    setScript("cat > /dev/null; ls " + folder + " >&2");
    EXPECT_NE(std::string::npos, run().find("shot.2.pic.sema")) << "nobody else takes it meanwhile";
    EXPECT_FALSE(exists("shot.2.pic.sema"));
}

TEST_F(TracerRun, TheSceneStandsAtThePresentFrame)
{
    __VN_Model *runner = addSquare("runner", nullptr, 1, 0);
    animate(runner, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {100 / VN_frameRate, 100}});
    VN_defaultControl.rstrtfrm = 5;
    VN_defaultControl.rendfrm = 6;
    VN_frameCurrent = 3;
    run();
    EXPECT_EQ(3, VN_frameCurrent);
    EXPECT_NEAR(3, runner->trans.x, 1e-3);
    VN_frameCurrent = 1;
}

// A host must go on, and know why it has no picture.
TEST_F(TracerRun, BadTracersAreTold)
{
    // More text than a pipe holds
    addSphere("ball", nullptr, {0, 0, -3}, 1, 200);
    const struct {
        const char *what, *script, *told;
    } cases[] = {
        {"ends at once", "exit 3", "failed with status 3"},
        {"ends after the scene", "cat > /dev/null; echo no licence; exit 1", "no licence"},
        {"crashes", "head -c 1000 > /dev/null; kill -SEGV $$", "crashed"},
        {"reads no more", "exec sleep 100 < /dev/null", ""},
    };
    for (const auto &[what, script, told] : cases) {
        setScript(script);
        const auto start = std::chrono::steady_clock::now();
        EXPECT_NE(std::string::npos, run().find(told)) << what;
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(90)) << what;
    }

    setTracer(path("missing"));
    EXPECT_NE(std::string::npos, run().find("not a valid executable"));
    setTracer(" ");
    EXPECT_NE(std::string::npos, run().find("Invalid 'VN_MI_TRACER'"));
}

// ---- With a screen

class TracerWindow : public TracerRun
{
  protected:
    void SetUp() override
    {
        TracerRun::SetUp();
        unsetenv("DISPLAY");
        gl::resetAll();
        camera.viewType = VN_VIEW_PERSPECTIVE;
        VN_pauseFactor = 0;
        parms.control = VN_defaultControl;
        parms.control.xres = 4;
        parms.control.yres = 3;
        parms.mutex = -1;
        parms.frameLabel = 0;
        ASSERT_TRUE(pipe.make());
    }

    void TearDown() override
    {
        VN_pauseFactor = formerPause;
        gl::resetAll();
        TracerRun::TearDown();
    }

    void send(const std::vector<uint32_t> &words)
    {
        ASSERT_EQ(ssize_t(words.size() * 4), ::write(pipe.writeEnd, words.data(), words.size() * 4));
    }

    VN_TracerStatus show()
    {
        pipe.closeWriteEnd();
        const std::atomic<int32_t> stop = 0;
        PipeReader reader(pipe.readEnd, stop);
        testing::internal::CaptureStderr();
        const VN_TracerStatus status = window.emplace(&parms).show(&reader);
        testing::internal::GetCapturedStderr();
        return status;
    }

    const float formerPause = VN_pauseFactor;
    VN_renderExecuteParms parms = {};
    Pipe pipe;
    std::optional<vn_TileWindow> window;
};

TEST_F(TracerWindow, ShowsRectanglesWhereTheyBelong)
{
    send({2, 1, 2, 0, 1, 0xff000001, 0xff000002, 0xff000003, 0xff000004, 4, 0, 0, 0, 0});
    EXPECT_EQ(VN_TRACER_DONE, show());
    ASSERT_TRUE(window->isOpen());
    const int x = (1279 - 4) / 2, y = (1023 - 3) / 2;
    const gl::Image screen = gl::image(gl::winget());
    EXPECT_EQ(1u, screen.at(x + 1, y) & 0xffffff);
    EXPECT_EQ(4u, screen.at(x + 2, y + 1) & 0xffffff);
    EXPECT_EQ(0u, screen.at(x + 3, y + 1) & 0xffffff);
}

// With views, a preview goes through its window, and leaves no file behind.
TEST_F(TracerWindow, PreviewsStandUntilTheUserHasSeenThem)
{
    VN_standaloneRenderer = 0;
    VN_defaultControl.prv.xres = VN_defaultControl.prv.yres = 64;
    gl::play({gl::polls(1000000), gl::press(gl::ESCKEY)});
    uint32_t seen = 0;
    std::thread user([&seen] {
        const auto enough = std::chrono::steady_clock::now() + std::chrono::seconds(90);
        while ((seen & 0xff) < 200 && std::chrono::steady_clock::now() < enough) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            gl::readdisplay(640, 512, 640, 512, &seen);
        }
        gl::play({gl::polls(1), gl::press(gl::ESCKEY), gl::polls(1000000)});
    });
    VN_mentalPreview(1);
    user.join();
    EXPECT_EQ(0xffu, seen & 0xffffff);
    VN_standaloneRenderer = 1;
}

TEST_F(TracerWindow, EscapeEndsATracerThatHangs)
{
    VN_standaloneRenderer = 0;
    setScript("touch " + path("started") + "; exec sleep 100");
    gl::play({gl::polls(1000000), gl::press(gl::ESCKEY)});
    const auto start = std::chrono::steady_clock::now();
    const auto isSoon = [start] {
        return std::chrono::steady_clock::now() - start < std::chrono::seconds(90);
    };
    std::thread user([&] {
        while (!exists("started") && isSoon())
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        gl::play({gl::polls(1), gl::press(gl::ESCKEY), gl::polls(1000000)});
    });
    VN_sequenceRenderMental(0);
    user.join();
    EXPECT_TRUE(isSoon());
    EXPECT_TRUE(exists("started"));
    VN_standaloneRenderer = 1;
}

TEST_F(TracerWindow, StopsAtRecordsThatMakeNoSense)
{
    const std::vector<uint32_t> cases[] = {{7, 0, 0, 0, 0},
                                           {2, 2, 1, 0, 0},
                                           {2, 0, 4, 0, 0},
                                           {2, 0, 0x7fffffff, 0, 0x7fffffff},
                                           {2, ~0u, 0, 0, 0}};
    for (const std::vector<uint32_t> &record : cases) {
        ASSERT_TRUE(pipe.make());
        send(record);
        EXPECT_EQ(VN_TRACER_LOST, show()) << record[0];
        pipe.closeReadEnd();
    }
}

} // namespace
