#pragma once

#include <stdint.h>

// Writes a picture of words 0xAABBGGRR, bottom row first, as a PNG with transparency. False: nothing was
// written, and a file that was there before is as it was; errno says why.
// onAllCores: nothing else is left for them to do
bool writePng(const char *path, int width, int height, const uint32_t *pixels, bool onAllCores = false);
