#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_RGBAI;
struct VN_RGBAZO;
struct VN_Vector;
struct __VN_LclMap;
struct __VN_Material;

// z camera depth, negative, larger = nearer; o signed blur distance; -100000 in z and o = none.
// Clear sample: 0 0 0 0 -100000 -100000
struct VN_RGBAZO {
    float r, g, b, a, z, o;
};
struct VN_RGBAI {
    float r, g, b, a, i;
}; // 0..255

// neighbours 1 also fills a and i of the last two, else they may be null
void vn_BlookUp(float u, float v, __VN_LclMap *texture, int bilinear, VN_RGBAI *colour, int neighbours,
                VN_RGBAI *uNext, VN_RGBAI *vNext);

// blends a texel into `work`
void VN_renderTxt2d(__VN_Material *material, __VN_LclMap *texture, VN_RGBAI colour);

// the same for its solid texture, at a point of its surroundings; bends the normal, which may be null
void VN_renderTxt3d(__VN_Material *material, VN_Vector point, VN_Vector *normal);
