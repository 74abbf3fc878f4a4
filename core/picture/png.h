#pragma once

#include <stdint.h>

// Writes a picture as a PNG with transparency. pixels: words 0xAABBGGRR, bottom row first. False: nothing was written,
// an existing file is unchanged, and errno has the reason. onAllCores: compresses on all processor cores, for callers
// that have no other work for them
bool writePng(const char *path, int width, int height, const uint32_t *pixels, bool onAllCores = false);
