#pragma once

#include <cstdint>

// On displays of many lines each pixel of the screen covers several of theirs. A window may use them all.
namespace gl
{

int detail(); // pixels of the display along the side of one of the screen's

// The current window's normal planes keep every pixel of the display from now on. Triangles, and lines that are tested by
// depth or smooth, use them, or all lines; all else, and all places and sizes, stays in pixels of the screen.
enum FineLines { DEEP_LINES, ALL_LINES };
void everypixel(FineLines lines = DEEP_LINES);

// As lrectwrite without a zoom, in pixels of the display from the window's corner. In a window that uses them all
void finewrite(int x1, int y1, int x2, int y2, const uint32_t *pixels);

} // namespace gl
