/*
 * Checks how the key file is found, read and written. The functions that the reader and writer
 * call for the key tables are defined here, on top of small static tables, so a test can fill the
 * tables, save them, empty them and see what loading brings back. Three of these functions merely
 * count their calls. The fixture empties tables and counters before each test, as they are shared
 * by all of them.
 */
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

#include "core/system/process.h"
#include "core/system/setupfile.h"
#include "core/ui/keymode.h"

// The tables of keys, as small as the key file needs them: it reaches them through these functions alone.
static VN_SupraKey modes[VN_KEYMODE_COUNT];
// The index in this vector is the number by which the functions below know a key.
static std::vector<VN_DirectKey> quickKeys;
static int validated, defaults, shortcuts;

// Device numbers and their names in the file. Tests can use just these three keys by name.
static const struct {
    int device;
    const char *name;
} keyNames[] = {{83, "SPACEKEY"}, {3, "LEFTCTRLKEY"}, {11, "AKEY"}};

VN_SupraKey *VN_getSupraKeyStruct()
{
    return modes;
}
// Two modes have a name of their own; the others share the question mark.
const char *VN_getSupraModeToken(int mode)
{
    return mode == VN_KEYMODE_SELECT ? "SELECT" : mode == VN_KEYMODE_COPY ? "COPY" : "?";
}
const char *VN_getSupraDescription(int mode)
{
    return modes[mode].description;
}
const char *VN_getSupraKeyDescription(int mode, int sequence)
{
    return modes[mode].keyTexts[sequence];
}
int VN_getSupraKey(int mode, int sequence, int place)
{
    return modes[mode].sequences[sequence].keys[place];
}
int VN_getSupraIdKey(int mode)
{
    return modes[mode].idKey;
}
int VN_getSupraSide(int mode)
{
    return modes[mode].side;
}
int VN_ValidateSupraKeys()
{
    return ++validated;
}
void VN_defaultSupraKeys()
{
    ++defaults;
}
void VN_setKbShortcuts(VN_DirectKey *, int)
{
    ++shortcuts;
}

// An unknown name gives -1, the same value that marks an empty place in a sequence.
int VN_supraString2supraKey(const char *name)
{
    for (const auto &key : keyNames)
        if (!strcmp(key.name, name))
            return key.device;
    return -1;
}

const char *VN_supraKey2SupraString(int device)
{
    for (const auto &key : keyNames)
        if (key.device == device)
            return key.name;
    return nullptr;
}

// Returns the index of the new key. Its four places are set to -1, as the zeros of the initializer
// would be device numbers. Adding a key can move the others, so texts got from them before must
// not be used afterwards.
int VN_CreateNewUserQkey()
{
    VN_DirectKey key = {};
    key.keys = {{-1, -1, -1, -1}};
    quickKeys.push_back(key);
    return static_cast<int>(quickKeys.size()) - 1;
}

