// Whoever runs the tests keeps what is in his home and among his temporary files: each test program has folders of its own for
// both, which go when it ends.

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
        VN_homedir = folder.data(); // it was read before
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
