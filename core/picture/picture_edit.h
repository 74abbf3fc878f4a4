#pragma once

#include <stdint.h>

#include <vector>

struct VN_Picture;

// Changes of a whole picture. They replace the planes by new ones; absent planes stay absent. False: out of memory, or
// the new size is too large for a picture; nothing has changed then.

void vn_pictureMirror(VN_Picture *picture);             // left to right; VN_pictureFlipY turns it upside down
bool vn_pictureTurn(VN_Picture *picture, int quarters); // counter-clockwise, 0 to 3 quarter turns

enum vn_PictureFilter : int32_t {
    VN_FILTER_BLOCKS,  // pixels become blocks; for integer factors
    VN_FILTER_AREA,    // mean of the pixels that the new one covers; for smaller pictures
    VN_FILTER_LINEAR,  // between the nearest four pixels; for larger pictures
    VN_FILTER_MITCHELL // smooth, and sharper than LINEAR
};
// blur: width of the MITCHELL filter, above 0; below 1, pixels of the old picture become visible
bool vn_pictureScale(VN_Picture *picture, int width, int height, vn_PictureFilter filter, float blur = 1);

// Replaces each block of `across` x `down` pixels by its mean; incomplete blocks at the border are left out
bool vn_pictureReduce(VN_Picture *picture, int across, int down);

// Pixels as lrectwrite takes them: from the bottom row up, without alpha
std::vector<uint32_t> vn_packedPixels(const VN_Picture &picture);
