#pragma once

#include <stdint.h>

#include <vector>

// Deflate (RFC 1951) for rows of pixels of four bytes, each row with one byte before it, as PNG files have them. It looks at whole
// pixels only: that takes a third of the time of a compressor for any bytes, or a tenth where the picture is flat, and gives
// hardly more.
class vn_PixelDeflater
{
  public:
    // A block of the stream, which has codes of its own. Half a megabyte is a good size.
    void add(const uint8_t *rows, int nbRows, int width, bool isLast);

    // The blocks of another one: they don't need each other, so all cores can make them
    void append(const vn_PixelDeflater &next);
    void finish(); // fills up the last byte

    std::vector<uint8_t> packed; // whole after that

  private:
    uint64_t waiting = 0; // bits of the next byte
    int nbWaiting = 0;
};
