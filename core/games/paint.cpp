// The texture paint tool, as texture editors and modules call it

#include "core/games/paint.h"

#include <stdlib.h>

#include <algorithm>
#include <array>
#include <iterator>
#include <utility>

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/games/paint/dialog.h"
#include "core/graphic/graflist.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/text.h"
#include "core/ui/status.h"
#include "core/view/view.h"

namespace
{
// A texture on a model shows another one, which an editor has changed, for as long as this lives: its picture, and how that
// lies there.
class Shown
{
  public:
    Shown(__VN_LclMap *texture, const __VN_LclMap *edited) : shown(texture), former(Settings::of(*texture))
    {
        // The texture's own strings are kept aside, not freed, and it gets copies of the edited
        // one's. Each texture so goes on owning its strings.
        for (size_t i = 0; i < names.size(); ++i)
            formerNames[i] = std::exchange(shown->*names[i], stringCopy(edited->*names[i]));
        Settings::of(*edited).give(shown);
        VN_texture2DSetDirty(shown);
    }
    ~Shown()
    {
        // Frees whatever strings the texture holds by now, and gives it back the very pointers
        // that were set aside.
        for (size_t i = 0; i < names.size(); ++i)
            free(std::exchange(shown->*names[i], formerNames[i]));
        former.give(shown);
        VN_texture2DSetDirty(shown);
    }
    Shown(const Shown &) = delete;

  private:
    struct Settings {
        int16_t cropOn, crop[4];
        float placement[4];

        static Settings of(const __VN_LclMap &from)
        {
            // The crop is stored as U0, U1, V0, V1, and the placement as both scales, then both
            // offsets. give() relies on this order: crop + 2 is where V begins.
            return {from.cropOn,
                    {from.cropU[0], from.cropU[1], from.cropV[0], from.cropV[1]},
                    {from.uScale, from.vScale, from.uOffset, from.vOffset}};
        }
        void give(__VN_LclMap *to) const
        {
            to->cropOn = cropOn;
            std::copy_n(crop, 2, to->cropU);
            std::copy_n(crop + 2, 2, to->cropV);
            to->uScale = placement[0];
            to->vScale = placement[1];
            to->uOffset = placement[2];
            to->vOffset = placement[3];
        }
    };
    // Both loops run over this list and formerNames takes its length from it, so another string
    // field needs only an entry here. It must be one that free() can release.
    static constexpr std::array names = {&__VN_LclMap::picName, &__VN_LclMap::fileName};

    __VN_LclMap *const shown;
    const Settings former;
    char *formerNames[std::size(names)];
};

// A copy of a new texture is on the model for as long as this lives.
class Worn
{
  public:
    Worn(__VN_Model *wearer, __VN_LclMap *texture, bool isGlobal)
        : model(wearer), material(isGlobal ? nullptr : vn_modelCurrentMaterial(wearer)),
          copy(VN_textureCopy(texture))
    {
        copy->glTexId = -1;
        // Read before the linking, which gets the address of this same field and may change it.
        formerCurrent = current();
        if (material)
            vn_textureLink(&material->texture2D, &material->lastTexture2D, &material->nbTexture2D, copy);
        else
            vn_textureLink(&model->txt, &model->gTxt, &model->nbTxt, copy);
        VN_graflistAddData(vn_currentGrafList(), copy, VN_GRAF_TEXTURE2D, 0);
        VN_copyT2DShader(copy, copy->shader);
        material ? VN_edModelSetLTexture2D(material, copy) : VN_edModelSetGTexture2D(model, copy);
    }
    ~Worn()
    {
        // The copy is taken off its material or model before it is disposed of, so that neither is
        // left with a pointer to freed memory. The former current texture is put back last, over
        // whatever these calls leave there.
        material ? VN_texture2Dldisassociate(material, copy, 0) : VN_texture2Dgdisassociate(model, copy, 0);
        VN_edDisposeTexture2D(copy);
        current() = formerCurrent;
    }
    Worn(const Worn &) = delete;

  private:
    // Returns a reference, so that the constructor can read the field through it and the
    // destructor can write it.
    __VN_LclMap *&current() { return material ? material->lastTexture2D : model->gTxt; }

    __VN_Model *const model;
    __VN_Material *const material; // null: it is the model's own
    __VN_LclMap *const copy;
    __VN_LclMap *formerCurrent;
};
} // namespace

// Without a selection pictures alone are painted.
static bool findSelected(__VN_Model **model)
{
    __VN_GrafNode *node = nullptr;
    const int count = VN_graflistCountSelected(vn_currentGrafList(), &node);
    // Nothing selected is accepted and leaves the model null; a single selected node is accepted
    // only if it yields a model.
    const bool isFit = count == 0 || (count == 1 && vn_grafnodeModel(node));
    if (!isFit)
        displayStatusWarning(count > 1 ? "More than one model selected" : "Invalid model selection");
    *model = isFit && node ? vn_grafnodeModel(node) : nullptr;
    return isFit;
}

static bool paint(__VN_Model *model, __VN_LclMap *texture, __VN_LclMap *shown, bool isGlobal, bool isNew)
{
    __VN_Elem *element = model ? VN_edGetElemFromModel(model, nullptr) : nullptr;
    if (element && texture && isNew) {
        const Worn worn(model, texture, isGlobal);
        return vn_paintDialog(element, texture);
    }
    if (element && texture && shown) {
        const Shown lent(shown, texture);
        return vn_paintDialog(element, texture);
    }
    // Reached without an element or a texture, or when the texture is neither new nor shown by
    // another one; the model then stays as it is.
    return vn_paintDialog(element, texture);
}

int VN_paint(__VN_Model *model, __VN_LclMap *texture, __VN_LclMap *shownTexture, int global, int attach)
{
    // The selection counts only if the caller names neither model nor texture. A texture alone is
    // painted without a model. The 0 returned here for an unfit selection is the same as for a
    // dialog that wasn't closed with OK.
    if (!model && !texture && !findSelected(&model))
        return 0;
    const bool isSaved = paint(model, texture, shownTexture, global, attach);

    // The files of pictures in use may have changed.
    VN_globalMapListDelete();
    // This runs whether or not the clips were saved, and lies between deleting the global map list
    // and building it, so that the list is built anew after the old image maps have left the
    // dictionary.
    VN_deleteImageMapElems(vn_currentDict());
    VN_globalMapListBuild();
    vn_checkScene();
    VN_refreshAll(1);
    return isSaved;
}
