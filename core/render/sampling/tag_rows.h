#pragma once

#include <stddef.h>
#include <stdint.h>

#include <vector>

struct VN_TagImage;

// Which pixels show a tagged model: for each tag a picture of one bit a pixel, written beside the frame's. Does nothing
// unless VN_ren.dotabs.
class vn_TagRows
{
  public:
    vn_TagRows();

    // Element indexes of the models that a sample shows, at its place in the frame's grid. Any thread, as long as each
    // has lines of its own
    void mark(const std::vector<int32_t> &models, int column, int row);

    void write(int line); // from the top down

  private:
    uint8_t *bitsOf(int line, int tag);

    VN_TagImage *image = nullptr;
    size_t rowSize = 0;
    int left = 0, right = -1, lowest = 0, highest = -1; // pixels and lines
    std::vector<uint8_t> bits;
};
