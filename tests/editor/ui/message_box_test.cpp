#include "editor/database/dialogs.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "tests/editor/dialog_user.h"

namespace
{

TEST(MessageBox, ShowsTheLinesOfAFileUntilItIsClosed)
{
    enum { CLOSE = 1, LINES, LABEL };
    char path[] = "/tmp/linesXXXXXX";
    close(mkstemp(path));
    std::ofstream(path) << "Scene loaded\nNo printer\n";

    PresentUser user;
    user.dialogs = {{{LINES, 1}, {CLOSE}}};
    EXPECT_EQ(0, VN_dialogShowStatus(path));
    ASSERT_EQ(2u, user.seen.size());
    EXPECT_EQ("Contents of " + std::string(path), user.seen[0][LABEL]);
    EXPECT_TRUE(user.seen[0][LINES].starts_with("Scene loaded ")) << user.seen[0][LINES];
    EXPECT_NE(std::string::npos, user.seen[0][LINES].find(", No printer"));

    std::filesystem::remove(path);
    EXPECT_EQ(1, VN_dialogShowStatus(path));
    EXPECT_EQ(2u, user.seen.size());
}

} // namespace