// Kept apart from the keys, with room for eight of them.
static intptr_t groups[8];
const char *VN_getQuickDescription(int key)
{
    return quickKeys[key].description;
}
void VN_setQuickDescription(int key, const char *text)
{
    // Longer texts are cut to 39 characters and the closing zero.
    snprintf(quickKeys[key].description, 40, "%s", text);
}
const char *VN_getKeyDescription(int key)
{
    return quickKeys[key].keyText;
}
void VN_setKeyDescription(int key, const char *text)
{
    snprintf(quickKeys[key].keyText, 40, "%s", text);
}
int VN_getQuickKeySequence(int key, int place)
{
    return quickKeys[key].keys.keys[place];
}
void VN_setQuickSequence(int key, int place, int device)
{
    quickKeys[key].keys.keys[place] = device;
}
int VN_getQuickModule(int key)
{
    return quickKeys[key].module;
}
void VN_setQuickModule(int key, int module)
{
    quickKeys[key].module = module;
}
int VN_getQuickGroupId(int key)
{
    return static_cast<int>(groups[key]);
}
void VN_setQuickGroup(int key, int groupId)
{
    groups[key] = groupId;
}
int VN_getQuickMenuId(int key)
{
    return quickKeys[key].menuId;
}
void VN_setQuickMenuId(int key, int menuId)
{
    quickKeys[key].menuId = menuId;
}
int VN_getQuickMenuSelection(int key)
{
    return quickKeys[key].menuSelection;
}
void VN_setQuickMenuSelection(int key, int entry)
{
    quickKeys[key].menuSelection = entry;
}
int VN_getQuickType(int key)
{
    return static_cast<int>(quickKeys[key].type);
}
void VN_setQuickType(int key, int type)
{
    quickKeys[key].type = static_cast<VN_EventType>(type);
}
int VN_getX(int key)
{
    return quickKeys[key].x;
}
void VN_setX(int key, int x)
{
    quickKeys[key].x = x;
}
int VN_getY(int key)
{
    return quickKeys[key].y;
}
void VN_setY(int key, int y)
{
    quickKeys[key].y = y;
}
int VN_getCustom(int key)
{
    return quickKeys[key].custom;
}
void VN_setCustom(int key, int custom)
{
    quickKeys[key].custom = custom;
}

namespace
{

struct KeyFile : testing::Test {
    // Also called within a test to forget what was set. Clearing a mode leaves zeros in its
    // sequences, so the places are set to -1 afterwards.
    void SetUp() override
    {
        quickKeys.clear();
        validated = defaults = shortcuts = 0;
        for (VN_SupraKey &mode : modes) {
            mode = {};
            for (_VN_supraKeysequence &sequence : mode.sequences)
                sequence = {{-1, -1, -1, -1}};
        }
    }

    // Reads the text as if it were a key file. The rewind is needed between writing and reading
    // the same stream.
    void load(const std::string &text)
    {
        FILE *file = tmpfile();
        fwrite(text.data(), 1, text.size(), file);
        rewind(file);
        VN_loadUserPref(file, -1);
        fclose(file);
    }

