// The user picks a model, and what is selected gets its material or its textures.

#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/editor_calls.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/model/graflist.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/told.h"
#include "editor/matter/copy_picked.h"
#include "editor/matter/pick_command.h"
#include "editor/ui/event.h"
#include "editor/view/pick.h"

static void warn(const char *text)
{
    VN_statusDisplayMessage(text, VN_SEVERITY_WARNING);
}

// ---- Materials ----

static void copyMaterial(__VN_Model *source, __VN_Model *target)
{
    __VN_Material *material = vn_modelCurrentMaterial(source), *own = vn_modelCurrentMaterial(target);
    if (own == material) {
        warn("Cannot copy material to itself");
        return;
    }
    if (own) {
        vn_elementSaveHistoryName(VN_edGetElemFromMaterial(own, nullptr), VN_cid.id[VN_CHAP_MATERIALS]);
        VN_deleteMaterialShaders(own);
        VN_materialTransfer(material, own, 1);
        VN_connectMaterialShaders(own);
        VN_materialSetDirty(own, VN_CHANGED_MATERIALS);
        vn_printMessage(VN_SEVERITY_STATUS, " Replacing %smaterial '%s'.", target->curMtrl ? "" : "global ",
                        own->name);
    } else {
        const bool isFirst = !target->nbMtrl;
        __VN_Material *copy = vn_materialCopyInScene(material);
        if (!copy || !VN_materialAssociate(target, copy, 1, 0, VN_T2D_UV))
            return;
        vn_printMessage(VN_SEVERITY_STATUS, " New %smaterial '%s'.", isFirst ? "global " : "", copy->name);
    }
    vn_modelMarkChanged(target, VN_CHANGED_MATERIALS);
    VN_modelLoadFcurveMaterial(target, source);
}

void vn_mtrCopyMaterialPick(VN_Event *event)
{
    __VN_GrafNode *picked = VN_gLSelect(static_cast<__VN_Grafport *>(event->data));
    if (!picked)
        return;
    const std::vector<__VN_Model *> models = vn_selectedForLooks();
    __VN_Model *source = vn_grafnodeModel(picked);
    if (!source || !vn_modelCurrentMaterial(source)) {
        warn(source ? " This model has no material." : "A model must be selected.");
        return;
    }

    vn_flashNodes({picked});
    for (__VN_Model *model : models)
        if (model != source)
            copyMaterial(source, model);
    vn_checkScene();
    VN_cleanUpTriangle(1);
    vn_refreshAll();
}

// ---- Textures ----

static bool hasTextures(const __VN_Model *model)
{
    const __VN_Material *material = vn_modelCurrentMaterial(model);
    return model->txt || model->txt3D || (material && (material->texture2D || material->texture3D));
}

// Calls give(source, target) for each selected model, once the user has picked the source.
template <class Give>
static void fromPicked(const Give &give)
{
    const std::vector<__VN_Model *> models = vn_selectedForLooks();
    if (models.empty()) {
        warn(" None of the selected objects are valid models.");
        return;
    }

    VN_statusDisplayMessage("Select the source object.", VN_SEVERITY_MODE);
    VN_statusDisplayMouse("Pick", "Pick", "Pick");
    VN_Event *event = VN_getEvent();
    while (event && event->type == VN_EVENT_NONE)
        event = VN_getEvent();
    __VN_GrafNode *picked = event && event->type == VN_EVENT_VIEW
                                ? VN_gLSelect(static_cast<__VN_Grafport *>(event->data))
                                : nullptr;
    if (__VN_Model *source = picked ? vn_grafnodeModel(picked) : nullptr) {
        if (!hasTextures(source)) {
            warn(" No textures to copy.");
            return;
        }
        vn_flashNodes({picked});
        for (__VN_Model *model : models)
            if (model != source)
                give(source, model);
        vn_checkScene();
        VN_cleanUpTriangle(1);
    } else if (event && event->type == VN_EVENT_VIEW) {
        vn_statusNothingPicked("model");
    } else if (event) {
        VN_gotcha = 1; // another command: the module goes on with it
    }
    vn_refreshAll();
    VN_displayStatus("");
}

void vn_txtCopyFromSource()
{
    fromPicked([](__VN_Model *source, __VN_Model *target) { VN_txtCopyFromSetup(source, target, 1, 1); });
}

void vn_txtAddFromSource()
{
    fromPicked([](__VN_Model *source, __VN_Model *target) { vn_modelAddTextures(source, target); });
}
