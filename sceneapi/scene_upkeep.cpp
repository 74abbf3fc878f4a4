// Merges duplicate pictures and materials of a scene, and sets the method by which its hierarchies scale

#include <limits.h>

#include <algorithm>
#include <bit>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/settings.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/transform.h"
#include "core/system/scaling_method.h"
#include "sceneapi/accessor.h"
#include "sceneapi/types.h"

// ---- Duplicate pictures and materials

// The bytes that the drawing layer needs for a picture: its sides are rounded to powers of two, and a pixel has four
// bytes
static int64_t pictureMemory(int width, int height)
{
    // bit_floor rounds down, so 300 by 200 counts as 256 by 128, which is 131072 bytes. A negative
    // side becomes 0 and makes the whole product 0. The factors are widened first so that large
    // pictures don't overflow an int.
    return 4 * int64_t(std::bit_floor(unsigned(std::max(width, 0)))) *
           int64_t(std::bit_floor(unsigned(std::max(height, 0))));
}

// Gives textures that show the same picture one common glTexId; no element is removed. The scene
// is only verified and not made current, as its dictionary is reached directly through its index.
int QLN_sceneOptimizeTexture2D(const QLN_Scene *scene, int *pictures, int *merged, int *memory)
{
    if (const int status = qln_refuseNull(
            "QLN_sceneOptimizeTexture2D():",
            {{scene, "scn:"}, {pictures, "tot_pics:"}, {merged, "merged_pics:"}, {memory, "tot_mem:"}}))
        return status;
    if (const int status = qln_sceneVerify(scene))
        return status;

    const VN_ElemList &chapter =
        VN_elemDicts[scene->dictIndex]->chapters[scene->chapIds.id[VN_CHAP_TEXTURES2D]];
    std::vector<const __VN_LclMap *> shown; // the first texture of each picture
    // Summed in 64 bits and cut off at INT_MAX when it is handed out, so a huge total doesn't turn
    // negative.
    int64_t bytes = 0;
    for (const __VN_Elem *elem : vn_liveElements(chapter)) {
        __VN_LclMap *texture = vn_texture2DOf(elem);
        if (!texture)
            continue;

        // Compares with one texture per distinct picture, not with each texture seen so far.
        const auto same = std::find_if(shown.begin(), shown.end(), [=](const __VN_LclMap *first) {
            return vn_textureShowsSame(first, texture);
        });
        if (same != shown.end()) {
            texture->glTexId = (*same)->glTexId;
            continue;
        }
        int width, height;
        if (vn_txt2dPictureSize(texture, &width, &height))
            return VN_error(QLN_ERR_PICTURE, "Invalid Pic name");
        // The first texture of a picture lends its element index as the id. Indices differ within
        // the chapter, so different pictures never share an id.
        texture->glTexId = elem->index;
        shown.push_back(texture);
        // Counted only for the first texture, since the later ones share its memory. The results
        // are written after the loop, so the caller's variables stay untouched if a picture can't
        // be read.
        bytes += pictureMemory(width, height);
    }

    *pictures = int(shown.size());
    *merged = chapter.nbElems - *pictures;
    *memory = int(std::min<int64_t>(bytes, INT_MAX));
    return 0;
}

int QLN_sceneOptimizeMaterials(const QLN_Scene *scene, int *merged)
{
    if (const int status =
            qln_refuseNull("QLN_sceneOptimizeMaterials():", {{scene, "scn:"}, {merged, "merged_mats:"}}))
        return status;

    // Considers the scene's materials whether they are selected or not.
    return qln_inScene(scene, [=] {
        *merged = VN_materialOptimize(VN_elemDicts[scene->dictIndex], /*selectedOnly=*/0);
        return 0;
    });
}

// ---- How hierarchies scale

int QLN_sceneGetScalingType(const QLN_Scene *scene, int *method)
{
    if (const int status =
            qln_refuseNull("QLN_sceneGetScalingType(): ", {{scene, "scene:"}, {method, "scl:"}}))
        return status;

    // The method is part of the global manipulation settings, which belong to the current scene,
    // hence the switch before reading.
    return qln_inScene(scene, [=] {
        *method = VN_glbManip.scalingMethod;
        return 0;
    });
}

int QLN_sceneSetScalingType(const QLN_Scene *scene, int method)
{
    if (const int status = qln_refuseNull("QLN_sceneSetScalingType(): ", {{scene, "scene:"}}))
        return status;
    // Other values are refused before the scene is switched, so a bad method changes nothing.
    if (method != VN_SCALING_DEFAULT && method != VN_SCALING_CLASSICAL)
        return VN_error(VN_ERR_INTERNAL, "build/scene", __LINE__);

    return qln_inScene(scene, [=] {
        VN_glbManip.scalingMethod = method;
        // Takes no argument, so the new method must already be in the global settings when it
        // runs.
        VN_updateScalingMethod();
        return 0;
    });
}
