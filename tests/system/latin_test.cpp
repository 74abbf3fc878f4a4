#include <stdlib.h>

#include <filesystem>

#include <gtest/gtest.h>

#include "core/system/latin.h"
#include "tests/folder.h"

TEST(Latin, NamesFromTheShellAreThoseOfTheFiles)
{
    EXPECT_EQ("b\xe4r", VN_latinFromUtf8("b\xc3\xa4r"));
    for (const char *text : {"bear", "b\xe4r", "\xc3", "\xe2\x82\xac"}) // the last is a Euro sign
        EXPECT_EQ(text, VN_latinFromUtf8(text));
}

// In this path, "jörg" is stored in UTF-8, the names below it in Latin-1, as old scenes have them.
TEST(Latin, PathsLeadToWhatIsThere)
{
    const OwnFolder own;
    const std::string folder = own;
    for (const char *name : {"b\xe4r", "w\xfcrfel.hrc"})
        std::filesystem::create_directories(folder + "/j\xc3\xb6rg/db/" + name);
    const std::string bear = folder + "/j\xc3\xb6rg/db/b\xe4r";
    EXPECT_EQ(bear, VN_diskPath(folder + "/j\xf6rg/db/b\xe4r"));
    EXPECT_EQ(bear, VN_diskPath(folder + "/j\xc3\xb6rg/db/b\xc3\xa4r"));
    EXPECT_EQ(folder + "/j\xc3\xb6rg/db/w\xfcrfel", VN_diskPath(folder + "/j\xf6rg/db/w\xfcrfel", ".hrc"));

    // Paths that don't exist yet. The last one begins in UTF-8, as if typed in a shell.
    EXPECT_EQ(folder + "/j\xc3\xb6rg/n\xc3\xa9w/", VN_diskPath(folder + "/j\xf6rg/n\xe9w/"));
    EXPECT_EQ("", VN_diskPath(""));
    EXPECT_EQ("fr\xc3\xbch-\xc3\xa4pfel.\xe2\x82\xac", VN_diskPath("fr\xc3\xbch-\xe4pfel.\xe2\x82\xac"));
}
