/*
 * Shows a file and the program's own messages in the scrolling message box, while PresentUser
 * answers the dialog from a script and keeps what it saw.
 */
#include "editor/database/dialogs.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "core/system/errors.h"
#include "core/system/status.h"
#include "dialogs/scrolling_message_box.h"
#include "tests/editor/dialog_user.h"

namespace
{

TEST(MessageBox, ShowsTheLinesOfAFileUntilItIsClosed)
{
    using enum dialogs::scrolling_message_box::Item;
    char path[] = "/tmp/linesXXXXXX";
    close(mkstemp(path));
    std::ofstream(path) << "Scene loaded\nNo printer\n";

    PresentUser user;
    user.dialogs = {{{LINES, 1}, {EXIT}}};
    EXPECT_EQ(0, VN_dialogShowStatus(path));
    // The two scripted steps, a choice in LINES and then EXIT, leave two entries in seen.
    ASSERT_EQ(2u, user.seen.size());
    EXPECT_EQ("Contents of " + std::string(path), user.seen[0][LABEL]);
    EXPECT_TRUE(user.seen[0][LINES].starts_with("Scene loaded ")) << user.seen[0][LINES];
    EXPECT_NE(std::string::npos, user.seen[0][LINES].find(", No printer"));

    std::filesystem::remove(path);
    // A missing file gives 1 and opens no dialog, so seen stays at 2.
    EXPECT_EQ(1, VN_dialogShowStatus(path));
    EXPECT_EQ(2u, user.seen.size());
}

// The file contains the messages of all users.
TEST(MessageBox, ShowsTheLastMessagesOfThisRun)
{
    using enum dialogs::scrolling_message_box::Item;
    PresentUser user;
    VN_statusInitPath();
    // Written before VN_statusOpenFile, so this line counts as older than the run and has to stay
    // out of the box.
    std::ofstream(vn_statusPath()) << "Message: of somebody else\n";
    VN_statusOpenFile();
    for (int i = 0; i < 50; ++i)
        VN_statusDisplayMessageToFileOnly(("number " + std::to_string(i)).c_str(), VN_SEVERITY_MESSAGE);
    user.dialogs = {{{LINES, 1}, {EXIT}}};
    vn_dialogShowMessages();
    ASSERT_FALSE(user.seen.empty());
    EXPECT_EQ(user.seen[0][LINES].find("somebody"), std::string::npos);
    EXPECT_TRUE(user.seen[0][LINES].ends_with("Message: number 49"));
    vn_statusCloseFile();
    VN_statusDeleteFile();
}

} // namespace
