/*
 * Checks how scene text is buffered and sent through a pipe, how a translation ends when it is
 * stopped or fails, how default parameters are declared, and how the ray tracer's program is
 * found. The pipe tests write and read in one thread, so what they send has to fit into the pipe
 * before it is read. They share the global vn_miText, which the fixture connects to its own
 * members and has to disconnect again.
 */
#include "core/matter/scene_text.h"

#include <fcntl.h>
#include <unistd.h>

#include <filesystem>

#include "core/mrTrans/tracer_run.h"
#include "core/system/pipeio.h"
#include "core/system/process.h"
#include "tests/mrTrans/written_text.h"

namespace
{

// Writes scene text into a pipe, as to the external ray tracer.
class SceneTextPipe : public testing::Test
{
  protected:
    void SetUp() override
    {
        ASSERT_EQ(1, VN_pipeioCreate(&readEnd, &writeEnd));
        // Without this, reading an empty pipe would block the test forever. Now read returns -1,
        // which arrived() turns into an empty string.
        fcntl(readEnd, F_SETFL, O_NONBLOCK);
        ASSERT_EQ(1, VN_mrpipeSet(writeEnd, &stop, &buffer));
    }

    void TearDown() override
    {
        // The global state points at members of this fixture, so it must let go of them before
        // they are destroyed.
        vn_miText.outputFd = -1;
        vn_miText.stopFlag = nullptr;
        vn_miText.bufferSlot = nullptr;
        free(buffer);
        VN_pipeioDestroy(&readEnd);
        VN_pipeioDestroy(&writeEnd);
    }

    std::string arrived()
    {
        std::string text(65536, 0);
        const ssize_t size = read(readEnd, text.data(), text.size());
        return text.substr(0, size_t(std::max<ssize_t>(size, 0)));
    }

    // Runs a write and turns the exception that ends a translation into its status. It takes a
    // plain function pointer, so the lambdas passed here can't capture anything.
    static int statusOf(void (*write)())
    {
        try {
            write();
        } catch (const vn_TranslationEnd &end) {
            return end.status;
        }
        return VN_TRACER_DONE;
    }

    int readEnd = -1, writeEnd = -1;
    std::atomic<int32_t> stop = 0;
    char *buffer = nullptr;
};

TEST_F(SceneTextPipe, TextOfAnyLengthArrivesWhole)
{
    const std::string almost(16383, 'a'), longer(20000, 'b');

    VN_mrpipeFPRINTF("%s", almost.c_str());
    EXPECT_EQ("", arrived()) << "it waits for more";
    // One more character pushes out the 16383 that were held back, but is itself kept. That is why
    // the next expected text starts with the exclamation mark.
    VN_mrpipeFPUTC('!');
    EXPECT_EQ(almost, arrived());

    // Text longer than what is held back goes out at once, without a flush: 1 + 20000 + 2
    // characters arrive in order.
    VN_mrpipeFPRINTF("%s %d", longer.c_str(), 7);
    EXPECT_EQ("!" + longer + " 7", arrived());

    VN_mrpipeFPRINTF("end\n");
    EXPECT_EQ(1, VN_mrpipeFlush());
    EXPECT_EQ("end\n", arrived());
}

TEST_F(SceneTextPipe, ATranslationLeavesWhenNobodyReadsOn)
{
    // Static, so that the lambda can use it without a capture.
    static const std::string block(16384, 'x');
    const auto write = [] { vn_mrpipeWrite(block); };

    stop = 1;
    EXPECT_EQ(VN_TRACER_STOPPED, statusOf(write));
    stop = 0;
    // With no reader left, a write raises SIGPIPE, which by default kills the process. The failure
    // has to come back as a status instead.
    VN_pipeioDestroy(&readEnd);
    EXPECT_EQ(VN_TRACER_BROKEN_PIPE, statusOf(write)) << "and the process lives";

    testing::internal::CaptureStderr();
    vn_miText.model_name = "ball";
    EXPECT_EQ(VN_TRACER_FAULT, statusOf([] { sfatal("no %s", "picture"); }));
    vn_miText.model_name = nullptr;
    EXPECT_EQ("mental ray: ERROR in model ball: no picture\n", testing::internal::GetCapturedStderr());
}

TEST(SceneText, EveryKindDeclaresItsParametersInBalance)
{
    WrittenText written;
    for (int kind = VN_MIPARM_MATERIAL; kind < VN_MIPARM_DISPLACEMENT_LIST; ++kind) {
        VN_mentalPrintDefaultDeclare(VN_miDefParmType(kind));
        const std::string text = written.take();
        EXPECT_EQ(0u, text.find("\tstruct \"vn_default\"  {\n\t   ")) << kind;
        EXPECT_EQ(std::count(text.begin(), text.end(), '{'), std::count(text.begin(), text.end(), '}'));
        EXPECT_EQ(0, std::count(text.begin(), text.end(), '"') % 2);
    }
}

TEST(TracerProgram, IsFoundOnThePath)
{
    namespace fs = std::filesystem;
    const fs::path folder = fs::path(testing::TempDir()) / ("tracer" + std::to_string(getpid()));
    for (const char *name : {"a/ray", "b/ray", "b/plain", "b/folder/x"}) {
        fs::create_directories((folder / name).parent_path());
        std::ofstream(folder / name) << "#!/bin/sh\n";
    }
    // Files made by a stream aren't executable, so a/ray and b/plain stay unusable. The folder
    // b/folder can be entered, but isn't a program.
    for (const char *name : {"b/ray", "b/folder/x"})
        fs::permissions(folder / name, fs::perms::owner_all);

    // Copied, because setenv may invalidate the string that getenv returned.
    const std::string path = getenv("PATH");
    char *const workingFolder = std::exchange(VN_cwd, nullptr);
    // The double colon leaves an empty entry in the path, which the search has to get past to
    // reach b.
    setenv("PATH", (folder.string() + "/a::" + folder.string() + "/b").c_str(), 1);
    const struct {
        const char *name;
        fs::path expected;
    } cases[] = {
        {"ray", folder / "b/ray"}, // a/ray can't be executed
        {"plain", ""},
        {"folder", ""},
        {"nowhere", ""},
        {"", ""},
        {"/ray", ""},
    };
    for (const auto &test : cases) {
        char *fullPath = nullptr;
        EXPECT_EQ(!test.expected.empty(), VN_mrfileGetExecFullpath(test.name, &fullPath)) << test.name;
        EXPECT_EQ(test.expected.string(), fullPath ? fullPath : "") << test.name;
        free(fullPath);
    }
    setenv("PATH", path.c_str(), 1);
    VN_cwd = workingFolder;
    fs::remove_all(folder);
}

} // namespace
