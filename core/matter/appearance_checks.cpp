// Checks of new values for materials and textures. 0: accepted, but perhaps limited to the valid range; else refused

#include <string.h>

#include <algorithm>
#include <array>
#include <string_view>
#include <tuple>

#include "core/matter/material.h"
#include "core/matter/picture_path.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/texture_seam.h"
#include "core/picture/picture.h"

// Functions that need the size of the picture can also return other failure codes, which they pass
// on from reading it. Callers should therefore compare with 0, not with REFUSED.
enum : int { ACCEPTED = 0, REFUSED = 4 };

// --- materials

int VN_validMaterialBlurWidth(__VN_Material *material, float width)
{
    // With 0 as the first argument, std::max also turns NaN into 0, because the comparison with
    // NaN is false. Swapping the arguments would let NaN through.
    material->blurWidth = std::max(0.0f, width);
    return ACCEPTED;
}

int VN_validMaterialBlurDecay(__VN_Material *material, float decay)
{
    material->blurDecay = std::max(0.0f, decay);
    return ACCEPTED;
}

// --- 2D textures

static int markChanged(__VN_LclMap *texture)
{
    VN_texture2DSetDirty(texture);
    return ACCEPTED;
}

// The display must read the picture again, too.
static int markPictureChanged(__VN_LclMap *texture)
{
    VN_texture2DSetDirty(texture);
    texture->glUpdate = VN_UPDATE_ALL;
    return ACCEPTED;
}

static bool isReflection(int method)
{
    return method == VN_T2D_TRACED_REFLECTION || method == VN_T2D_REFLECTION;
}

int VN_validTxt2dMethod(__VN_LclMap *texture, int method)
{
    // The range test relies on the methods being numbered without a break from VN_T2D_XY to
    // VN_T2D_REFLECTION.
    if (method < VN_T2D_XY || method > VN_T2D_REFLECTION)
        return REFUSED;

    // A shader is written either for reflection maps or for other textures
    if (texture->shader && isReflection(method) != isReflection(texture->method))
        return REFUSED;

    texture->method = int16_t(method);
    // A reflection map starts with no influence on any of these properties. Going back to another
    // method does not restore the former amounts.
    if (isReflection(method))
        texture->ambient = texture->diffuse = texture->specular = texture->reflection =
            texture->transparency = texture->spareAmount = texture->roughness = 0;

    // The effects and the wrap are updated last, when the new method and amounts are in place.
    markPictureChanged(texture);
    VN_updTxt2dEffects(texture);
    VN_txt2dSetWrap(/*model=*/nullptr, texture);
    return ACCEPTED;
}

int VN_validTxt2dURepeat(__VN_LclMap *texture, int count)
{
    // The limit must come before the cast: 40000 becomes 32767, whereas the cast alone would give
    // a negative count.
    texture->uRepeat = int16_t(std::clamp(count, 1, INT16_MAX));
    return markPictureChanged(texture);
}

int VN_validTxt2dVRepeat(__VN_LclMap *texture, int count)
{
    texture->vRepeat = int16_t(std::clamp(count, 1, INT16_MAX));
    return markPictureChanged(texture);
}

// `field` points to the value to set, which should belong to the same texture, since that is the
// one marked as changed. Values below 1 become 1.
int VN_validTxt2dWindowScal(__VN_LclMap *texture, float *field, float value)
{
    *field = std::max(1.0f, value);
    return markChanged(texture);
}

int VN_validTxt2dWindowTrans(__VN_LclMap *texture, float *field, float value)
{
    *field = std::clamp(value, -1.0f, 1.0f);
    return markChanged(texture);
}

// Limits a range to the picture, with at least two pixels if the picture has as many.
static void fitCrop(int16_t bounds[2], int last)
{
    // With last = 99, {120, -5} is limited to {99, 0} and then swapped to {0, 99}. An empty range
    // grows by a pixel: {40, 40} becomes {40, 41}, but {99, 99} becomes {98, 99}, as there is no
    // pixel after the last. A picture of one pixel keeps {0, 0}.
    for (int i = 0; i < 2; ++i)
        bounds[i] = int16_t(std::clamp<int>(bounds[i], 0, last));
    if (bounds[1] < bounds[0])
        std::swap(bounds[0], bounds[1]);
    if (bounds[0] < bounds[1] || last == 0)
        return;

    if (bounds[1] == last)
        --bounds[0];
    else
        ++bounds[1];
}

