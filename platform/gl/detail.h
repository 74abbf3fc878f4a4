#pragma once

#include <cstdint>

// On displays with many lines, each pixel of the screen covers several pixels of the display. A window can opt to use
// every display pixel.
namespace gl
{

int detail(); // display pixels along the side of a screen pixel

// From now on the current window stores every display pixel in its normal planes. Only triangles and lines use them;
// with DEEP_LINES only lines that are smooth or tested by depth. Everything else is drawn in screen pixels, which
// remain the unit of all positions and sizes.
enum FineLines { DEEP_LINES, ALL_LINES };
void finepixels(FineLines lines = DEEP_LINES);

// Like lrectwrite without a zoom, but in display pixels, counted from the window's corner. For windows that called
// finepixels
void finewrite(int x1, int y1, int x2, int y2, const uint32_t *pixels);

} // namespace gl
