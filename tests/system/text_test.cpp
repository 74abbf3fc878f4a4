/*
 * Checks the helpers for file names, element names, word lists and comma-separated fields, mostly
 * by tables of input and expected result. Many of them return memory that the caller must free,
 * and taken does this while turning the result into a std::string. Helpers that work in place get
 * the buffer of a std::string, which is filled anew when a second helper needs the full name.
 */
#include <cstdlib>
#include <cstring>
#include <gtest/gtest.h>
#include <string>
#include <unistd.h>

#include "core/system/process.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

// Frees the text, so the pointer must not be used afterwards. Null becomes "(null)", which lets a
// table expect it and tell it from an empty text.
static std::string taken(char *text)
{
    const std::string copy = text ? text : "(null)";
    free(text);
    return copy;
}

TEST(Text, NamesAreTakenApart)
{
    // The helpers treat dots differently. VN_strStripSuffix leaves dir.old/file whole, because the
    // dot belongs to a folder, but vn_strGetSuffix takes what follows the last dot and gives b/c
    // for a.b/c. For ./file it gives an empty text, while the variant that keeps the dot returns
    // ./file. Collapsing drops leading blanks and shortens other runs to one, even at the end, but
    // leaves tabs alone. Blanks alone give an empty text, an empty input gives null.
    const struct {
        char *(*function)(const char *);
        const char *name, *result;
    } cases[] = {
        {VN_strGetDir, "a/b/c", "a/b"},
        {VN_strGetDir, "/scene", ""},
        {VN_strGetDir, "scene", ""},
        {VN_strStripDir, "a/b/c", "c"},
        {VN_strStripDir, "a/b/", ""},
        {VN_strStripDir, "scene", "scene"},
        {VN_strBaseName, "/d.old/x.y.z", "x.y"},
        {VN_strBaseName, "/d.old/x", "x"},
        {VN_strBaseName, "/d/.rc", ""},
        {VN_strStripSuffix, "file.pic", "file"},
        {VN_strStripSuffix, "a.b-c", "a.b-c"},
        {VN_strStripSuffix, "dir.old/file", "dir.old/file"},
        {vn_strGetSuffix, "a.b.pic", "pic"},
        {vn_strGetSuffix, "a.b/c", "b/c"},
        {vn_strGetSuffix, "./file", ""},
        {vn_strGetSuffix, "file", ""},
        {vn_strGetSuffixAvecDot, "a.b.pic", ".pic"},
        {vn_strGetSuffixAvecDot, "./file", "./file"},
        {VN_collapseSpaceSeparatedString, "  a   b  ", "a b "},
        {VN_collapseSpaceSeparatedString, "a\tb c", "a\tb c"},
        {VN_collapseSpaceSeparatedString, "   ", ""},
        {VN_collapseSpaceSeparatedString, "", "(null)"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(taken(c.function(c.name)), c.result) << c.name;
}

TEST(Text, NamesArePutTogether)
{
    EXPECT_EQ(taken(VN_strAddDir("dir", "name")), "dir/name");
    EXPECT_EQ(taken(VN_strAddDir("dir/", "name")), "dir/name");
    // An empty folder adds no slash, which would turn a relative name into an absolute one.
    EXPECT_EQ(taken(VN_strAddDir("", "name")), "name");
    EXPECT_EQ(taken(strAddSuffix("pic", "rgb")), "pic.rgb");
    // A suffix that is already there is not added again, but the bare dot of "pic." does not count
    // as one, and the dot in "./pic" belongs to the folder.
    EXPECT_EQ(taken(strAddSuffix("pic.rgb", "rgb")), "pic.rgb");
    EXPECT_EQ(taken(strAddSuffix("pic.", "rgb")), "pic..rgb");
    EXPECT_EQ(taken(strAddSuffix("./pic", "rgb")), "./pic.rgb");
}

TEST(Text, PathFitsItsWidth)
{
    // Room for 12 characters and the final null.
    char buffer[13];
    // Whole folders are dropped first: .../scenes/foo would need 14 characters. A name that is too
    // long by itself keeps its end, here 3 dots and the last 9 characters.
    EXPECT_STREQ(VN_strAbbreviatePath("/usr/people/me/scenes/foo", buffer, 12), ".../foo");
    EXPECT_STREQ(VN_strAbbreviatePath("averylongfilename", buffer, 12), "...gfilename");
    EXPECT_STREQ(VN_strAbbreviatePath("exactlytwelv", buffer, 12), "exactlytwelv");
}

TEST(Text, SequenceNumbers)
{
    // The number is read after the last dot, even one in a folder, so d.1/shot gives 1 although
    // nothing is stripped from it. Trailing letters don't stop the reading, as 12x gives 12, but
    // they do prevent stripping. Without a number the result is -1.
    const struct {
        const char *name;
        int number;
        const char *stripped;
        int digitsOnly;
    } cases[] = {{"shot.0012", 12, "shot", 1},  {"shot.12x", 12, "shot.12x", 0}, {"shot.-3", -3, "shot", 1},
                 {"shot.", -1, "shot", 0},      {"shot.x", -1, "shot.x", 0},     {"shot", -1, "shot", 0},
                 {"d.1/shot", 1, "d.1/shot", 0}};
    for (const auto &c : cases) {
        EXPECT_EQ(VN_strGetSeqNum(c.name), c.number) << c.name;
        std::string name = c.name;
        EXPECT_EQ(VN_strCheckAndStripDigitOnly(name.data()), c.digitsOnly) << c.name;
        // This helper leaves the dot, so shot.0012 becomes "shot.", while VN_strStripDigit below
        // removes it as well. When it returns 0, the name must be unchanged.
        EXPECT_STREQ(name.c_str(), c.digitsOnly ? "shot." : c.name);
        name = c.name;
        EXPECT_STREQ(VN_strStripDigit(name.data()), c.stripped);
    }
}

TEST(Text, FrameAndFieldOfAPicture)
{
    const struct {
        const char *name;
        int count, frame, field;
        const char *base;
    } cases[] = {
        {"/d.1/shot.12.3.pic", 2, 12, 3, "/d.1/shot"},
        {"shot.7.pic", 1, 7, -1, "shot"},
        {"/d.1/shot.pic", 0, -1, -1, "/d.1/shot"},
        {"1.2.3.4", 2, 3, 4, "1"},
        {"pic", 0, -1, -1, "pic"},
    };
    for (const auto &c : cases) {
        // Missing numbers are expected to read -1 afterwards.
        int frame = -1, field = -1;
        EXPECT_EQ(vn_getSequenceNumber(c.name, ".pic", &frame, &field), c.count) << c.name;
        EXPECT_EQ(frame, c.frame) << c.name;
        EXPECT_EQ(field, c.field) << c.name;
        std::string name = c.name;
        EXPECT_STREQ(vn_removeFileExtension(name.data(), 1, ".pic"), c.base);
    }
    // With 0 as the second argument only the extension goes and the number stays.
    std::string name = "shot.12.pic";
    EXPECT_STREQ(vn_removeFileExtension(name.data(), 0, ".pic"), "shot.12");
}

TEST(Text, ElementNameSplitsAtTheFirstDash)
{
    // A dash at the very start separates nothing: the prefix is null and the name keeps its dash.
    const struct {
        const char *full, *prefix, *name;
    } cases[] = {{"scene-cube-1", "scene", "cube-1"},
                 {"-cube", "(null)", "-cube"},
                 {"cube", "(null)", "cube"},
                 {"", "(null)", ""}};
    for (const auto &c : cases) {
        char *prefix, *name;
        EXPECT_EQ(VN_splitElementName(c.full, &prefix, &name), 0);
        EXPECT_EQ(taken(prefix), c.prefix);
        EXPECT_EQ(taken(name), c.name);
    }
}

TEST(Text, AppendedToItself)
{
    char *text = nullptr;
    ASSERT_EQ(VN_strAppend(&text, "ab"), 1);
    // Source and destination are the same memory here, so growing the text before copying would
    // leave the source pointer dangling.
    ASSERT_EQ(VN_strAppend(&text, text), 1);
    EXPECT_EQ(taken(text), "abab");
}

TEST(TextWords, OnlyWholeWordsCount)
{
    const char *words = "ab, b";
    // The b at index 1 is part of ab, so the match has to be the one at index 4. A search text
    // that contains separators is no word and finds nothing.
    EXPECT_EQ(VN_strSearchStringToken(words, "b"), words + 4);
    EXPECT_EQ(VN_strSearchStringToken(words, "a"), nullptr);
    EXPECT_EQ(VN_strSearchStringToken(words, "ab, b"), nullptr);

    char *list = nullptr;
    VN_strAppendTokens(&list, "a b");
    // Words already in the list are skipped, and so is the second c of the same call. Commas and
    // repeated blanks become single blanks.
    VN_strAppendTokens(&list, "b, c,c  ,");
    EXPECT_EQ(taken(list), "a b c");
}

TEST(TextList, SplitMergeAndJoin)
{
    char **list, **other;
    int count, otherCount;
    // Empty parts are dropped, so three entries remain of five.
    ASSERT_EQ(VN_strStripString(",a,b,,c", ",", &list, &count), 1);
    EXPECT_EQ(taken(VN_strListToString(list, count, ", ")), "a, b, c");

    ASSERT_EQ(VN_strStripString("d", ",", &other, &otherCount), 1);
    // A null entry counts, which makes 3, but joining passes over it without doubling the
    // separator.
    ASSERT_EQ(VN_strListAppend(nullptr, &other, &otherCount), 1);
    ASSERT_EQ(VN_strListAppend("e", &other, &otherCount), 1);
    EXPECT_EQ(otherCount, 3);
    EXPECT_EQ(taken(VN_strListToString(other, otherCount, "+")), "d+e");
    // Both lists are destroyed separately below, so merging must not hand over entries that the
    // other list still owns.
    ASSERT_EQ(VN_strListMerge(&list, &count, other, otherCount), 1);
    EXPECT_EQ(taken(VN_strListToString(list, count, "")), "abcde");
    VN_strListDestroy(list, count);
    VN_strListDestroy(other, otherCount);

    // Separators alone are no failure: the result is 1 with a null list, which leaves nothing to
    // destroy.
    ASSERT_EQ(VN_strStripString(",,", ",", &list, &count), 1);
    EXPECT_EQ(list, nullptr);
    EXPECT_EQ(count, 0);
}

TEST(TokenField, EndsAtCommaBufferAndFile)
{
    const std::string tooLong(1000, 'x');
    std::string input = "x,  hello world ,y," + tooLong + ",last";
    FILE *file = fmemopen(input.data(), input.size(), "r");

    // The x before the first comma is not returned. Leading blanks go, trailing ones stay. Of the
    // 1000 characters 255 are kept, and the rest is skipped instead of turning up as the next
    // field.
    const std::string expected[] = {"hello world ", "y", tooLong.substr(0, 255), "last"};
    for (const std::string &field : expected) {
        char *text;
        ASSERT_EQ(VN_agetStringc(file, &text), 1);
        EXPECT_EQ(taken(text), field);
    }
    char *text;
    EXPECT_EQ(VN_agetStringc(file, &text), 0);
    EXPECT_EQ(text, nullptr);
    fclose(file);
}

TEST(TemporaryDirectory, TakesAFile)
{
    // The process number keeps test runs at the same time from sharing a file.
    const std::string name = VN_temporaryDirectory() + ("lumacast-test." + std::to_string(getpid()));
    EXPECT_EQ(name[0], '/');
    FILE *file = fopen(name.c_str(), "w");
    ASSERT_NE(file, nullptr) << name;
    fclose(file);
    remove(name.c_str());
}
