#pragma once

#include <numeric>
#include <stddef.h>
#include <stdint.h>
#include <vector>

// Union-find: joins numbered items into groups. At first each item is a group of its own. The first item of a group
// represents it.
class vn_Groups
{
  public:
    explicit vn_Groups(size_t count) : parents(count) { std::iota(parents.begin(), parents.end(), 0); }

    int32_t leader(int32_t item)
    {
        while (parents[size_t(item)] != item)
            item = parents[size_t(item)] = parents[size_t(parents[size_t(item)])];
        return item;
    }
    void join(int32_t a, int32_t b)
    {
        a = leader(a);
        b = leader(b);
        parents[size_t(a < b ? b : a)] = a < b ? a : b;
    }

  private:
    std::vector<int32_t> parents; // for each item another one of its group, nearer to the group's first item
};