    std::string path = testing::TempDir() + "test.sks";
};

TEST_F(KeyFile, WhatWasWrittenIsReadAndWrittenAgainByteForByte)
{
    const int key = VN_CreateNewUserQkey();
    VN_setQuickDescription(key, "Render all");
    VN_setQuickSequence(key, 0, 3);
    VN_setQuickSequence(key, 1, 11);
    VN_setQuickMenuId(key, 160);
    VN_setQuickGroup(key, -1);
    VN_setY(key, 44);
    VN_setCustom(key, 1);

    VN_SupraKey &mode = modes[VN_KEYMODE_SELECT];
    strcpy(mode.description, "Toggle Select");
    strcpy(mode.keyTexts[0], "it's the space bar"); // the format has no place for a quote
    strcpy(mode.keyTexts[1], "Ctrl A");
    mode.sequences[0].keys[0] = 83;
    mode.sequences[1] = {{3, 11, -1, -1}};
    mode.idKey = 4;

    // Writes the tables with the given number of quick keys and returns the bytes of the file.
    const auto save = [this](int count) {
        EXPECT_EQ(1, VN_userPrefFileSavePath(path.c_str(), count));
        std::ifstream file(path);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    testing::internal::CaptureStderr();
    const std::string first = save(1);
    testing::internal::GetCapturedStderr();

    // From here on, the tables can hold only what comes from the file. The reference to the mode
    // stays good, as the array itself remains.
    SetUp();
    EXPECT_EQ(1, VN_userPrefFileLoadPath(path.c_str()));
    // The text with the quote was saved as an empty one; its neighbour and the keys are not
    // affected.
    EXPECT_STREQ("", mode.keyTexts[0]);
    EXPECT_STREQ("Ctrl A", mode.keyTexts[1]);
    EXPECT_EQ(11, mode.sequences[1].keys[1]);
    EXPECT_EQ(1, validated);
    ASSERT_EQ(1u, quickKeys.size());
    EXPECT_TRUE(VN_getY(0) == 44 && VN_getCustom(0) == 1 && VN_getQuickKeySequence(0, 2) == -1);
    // The text that can't be stored is already gone, so a second round must not change a byte.
    EXPECT_EQ(first, save(1));
}

TEST_F(KeyFile, BlocksAreReadByTheirRules)
{
    testing::internal::CaptureStderr();
    // SIDE 7 comes before a mode is known and is lost. The first MODE holds, so the block fills
    // COPY and not SELECT. The fifth KEY_SEQUENCE is one too many and ends the block, which leaves
    // IDKEY at 9. What follows the # is not read, or the side would become 5.
    load("SUPRA_KEY_START SIDE 7 MODE 'COPY' MODE 'SELECT' IDKEY 9\n"
         "KEY_SEQUENCE 'NOKEY' 'AKEY'\n KEY_SEQUENCE\n KEY_SEQUENCE 'AKEY' KEY_SEQUENCE 'AKEY'\n"
         "KEY_SEQUENCE 'SPACEKEY' IDKEY 1 SUPRA_KEY_END\n"
         "SUPRA_KEY_START MODE 'NONE' SIDE 3 SUPRA_KEY_END # the rest SUPRA_KEY_START MODE 'COPY' SIDE 5");
    const std::string said = testing::internal::GetCapturedStderr();

    const VN_SupraKey &mode = modes[VN_KEYMODE_COPY];
    EXPECT_NE(std::string::npos, said.find("Unknown token <'NOKEY'> in file VNKeys.sks"));
    // The unknown name is reported but keeps its place, so AKEY comes second in the sequence.
    EXPECT_TRUE(mode.sequences[0].keys[0] == -1 && mode.sequences[0].keys[1] == 11);
    // A KEY_SEQUENCE without names still counts, so the two with AKEY are the third and fourth.
    EXPECT_TRUE(mode.sequences[1].keys[0] == -1 && mode.sequences[3].keys[0] == 11);
    EXPECT_TRUE(mode.idKey == 9 && mode.side == 0); // the fifth sequence ended the block
    EXPECT_EQ(0, validated);
}

TEST_F(KeyFile, TheCurrentDirectoryComesFirst)
{
    const std::string place = testing::TempDir() + "keys_of_all";
    mkdir(place.c_str(), 0700);
    std::ofstream(place + "/own.sks") << "EOF ";

    char old[1024];
    ASSERT_NE(nullptr, getcwd(old, sizeof old));
    char *oldCwd = VN_cwd;
    ASSERT_EQ(0, chdir(testing::TempDir().c_str()));
    // This path need not exist. The search takes place in the real current directory, and VN_cwd
    // merely supplies the text in front of the name found.
    char here[] = "/tmp/here";
    VN_cwd = here;

    testing::internal::CaptureStderr();
    // The caller owns the path and must free it. A null result, for a file not found, becomes an
    // empty text.
    const auto found = [&](const char *name) {
        char *result = VN_findFile(place.c_str(), name);
        const std::string text = result ? result : "";
        free(result);
        return text;
    };
    EXPECT_EQ("/tmp/here/keys_of_all", found("keys_of_all"));
    // Not in the current directory, so the given folder is tried next.
    EXPECT_EQ(place + "/own.sks", found("own.sks"));
    EXPECT_EQ("", found("/nowhere.sks"));

    EXPECT_EQ(1, VN_supraKeysLoadFromServer(place.c_str(), "own.sks"));
    EXPECT_TRUE(shortcuts == 1 && defaults == 0);
    // Without a file the result is 0 and the default keys are set. The shortcuts are not set
    // again.
    EXPECT_EQ(0, VN_supraKeysLoadFromServer(place.c_str(), "none.sks"));
    EXPECT_TRUE(shortcuts == 1 && defaults == 1);
    testing::internal::GetCapturedStderr();

    // Both hold for the whole process, and the array that VN_cwd points to ends with this test.
    VN_cwd = oldCwd;
    ASSERT_EQ(0, chdir(old));
}

} // namespace
