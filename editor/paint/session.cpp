// Starts and ends a session of the paint tool

#include "editor/paint/session.h"

#include <optional>
#include <vector>

#include "core/database/elemdict.h"
#include "core/dialog/dialog.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/temporary_value.h"
#include "dialogs/texture_paint.h"
#include "editor/paint/clips.h"
#include "editor/paint/dialog.h"
#include "editor/paint/model_view.h"
#include "editor/system/emergency.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/colour_fields.h"
#include "platform/gl/no_input.h"

vn_PaintSession *vn_paintSession = nullptr;

namespace
{
// Saves the model's current texture and material and the materials' shading, which the tool changes while it works.
class LookBackup
{
  public:
    explicit LookBackup(__VN_Model *painted) : model(painted)
    {
        if (!model)
            return;
        texture = model->gTxt;
        material = model->curMtrl;
        for (int i = 0; i < model->nbMtrl; ++i)
            materials.push_back(
                {model->mtrl[i], model->mtrl[i]->lastTexture2D, model->mtrl[i]->shadingModel});
    }

    void restore() const
    {
        if (!model)
            return;
        for (const Material &one : materials) {
            one.material->lastTexture2D = one.texture;
            one.material->shadingModel = one.shading;
        }
        model->gTxt = texture;
        vn_modelMakeMaterialCurrent(model, material);
    }

    // Marks what has changed for the next save of the scene.
    void markChanges() const
    {
        if (!model)
            return;
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY | VN_CHANGED_TEXTURES);
        for (const Material &one : materials)
            if (one.material->shadingModel != one.shading)
                VN_materialSetDirty(one.material, VN_CHANGED_MATERIALS);
    }

  private:
    struct Material {
        __VN_Material *material;
        __VN_LclMap *texture;
        int16_t shading;
    };
    __VN_Model *const model;
    __VN_LclMap *texture = nullptr;
    int material = 0;
    std::vector<Material> materials;
};
} // namespace

// Returns the clip of the texture or, without one, that of the model's current texture. If there is none, the dummy.
static vn_PaintClip *firstClip(__VN_Elem *element, __VN_LclMap *texture)
{
    vn_PaintClip *const dummy = vn_paintClipDummy();
    vn_PaintClip *clip = element   ? vn_paintClipsFromModel(element)
                         : texture ? vn_paintClipFromTexture(texture)
                                   : nullptr;
    if (vn_PaintClip *const own = vn_paintClipWith(texture))
        clip = own;
    return clip ? clip : dummy;
}

static void discardChanges(__VN_Elem *element, const LookBackup &looks)
{
    if (element)
        vn_paintMappingRestore(element);
    looks.restore();
    vn_paintClipCropsRestore();
}

bool vn_paintDialog(__VN_Elem *element, __VN_LclMap *texture)
{
    const vn_UseRgbMode inRgb;
    __VN_Dialog *dialog = vn_paintSession ? nullptr : VN_dialogOpen(dialogs::texture_paint::DIALOG);
    if (!dialog)
        return false;

    vn_PaintSession session;
    vn_paintSession = &session;
    session.dialog = dialog;
    session.element = element;
    session.model = vn_modelOf(element);
    if (session.model) // its polygons and vertices can be painted, too
        VN_modelSaveHistoryGeometry(element->grafNode, VN_GEOTARGET_GEOMETRY);
    vn_paintTempMaterialMake();
    const LookBackup looks(session.model);
    std::optional<TemporaryValue<int32_t>> scope(VN_globalTextures); // changes with the current clip
    session.clip = firstClip(element, texture);
    if (element)
        vn_paintMappingSnapshot(element);
    session.paintsVertices =
        session.model && session.model->type == VN_MODELTYPE_MESH && session.clip->isDummy;

    bool isSaved = false;
    try {
        isSaved = vn_paintDialogRun();
    } catch (const gl::NoInput &) {
        // No further input can come. The scene doesn't have the painted pictures yet, so they are saved here.
        if (const VN_CrashFunction save = VN_emergencySaveFunc())
            save();
    }
    if (session.previewsVertices)
        vn_paintVertexPreviewOff();
    if (isSaved)
        looks.markChanges();
    else
        discardChanges(element, looks);
    scope.reset();
    vn_paintTempMaterialEnd(isSaved);
    vn_paintMappingSnapshotFree();
    vn_3Drelease();
    VN_dialogClose(dialog);
    if (session.model)
        vn_mdlTxtSetDirtyHW(session.model, VN_WITH_SUBTREE);
    vn_paintSession = nullptr;
    return isSaved;
}
