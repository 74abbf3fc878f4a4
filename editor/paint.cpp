// Opens the texture paint tool for texture editors and modules

#include "editor/paint.h"

#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/status.h"
#include "editor/paint/clips.h"
#include "editor/paint/dialog.h"
#include "editor/view/refresh.h"

namespace
{
// While an object of this class exists, the texture on the model shows the edited one.
class ShowEditedTexture
{
  public:
    ShowEditedTexture(__VN_LclMap *texture, const __VN_LclMap &edited)
        : shown(texture), former(VN_textureCopy(texture))
    {
        show(edited);
    }
    ~ShowEditedTexture()
    {
        show(*former);
        VN_txt2dDispose(/*model=*/nullptr, &former);
    }
    ShowEditedTexture(const ShowEditedTexture &) = delete;

    __VN_LclMap *const shown;

  private:
    void show(const __VN_LclMap &other) const
    {
        vn_paintTextureFollow(shown, other);
        VN_setFileName(shown, VN_frameCurrent);
        VN_texture2DSetDirty(shown);
    }
    __VN_LclMap *former;
};

// While an object of this class exists, the model has a copy of a new texture.
class ShowNewTexture
{
  public:
    ShowNewTexture(__VN_Model *owner, __VN_LclMap *texture, bool isGlobal)
        : shown(VN_textureCopy(texture)), model(owner),
          material(isGlobal ? nullptr : vn_modelCurrentMaterial(owner))
    {
        shown->glTexId = -1;
        formerCurrent = current();
        if (material)
            vn_textureLink(&material->texture2D, &material->lastTexture2D, &material->nbTexture2D, shown);
        else
            vn_textureLink(&model->txt, &model->gTxt, &model->nbTxt, shown);
        VN_graflistAddData(vn_currentGrafList(), shown, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
        VN_copyT2DShader(shown, shown->shader);
        material ? VN_edModelSetLTexture2D(material, shown) : VN_edModelSetGTexture2D(model, shown);
    }
    ~ShowNewTexture()
    {
        material ? VN_texture2Dldisassociate(material, shown, VN_ACCEPT_MISSING)
                 : VN_texture2Dgdisassociate(model, shown, VN_ACCEPT_MISSING);
        VN_edDisposeTexture2D(shown);
        current() = formerCurrent;
    }
    ShowNewTexture(const ShowNewTexture &) = delete;

    __VN_LclMap *const shown;

  private:
    __VN_LclMap *&current() { return material ? material->lastTexture2D : model->gTxt; }

    __VN_Model *const model;
    __VN_Material *const material; // null: the texture belongs to the model itself
    __VN_LclMap *formerCurrent;
};
} // namespace

// Without a selected model, only pictures are painted.
static bool findSelected(__VN_Model **model)
{
    __VN_GrafNode *node = nullptr;
    const int count = VN_graflistCountSelected(vn_currentGrafList(), &node);
    const bool isFit = count == 0 || (count == 1 && vn_modelOf(node));
    if (!isFit)
        displayStatusWarning(count > 1 ? "More than one model selected" : "Invalid model selection");
    *model = isFit ? vn_modelOf(node) : nullptr;
    return isFit;
}

// If the pictures were saved, stores what was changed in the texture while the model had it
static bool keepIfSaved(__VN_LclMap *texture, const __VN_LclMap &shown, bool isSaved)
{
    if (isSaved)
        vn_paintTextureFollow(texture, shown);
    return isSaved;
}

static bool paint(__VN_Model *model, __VN_LclMap *texture, __VN_LclMap *shownTexture, bool isGlobal,
                  bool isNew)
{
    __VN_Elem *element = vn_elementOf(model);
    if (element && texture && isNew) {
        const ShowNewTexture preview(model, texture, isGlobal);
        return keepIfSaved(texture, *preview.shown, vn_paintDialog(element, preview.shown));
    }
    if (element && texture && shownTexture) {
        const ShowEditedTexture preview(shownTexture, *texture);
        return keepIfSaved(texture, *preview.shown, vn_paintDialog(element, preview.shown));
    }
    return vn_paintDialog(element, texture);
}

int VN_paint(__VN_Model *model, __VN_LclMap *texture, __VN_LclMap *shownTexture, int global, int attach)
{
    if (!model && !texture && !findSelected(&model))
        return 0;
    const bool isSaved = paint(model, texture, shownTexture, global, attach);

    // The files of textures' pictures may have changed, so cached pictures are dropped.
    VN_globalMapListDelete();
    VN_deleteImageMapElems(vn_currentDict());
    VN_globalMapListBuild();
    vn_checkScene();
    vn_refreshContents();
    return isSaved;
}
