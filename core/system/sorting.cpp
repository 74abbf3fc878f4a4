#include "core/system/sorting.h"

#include <math.h>
#include <stddef.h>
#include <stdint.h>
#include <string.h>

#include <algorithm>
#include <tuple>
#include <utility>
#include <vector>

namespace
{
struct Range {
    int first, last;
};

std::vector<Range> exchanges;
size_t nextExchange = 0;

template <class Key, class Less>
void sortQuickly(Key *keys, void **data, int first, int last, Less less)
{
    if (!data) {
        std::sort(keys + first, keys + last + 1, less);
        return;
    }

    std::vector<std::pair<Key, void *>> items(last - first + 1);
    for (size_t i = 0; i < items.size(); ++i)
        items[i] = {keys[first + i], data[first + i]};
    std::stable_sort(items.begin(), items.end(),
                     [less](const auto &a, const auto &b) { return less(a.first, b.first); });
    for (size_t i = 0; i < items.size(); ++i)
        std::tie(keys[first + i], data[first + i]) = items[i];
}

template <class Key, class Less>
bool ascends(const Key *keys, Range range, Less less)
{
    int i = range.first;
    while (i < range.last && less(keys[i], keys[i + 1]))
        ++i;

    return i >= range.last;
}

// The pivot: the greater one of the first key and the first key that differs from it; null if all keys are equal.
template <class Key, class Less>
const Key *findPivot(const Key *keys, Range range, Less less)
{
    const Key &first = keys[range.first];
    for (int i = range.first + 1; i <= range.last; ++i) {
        if (less(first, keys[i]))
            return &keys[i];
        if (less(keys[i], first))
            return &first;
    }

    return nullptr;
}

// Don't change the partition: callers replay the exchanges, in this order, on animation from files. Ranges wait on a
// stack of our own, since keys in a bad order need as many ranges as there are keys.
template <class Key, class Less>
void sortRecorded(Key *keys, void **data, int first, int last, Less less)
{
    std::vector<Range> waiting{{first, last}};
    while (!waiting.empty()) {
        const Range range = waiting.back();
        waiting.pop_back();

        // Most lists are sorted already. They would take quadratic time, for exchanges that undo each other.
        if (ascends(keys, range, less)) {
            for (int i = range.first; i < range.last; ++i)
                exchanges.insert(exchanges.end(), 2, {i, range.last});
            continue;
        }

        const Key *pivotKey = findPivot(keys, range, less);
        if (!pivotKey)
            continue;

        const Key pivot = *pivotKey;
        int l = range.first, r = range.last;
        do {
            exchanges.push_back({l, r});
            std::swap(keys[l], keys[r]);
            if (data)
                std::swap(data[l], data[r]);
            while (less(keys[l], pivot))
                ++l;
            while (!less(keys[r], pivot))
                --r;
        } while (l <= r);
        waiting.push_back({l, range.last});
        waiting.push_back({range.first, l - 1});
    }
}

template <class Key, class Less>
void sort(Key *keys, void **data, int first, int last, int record, Less less)
{
    if (first >= last)
        return;

    if (record)
        sortRecorded(keys, data, first, last, less);
    else
        sortQuickly(keys, data, first, last, less);
}

uint64_t randomState = 0x1234ABCD330E; // 48 bits
} // namespace

void VN_quicksort(int *keys, void **data, int first, int last, int record)
{
    sort(keys, data, first, last, record, [](int a, int b) { return a < b; });
}

void VN_fquicksort(float *keys, int first, int last, int record)
{
    sort(keys, /*data=*/nullptr, first, last, record,
         [](float a, float b) { return a < b || (isnan(b) && !isnan(a)); });
}

void VN_squicksort(char **keys, int first, int last, int record)
{
    sort(keys, /*data=*/nullptr, first, last, record,
         [](const char *a, const char *b) { return strcmp(a, b) < 0; });
}

int VN_swapGet(int *a, int *b)
{
    if (nextExchange >= exchanges.size()) {
        nextExchange = 0;
        return 0;
    }

    *a = exchanges[nextExchange].first;
    *b = exchanges[nextExchange].last;
    ++nextExchange;

    return 1;
}

void VN_swapDispose()
{
    std::vector<Range>().swap(exchanges);
    nextExchange = 0;
}

void VN_srand48(int seed)
{
    randomState = uint64_t(uint32_t(seed)) << 16 | 0x330E;
}

double VN_drand48()
{
    randomState = (randomState * 0x5DEECE66D + 0xB) & 0xFFFFFFFFFFFF;
    return double(randomState) / double(uint64_t(1) << 48);
}
