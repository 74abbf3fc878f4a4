#pragma once

#include <stddef.h>
#include <stdint.h>

#include <vector>

struct VN_TagImage;

// Records which pixels show a tagged model: for each tag a picture with one bit for each pixel, in a file beside the
// frame's picture. It does nothing unless VN_ren.dotabs is set.
class vn_TagRows
{
  public:
    vn_TagRows();

    // Marks the models that a sample shows, given by their element indexes; column and row count in the frame's grid.
    // Threads may call it at the same time for different lines
    void mark(const std::vector<int32_t> &models, int column, int row);

    void write(int line); // call it from the top line down

  private:
    uint8_t *bitsOf(int line, int tag);

    VN_TagImage *image = nullptr;
    size_t rowSize = 0;
    int left = 0, right = -1, lowest = 0, highest = -1; // in pixels and lines
    std::vector<uint8_t> bits;
};
