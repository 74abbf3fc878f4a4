// The part of its picture that a texture shows

#include <algorithm>
#include <string>

#include "core/dialog/dialog.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "dialogs/texture_paint.h"
#include "editor/paint/clips.h"
#include "editor/paint/picture_view.h"
#include "editor/ui/keymode.h"

using enum dialogs::texture_paint::Item;

// The crop of a texture counts rows from the top, the picture from the bottom.
vn_PaintArea vn_paintCroppedArea(const vn_PaintClip &clip)
{
    const vn_PaintArea pictureArea = clip.picture.area();
    const __VN_LclMap *texture = clip.texture;
    if (!texture || !texture->cropOn)
        return pictureArea;
    // Turns the rows over, which also swaps the two bounds. In a picture 100 pixels high, cropV of
    // 10 and 29 gives y0 = 99 - 29 = 70 and y1 = 99 - 10 = 89.
    const vn_PaintArea cropped = vn_PaintArea{texture->cropU[0], pictureArea.y1 - texture->cropV[1],
                                              texture->cropU[1], pictureArea.y1 - texture->cropV[0]}
                                     .within(pictureArea);
    // A crop with nothing of the picture in it counts as no crop, so callers get the whole picture
    // rather than an empty area.
    return cropped.isEmpty() ? pictureArea : cropped;
}

// The reverse of vn_paintCroppedArea. A crop of the full size turns cropping off, but its bounds
// are still written.
void vn_paintCropTexture(__VN_LclMap *texture, const vn_PaintArea &crop, int width, int height)
{
    texture->cropOn = crop != vn_PaintArea{0, 0, width - 1, height - 1};
    texture->cropU[0] = int16_t(crop.x0);
    texture->cropU[1] = int16_t(crop.x1);
    // The upper bound y1 becomes the first row from the top: for a height of 100, y from 70 to 89
    // is stored as 10 and 29.
    texture->cropV[0] = int16_t(height - 1 - crop.y1);
    texture->cropV[1] = int16_t(height - 1 - crop.y0);
    VN_texture2DSetDirty(texture);
}

// Does nothing for a clip without a texture, which has nowhere to store a crop.
void vn_paintClipCrop(const vn_PaintClip &clip, const vn_PaintArea &crop)
{
    if (clip.texture)
        vn_paintCropTexture(clip.texture, crop, clip.picture.width, clip.picture.height);
}

// Copies the texture's own values, with rows still counted from the top, so that vn_paintCropSet
// can put them back exactly.
vn_PaintCrop vn_paintCropOf(const __VN_LclMap &texture)
{
    return {texture.cropOn, {texture.cropU[0], texture.cropU[1]}, {texture.cropV[0], texture.cropV[1]}};
}

// Does not mark the texture as dirty; vn_paintClipCropsRestore does that after the call.
void vn_paintCropSet(__VN_LclMap *texture, const vn_PaintCrop &crop)
{
    texture->cropOn = crop.isOn;
    std::copy_n(crop.u, 2, texture->cropU);
    std::copy_n(crop.v, 2, texture->cropV);
}

// Gives each texture the crop held in its clip's formerCrop; clips without a texture are passed
// over.
void vn_paintClipCropsRestore()
{
    for (vn_PaintClip &clip : vn_paintSession->clips)
        if (__VN_LclMap *texture = clip.texture) {
            vn_paintCropSet(texture, clip.formerCrop);
            VN_texture2DSetDirty(texture);
        }
}

// ---- Information on the clip

void vn_paintMapInfo()
{
    // Indexed by the texture's method, so the order must match the VN_T2D constants.
    static constexpr const char *methods[] = {"",
                                              "XY",
                                              "XZ",
                                              "YZ",
                                              "UV",
                                              "Cylindrical",
                                              "Spherical",
                                              "Raytraced refl. map",
                                              "Non-raytraced refl. map"};
    const vn_PaintSession &session = *vn_paintSession;
    // A dummy clip is treated like none and is shown as 0 by 0 pixels.
    const vn_PaintClip *clip = session.clip && !session.clip->isDummy ? session.clip : nullptr;
    const int width = clip ? clip->picture.width : 0, height = clip ? clip->picture.height : 0;
    const VN_Irect view = vn_paintViewArea();
    // The view's bounds are inclusive, hence + 1: a width of 200 at zoom 2 just fits a view from 0
    // to 399. The hint about moving is left out if everything fits.
    const bool isWhole = width * vn_paintView.zoom <= view.xmax - view.xmin + 1 &&
                         height * vn_paintView.zoom <= view.ymax - view.ymin + 1;
    const std::string size = "(" + std::to_string(width) + " by " + std::to_string(height) + " pixels",
                      keys = VN_getSupraKeyDescription(VN_KEYMODE_ZOOM, /*sequence=*/0);
    VN_setItemTitle(session.dialog, SIZE,
                    (size + (isWhole ? ")" : ", " + keys + " + drag moves it)")).c_str());
    const __VN_LclMap *texture = clip ? clip->texture : nullptr;
    // Guards the array access below; a method outside this range gets the same name as a clip
    // without a texture.
    const bool isKnown = texture && texture->method >= VN_T2D_XY && texture->method <= VN_T2D_REFLECTION;
    const std::string method = std::string("Map: ") + (isKnown ? methods[texture->method] : "User Clip");
    VN_setItemTitle(session.dialog, MAPPING, method.c_str());
}
