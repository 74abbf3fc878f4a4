#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_CropTileMode : int32_t;
enum VN_CropViewMode : int32_t;
struct __VN_LclMap;
struct __VN_Material;
struct VN_PictureRGBA;

// A picture in a dialog, where the user chooses the part that a texture uses and sees the result.

// Created by vn_cropViewMake, freed by vn_cropViewFree. Rows count from the first row of the picture, which is the
// lowest on the screen
struct VN_CropView {
    char *name;                  // owned; the file loaded last
    VN_PictureRGBA *picture;     // owned; the picture in full size
    VN_PictureRGBA *cropScratch; // temporary, while a cropped picture is built
    // Pictures for display, owned; null: built again at the next draw
    VN_PictureRGBA *fitted, *actual, *cropped, *tiled;
    VN_PictureRGBA *current;   // fitted, actual, cropped or tiled; not owned
    VN_PictureRGBA *lastDrawn; // never dereferenced, only compared with `current`
    VN_Irect displayRect;      // rectangle of `current` in the view
    VN_Irect crop;             // the chosen part in picture pixels, at least 2 x 2
    VN_Irect screenRect;       // rectangle of the view in its window
    VN_Irect box;              // the crop box in view pixels
    VN_Irect seen;             // in view mode ACTUAL: the visible part of the picture
    int32_t viewWidth, viewHeight;
    int32_t scaleX, scaleY; // below 0: mirrored (view modes CROPPED, TILED and TEXTURE)
    int32_t transpose;
    VN_CropTileMode tileMode;
    VN_CropViewMode viewMode;
    // For view mode TEXTURE, not owned: the texture is shown on a ball of this material; null: the default material
    __VN_LclMap *texture;
    const __VN_Material *material;
};

enum VN_CropTileMode : int32_t {
    VN_CROPTILE_PLAIN,
    VN_CROPTILE_MIRROR_X,
    VN_CROPTILE_MIRROR_Y,
    VN_CROPTILE_MIRROR_BOTH
};

// Only the crop dialog uses ACTUAL
enum VN_CropViewMode : int32_t {
    VN_CROPVIEW_WHOLE,
    VN_CROPVIEW_CROPPED,
    VN_CROPVIEW_TILED,
    VN_CROPVIEW_TEXTURE,
    VN_CROPVIEW_ACTUAL
};
