#pragma once

#include <stddef.h>
#include <stdint.h>

// Limits how much of the tracer's messages is passed on, since an endless number of them would fill the disk.
class vn_TracerTextLimit
{
  public:
    size_t count(size_t size); // counts the next piece; returns how much of it may be passed on
    bool isReached() const { return remaining == 0; }
    static void tell(); // tells the user that messages were left out

  private:
    int64_t remaining = 4'000'000;
};
