#include <gtest/gtest.h>

#include <stdlib.h>

#include "core/system/alloc.h"

namespace
{
TEST(Alloc, SizeZeroGivesNoBlockAndKeepsAnOldOne)
{
    EXPECT_EQ(VN_malloc(0), nullptr);
    EXPECT_EQ(VN_calloc(0, 8), nullptr);

    char *block = static_cast<char *>(VN_malloc(4));
    EXPECT_EQ(block[0], 'o');
    EXPECT_EQ(block[3], 'k');
    EXPECT_EQ(VN_realloc(block, 0), block);
    free(block);
}

// Free memory counts, not only swap space: a machine without swap must be able to open pictures.
TEST(Alloc, MemoryThatIsFreeCountsAsAvailable)
{
    EXPECT_EQ(VN_swapSpaceAvailable(1 << 20), 1);
    EXPECT_EQ(VN_swapSpaceAvailable(int64_t(1) << 60), 0);
}

TEST(Alloc, TrackedBlocksReuseFreeNodesAndGoTogether)
{
    VN_memtrackParms parms;
    VN_memtrackInitialize(&parms);

    VN_memtrackAllocate(&parms, 10);
    void *second = VN_memtrackAllocate(&parms, 20);
    char *third = VN_memtrackStrdup(&parms, "third");
    VN_memtrackFree(&parms, second);

    void *moved = VN_memtrackRealloc(&parms, third, 100000);
    EXPECT_STREQ(static_cast<char *>(moved), "third");
    EXPECT_EQ(VN_memtrackCalloc(&parms, 5, 8), parms.list->next->data); // reuses the second node
    EXPECT_EQ(parms.list->next->next->next, nullptr);

    // Memory that was never tracked is neither freed nor reallocated.
    void *foreign = malloc(8);
    VN_memtrackFree(&parms, foreign);
    EXPECT_EQ(VN_memtrackRealloc(&parms, foreign, 16), nullptr);
    free(foreign);

    testing::internal::CaptureStderr();
    EXPECT_EQ(VN_memtrackCheck(&parms), 1);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Node: 00003 size:   100000 [      97 Ko]"),
              std::string::npos);

    VN_memtrackReset(&parms);
    EXPECT_EQ(VN_memtrackCheck(&parms), 0);
}
} // namespace
