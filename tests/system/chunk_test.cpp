/*
 * Checks an arena of at most three blocks, from which requests are cut one behind the other. A
 * request that doesn't fit moves on to the next block, which is made larger than 100 bytes if
 * needed, and null is returned when no block is left. Marks and rewinding make the space usable
 * again without giving up the blocks that are kept.
 */
#include <gtest/gtest.h>

#include "core/system/chunk.h"

namespace
{
struct Arena {
    VN_ChunkBuffer *arena = VN_chunkAllocate(3, 100);
    ~Arena() { VN_chunkDestroy(&arena); }

    char *get(int64_t size) { return static_cast<char *>(VN_chunkMalloc(arena, size)); }
};

TEST(Chunk, PacksSmallRecordsAndAlignsPointers)
{
    Arena a;
    EXPECT_NE(a.get(0), nullptr);
    char *first = a.get(1);
    for (int size : {2, 3, 4})
        EXPECT_EQ(a.get(size), first + 4 * (size - 1));
    EXPECT_EQ(a.get(4), first + 16);
    // The position 20 is rounded up to 24, a multiple of 8. The nine bytes end at 33, which is
    // rounded up to 48, a multiple of 16.
    EXPECT_EQ(a.get(9), first + 24);  // a pointer and a character
    EXPECT_EQ(a.get(16), first + 48); // four floats at once
    EXPECT_EQ(a.arena->blocks[0].size, 100);
}

TEST(Chunk, LargeRequestsGetBlocksOfTheirOwnUntilNoneIsLeft)
{
    Arena a;
    a.get(60);
    EXPECT_EQ(a.get(1000), a.arena->blocks[1].base);
    EXPECT_EQ(a.arena->blocks[1].size, 1000);
    char *last = a.get(100); // fills its block
    EXPECT_EQ(last, a.arena->blocks[2].base);
    EXPECT_EQ(a.get(4), nullptr);
    EXPECT_EQ(a.get(-8), nullptr);

    VN_chunkFreeAll(a.arena);
    EXPECT_NE(a.get(4), nullptr);
    EXPECT_EQ(a.arena->blocks[1].base, nullptr);
}

TEST(Chunk, KeepsTheFirstBlocksForTheNextTime)
{
    Arena a;
    char *first = a.get(40), *second = a.get(1000);
    a.get(100);
    // The first two blocks have 100 + 1000 = 1100 bytes together, just what may be kept, so the
    // third is released.
    VN_chunkRewind(a.arena, 1100);
    EXPECT_EQ(nullptr, a.arena->blocks[2].base);
    EXPECT_EQ(first, a.get(40));
    EXPECT_EQ(second, a.get(1000));
}

TEST(Chunk, RewindsToAMarkAgainAndAgain)
{
    Arena a;
    int mark;
    a.get(40);
    ASSERT_EQ(VN_chunkSaveCurrent(a.arena, &mark), 1);
    // The mark stands at 40. The first request fills up to 80, and the second would end at 120, so
    // it goes to the next block.
    char *next = a.get(40), *second = a.get(40);
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(VN_chunkReclaim(a.arena, mark), 1);
        EXPECT_EQ(a.get(40), next);
        EXPECT_EQ(a.get(40), second); // the second block was kept
    }
    EXPECT_EQ(VN_chunkReclaim(a.arena, mark + 1), 0);
    EXPECT_EQ(VN_chunkReclaim(a.arena, -1), 0);
}

TEST(Chunk, TakesRequestsThatGrowFromFrameToFrame)
{
    Arena a;
    int mark;
    a.get(40);
    ASSERT_EQ(VN_chunkSaveCurrent(a.arena, &mark), 1);
    // The large request outgrows the block kept from the round before, which must then be replaced
    // and not lead to null.
    for (int size = 100; size < 200; size += 4) {
        char *small = a.get(80), *large = a.get(size);
        ASSERT_NE(small, nullptr);
        ASSERT_NE(large, nullptr) << size;
        small[79] = large[size - 1] = 1;
        EXPECT_EQ(VN_chunkReclaim(a.arena, mark), 1);
    }
}

// A mark behind the last byte of a block is valid, too. Refusing it would fill the arena.
TEST(Chunk, RewindsToAFullBlock)
{
    Arena a;
    int mark;
    a.get(60);
    a.get(100);
    ASSERT_EQ(VN_chunkSaveCurrent(a.arena, &mark), 1);
    for (int i = 0; i < 5; ++i) {
        EXPECT_NE(a.get(80), nullptr);
        EXPECT_EQ(VN_chunkReclaim(a.arena, mark), 1);
    }

    // The arena holds five marks, and a sixth is refused. The pointer for the mark may be null.
    while (a.arena->markCount < 5)
        EXPECT_EQ(VN_chunkSaveCurrent(a.arena, nullptr), 1);
    EXPECT_EQ(VN_chunkSaveCurrent(a.arena, &mark), 0);
}
} // namespace
