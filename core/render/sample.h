#pragma once

#include "core/system/vector.h"

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Tcoord;
struct __VN_Texture3D;

// A colour of a texture's picture, 0 to 255; i is the intensity
struct VN_RGBAI {
    float r, g, b, a, i;
};

// The texture's colour at u, v: of one texel, or bilinear between four. With neighbours 1 a and i of the next texel in
// each direction too, else the last two may be null
void vn_BlookUp(float u, float v, __VN_LclMap *texture, int bilinear, VN_RGBAI *colour, int neighbours,
                VN_RGBAI *uNext, VN_RGBAI *vNext);

// Outside a render: the texel that one would show where a surface has this pair (VN_RVertex::tcoords), of a picture that is
// so wide and high within the texture's crop window. Rows count from the top. False: the picture doesn't reach there
bool vn_texelAt(const __VN_LclMap &texture, __VN_Tcoord pair, int width, int height, int *column, int *row);

// For the next two, after each change of a texture: what its colours are multiplied by. ambience: the scene's, on the mean
// of the colours
void vn_setRenderAmounts(__VN_LclMap *texture, float ambience);
void vn_setRenderAmounts(__VN_Texture3D *texture, float ambience);

// Blends a texel into the material's `work`
void VN_renderTxt2d(__VN_Material *material, __VN_LclMap *texture, VN_RGBAI colour);

// The same for its solid texture at a point. Bends the normal, which may be null
void VN_renderTxt3d(__VN_Material *material, VN_Vector point, VN_Vector *normal);
