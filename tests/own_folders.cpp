// Tests must not touch the user's home and temporary files: each test program has a folder of its own for both, which
// is removed when the program ends.

#include <filesystem>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <string>

#include "core/system/process.h"

namespace
{

class OwnFolders : public testing::Environment
{
    void SetUp() override
    {
        folder = std::filesystem::temp_directory_path() / "lumacast_tests.XXXXXX";
        ASSERT_TRUE(mkdtemp(folder.data()));
        setenv("TMPDIR", folder.c_str(), 1);
        setenv("HOME", folder.c_str(), 1);
        VN_homedir = folder.data(); // VN_homedir was read from HOME before
    }
    void TearDown() override
    {
        std::error_code error;
        std::filesystem::remove_all(folder, error);
    }

    std::string folder;
};

[[maybe_unused]] testing::Environment *const folders = testing::AddGlobalTestEnvironment(new OwnFolders);

} // namespace
