/*
 * Checks the chapter table in a scene's dictionary. VN_cid turns a kind into its number, and name,
 * suffix and storage kind are then read from the dictionary at that number. The lookup by suffix
 * and the question about text files use the same numbers.
 */
#include "scene_fixture.h"

using Chapters = SceneTest;

// Files and stored scenes refer to chapters by these names, suffixes and numbers.
TEST_F(Chapters, TheTableFixesPlacesAndSuffixes)
{
    EXPECT_EQ(dict.nbChapters, 33);
    const struct {
        VN_ChapKind kind;
        int index;
        const char *name, *suffix;
    } cases[] = {
        {VN_CHAP_SCENES, 0, "SCENES", "dsc"},
        {VN_CHAP_ANIMATION, 1, "ANIMATION", "ani"},
        {VN_CHAP_MODELS, 8, "MODELS", "hrc"},
        {VN_CHAP_SHAPES, 15, "SHAPES", "shp"},
        {VN_CHAP_TEXTURE2D_SHADERS, 24, "TEXTURE2D_SHADERS", "shd"},
        {VN_CHAP_SPREADSHEET_SETUP, 32, "SPREADSHEET_SETUP", "spd"},
        {VN_CHAP_NSELECTIONS, 9, "NSELECTIONS", "???"}, // has no files
    };
    for (const auto &[kind, index, name, suffix] : cases) {
        EXPECT_EQ(VN_cid.id[kind], index) << name;
        EXPECT_STREQ(VN_elemdictGetChapName(&dict, index), name);
        EXPECT_STREQ(dict.chapters[index].suffix, suffix) << name;
    }

    EXPECT_EQ(VN_chapInfoFromChapId(0)->tag, 0x53445343u); // "SDSC"
    // Numbers run from 0 to 32, so the count itself is the first number without an entry.
    EXPECT_EQ(VN_chapInfoFromChapId(33), nullptr);
    EXPECT_EQ(dict.chapters[9].kind, VN_STORED_NOWHERE);
    EXPECT_EQ(dict.chapters[31].kind, VN_STORED_OUTSIDE);
    EXPECT_EQ(dict.chapters[8].kind, VN_STORED_IN_DATABASE);
}

TEST_F(Chapters, TheFirstChapterWithASuffixOwnsIt)
{
    EXPECT_EQ(VN_edGetChapterFromSuffix(&dict, "pic"), chapter(VN_CHAP_PICTURES));
    // TEXTURE2D_SHADERS, number 24, has this suffix too, but the lookup must give the earlier
    // chapter.
    EXPECT_EQ(VN_edGetChapterFromSuffix(&dict, "shd"), chapter(VN_CHAP_MATERIAL_SHADERS));
    // Case counts, and -1 stands for no chapter.
    EXPECT_EQ(VN_edGetChapterFromSuffix(&dict, "SHD"), -1);
    EXPECT_EQ(VN_edGetChapterFromSuffix(&dict, nullptr), -1);
}

TEST_F(Chapters, SomeBinaryFilesCountAsTextOnRequest)
{
    EXPECT_TRUE(VN_dbIsChapterWithAsciiFile(chapter(VN_CHAP_SCENES), 0));
    EXPECT_FALSE(VN_dbIsChapterWithAsciiFile(chapter(VN_CHAP_MODELS), 0));
    // The second argument makes the difference for MODELS, while PICTURES stays binary even with
    // it.
    EXPECT_TRUE(VN_dbIsChapterWithAsciiFile(chapter(VN_CHAP_MODELS), 1));
    EXPECT_FALSE(VN_dbIsChapterWithAsciiFile(chapter(VN_CHAP_PICTURES), 1));
}
