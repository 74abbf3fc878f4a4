/*
 * Checks how file names are split into prefix, name, version, precision and suffix, how they are
 * made valid and changed, and how database paths are simplified and expanded. The cases mostly
 * stand in tables of input and expected text, with the input as the failure message where the
 * result alone wouldn't tell the case. Functions that return a new string leave it to the caller
 * to free, while others write into a buffer of 1024 characters that the caller provides.
 */
#include <array>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <string.h>
#include <string>

#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/settings.h"

TEST(FileNames, AreTakenApart)
{
    // The prefix ends at the first dash, unless nothing stands before it. Without a valid version,
    // 1 and 0 are assumed and everything from the first dot on is dropped, as in wheel.03-0.hrc,
    // where the leading zero spoils the version.
    const struct {
        const char *file, *prefix, *name, *vers, *prec, *suffix;
    } cases[] = {
        {"car-wheel.3-0.hrc", "car", "wheel", "3", "0", "hrc"},
        {"car-wheel.3-0", "car", "wheel", "3", "0", ""},
        {"wheel.hrc", "", "wheel", "1", "0", ""}, // a suffix only counts after a version
        {"a.b.hrc", "", "a", "1", "0", ""},
        {"-wheel.2-1.hrc", "", "-wheel", "2", "1", "hrc"},
        {"car-big-wheel.2-1.hrc", "car", "big-wheel", "2", "1", "hrc"},
        {"wheel.03-0.hrc", "", "wheel", "1", "0", ""},
        {"", "", "", "1", "0", ""},
    };
    for (const auto &[file, prefix, name, vers, prec, suffix] : cases) {
        char parts[5][1024];
        dbfilenameExpand(file, parts[0], parts[1], parts[2], parts[3], parts[4]);
        EXPECT_STREQ(parts[0], prefix) << file;
        EXPECT_STREQ(parts[1], name) << file;
        EXPECT_STREQ(parts[2], vers) << file;
        EXPECT_STREQ(parts[3], prec) << file;
        EXPECT_STREQ(parts[4], suffix) << file;
    }

    char parts[5][1024];
    dbfilenameExpand(std::string(5000, 'x').c_str(), parts[0], parts[1], parts[2], parts[3], parts[4]);
    EXPECT_EQ(strlen(parts[1]), 1023u) << "cut to the callers' buffers";
}

TEST(FileNames, AVersionIsWhatWouldBePrinted)
{
    int major, minor;
    EXPECT_TRUE(VN_dbCheckVersionString("12-4", &major, &minor));
    EXPECT_EQ(major, 12);
    EXPECT_EQ(minor, 4);
    // A text is valid only if printing its two numbers gives the same text again. 03-0 would come
    // back as 3-0, and 99999999999 doesn't fit an int.
    for (const char *text : {"03-0", "3-0x", "3_0", "3", "3-", "3-+1", " 3-0", "99999999999-0", ""})
        EXPECT_FALSE(VN_dbCheckVersionString(text, &major, &minor)) << text;
}

TEST(FileNames, OnlyTheLastSuffixIsCut)
{
    // The end of arm.1-0 is a version and not a suffix, so it stays. So does .hrc, which would
    // leave an empty name.
    const struct {
        const char *file, *fullName;
    } cases[] = {
        {"robot-arm.1-0.hrc", "robot-arm.1-0"}, {"a-b", "a-b"}, {"arm.1-0", "arm.1-0"}, {".hrc", ".hrc"}};
    for (const auto &[file, fullName] : cases) {
        VN_DbListNode *node = VN_dbScnGetListNode(file, nullptr, /*cutSuffix=*/1);
        EXPECT_STREQ(node->fullName, fullName);
        VN_dbListNodeFree(node);
    }
}

TEST(FileNames, AreMadeSafe)
{
    // A dash would end a prefix too early, so it is replaced there, as is one at the start of a
    // name. While loading, the star is kept, but slashes and line breaks are still replaced.
    const struct {
        const char *name;
        int isPrefix, loading;
        const char *safe;
    } cases[] = {
        {"two words", 0, 0, "two_words"}, {"../a/b*", 0, 0, ".._a_b_"}, {"a/b*", 0, 1, "a_b*"},
        {"car-1", 0, 0, "car-1"},         {"car-1", 1, 0, "car_1"},     {"-car-1", 0, 0, "_car_1"},
        {"set.", 1, 0, "set_"},           {"set.", 0, 0, "set."},       {"a\nb", 0, 1, "a_b"},
    };
    for (const auto &[name, isPrefix, loading, safe] : cases) {
        VN_glbSchem.loading = loading;
        // The function takes over the string it gets, so only its result is freed. An empty name
        // gives nullptr.
        char *made = VN_dbnameCheckValidity(strdup(name), isPrefix);
        EXPECT_STREQ(made, safe);
        free(made);
    }
    // The flag is global and would change the results of the calls below and of other tests.
    VN_glbSchem.loading = 0;

    EXPECT_EQ(VN_dbnameCheckValidity(strdup(""), 0), nullptr);
    char *cut = VN_dbnameCheckValidity(strdup(std::string(120, 'x').c_str()), /*isPrefix=*/0);
    EXPECT_EQ(strlen(cut), 99u);
    free(cut);
}

