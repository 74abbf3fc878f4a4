#pragma once

struct DG_Palette;
struct DG_Picture;
struct VN_PictureRGBA;

// Colour reduction: turns a picture into one of few colours, with a palette that is given or made for it.

int VN_colReductDialog(); // 0 when it can't be opened

// new; null: stopped or failed; reserveFirst 0
DG_Picture *VN_reduceImage(VN_PictureRGBA *picture, int reserveFirst, int dither, int showProgress,
                           DG_Palette *palette);