// `fileName` has the picture of a sequence at the current frame. The repeats are compared too, since the drawing
// layer stores a picture with its repeats, and with a border unless the picture closes.
bool vn_textureShowsSame(const __VN_LclMap *a, const __VN_LclMap *b)
{
    // The tuple holds all that must agree. A missing name equals an empty one. The crop arrays are
    // copied with to_array, since a plain array would enter the tuple as a pointer and the
    // comparison would be of addresses. Switches are reduced to true or false, so 1 and 2 count as
    // the same.
    const auto picture = [](const __VN_LclMap *texture) {
        const auto text = [](const char *name) { return std::string_view(name ? name : ""); };
        return std::tuple(text(texture->picName), text(texture->fileName), texture->anim, texture->cropOn,
                          std::to_array(texture->cropU), std::to_array(texture->cropV), texture->glFlagA,
                          texture->glFlagB, texture->uRepeat, texture->vRepeat, texture->uvSwap != 0,
                          texture->uAlternate != 0, texture->vAlternate != 0, vn_textureCloses(*texture));
    };
    return picture(a) == picture(b);
}

int vn_txt2dPictureSize(const __VN_LclMap *texture, int *width, int *height)
{
    // For a sequence, the size is that of the picture at the current frame; the general name
    // serves only if there is none. Without a picture, width and height are not set, so they may
    // be used only after a result of 0.
    const char *name = texture->fileName ? texture->fileName : texture->picName;
    const bool hasPicture = name && strcmp(name, vn_noPicture) != 0;
    return hasPicture ? VN_pictureGetDimensions(vn_picturePath(name).c_str(), width, height) : REFUSED;
}

void vn_txt2dResetCropIfOff(__VN_LclMap *texture)
{
    int width, height;
    // A range that is in use is left alone, and so is any range when the size of the picture is
    // unknown.
    if (texture->cropOn || vn_txt2dPictureSize(texture, &width, &height) != 0)
        return;
    texture->cropU[0] = texture->cropV[0] = 0;
    // The bounds are the first and last pixel, both included: a picture of 640 by 480 gets 0 to
    // 639 and 0 to 479.
    texture->cropU[1] = int16_t(std::min(width - 1, INT16_MAX));
    texture->cropV[1] = int16_t(std::min(height - 1, INT16_MAX));
}

static int updateCropSwitch(__VN_LclMap *texture, int width, int height)
{
    // The switch follows from the bounds: it is off only if both directions cover the whole
    // picture. Both are tested after a change to either, since the other one may still be cropped.
    texture->cropOn = texture->cropU[0] > 0 || texture->cropU[1] != width - 1 || texture->cropV[0] > 0 ||
                      texture->cropV[1] != height - 1;
    return markPictureChanged(texture);
}

int VN_validTxt2dCropU(__VN_LclMap *texture)
{
    int width, height;
    if (const int failure = vn_txt2dPictureSize(texture, &width, &height))
        return failure;

    // The caller has already stored the new bounds in the texture; here they are only brought into
    // range and order.
    fitCrop(texture->cropU, width - 1);
    return updateCropSwitch(texture, width, height);
}

int VN_validTxt2dCropV(__VN_LclMap *texture, int value, int which)
{
    int width, height;
    if (const int failure = vn_txt2dPictureSize(texture, &width, &height))
        return failure;

    // `value` counts from the opposite edge: with a height of 480, 0 is stored as 479 and 479 as
    // 0. This mirroring can reverse the two bounds, and fitCrop then swaps them, so the value may
    // end up in the other entry.
    texture->cropV[which != 0] = int16_t(std::clamp(height - 1 - value, 0, height - 1));
    fitCrop(texture->cropV, height - 1);
    return updateCropSwitch(texture, width, height);
}

// --- 3D textures

int VN_validTxt3dNbIter(__VN_Texture3D *texture, int count)
{
    texture->nbIter = std::clamp(count, 1, 8);
    return ACCEPTED;
}

// If the lower limit lies above the upper one, the lower one wins.
static int setBetween(float low, float value, float high, float *field)
{
    *field = std::max(low, std::min(high, value));
    return ACCEPTED;
}

int VN_validTxt3dFct1(__VN_Texture3D *texture, float position)
{
    // The three positions keep the order 0, fct1, fct2, fct3, 1, each limited by its present
    // neighbours. With fct2 at 0.4, a request for 0.7 gives 0.4; to go further, fct2 must be
    // raised first.
    return setBetween(0, position, texture->fct2, &texture->fct1);
}

int VN_validTxt3dFct2(__VN_Texture3D *texture, float position)
{
    return setBetween(texture->fct1, position, texture->fct3, &texture->fct2);
}

int VN_validTxt3dFct3(__VN_Texture3D *texture, float position)
{
    return setBetween(texture->fct2, position, 1, &texture->fct3);
}
