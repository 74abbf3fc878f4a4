/*
 * VN_CHECK evaluates its condition only if LUMACAST_CHECKS is defined, so a condition must not do
 * needed work.
 */
#include "core/system/check.h"

#include <gtest/gtest.h>

TEST(Check, IsAliveInTheSanitizedBuildOnly)
{
    int looked = 0;
    VN_CHECK(++looked > 0);
#ifdef LUMACAST_CHECKS
    EXPECT_EQ(looked, 1);
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_DEATH(VN_CHECK(looked == 3), "check_test.cpp:.*: doesn't hold: looked == 3");
#else
    EXPECT_EQ(looked, 0);
#endif
}
