#pragma once

#include <stddef.h>
#include <stdint.h>

// How much of what a tracer says is passed on: one that floods would fill the disk.
class vn_TracerTextLimit
{
  public:
    size_t take(size_t size); // of the next piece, how much still passes
    bool isReached() const { return left == 0; }
    static void tell(); // that more was said

  private:
    int64_t left = 4'000'000;
};
