#pragma once

#include <stdint.h>

#include "core/matter/texture2d.h"
#include "core/picture/picture.h"

struct VN_PictureRGBA;
struct VN_TxtCacheEntry;
struct __VN_LclMap;

// entry of VN_GraphicProps::txtCache
struct VN_TxtCacheEntry {
    char *name;             // null = free
    VN_PictureRGBA picture; // own pixels
    __VN_LclMap texture;    // a copy to compare with: its pointers are not owned and not followed
    int32_t border, swap, tile, rgb;
};

// A picture that is cropped already, as the display lays it on surfaces: with its repeats if tile is 1, and twice where it
// closes. It goes into the result; null: no memory
VN_PictureRGBA *vn_picLayOut(__VN_LclMap *texture, VN_PictureRGBA *picture, int tile);
