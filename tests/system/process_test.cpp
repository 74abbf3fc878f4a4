#include <gtest/gtest.h>
#include <sys/statvfs.h>

#include "core/system/process.h"
#include "platform/irix/clock.h"

namespace
{
TEST(Pause, OnlyWhereSomebodyLooks)
{
    static double paused;
    paused = 0;
    const irix::Clock clock = irix::setClock({irix::now, [](double seconds) { paused += seconds; }});

    VN_pause(2);
    EXPECT_EQ(paused, 2);

    VN_standaloneRenderer = 1;
    VN_pause(2);
    VN_standaloneRenderer = 0;
    VN_pauseFactor = 0;
    VN_pause(2);
    VN_pauseFactor = 1;
    EXPECT_EQ(paused, 2);

    irix::setClock(clock);
}
} // namespace

TEST(DiskSpace, IsToldInKilobytes)
{
    struct statvfs disk;
    ASSERT_EQ(0, statvfs("/tmp", &disk));
    const double kilobytes = double(disk.f_blocks) * double(disk.f_frsize) / 1024;
    const double left = double(VN_diskSpaceLeft("/tmp"));
    EXPECT_TRUE(left > 0 && left <= kilobytes && left > kilobytes / 1000) << left << " of " << kilobytes;
    EXPECT_EQ(-1, VN_diskSpaceLeft("/nowhere/at/all"));
    EXPECT_EQ(-1, VN_diskSpaceLeft(nullptr));
}
