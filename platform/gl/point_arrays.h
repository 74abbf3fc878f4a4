#pragma once

#include <array>
#include <span>
#include <stddef.h>
#include <stdint.h>
#include <vector>

#include "platform/gl/reach.h"

// Many lines and marks between and on the points of one array, drawn by all processors.
namespace gl
{

struct Points {
    const float *first;   // x, y, z
    size_t count, stride; // bytes from one to the next
};

// From point to point by their numbers; -1 ends a line. The same pixels as between bgnline and endline. A state tells that points
// and course are the same as whenever it was given before: then the pixels of a large array are kept. 0: nobody knows. reaches: of
// each part of the course, with the point that it comes from; cells: of CELL_SIZE steps each; none: nobody knows
void drawlines(const Points &points, const int32_t *course, size_t length, uint64_t state = 0,
               std::span<const Reach> reaches = {}, std::span<const Reach> cells = {});
void drawlines(std::vector<std::array<float, 3>> &&points, std::vector<int32_t> &&course);

// From point to point in their order. They may go right after the call.
void drawline(const Points &points);

// A square of so many pixels on each, as a letter at its place would be
void drawsquares(const Points &points, int size);
void drawsquares(std::vector<std::array<float, 3>> &&points, int size);

// While one lives, these wait for others, so that small arrays are drawn together, too, and with them plain lines between
// bgnline and endline. The arrays have to stay until then.
class PointBatch
{
  public:
    PointBatch();
    ~PointBatch();
    PointBatch(const PointBatch &) = delete;

  private:
    const int window;
};

} // namespace gl
