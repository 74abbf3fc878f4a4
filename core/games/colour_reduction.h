#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct DG_Palette;
struct DG_Picture;
struct VN_PictureRGBA;

int VN_colReductDialog(); // 0 when it can't be opened

// new; null: stopped or failed; reserveFirst 0
DG_Picture *VN_reduceImage(VN_PictureRGBA *picture, int reserveFirst, int dither, int showProgress,
                           DG_Palette *palette);
