// Scales, rotates and translates the current 2D texture of each selected model: on the surface or, with VN_shwSup, by
// moving the support from which it is projected.

#include <algorithm>
#include <stdlib.h>
#include <vector>

#include "core/database/settings.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_seam.h"
#include "core/model/graflist.h"
#include "core/model/model_types.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"
#include "editor/matter/current_texture.h"
#include "editor/model/transform/objects.h"
#include "editor/model/transform/step.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"

// A texture on the surface is scaled about its centre.
static void scale(const ObjectTransform &pass, __VN_LclMap *texture)
{
    // The centre is taken before the scale changes, for use in the surface case. With uOffset 0.2
    // and uScale 0.4, u is 0.4; if uScale grows to 0.6, the offset becomes 0.4 - 0.3 = 0.1 and the
    // centre stays where it was.
    const float u = texture->uScale / 2 + texture->uOffset, v = texture->vScale / 2 + texture->vOffset;
    if (VN_shwSup) {
        const VN_Vector size = pass.changed(texture->scal, pass.valueFrom(texture->scal));
        // No side of the support gets shorter than 1, so a zero or negative size ends up as 1.
        texture->scal = {std::max(size.x, 1.0f), std::max(size.y, 1.0f), std::max(size.z, 1.0f)};
    } else {
        // On the surface there are just two scales: the 1 fills the third component, and size.z is
        // dropped.
        const VN_Vector present = {texture->uScale, texture->vScale, 1};
        const VN_Vector size = pass.changed(present, pass.valueFrom(present));
        texture->uScale = size.x;
        texture->vScale = size.y;
        // The new scale has to be stored by now, because the offsets below read uScale and vScale
        // back from the texture.
        VN_txt2dSetScale(texture);
        texture->uOffset = u - texture->uScale / 2;
        texture->vOffset = v - texture->vScale / 2;
    }
    // The seam of a cylindrical or spherical projection depends on the scale, so the texture's picture is updated.
    if ((texture->method == VN_T2D_CYLINDRICAL || texture->method == VN_T2D_SPHERICAL) && !vn_endsAtSeam)
        texture->glUpdate |= VN_UPDATE_PICTURE | VN_UPDATE_DEFINITION;
    VN_displayTxtScal(texture);
    VN_displayTxtTrans(texture);
}

// The mouse moves textures at a fifth of the speed of objects.
static void move(const ObjectTransform &pass, __VN_LclMap *texture)
{
    const VN_Vector present = VN_shwSup ? texture->trans : VN_Vector{texture->uOffset, texture->vOffset, 0};
    const VN_Vector value = pass.valueFrom(present);
    // An absolute or typed value is the new position itself. Otherwise it is an amount to add: a
    // value of 5 moves the texture by 1.
    const VN_Vector position = pass.absolute || pass.typed ? value : present + 0.2f * value;
    if (VN_shwSup) {
        texture->trans = position;
        vn_adjustTxtSupportCoords(texture);
    } else {
        texture->uOffset = position.x;
        texture->vOffset = position.y;
    }
    VN_displayTxtTrans(texture);
}

static bool isFlat(const __VN_LclMap *texture)
{
    return texture->method == VN_T2D_XY || texture->method == VN_T2D_XZ || texture->method == VN_T2D_YZ;
}

// pass is this function's own copy. The step below captures it by reference, and pass.first is
// read again after the passes.
static void transformTextures(ObjectTransform pass)
{
    const VN_GrafList *list = pass.view && pass.view->camera ? vn_viewGrafList(pass.view) : nullptr;
    if (!list || vn_transformInSchematic(pass.view, pass.kind == TRANSLATION))
        return;

    // Several models can have the same current texture, so each texture is listed once. Listed
    // twice, it would be changed twice per step: doubling its size would make it four times as
    // large.
    std::vector<__VN_LclMap *> textures;
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_isChosen(node) ? vn_modelOf(node) : nullptr)
            if (__VN_LclMap *texture = VN_modelGetCurrentTexture(model);
                texture && std::find(textures.begin(), textures.end(), texture) == textures.end())
                textures.push_back(texture);
    if (textures.empty())
        return;

    // A texture on a surface has no depth, so the pointer's motion is used as a plain amount.
    const TemporaryValue input(VN_glbManip.inputKind);
    if (VN_glbManip.inputKind == VN_INPUT_DRAG)
        VN_glbManip.inputKind = VN_INPUT_MOUSE;
    vn_runPasses(
        pass, [] {},
        [&] {
            for (__VN_LclMap *texture : textures) {
                if (pass.kind == SCALING) {
                    scale(pass, texture);
                } else if (pass.kind == TRANSLATION) {
                    move(pass, texture);
                } else {
                    // The rotation is one field for both the surface and the support, so VN_shwSup
                    // plays no part here.
                    texture->rot = pass.changed(texture->rot, pass.valueFrom(texture->rot));
                    VN_displayTxtRot(texture);
                }
                VN_texture2DSetDirty(texture);
            }
            // Called after the loop, so one refresh serves all textures of a step.
            vn_refreshForStep(/*flags=*/0);
        });
    if (pass.first)
        return;
    // One flat picture among the textures is enough for this message, even if others did move.
    // Scaling, rotating and moving on the surface don't lead to it.
    if (pass.kind == TRANSLATION && VN_shwSup && std::ranges::any_of(textures, isFlat))
        VN_displayStatusMessage("Flat pictures only move while \"Show Support\" is off.");
}

void VN_txtScal(__VN_Grafport *view, int group, const VN_Vector *typed, char op)
{
    // The three commands differ only in their kind; members not named here keep their default
    // values.
    transformTextures({.view = view, .kind = SCALING, .group = group, .centre = 0, .typed = typed, .op = op});
}

void VN_txtRot(__VN_Grafport *view, int group, const VN_Vector *typed, char op)
{
    transformTextures(
        {.view = view, .kind = ROTATION, .group = group, .centre = 0, .typed = typed, .op = op});
}

void VN_txtTrans(__VN_Grafport *view, int group, const VN_Vector *typed, char op)
{
    transformTextures(
        {.view = view, .kind = TRANSLATION, .group = group, .centre = 0, .typed = typed, .op = op});
}
