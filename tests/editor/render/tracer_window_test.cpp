// The window in which the external ray tracer shows its picture

#include <atomic>
#include <chrono>
#include <optional>
#include <thread>
#include <vector>

#include "core/matter/render/render_choice.h"
#include "core/mrTrans/tracer_run.h"
#include "core/mrTrans/tracer_run/pipe.h"
#include "core/mrTrans/tracer_run/tile_window.h"
#include "core/render/sequence.h"
#include "core/system/user.h"
#include "platform/gl/gl_test.h"
#include "tests/mrTrans/tracer_scene.h"
#include "tests/render/rendered_scene.h"

namespace
{

// Fixture that plays the tracer itself: a test puts tile records into the pipe with send(), then
// show() closes the write end and lets a window read them. The two tests with a user thread run a
// whole render instead and use only the settings made here.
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
        // A picture of 4 by 3 has the columns 0 to 3 and the rows 0 to 2. The expected places and
        // the records that make no sense are computed from this size.
        parms.control.xres = 4;
        parms.control.yres = 3;
        VN_ren.output = VN_RENDER_TRACER; // as the translation leaves it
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

    // Nothing reads the pipe until show() is called, so all words must fit into the pipe's buffer
    // or the write would block. The longest message here has 14 words, which are 56 bytes.
    void send(const std::vector<uint32_t> &words)
    {
        ASSERT_EQ(ssize_t(words.size() * 4), ::write(pipe.writeEnd, words.data(), words.size() * 4));
    }

    VN_TracerStatus show()
    {
        // Without this the reader could wait for more bytes after the last record, as a pipe
        // reports its end only when no write end is open.
        pipe.closeWriteEnd();
        const std::atomic<int32_t> stop = 0;
        PipeReader reader(pipe.readEnd, stop);
        testing::internal::CaptureStderr();
        // emplace() destroys the window of an earlier call. The new one stays in the member so
        // that a test can look at it after the records were read.
        const VN_TracerStatus status = window.emplace(&parms).show(&reader);
        testing::internal::GetCapturedStderr();
        return status;
    }

    // Initialised with the fixture, thus before SetUp() sets the factor to 0.
    const float formerPause = VN_pauseFactor;
    VN_renderExecuteParms parms = {};
    Pipe pipe;
    std::optional<vn_TileWindow> window;
};

TEST_F(TracerWindow, ShowsRectanglesWhereTheyBelong)
{
    parms.frameLabel = 1;
    // The bounds are inclusive: columns 1 to 2 and rows 0 to 1 make four pixels, which follow the
    // record row by row from (1, 0) to (2, 1).
    send({vn_TileRecord::RECTANGLE, 1, 2, 0, 1, 0xff000001, 0xff000002, 0xff000003, 0xff000004,
          vn_TileRecord::END_OF_PICTURE, 0, 0, 0, 0});
    EXPECT_EQ(VN_TRACER_DONE, show());
    ASSERT_TRUE(window->isOpen());
    // The picture stands in the middle of the screen: (1279 - 4) / 2 = 637 and (1023 - 3) / 2 =
    // 510. The masks below drop the top byte, so 0xff000001 counts as 1.
    const int x = (1279 - 4) / 2, y = (1023 - 3) / 2;
    const gl::Image screen = gl::image(gl::winget());
    EXPECT_EQ(1u, screen.at(x + 1, y) & 0xffffff);
    EXPECT_EQ(4u, screen.at(x + 2, y + 1) & 0xffffff);
    EXPECT_EQ(0u, screen.at(x + 3, y + 1) & 0xffffff);
    EXPECT_EQ(0x646464u, screen.at(640, y + 3 + 44) & 0xffffff) << "the ground of the frame's number";
    vn_user().closePicture(/*waits=*/false);
}

// With views, the preview is shown in the tracer's window and leaves no file behind.
TEST_F(TracerWindow, PreviewsStandUntilTheUserHasSeenThem)
{
    VN_standaloneRenderer = 0;
    VN_defaultControl.prv.xres = VN_defaultControl.prv.yres = 64;
    // This Escape stands behind a million polls, so that the preview stays up until the thread
    // below plays a script with a single poll before the key.
    gl::play({gl::polls(1000000), gl::press(gl::ESCKEY)});
    uint32_t seen = 0;
    // The preview blocks the test's own thread, so a second one plays the user. It waits until the
    // pixel in the middle of the screen is bright, and gives up after 900 seconds so that a
    // failure doesn't hang.
    std::thread user([&seen] {
        const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(900);
        while ((seen & 0xff) < 200 && std::chrono::steady_clock::now() < deadline) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            gl::readdisplay(640, 512, 640, 512, &seen);
        }
        gl::play({gl::polls(1), gl::press(gl::ESCKEY), gl::polls(1000000)});
    });
    VN_mentalPreview(VN_VISIBLE_MODELS);
    // Only after the join may the plain variable 'seen' be read here, as the thread writes it
    // without a lock.
    user.join();
    EXPECT_EQ(0xffu, seen & 0xffffff);
    VN_standaloneRenderer = 1;
}

TEST_F(TracerWindow, EscapeEndsATracerThatHangs)
{
    VN_standaloneRenderer = 0;
    // The file tells that the tracer runs. exec puts sleep in the place of the shell, so there is
    // one process to end. It sleeps longer than the 900 seconds of isSoon(), so waiting for its
    // natural end fails the test.
    setScript("touch " + path("started") + "; exec sleep 1000");
    gl::play({gl::polls(1000000), gl::press(gl::ESCKEY)});
    const auto start = std::chrono::steady_clock::now();
    const auto isSoon = [start] {
        return std::chrono::steady_clock::now() - start < std::chrono::seconds(900);
    };
    std::thread user([&] {
        // Escape must come while the tracer is running, not before its start.
        while (!exists("started") && isSoon())
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        gl::play({gl::polls(1), gl::press(gl::ESCKEY), gl::polls(1000000)});
    });
    VN_sequenceRenderMental(/*batch=*/0);
    user.join();
    EXPECT_TRUE(isSoon());
    EXPECT_TRUE(exists("started"));
    VN_standaloneRenderer = 1;
}

// Besides an unknown type, the records have xMin beyond xMax, a column 4 in a picture whose last
// one is 3, bounds whose area doesn't fit into 32 bits, and an xMin that is -1 if taken as signed.
TEST_F(TracerWindow, StopsAtRecordsThatMakeNoSense)
{
    // As in vn_TileRecord: the type, xMin, xMax, yMin and yMax
    const std::vector<uint32_t> cases[] = {{7, 0, 0, 0, 0},
                                           {2, 2, 1, 0, 0},
                                           {2, 0, 4, 0, 0},
                                           {2, 0, 0x7fffffff, 0, 0x7fffffff},
                                           {2, ~0u, 0, 0, 0}};
    for (const std::vector<uint32_t> &record : cases) {
        // show() has closed the write end of the former pipe, so each record needs a new one.
        ASSERT_TRUE(pipe.make());
        send(record);
        EXPECT_EQ(VN_TRACER_LOST, show()) << record[0];
        pipe.closeReadEnd();
    }
}

} // namespace
