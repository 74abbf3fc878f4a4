#pragma once

#include <stddef.h>
#include <stdint.h>

// Limits how much of the tracer's messages is passed on, since an endless number of them would fill the disk.
class vn_TracerTextLimit
{
  public:
    size_t take(size_t size); // returns how much of the next piece may be passed on
    bool isReached() const { return remaining == 0; }
    static void tell(); // tells the user that messages were left out

  private:
    int64_t remaining = 4'000'000;
};
