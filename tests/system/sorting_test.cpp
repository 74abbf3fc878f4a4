/*
 * Checks the quicksorts and the random numbers against fixed results. Sorting with record set to 1
 * logs the index pairs it exchanges; takeExchanges drains that log, and the tests compare it with
 * literal lists or replay it on a second array. The log outlives a sort, so a test that records
 * also disposes of it before it ends.
 */
#include <gtest/gtest.h>

#include <math.h>
#include <stddef.h>
#include <stdlib.h>

#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

#include "core/system/sorting.h"

namespace
{
using Pairs = std::vector<std::pair<int, int>>;

// Pairs come out in the order in which they were exchanged, which a replay depends on. Disposing
// at the end lets the next case start with an empty log.
Pairs takeExchanges()
{
    Pairs all;
    int a, b;
    while (VN_swapGet(&a, &b))
        all.push_back({a, b});
    VN_swapDispose();
    return all;
}

// Stored cluster animations are permuted by these exchanges, so they must never change, like a file format.
TEST(Sorting, ExchangesAreRecordedAsTheyAlwaysWere)
{
    // For 3, 1, 2, exchanging 0 and 2 gives 2, 1, 3, and then 0 and 1 gives 1, 2, 3. Sorted keys
    // may log pairs too, but each comes twice in a row and so cancels itself.
    const struct {
        std::vector<int> keys;
        Pairs exchanges;
    } cases[] = {
        {{3, 1, 2}, {{0, 2}, {0, 1}}},
        {{5, 5, 5}, {}},
        {{1, 2, 3, 4}, {{0, 3}, {0, 3}, {1, 3}, {1, 3}, {2, 3}, {2, 3}}},
    };
    // The keys are taken by value because the table is const and the sort works in place.
    for (auto [keys, expected] : cases) {
        VN_quicksort(keys.data(), nullptr, 0, int(keys.size()) - 1, /*record=*/1);
        EXPECT_TRUE(std::is_sorted(keys.begin(), keys.end()));
        EXPECT_EQ(takeExchanges(), expected) << keys.size();
    }
}

TEST(Sorting, ReplayedExchangesSortAnotherArrayAlike)
{
    for (int seed = 0; seed < 20; ++seed) {
        srand(seed);
        std::vector<int> keys(200);
        // 200 keys out of 150 possible values must contain duplicates, whose exchanges the keys
        // alone would not reveal.
        for (int &key : keys)
            key = rand() % 150;
        const std::vector<int> before = keys;
        // Each entry points to its own slot, so after the sort it still tells the index it started
        // from.
        std::vector<void *> data(keys.size());
        for (size_t i = 0; i < data.size(); ++i)
            data[i] = &data[i];
        std::vector<int> replayed(keys.size());
        // Starting as 0, 1, 2 and so on, this holds after the replay the former index of the key
        // now at each place.
        std::iota(replayed.begin(), replayed.end(), 0);

        VN_quicksort(keys.data(), data.data(), 0, 199, /*record=*/1);
        ASSERT_TRUE(std::is_sorted(keys.begin(), keys.end()));
        for (auto [a, b] : takeExchanges())
            std::swap(replayed[a], replayed[b]);
        for (size_t i = 0; i < keys.size(); ++i) {
            ASSERT_EQ(before[replayed[i]], keys[i]);
            ASSERT_EQ(data[i], &data[replayed[i]]);
        }
    }
}

// With the largest key first and the rest in order, the recursion must not get as deep as there are keys.
TEST(Sorting, UnluckyOrdersNeedNoStack)
{
    std::vector<int> keys(20000);
    // Index i gets i - 1, so behind the replaced first key the rest runs from 0 to 19998.
    std::iota(keys.begin(), keys.end(), -1);
    keys[0] = 1 << 30;
    VN_quicksort(keys.data(), nullptr, 0, int(keys.size()) - 1, /*record=*/1);
    EXPECT_TRUE(std::is_sorted(keys.begin(), keys.end()));
    VN_swapDispose();
}

TEST(Sorting, KeysThatAreNoNumbersComeLast)
{
    // Both ways of sorting, with and without the log, must put NaN last, although it compares
    // false with every number.
    for (int record : {0, 1}) {
        float keys[] = {NAN, 2, NAN, -1, 0};
        VN_fquicksort(keys, 0, 4, record);
        EXPECT_EQ(keys[0], -1);
        EXPECT_EQ(keys[2], 2);
        EXPECT_TRUE(isnan(keys[3]) && isnan(keys[4]));
    }
    VN_swapDispose();

    // Bytes count as unsigned: Z is 0x5a, a is 0x61, and 0xe9 comes last, though it is negative
    // where char is signed.
    char a[] = "Zebra", b[] = "\xe9t\xe9", c[] = "ant";
    char *texts[] = {b, a, c};
    VN_squicksort(texts, 0, 2, /*record=*/0);
    EXPECT_EQ(std::string(texts[0]) + texts[1], "Zebraant");
}

TEST(Random, IsThePosixSequenceWithAStateOfItsOwn)
{
    VN_srand48(1);
    EXPECT_EQ(VN_drand48(), 0.041630344771878214);
    // Seeding the C library's generator in between must not disturb the second number that follows
    // from seed 1.
    srand48(7);
    EXPECT_EQ(VN_drand48(), 0.45449244472862915);
    VN_srand48(-5);
    srand48(-5);
    EXPECT_EQ(VN_drand48(), drand48());
}
} // namespace
