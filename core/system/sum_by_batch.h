#pragma once

#include <stddef.h>
#include <stdint.h>

#include <algorithm>
#include <vector>

#include "core/system/parallel.h"

// For arrays that all cores fill together: the sum of the counts before each batch, and of all batches
template <class Count>
std::vector<size_t> vn_sumByBatch(int64_t items, int64_t batchSize, Count count)
{
    std::vector<size_t> sums(size_t((std::max<int64_t>(items, 0) + batchSize - 1) / batchSize) + 1);
    VN_parallelFor(items, batchSize, [&](int64_t first, int64_t last) {
        size_t sum = 0;
        for (int64_t i = first; i < last; ++i)
            sum += count(i);
        sums[size_t(first / batchSize) + 1] = sum;
    });
    for (size_t i = 1; i < sums.size(); ++i)
        sums[i] += sums[i - 1];
    return sums;
}
