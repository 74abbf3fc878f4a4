#include <stdlib.h>

#include <filesystem>

#include <gtest/gtest.h>

#include "core/system/latin.h"

TEST(Latin, NamesFromTheShellAreThoseOfTheFiles)
{
    EXPECT_EQ("b\xe4r", VN_latinFromUtf8("b\xc3\xa4r"));
    for (const char *text : {"bear", "b\xe4r", "\xc3", "\xe2\x82\xac"}) // the last is a Euro sign
        EXPECT_EQ(text, VN_latinFromUtf8(text));
}

// The folder was made by a program of today, the scene in it by the system.
TEST(Latin, TypedPathsLeadIntoFoldersWithUtf8Names)
{
    std::string folder = std::filesystem::temp_directory_path() / "latinXXXXXX";
    ASSERT_NE(nullptr, mkdtemp(folder.data()));
    std::filesystem::create_directories(folder + "/j\xc3\xb6rg/db/b\xe4r");
    EXPECT_EQ(folder + "/j\xc3\xb6rg/db/b\xe4r", vn_typedPath(folder + "/j\xf6rg/db/b\xe4r"));
    EXPECT_EQ(folder + "/j\xc3\xb6rg/n\xe9w/", vn_typedPath(folder + "/j\xf6rg/n\xe9w/"))
        << "it isn't there yet";
    EXPECT_EQ("j\xf6rg", vn_typedPath("j\xf6rg"));
    EXPECT_EQ("", vn_typedPath(""));
    std::filesystem::remove_all(folder);
}
