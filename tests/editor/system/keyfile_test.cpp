/*
 * Checks how the key settings of the user are read from and written to files: quick keys in
 * DIRECT_KEY blocks and the keys of the held modes in SUPRA_KEY blocks. Both kinds live in global
 * tables, which the fixture resets before and after each test. Short texts go through load(),
 * which hands over an open file, while the round trip and the search for files work with real
 * paths. The tests then look into the tables or compare the written text.
 */
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <sys/stat.h>
#include <unistd.h>

#include "core/system/event.h"
#include "core/system/process.h"
#include "editor/database/setupfile.h"
#include "editor/ui/keymode/keys.h"
#include "platform/gl/devices.h"

namespace
{

struct KeyFile : testing::Test {
    void SetUp() override
    {
        vn_quickKeysClear();
        VN_defaultSupraKeys();
    }
    // The tables outlive the test, so they are put back to the factory settings for the tests that
    // follow.
    void TearDown() override { SetUp(); }

    void load(const std::string &text)
    {
        FILE *file = tmpfile();
        fwrite(text.data(), 1, text.size(), file);
        // Writing has left the position at the end of the file, where the loader would find
        // nothing.
        rewind(file);
        VN_loadUserPref(file, /*version=*/-1);
        fclose(file);
    }

    std::string path = testing::TempDir() + "test.sks";
};

TEST_F(KeyFile, WhatWasWrittenIsReadAndWrittenAgainByteForByte)
{
    const int key = VN_CreateNewUserQkey();
    VN_setQuickDescription(key, "Render all");
    VN_setQuickSequence(key, 0, gl::LEFTCTRLKEY);
    VN_setQuickSequence(key, 1, gl::AKEY);
    VN_setQuickMenuId(key, 160);
    VN_setQuickType(key, VN_EVENT_MENU);
    VN_setY(key, 44);
    VN_setCustom(key, 1);

    // A reference into the global table, so the checks after the load see what the file has put
    // there.
    VN_HeldMode &mode = VN_getSupraKeyStruct()[VN_KEYMODE_SELECT];
    strcpy(mode.description, "Toggle Select");
    strcpy(mode.keyTexts[0], "it's the space bar"); // quotes can't be written to the file
    strcpy(mode.keyTexts[1], "Ctrl A");
    // A sequence has four places, and -1 marks one without a key.
    mode.sequences[1] = {{gl::LEFTCTRLKEY, gl::AKEY, -1, -1}};
    mode.litGroup = 7;

    const auto save = [this](int count) {
        EXPECT_EQ(1, VN_userPrefFileSavePath(path.c_str(), count));
        std::ifstream file(path);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    testing::internal::CaptureStderr();
    const std::string first = save(1);
    // Both tables are reset first, so that the expected values can come only from the file. The
    // quick key then gets the index 0 again.
    vn_quickKeysClear();
    VN_initSupraKeys();
    EXPECT_EQ(1, VN_userPrefFileLoadPath(path.c_str()));
    testing::internal::GetCapturedStderr();

    // Apostrophes enclose the texts in the file, so one inside a text is written as a backquote.
    // The second save finds the backquote already there, which is why the bytes can be equal.
    EXPECT_STREQ("it`s the space bar", mode.keyTexts[0]);
    EXPECT_STREQ("Ctrl A", mode.keyTexts[1]);
    EXPECT_TRUE(mode.sequences[1].keys[1] == gl::AKEY && mode.litGroup == 7);
    EXPECT_TRUE(VN_getY(0) == 44 && VN_getCustom(0) == 1 &&
                VN_getQuickKeySequence(/*key=*/0, /*index=*/2) == -1);
    EXPECT_EQ(first, save(1));
}

// The first MODE of a block counts, so IDKEY 9 goes to COPY although SELECT is named after it, and
// SIDE 7 is lost because it precedes any mode. An unknown key leaves -1 in its place, and an empty
// KEY_SEQUENCE still takes up one of the four sequences. What follows '#' is not read, otherwise
// the side would be 5.
TEST_F(KeyFile, BlocksAreReadByTheirRules)
{
    VN_initSupraKeys();
    testing::internal::CaptureStderr();
    load("SUPRA_KEY_START SIDE 7 MODE 'COPY' MODE 'SELECT' IDKEY 9\n"
         "KEY_SEQUENCE 'NOKEY' 'AKEY'\n KEY_SEQUENCE\n KEY_SEQUENCE 'AKEY' KEY_SEQUENCE 'AKEY'\n"
         "KEY_SEQUENCE 'SPACEKEY' IDKEY 1 SUPRA_KEY_END\n"
         "SUPRA_KEY_START MODE 'NONE' SIDE 3 SUPRA_KEY_END # the rest SUPRA_KEY_START MODE 'COPY' SIDE 5");
    const std::string said = testing::internal::GetCapturedStderr();

    const VN_HeldMode &mode = VN_getSupraKeyStruct()[VN_KEYMODE_COPY];
    EXPECT_NE(std::string::npos, said.find("Unknown token <'NOKEY'> in file VNKeys.sks"));
    EXPECT_TRUE(mode.sequences[0].keys[0] == -1 && mode.sequences[0].keys[1] == gl::AKEY);
    EXPECT_TRUE(mode.sequences[1].keys[0] == -1 && mode.sequences[3].keys[0] == gl::AKEY);
    // The fifth sequence comes before IDKEY 1, so the group is still 9.
    EXPECT_TRUE(mode.litGroup == 9 && mode.side == 0); // the fifth sequence ended the block
}

// Files of other versions may know fewer modes. That must not give two modes the same key.
TEST_F(KeyFile, ModesThatItDoesNotNameKeepTheKeysOfTheFactory)
{
    VN_initSupraKeys();
    load("SUPRA_KEY_START MODE 'COPY' KEY_SEQUENCE 'AKEY'\n SUPRA_KEY_END EOF");
    EXPECT_EQ(gl::AKEY, VN_getSupraKey(VN_KEYMODE_COPY, /*sequence=*/0, /*index=*/0));
    EXPECT_EQ(gl::ZKEY, VN_getSupraKey(VN_KEYMODE_ZOOM, /*sequence=*/0, /*index=*/0));
    EXPECT_EQ(gl::RIGHTARROWKEY, VN_getSupraKey(VN_KEYMODE_NEXTKEY, /*sequence=*/0,
                                                /*index=*/0)); // shared in the factory settings, too
    // The file gives 'a' to COPY, so FRAME loses it. A key that modes share in the factory
    // settings stays with them, as long as the file doesn't assign it.
    EXPECT_EQ(-1, VN_getSupraKey(VN_KEYMODE_FRAME, /*sequence=*/0, /*index=*/0)) << "it was 'a', too";
}

// MENU_ID is taken from the block, but TYPE 4 is not: the key keeps the type that does nothing.
TEST_F(KeyFile, QuickKeysDoNothingElseThanWhatCanBeTaught)
{
    load("DIRECT_KEY_START TYPE 4 MENU_ID 7 DIRECT_KEY_END EOF");
    EXPECT_TRUE(VN_getQuickMenuId(0) == 7 && VN_getQuickType(0) == VN_EVENT_NONE);
}

// The directory keys_of_all lies in the current directory and own.sks only inside it, so one name
// is found at once and the other through the location that is passed.
TEST_F(KeyFile, TheCurrentDirectoryComesFirst)
{
    const std::string location = testing::TempDir() + "keys_of_all";
    mkdir(location.c_str(), 0700);
    std::ofstream(location + "/own.sks") << "DIRECT_KEY_START DIRECT_KEY_END EOF ";

    // The process's directory and VN_cwd are both global, so both are kept here and put back at
    // the end.
    char old[1024];
    ASSERT_NE(nullptr, getcwd(old, sizeof old));
    char *oldCwd = VN_cwd;
    ASSERT_EQ(0, chdir(testing::TempDir().c_str()));
    char here[] = "/tmp/here";
    // This differs from the real directory on purpose: the expected path shows that a find in the
    // current directory is named after VN_cwd.
    VN_cwd = here;

    testing::internal::CaptureStderr();
    // The caller owns the path it gets and must free it. A null result, for a file that isn't
    // found, becomes an empty text.
    const auto find = [&](const char *name) {
        char *result = VN_findFile(location.c_str(), name);
        const std::string text = result ? result : "";
        free(result);
        return text;
    };
    EXPECT_EQ("/tmp/here/keys_of_all", find("keys_of_all"));
    EXPECT_EQ(location + "/own.sks", find("own.sks"));
    EXPECT_EQ("", find("/nowhere.sks"));

    EXPECT_EQ(1, VN_supraKeysLoadFromServer(location.c_str(), "own.sks"));
    EXPECT_EQ(1, vn_quickKeyCount());
    VN_initSupraKeys();
    // A file that is missing gives 0, and the modes have their factory keys afterwards.
    EXPECT_EQ(0, VN_supraKeysLoadFromServer(location.c_str(), "none.sks"));
    EXPECT_EQ(gl::SPACEKEY, VN_getSupraKey(VN_KEYMODE_SELECT, /*sequence=*/0, /*index=*/0));
    testing::internal::GetCapturedStderr();

    VN_cwd = oldCwd;
    ASSERT_EQ(0, chdir(old));
}

} // namespace
