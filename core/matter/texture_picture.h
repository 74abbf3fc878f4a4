#pragma once

#include <stdint.h>

#include "core/matter/texture2d.h"
#include "core/picture/picture.h"

struct DG_Picture;
struct VN_GraphicProps;

// Pictures of textures, as displays lay them on surfaces.

// entry of VN_GraphicProps::txtCache
struct VN_TxtCacheEntry {
    char *name;             // null = free
    VN_PictureRGBA picture; // own pixels
    __VN_LclMap texture;    // a copy to compare with: its pointers are not owned and not followed
    int32_t border, swap, tile, rgb;
};

// A picture that is cropped already, as the display lays it on surfaces: with its repeats if tile is 1. It goes into the
// result; null: no memory
VN_PictureRGBA *vn_picLayOut(const __VN_LclMap *texture, VN_PictureRGBA *picture, int tile);

// A texture's picture as graphics hardware wants it: cropped, sides powers of two (at most 256, or
// VN_SHADE_TEXSIZE_LIMIT). border: outermost pixels 0; tile: with its repeats; rgb: 3 bytes a pixel, blue first. New, or null.
// props keeps prepared pictures; null: none kept
VN_PictureRGBA *vn_picRead(__VN_LclMap *texture, int border, int tile, int rgb, VN_GraphicProps *props);

// For effects, with a cache of their own: twice where it closes. swap: bytes of a pixel reversed
VN_PictureRGBA *VN_picReadCrop(__VN_LclMap *texture, int border, int swap, int tile, int rgb,
                               VN_GraphicProps *props);

// Two copies of it, so that it closes without a seam: side by side or one above the other by the texture's enlarge direction
VN_PictureRGBA *VN_picEnlarge(__VN_LclMap *texture, VN_PictureRGBA *picture);
DG_Picture *VN_picEnlargeCI(__VN_LclMap *texture, DG_Picture *picture); // side by side only