TEST(FileNames, ThePrecisionStepsDownToZero)
{
    __VN_Elem elem;
    VN_elemdictInitElem(&elem);
    elem.listNode = VN_dbScnGetListNode("wheel.3-0", nullptr, /*cutSuffix=*/0);

    // With 1 the precision goes down, and at 0 there is nothing left to do, so the name stays and
    // the result is 0. With 0 it goes up.
    EXPECT_EQ(VN_dbfilenameChangePrecision(&elem, 1), 0);
    EXPECT_STREQ(elem.listNode->fullName, "wheel.3-0");
    EXPECT_EQ(VN_dbfilenameChangePrecision(&elem, 0), 1);
    EXPECT_STREQ(elem.listNode->fullName, "wheel.3-1");
    VN_dbListNodeFree(elem.listNode);
}

TEST(FileNames, ASuffixIsSeenFromFourLettersOn)
{
    // A present suffix is only recognised if it has at least four letters: image.tiff stays, while
    // image.pic gets a second .pic.
    for (const auto &[name, suffix, fullName] : {std::array{"image", "pic", "image.pic"},
                                                 {"image.pic", "pic", "image.pic.pic"},
                                                 {"image.tiff", "tiff", "image.tiff"},
                                                 {"a", "tiff", "a.tiff"}}) {
        char *made = VN_dbfilenameAddSuffix(name, suffix);
        EXPECT_STREQ(made, fullName);
        free(made);
    }
}

// Databases are deleted by these paths, so they must not contain "..".
TEST(DatabasePaths, LoseTheirUpwardSteps)
{
    // A step upward removes the folder before it. If there is none, it stays, as in ../x. Names
    // that merely contain two dots, such as ..b and b.., are ordinary folders. A double slash
    // counts as one.
    for (const auto &[path, simple] : {std::array{"/a/b/../c", "/a/c"},
                                       {"/a/b/../../c", "/c"},
                                       {"a/../b", "b"},
                                       {"/a/b/", "/a/b/"},
                                       {"/a/b/../", "/a"},
                                       {"../x", "../x"},
                                       {"/../x", "/../x"},
                                       {"/a/..", "/"},
                                       {"a/..", "."},
                                       {"../../x", "../../x"},
                                       {"/a/..b/c", "/a/..b/c"},
                                       {"/a/b../../c", "/a/c"},
                                       {"/a//../b", "/b"}}) {
        // The path is shortened in place, so it needs a buffer that can be written.
        char buffer[1024];
        strcpy(buffer, path);
        VN_dbPathSimplify(buffer);
        EXPECT_STREQ(buffer, simple) << path;
    }
}

TEST(DatabasePaths, AreExpanded)
{
    // Fixed values make the results independent of the user who runs the test.
    setenv("HOME", "/u/me", 1);
    // The value itself contains $HOME. It must come out unchanged, since values aren't expanded a
    // second time.
    setenv("LUMA_PLACE", "/x$HOME", 1);
    unsetenv("LUMA_NOWHERE");
    // The result is also simplified: $HOME/../db becomes /u/me/../db and then /u/db. Unknown
    // variables and users stay as written. The last case needs a system where root lives in /root.
    for (const auto &[path, expanded] : {std::array{"$HOME/../db", "/u/db"},
                                         {"~/db", "/u/me/db"},
                                         {"~", "/u/me"},
                                         {"$LUMA_PLACE/db", "/x$HOME/db"},
                                         {"$LUMA_NOWHERE/db", "$LUMA_NOWHERE/db"},
                                         {"~nobody-by-that-name/x", "~nobody-by-that-name/x"},
                                         {"~root/x", "/root/x"}}) {
        char out[1024];
        VN_dbPathExpandShortCuts(path, out);
        EXPECT_STREQ(out, expanded) << path;
    }

    char out[1024];
    VN_dbPathExpandShortCuts(std::string(3000, 'x').c_str(), out);
    EXPECT_EQ(strlen(out), 1023u);
}

TEST(DatabasePaths, EndInTheDatabaseName)
{
    // A slash at the end is ignored. A path without any slash gives the default name, and the root
    // folder gives itself.
    for (const auto &[path, name] :
         {std::array{"/d/db1", "db1"}, {"/d/db1/", "db1"}, {"db1", "NewDatabase"}, {"/", "/"}})
        EXPECT_STREQ(VN_dbfileGetNameFromPath(path, "NewDatabase"), name) << path;
}
