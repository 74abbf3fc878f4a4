/*
 * Changes a folder of more than 300 files step by step and compares what vn_folderEntries reports
 * with what is there. Files are reported if their names begin with one of the given prefixes,
 * folders under any name, and the expected texts have them sorted. A second test makes sure that
 * looking leaves the folder's time as it was.
 */
#include "core/system/folder_names.h"
#include "tests/folder.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <vector>

namespace
{

namespace fs = std::filesystem;

class LargeFolder : public testing::Test
{
  protected:
    // Must stand before the next member, whose initial value is built from it.
    const OwnFolder top;
    const fs::path folder = top / "MODELS";

    void SetUp() override { fill(folder); }

    static void make(const fs::path &file) { std::ofstream(file) << "x"; }
    static void fill(const fs::path &folder)
    {
        fs::create_directory(folder);
        for (int i = 0; i < 300; ++i)
            make(folder / ("other" + std::to_string(i)));
    }

    std::string foundNames() const
    {
        std::string all;
        // The name car.left.1 begins with two of these prefixes but must be found once.
        for (const vn_FolderEntry &entry : vn_folderEntries(folder, {"wheel.", "car.", "car.left."}))
            all += entry.name + (entry.isFolder ? "/ " : " ");
        return all;
    }
};

// Changes made by other programs must be noticed at the next look.
TEST_F(LargeFolder, IsKnownAsItIsNow)
{
    // The steps build on each other, so their order matters. When "old" is removed, "link" goes
    // too, as it leads nowhere then. The last but one puts a new folder in the place of the old
    // one, whose names must not come back.
    const struct {
        std::function<void()> change;
        const char *expected;
    } steps[] = {
        {[] {}, ""},
        {[&] { make(folder / "wheel.1"); }, "wheel.1 "},
        {[&] { make(folder / "car.left.1"); }, "car.left.1 wheel.1 "},
        {[&] { fs::create_directory(folder / "old"); }, "car.left.1 old/ wheel.1 "},
        {[&] { fs::rename(folder / "wheel.1", folder / "wheel.2"); }, "car.left.1 old/ wheel.2 "},
        {[&] { fs::rename(folder / "wheel.2", folder / "old" / "wheel.2"); }, "car.left.1 old/ "},
        {[&] { fs::create_directory_symlink("old", folder / "link"); }, "car.left.1 link/ old/ "},
        {[&] { fs::create_symlink("other1", folder / "wheel.3"); }, "car.left.1 link/ old/ wheel.3 "},
        {[&] { fs::remove_all(folder / "old"); }, "car.left.1 wheel.3 "},
        {[&] { fs::rename(folder, top / "away"), fill(folder), make(folder / "car.1"); }, "car.1 "},
        {[&] { fs::remove_all(folder); }, ""},
    };
    for (size_t i = 0; i < std::size(steps); ++i) {
        steps[i].change();
        EXPECT_EQ(steps[i].expected, foundNames()) << "after step " << i;
    }
}

// On a local disk a fresh look only reads; on a network it must change something in the folder.
TEST_F(LargeFolder, OnALocalDiskIsOnlyReadByFreshLooks)
{
    const fs::file_time_type before = fs::last_write_time(folder) - std::chrono::hours(1);
    // With the time an hour back, any change in the folder would set it to now and be seen below.
    fs::last_write_time(folder, before);
    const vn_FreshFolders fresh;
    EXPECT_EQ("", foundNames());
    EXPECT_FALSE(vn_FreshFolders::haveLost(folder / "other1"));
    EXPECT_EQ(before, fs::last_write_time(folder));
}

} // namespace
