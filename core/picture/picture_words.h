#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/picture/picture.h"

// Reads the usual picture files directly into the 32-bit pixels of a VN_PictureRGBA. The speed matters because the host
// receives every frame as such a file.

// Whether red, green and blue are stored in one run-length packet, perhaps followed by a packet of alpha.
// VN_pictureWrite and the renderer write such files. False for standard input, since vn_readPackedPixels reads too far
// ahead
bool vn_hasUsualPackets(FILE *file, const chanals *list);

// Reads the scanlines of such a file as pixels of a VN_PictureRGBA; missing rows are 0. Returns a new array; null: out
// of memory. The file position is undefined afterwards.
uint32_t *vn_readPackedPixels(FILE *file, bool hasAlpha, int width, int height);
