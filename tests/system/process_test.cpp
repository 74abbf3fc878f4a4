#include <gtest/gtest.h>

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
