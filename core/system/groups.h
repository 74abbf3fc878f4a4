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
    explicit vn_Groups(size_t count) : above(count) { std::iota(above.begin(), above.end(), 0); }

    int32_t leader(int32_t thing)
    {
        while (above[size_t(thing)] != thing)
            thing = above[size_t(thing)] = above[size_t(above[size_t(thing)])];
        return thing;
    }
    void join(int32_t a, int32_t b)
    {
        a = leader(a);
        b = leader(b);
        above[size_t(a < b ? b : a)] = a < b ? a : b;
    }

  private:
    std::vector<int32_t> above; // for each item another one of its group, nearer to the one that represents it
};
