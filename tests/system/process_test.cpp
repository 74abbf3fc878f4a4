/*
 * Checks that a pause reaches the installed user object unless the pause factor is 0, and that
 * free disk space comes in kilobytes, or -1 on failure.
 */
#include <gtest/gtest.h>
#include <sys/statvfs.h>

#include "core/system/process.h"
#include "core/system/user.h"

namespace
{
struct PatientUser : vn_User {
    void showScene(float seconds) override { waited += seconds; }
    double waited = 0;
};
} // namespace

TEST(Pause, OnlyWhereSomebodyLooks)
{
    PatientUser user;
    vn_User *const former = vn_setUser(&user);
    VN_pause(2);
    EXPECT_EQ(user.waited, 2);
    VN_pauseFactor = 0;
    VN_pause(2);
    VN_pauseFactor = 1;
    vn_setUser(former);
    VN_pause(2);
    EXPECT_EQ(user.waited, 2);
}

TEST(DiskSpace, IsToldInKilobytes)
{
    struct statvfs disk;
    ASSERT_EQ(0, statvfs("/tmp", &disk));
    const double kilobytes = double(disk.f_blocks) * double(disk.f_frsize) / 1024;
    const double left = double(VN_diskSpaceLeft("/tmp"));
    // A figure in megabytes would be at most 1/1024 of the total and so miss the lower bound of
    // 1/1000.
    EXPECT_TRUE(left > 0 && left <= kilobytes && left > kilobytes / 1000) << left << " of " << kilobytes;
    EXPECT_EQ(-1, VN_diskSpaceLeft("/nowhere/at/all"));
    EXPECT_EQ(-1, VN_diskSpaceLeft(nullptr));
}
