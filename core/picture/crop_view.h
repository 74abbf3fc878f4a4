#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_CropTileMode : int32_t;
enum VN_CropViewMode : int32_t;
struct __VN_LclMap;
struct __VN_Material;
struct VN_PictureRGBA;

// A picture in a dialog, in which the user chooses the part that a texture takes, and sees how it will lie.

// made by vn_cropViewMake, freed by vn_cropViewFree. Rows count from the picture's first, the
// lowest on the screen
struct VN_CropView {
    char *name;                  // file last loaded, owned
    VN_PictureRGBA *picture;     // full size, owned
    VN_PictureRGBA *cropScratch; // while a cropped picture is built
    // display pictures, owned; null = rebuild at the next draw
    VN_PictureRGBA *fitted, *actual, *cropped, *tiled;
    VN_PictureRGBA *current;   // fitted, actual, cropped or tiled; not owned
    VN_PictureRGBA *lastDrawn; // only compared
    VN_Irect displayRect;      // of current, in the view
    VN_Irect crop;             // picture pixels, at least two by two
    VN_Irect screenRect;       // the view in its window
    VN_Irect box;              // the crop box in view pixels
    VN_Irect seen;             // view mode ACTUAL: the part of the picture that fits
    int32_t viewWidth, viewHeight;
    int32_t scaleX, scaleY; // below 0: mirrored (view modes 1, 2, 3)
    int32_t transpose;
    VN_CropTileMode tileMode;
    VN_CropViewMode viewMode;
    // drawn in view mode 3, not owned: the texture, on a ball of the material (null: the default one)
    __VN_LclMap *texture;
    const __VN_Material *material;
};

enum VN_CropTileMode : int32_t {
    VN_CROPTILE_PLAIN,
    VN_CROPTILE_MIRROR_X,
    VN_CROPTILE_MIRROR_Y,
    VN_CROPTILE_MIRROR_BOTH
};

// ACTUAL: crop dialog only
enum VN_CropViewMode : int32_t {
    VN_CROPVIEW_WHOLE,
    VN_CROPVIEW_CROPPED,
    VN_CROPVIEW_TILED,
    VN_CROPVIEW_TEXTURE,
    VN_CROPVIEW_ACTUAL
};
