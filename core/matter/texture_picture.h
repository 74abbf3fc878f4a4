#pragma once

#include <stdint.h>

#include "core/matter/texture2d.h"
#include "core/picture/picture.h"

struct DG_Picture;
struct VN_GraphicProps;

// The pictures of textures as displays draw them on surfaces.

// An entry of VN_GraphicProps::txtCache
struct VN_TxtCacheEntry {
    char *name;             // null = free
    VN_PictureRGBA picture; // own pixels
    __VN_LclMap texture;    // a copy for comparison: its pointers aren't owned and never followed
    int32_t border, swap, tile, rgb;
};

// Turns a cropped picture into the one that the display draws on surfaces. tile: repeats it as often as the texture
// says. The caller must use the result in place of `picture`; null: no memory
VN_PictureRGBA *vn_pictureForDisplay(const __VN_LclMap *texture, VN_PictureRGBA *picture, bool tile);

// Returns a texture's picture for graphics hardware. It is cropped, and its sides are powers of two, at most 256 or the
// environment variable VN_SHADE_TEXSIZE_LIMIT. The caller owns it; null: failed. border: the outermost pixels are 0;
// tile: with its repeats; rgb: 3 bytes a pixel, blue first. props caches prepared pictures; null: no cache
VN_PictureRGBA *vn_picRead(__VN_LclMap *texture, bool border, bool tile, bool rgb, VN_GraphicProps *props);

// For effects, which have their own cache. A picture that goes round the model gets a second copy beside it
// (vn_textureHasSeam). swap: reverses the bytes of each pixel
VN_PictureRGBA *VN_picReadCrop(__VN_LclMap *texture, int border, int swap, int tile, int rgb,
                               VN_GraphicProps *props);

// Returns two copies of the picture side by side or one above the other, as uvSwap says, so that it closes without a
// seam
VN_PictureRGBA *VN_picEnlarge(__VN_LclMap *texture, VN_PictureRGBA *picture);
DG_Picture *VN_picEnlargeCI(__VN_LclMap *texture, DG_Picture *picture); // only side by side
