// A painterly effect that turns a picture into a wall of small tiles with grout between them. Each tile has the average
// colour of its area. The dialog shows it as "Mosaic" with three sliders.
//
//     g++ -std=c++20 -shared -fPIC -I ~/lumacast/include mosaic.cpp -o PainterlyEffectsVolume1/Mosaic.so

#include "sceneapi/painterly_effect.h"

#include <algorithm>

namespace
{
struct Span {
    int first, end;
};

// Returns the pixels of a tile along one axis. The last tile is cut off at the edge of the picture.
Span tileAt(int number, int size, int total)
{
    return {number * size, std::min((number + 1) * size, total)};
}

void layTile(const QLN_PaintBlock &block, Span rows, Span columns, int grout, int lightness)
{
    int64_t sums[3] = {};
    for (int y = rows.first; y < rows.end; ++y)
        for (int x = columns.first; x < columns.end; ++x)
            for (int i = 0; i < 3; ++i)
                sums[i] += block.in[y * block.inRowBytes + 3 * x + i];

    const int64_t count = int64_t(rows.end - rows.first) * (columns.end - columns.first);
    for (int y = rows.first; y < rows.end; ++y)
        for (int x = columns.first; x < columns.end; ++x) {
            const bool isGrout = y - rows.first < grout || x - columns.first < grout;
            uint8_t *pixel = block.out + y * block.outRowBytes + 3 * x;
            for (int i = 0; i < 3; ++i) {
                const int mean = int(sums[i] / count);
                pixel[i] = uint8_t(isGrout ? mean * (5 + lightness) / 15 : mean);
            }
        }
}
} // namespace

// Processes the whole picture at once, which is what the rectangles of the block select. A larger effect would work in
// strips.
extern "C" void main_entry(int16_t selector, QLN_PaintBlock *block, void **, int16_t *result)
{
    if (selector != QLN_PAINT_PROCESS)
        return;

    const int16_t *chosen = (*block->controls)->values;
    const int size = std::max<int>(chosen[0], 2), grout = std::min<int>(chosen[1], size / 2);
    const int height = block->imageHeight, width = block->imageWidth, rows = (height + size - 1) / size;
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column * size < width; ++column)
            layTile(*block, tileAt(row, size, height), tileAt(column, size, width), grout, chosen[2]);
        block->tellProgress(row + 1, rows);
        if (block->isStopped()) {
            *result = 1;
            return;
        }
    }
    block->inRect = block->outRect = {};
}
