#pragma once

#include <stdint.h>

#include <vector>

struct VN_Picture;

// Changes of a whole picture. New planes take the place of the old ones, those that it lacks stay absent. False: no memory or
// a size that no picture can have, and nothing has changed.

void vn_pictureMirror(VN_Picture *picture);             // left and right; upside down: VN_pictureFlipY
bool vn_pictureTurn(VN_Picture *picture, int quarters); // counter-clockwise, 0 to 3

enum vn_PictureFilter : int32_t {
    VN_FILTER_BLOCKS,  // pixels become blocks: for whole factors
    VN_FILTER_AREA,    // the mean of what lies below the new pixel: for smaller pictures
    VN_FILTER_LINEAR,  // between the nearest four pixels: for larger ones
    VN_FILTER_MITCHELL // smooth, and sharper than LINEAR
};
// blur: of MITCHELL, above 0; below 1 it shows the pixels of the old picture
bool vn_pictureScale(VN_Picture *picture, int width, int height, vn_PictureFilter filter, float blur = 1);

// Each block of so many pixels becomes one, their mean; what is left of a block at the border is dropped
bool vn_pictureReduce(VN_Picture *picture, int across, int down);

// As lrectwrite takes it: from the lowest row up, without alpha
std::vector<uint32_t> vn_pictureWords(const VN_Picture &picture);
