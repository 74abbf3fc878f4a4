// The texture that the user works on, and what the control panel shows of it

#include <algorithm>
#include <cmath>

#include "core/graphic/graflist.h"
#include "core/matter/material.h"
#include "core/matter/sight.h"
#include "core/matter/texture2d.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/settings.h"
#include "core/ui/canvas.h"
#include "core/ui/status.h"

// Finds the texture that the user works on, shows its values in the control panel and limits how
// far its support can move. VN_globalTextures decides between the model's gTxt and the
// lastTexture2D of its current material, and either may be null. VN_currentCurrentMap starts from
// the last selected element, reports the texture it finds and then refreshes the panel through the
// display functions.
__VN_LclMap *VN_modelGetCurrentTexture(__VN_Model *model)
{
    if (VN_globalTextures)
        return model->gTxt;
    const __VN_Material *material = vn_modelCurrentMaterial(model);
    return material ? material->lastTexture2D : nullptr;
}

// ---- The control panel ----

// Of the support while it is shown, else of the picture on it

void VN_displayTxtScal(__VN_LclMap *texture)
{
    vn_showInPanel(VN_CELL_SCALE_X,
                   VN_shwSup ? texture->scal : VN_Vector{texture->uScale, texture->vScale, 0});
}

// The angles are stored in radians, so 1.5708 is shown as 90. Unlike scale and translation, they
// don't depend on VN_shwSup.
void VN_displayTxtRot(__VN_LclMap *texture)
{
    constexpr float DEGREES = 57.29577951f;
    vn_showInPanel(VN_CELL_ROTATE_X,
                   {texture->rot.x * DEGREES, texture->rot.y * DEGREES, texture->rot.z * DEGREES});
}

void VN_displayTxtTrans(__VN_LclMap *texture)
{
    vn_showInPanel(VN_CELL_TRANSLATE_X,
                   VN_shwSup ? texture->trans : VN_Vector{texture->uOffset, texture->vOffset, 0});
}

// The picture's middle stays on the support.
void vn_adjustTxtSupportCoords(__VN_LclMap *texture)
{
    VN_Vector &trans = texture->trans;
    const auto limit = [](float value) { return std::clamp(value, -1.0f, 1.0f); };
    if (texture->method == VN_T2D_XY || texture->method == VN_T2D_XZ || texture->method == VN_T2D_YZ) {
        trans = {limit(trans.x), limit(trans.y), limit(trans.z)};
    } else if (texture->method == VN_T2D_CYLINDRICAL) {
        // The divisor is at least 1, so a point inside the circle stays where it is and there is
        // no division by zero. The point (3, 2, 4) is 5 away from the axis and becomes (0.6, 1,
        // 0.8).
        const float away = std::max(std::hypot(trans.x, trans.z), 1.0f);
        trans = {trans.x / away, limit(trans.y), trans.z / away};
    } else if (texture->method == VN_T2D_SPHERICAL) {
        const float away = std::max(std::hypot(trans.x, trans.y, trans.z), 1.0f);
        trans = {trans.x / away, trans.y / away, trans.z / away};
    }
}

// ---- Telling which it is ----

void VN_currentCurrentMap(int transform, int verbose)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list || !list->lastSelected || !vn_graftypeIsModel(list->lastSelected->type))
        return;

    auto *model = static_cast<__VN_Model *>(list->lastSelected->data);
    const __VN_Material *material = vn_modelCurrentMaterial(model);
    // The order of the cases matters: a missing material is caught first, so the third case can
    // read its texture2D. With global textures a missing material is no obstacle.
    const char *missing = !VN_globalTextures && !material              ? " Selected model has no material."
                          : VN_globalTextures && !model->txt           ? " No model texture."
                          : !VN_globalTextures && !material->texture2D ? " No material texture."
                                                                       : nullptr;
    // Leaves the panel untouched, even if transform is set.
    if (missing) {
        if (verbose)
            VN_statusDisplayMessage(missing, VN_SEVERITY_WARNING);
        return;
    }

    __VN_LclMap *texture = VN_modelGetCurrentTexture(model);
    vn_printMessage(VN_SEVERITY_STATUS, " %s texture '%s' is current.",
                    VN_globalTextures ? "Model" : "Material",
                    texture && texture->name ? texture->name : "NO_NAME");
    // A chain can exist without a current texture; then there is nothing to show and the counter
    // is reset.
    if (transform && texture) {
        VN_displayTxtScal(texture);
        VN_displayTxtTrans(texture);
    } else if (transform) {
        VN_resetCounter();
    }
}
