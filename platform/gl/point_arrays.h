#pragma once

#include <array>
#include <span>
#include <stddef.h>
#include <stdint.h>
#include <vector>

#include "platform/gl/reach.h"

// Draws many lines or square marks on the points of an array, with all processors.
namespace gl
{

struct Points {
    const float *first;   // x, y, z
    size_t count, stride; // stride: bytes from one point to the next
};

// Draws lines between points. `course` has the numbers of the points in the order in which the lines go through them;
// -1 ends a line. Gives the same pixels as bgnline and endline.
//
// state: the same number promises the same points and course as in an earlier call, so that the pixels of a large
// array can be kept; 0: no promise. reaches: the bounds of each REACH_SIZE steps, including the point before the
// first step. cells: the bounds of each CELL_SIZE steps. Both may be empty.
void drawlines(const Points &points, const int32_t *course, size_t length, uint64_t state = 0,
               std::span<const Reach> reaches = {}, std::span<const Reach> cells = {});
void drawlines(std::vector<std::array<float, 3>> &&points, std::vector<int32_t> &&course);

// Draws a line through all points in their order. The array may be freed after the call.
void drawline(const Points &points);

// Draws a square of `size` pixels round each point. Like letters, squares may reach beyond the viewport
void drawsquares(const Points &points, int size);
void drawsquares(std::vector<std::array<float, 3>> &&points, int size);

// While a PointBatch lives, lines and squares wait, so that many small arrays are drawn together. This includes plain
// lines between bgnline and endline. The arrays must stay valid until the batch ends.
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
