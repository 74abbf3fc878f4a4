/*
 * Checks the numbered messages of the database manager, both as questions to a scripted user and
 * as lines in a progress dialog. The code picks the wording, while numbers, paths and the global
 * text buffers fill it in. The scripted user records the questions and hands out its queued
 * answers in order.
 */
#include <gtest/gtest.h>

#include "core/database/listnode.h"
#include "dialogs/progress.h"
#include "tests/editor/database/scripted_dialogs.h"

namespace
{

class ManagerMessages : public testing::Test
{
  protected:
    DatabaseUser user;
};

TEST_F(ManagerMessages, HoldTheirNumbersAndTexts)
{
    // The doubled percent signs leave "%d" and "%s" in the buffers, so the test fails if a buffer
    // is ever used as a format itself.
    snprintf(vn_dbMLine, sizeof vn_dbMLine, "/db/100%%d.hrc");
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "Locked by user %%s");
    // One answer for each of the four VN_dbMRequest2 calls. The two vn_dbMRequest calls below
    // return nothing that is checked, but their texts are recorded too.
    user.answers = {1, 1, 0, 2};
    EXPECT_EQ(1, VN_dbMRequest2(47, 3, 2, 0));
    EXPECT_EQ(1, VN_dbMRequest2(48, 0, 0, 0));
    EXPECT_EQ(0, VN_dbMRequest2(150, 0, 0, 0));
    EXPECT_EQ(2, VN_dbMRequest2(43, 5, 0, 0));
    vn_dbMRequest(44, /*number1=*/1, 4, /*text=*/nullptr);
    vn_dbMRequest(63, /*number1=*/0, /*number2=*/0, "/path");
    const std::vector<std::string> asked = {
        "About to move 3 files and copy 2 files.|Continue the operation?|",
        "Overwrite |/db/100%d.hrc|?",
        "This database has a lock file.|'Locked by user %s'|Override the lock?",
        "There are 5 pictures referenced by the scene(s).|Will we transfer them as well?|",
        "Picture transfer failed for 1 out of 4.|Please verify console messages.|",
        "Path|/path|already exist.",
    };
    EXPECT_EQ(asked, user.asked);
}

// Without a user to answer, nothing may be deleted, overwritten or unlocked.
TEST_F(ManagerMessages, TakeTheAnswerThatLosesNothing)
{
    // The harmless answer has no fixed number: it is 0, 1 or 2 depending on the buttons of the
    // message. The meaning is only printed on failure.
    const struct {
        int code, answer;
        const char *meaning;
    } cases[] = {{21, 0, "Cancel"}, {43, 2, "Leave"}, {50, 1, "No"},   {82, 0, "Cancel"},
                 {150, 1, "No"},    {151, 1, "No"},   {154, 0, "Skip"}};
    for (const auto &given : cases)
        EXPECT_EQ(given.answer, VN_dbMRequest2(given.code, 0, 0, 0)) << given.code << " " << given.meaning;
}

TEST_F(ManagerMessages, GoToTheGivenItem)
{
    using enum dialogs::progress::Item;
    __VN_Dialog *dialog = VN_dialogGet(DIALOG);
    const auto message = [&](int code) {
        // The reset tells a code that leaves the label alone, such as 1, from one that empties it,
        // such as 999.
        VN_setItemTitle(dialog, LABEL, "nothing");
        dialog->x2 = VN_xmaxscreen; // room for all of them
        VN_dbMMessage(code, LABEL, dialog, "/dir", "/file");
        // Item numbers start at 1 but the array starts at 0.
        return DialogUser::textOf(dialog->items[LABEL - 1]);
    };
    snprintf(vn_dbMText, sizeof vn_dbMText, "3 files copied");
    EXPECT_EQ("nothing", message(1));
    EXPECT_EQ("Path [/dir] already exist", message(63));
    EXPECT_EQ("3 files copied", message(41));
    EXPECT_EQ("The new database has been created and an entry added", message(67));
    // Message 67 has two lines: the label gets the first, and the second stays in this buffer with
    // folder and file joined.
    EXPECT_STREQ("to the file [/dir/file]", vn_dbMLine);
    EXPECT_EQ("", message(999));
}

} // namespace
