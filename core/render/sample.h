#pragma once

#include "core/system/vector.h"

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Tcoord;
struct __VN_Texture3D;

// A colour from the picture of a texture, 0 to 255; i is the intensity
struct VN_RGBAI {
    float r, g, b, a, i;
};

// Looks up the texture's colour at u, v: a single texel, or bilinear between four. With neighbours 1 it also returns a
// and i of the next texel in each direction; else uNext and vNext may be null
void vn_BlookUp(float u, float v, __VN_LclMap *texture, int bilinear, VN_RGBAI *colour, int neighbours = 0,
                VN_RGBAI *uNext = nullptr, VN_RGBAI *vNext = nullptr);

// For use outside a render: finds the texel that a render shows for these coordinates (VN_RVertex::tcoords), in a
// picture of that size within the texture's crop window. Rows count from the top. False: the picture doesn't cover the
// point
bool vn_texelAt(const __VN_LclMap &texture, __VN_Tcoord pair, int width, int height, int *column, int *row);

// Compute the factors for a texture's colours, which VN_renderTxt2d and VN_renderTxt3d use; call them after each change
// of a texture. ambience: mean of the scene's ambient colour
void vn_setRenderAmounts(__VN_LclMap *texture, float ambience);
void vn_setRenderAmounts(__VN_Texture3D *texture, float ambience);

// Blends a texel into the material's `work`
void VN_renderTxt2d(__VN_Material *material, __VN_LclMap *texture, VN_RGBAI colour);

// Blends the material's solid texture at a point into its `work`. Also bends the normal, which may be null
void VN_renderTxt3d(__VN_Material *material, VN_Vector point, VN_Vector *normal);
