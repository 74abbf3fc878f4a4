/*
 * Checks where status texts go: as lines to standard error, which said captures, and into a log
 * file in the temporary directory. The StatusLog tests start without a log, open it themselves and
 * compare its whole content with the expected lines. Two of them also check that an existing link
 * at the log's path is refused rather than followed.
 */
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <string>
#include <unistd.h>

#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"

namespace
{

// Takes a plain function pointer, so the lambdas passed to it cannot capture anything.
std::string said(void (*work)())
{
    testing::internal::CaptureStderr();
    work();
    return testing::internal::GetCapturedStderr();
}

TEST(Status, WithoutAScreenEachTextIsALine)
{
    VN_standaloneRenderer = 1;
    // The text given to VN_displayStatusError is no format, so its %d must come out unchanged,
    // while vn_printMessage fills in 3 and 4.
    EXPECT_EQ("100%d done\nmode\n3 of 4\n", said([] {
                  VN_displayStatusError("100%d done");
                  VN_statusDisplayMessage("mode", VN_SEVERITY_MODE);
                  vn_printMessage(VN_SEVERITY_MESSAGE, "%d of %d", 3, 4);
              }));
    // The flag is global and would otherwise still hold for later tests in this process.
    VN_standaloneRenderer = 0;
}

struct StatusLog : testing::Test {
    void SetUp() override
    {
        VN_statusInitPath();
        path = std::string(VN_temporaryDirectory()) + "vant.status";
        // A log left by an earlier run would add its lines to the expected content.
        VN_statusDeleteFile();
    }
    void TearDown() override
    {
        vn_statusCloseFile();
        VN_statusDeleteFile();
    }
    std::string content()
    {
        // Entries may still wait in the stream's buffer, where the second stream that reads the
        // file could not see them.
        fflush(VN_getStatusFile());
        std::stringstream text;
        text << std::ifstream(path).rdbuf();
        return text.str();
    }
    std::string path;
};

TEST_F(StatusLog, LongEntriesBreakAtBlanksAndSlashes)
{
    VN_statusOpenFile();
    ASSERT_NE(nullptr, VN_getStatusFile());

    // With its label the first entry has 7 + 60 + 40 = 107 characters. It breaks before the slash
    // of the name, and the next line is indented by the label's 7. A blank at a break is dropped,
    // a slash is kept, and 200 characters without either stay on one line.
    const std::string directory = "/" + std::string(59, 'd');
    const std::string name = "/" + std::string(39, 'n');
    const std::string solid(200, 's');
    VN_statusDisplayMessageToFileOnly((directory + name).c_str(), VN_SEVERITY_ERROR);
    VN_statusDisplayMessageToFileOnly(solid.c_str(), VN_SEVERITY_MESSAGE);
    VN_statusDisplayMessageToFileOnly((std::string(60, 'a') + " " + std::string(69, 'b')).c_str(),
                                      VN_SEVERITY_WARNING);
    VN_statusDisplayMessageToFileOnly("a status is not logged", VN_SEVERITY_STATUS);

    EXPECT_EQ("ERROR: " + directory + "\n       " + name + "\nMessage: " + solid +
                  "\nWARNING: " + std::string(60, 'a') + "\n         " + std::string(69, 'b') + "\n",
              content());
}

TEST_F(StatusLog, ALineShowsHowFarTheUserHasRead)
{
    VN_statusOpenFile();
    said([] { VN_displayStatusMessage("one"); });
    vn_statusFlagSet(0);
    // Nothing was logged since the first call, so the second must not add another line of dashes.
    vn_statusFlagSet(0);
    said([] { displayStatusWarning("two"); });
    EXPECT_EQ("Message: one\n" + std::string(80, '-') + "\nWARNING: two\n", content());
}

TEST_F(StatusLog, NobodyCanLeadItIntoAnotherFile)
{
    const std::string target = testing::TempDir() + "status_target";
    std::ofstream(target) << "precious";
    ASSERT_EQ(0, symlink(target.c_str(), path.c_str()));
    // Refusing the symbolic link must also be reported on standard error, not just leave the log
    // closed.
    EXPECT_NE("", said([] { VN_statusOpenFile(); }));
    EXPECT_EQ(nullptr, VN_getStatusFile());

    // A hard link to a file of the user must be refused, too.
    unlink(path.c_str());
    // Not every file system allows hard links, so this part is skipped where the link cannot be
    // made.
    if (link(target.c_str(), path.c_str()) == 0) {
        said([] { VN_statusOpenFile(); });
        EXPECT_EQ(nullptr, VN_getStatusFile());
    }
    unlink(target.c_str());
}

} // namespace
