// The textures of a scene, with the models that wear them

#include <algorithm>
#include <deque>
#include <string>
#include <vector>

#include "core/anim/element_anim/element_relations.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/editors/info_dialog.h"
#include "core/graphic/graflist.h"
#include "core/matter/editors.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/ui/module/client.h"
#include "core/ui/status.h"
#include "core/ui/textlist.h"
#include "core/view/settings/dialog.h"
#include "core/view/view.h"

namespace
{
// A model that wears it, by one of its materials or, with -1, by itself
struct Wearer {
    __VN_Model *model;
    int material;
    __VN_LclMap *flat; // the texture there; one of the two is null
    __VN_Texture3D *solid;
};
struct Texture {
    std::string name;
    bool isSolid, isAnimated;
    std::vector<Wearer> wearers; // each model once
};

// A snapshot of the current list, taken once by the constructor. It borrows the models and
// textures, so it must not be used after an edit that could dispose of them.
class TextureList
{
  public:
    std::vector<Texture> textures;

    TextureList()
    {
        const VN_GrafList *list = vn_currentGrafList();
        for (const __VN_GrafNode *node = list ? list->first : nullptr; node; node = node->next)
            if (__VN_Model *model = vn_grafnodeModel(node))
                take(model);
    }
    int count(bool solid) const
    {
        return int(std::count_if(textures.begin(), textures.end(),
                                 [=](const Texture &each) { return each.isSolid == solid; }));
    }

  private:
    // Materials come before the model's own textures. As add keeps the first place for each model,
    // a texture worn both by material 0 and by the model itself is listed with material 0.
    void take(__VN_Model *model)
    {
        for (int i = 0; i < model->nbMtrl; ++i) {
            takeChain(model, i, model->mtrl[i]->texture2D);
            add({model, i, nullptr, model->mtrl[i]->texture3D});
        }
        takeChain(model, -1, model->txt);
        add({model, -1, nullptr, model->txt3D});
    }
    void takeChain(__VN_Model *model, int material, __VN_LclMap *first)
    {
        for (__VN_LclMap *texture = first; texture; texture = texture->next)
            add({model, material, texture, nullptr});
    }
    // Merges by name and kind: two flat textures called "wood" share one entry, while a solid
    // "wood" gets its own. A missing name counts as an empty one.
    void add(const Wearer &wearer)
    {
        // Slots for solid textures are passed on even when they are empty.
        if (!wearer.flat && !wearer.solid)
            return;
        const __VN_Elem *elem = wearer.flat ? VN_edGetElemFromTexture2D(wearer.flat, nullptr)
                                            : VN_edGetElemFromTexture3D(wearer.solid, nullptr);
        const char *own = wearer.flat ? wearer.flat->name : wearer.solid->name;
        // The name in the database wins over the one stored in the texture, which serves when
        // there is no element or list node.
        const char *name = elem && elem->listNode ? elem->listNode->name : own;
        const bool isSolid = wearer.solid != nullptr;
        auto found = std::find_if(textures.begin(), textures.end(), [&](const Texture &each) {
            return each.isSolid == isSolid && each.name == (name ? name : "");
        });
        // Inserting may reallocate the vector, so the iterator is taken anew from the insertion.
        if (found == textures.end())
            found = textures.insert(textures.end(), {name ? name : "", isSolid, false, {}});
        // One animated texture marks the whole merged entry, and later ones cannot clear it.
        // Curves without keys do not count.
        found->isAnimated |=
            elem && vn_anyCurve(vn_currentDict(), elem, [](const fcurve *fcv) { return fcv->nbKeys > 0; });
        if (std::none_of(found->wearers.begin(), found->wearers.end(),
                         [&](const Wearer &each) { return each.model == wearer.model; }))
            found->wearers.push_back(wearer);
    }
};

// The rows of a list, which borrows them
struct Rows {
    std::deque<std::string> texts;
    std::vector<__VN_Textnode> entries;

    // The strings are in their final place before pointers to them are taken. The dialog keeps
    // pointing at the entries, so this object must outlive its use of them.
    void show(__VN_Dialog *dialog, int item, std::deque<std::string> names)
    {
        texts = std::move(names);
        entries.assign(texts.size(), {});
        for (size_t i = 0; i < texts.size(); ++i)
            entries[i].text = texts[i].data();
        VN_setTexview(dialog, item, int(entries.size()), entries.data());
    }
};
} // namespace

// The first wearer speaks for all textures merged under the name. It exists because add gives
// every entry a wearer, and its flat is set whenever the entry is not solid.
static std::string sizeOf(const Texture &texture)
{
    if (texture.isSolid)
        return "3D procedural texture";
    const glb_map *picture = texture.wearers[0].flat->mapEntry;
    return picture && picture->width > 0
               ? "X = " + std::to_string(picture->width) + "     Y = " + std::to_string(picture->height)
               : "unknown (not loaded)";
}

// The editors work on what is selected and current.
static void edit(const Wearer &wearer)
{
    VN_GrafList *list = vn_currentGrafList();
    VN_graflistSetMultiSelection(list, 0);
    vn_showSelectionButtons();
    VN_graflistSelectData(list, wearer.model, VN_SELECT_NODE);
    // -1 stands for the model itself, which has no material to make current.
    if (wearer.material >= 0)
        vn_modelMakeMaterialCurrent(wearer.model, wearer.material);
    // Flat textures form a chain, so the editor's current one is set at the place where it is
    // worn. A place has just one solid texture and needs no such choice.
    if (wearer.flat && wearer.material >= 0)
        wearer.model->mtrl[wearer.material]->lastTexture2D = wearer.flat;
    else if (wearer.flat)
        wearer.model->gTxt = wearer.flat;
    // 1 for the model's own texture, 0 for that of a material.
    const int scope = wearer.material < 0;
    if (wearer.flat)
        VN_txt2dDialog(scope, nullptr, nullptr, nullptr);
    else
        VN_txt3dDialog(scope, nullptr, nullptr);
}

// Each pass opens the dialog with a fresh list. Choosing a wearer closes it, runs the editor and
// starts another pass, so the list shows what was edited; EXIT ends the loop.
void VN_textureInfoDialogBox()
{
    // Items without a number follow the one before: EDIT is 2, WEARERS 3, TEXTURES 14, IS_ANIMATED
    // 15 and PICTURE 16.
    enum : int {
        EXIT = 1,
        EDIT,
        WEARERS,
        ANIMATED = 6,
        FLAT = 13,
        TEXTURES,
        IS_ANIMATED,
        PICTURE,
        SOLID = 18
    };
    for (bool again = true; again;) {
        __VN_Dialog *dialog = VN_dialogOpen(7120);
        if (!dialog)
            return;
        const TextureList list;
        Rows names, wearers;
        std::deque<std::string> all;
        int animated = 0;
        // Rows are added in the order of list.textures, so a selected row is also the index there.
        for (const Texture &texture : list.textures) {
            all.push_back(texture.name);
            animated += texture.isAnimated;
        }
        names.show(dialog, TEXTURES, std::move(all));
        wearers.show(dialog, WEARERS, {});
        VN_setItemTitle(dialog, FLAT, std::to_string(list.count(false)).c_str());
        VN_setItemTitle(dialog, SOLID, std::to_string(list.count(true)).c_str());
        VN_setItemTitle(dialog, ANIMATED, std::to_string(animated).c_str());
        VN_setItemTitle(dialog, IS_ANIMATED, "");
        VN_setItemTitle(dialog, PICTURE, "");
        VN_dialDraw(dialog, 1);

        // Points into list, so it is valid only until the end of this pass.
        const Wearer *chosen = nullptr;
        for (int item = 0; item != EXIT && !chosen;) {
            item = VN_dialogGetEvent(dialog);
            const int texture = VN_getTexviewSel(dialog, TEXTURES),
                      wearer = VN_getTexviewSel(dialog, WEARERS);
            if (item == TEXTURES) {
                // Filled in the order of shown->wearers, which lets EDIT use the selected row as
                // an index. Without a selected texture it stays empty and clears the list.
                std::deque<std::string> models;
                const Texture *shown = texture < 0 ? nullptr : &list.textures[size_t(texture)];
                for (size_t i = 0; shown && i < shown->wearers.size(); ++i)
                    models.push_back(shown->wearers[i].model->name ? shown->wearers[i].model->name : "");
                VN_setItemTitle(dialog, IS_ANIMATED, !shown ? "" : shown->isAnimated ? "Yes" : "No");
                VN_setItemTitle(dialog, PICTURE, shown ? sizeOf(*shown).c_str() : "");
                VN_displayStatus(shown ? shown->name.c_str() : ""); // whole, where the list has no room
                wearers.show(dialog, WEARERS, std::move(models));
            } else if (item == EDIT && texture >= 0 && wearer >= 0) {
                chosen = &list.textures[size_t(texture)].wearers[size_t(wearer)];
            }
        }
        // Both lists let go of the rows before those are destroyed at the end of the pass.
        VN_setTexview(dialog, TEXTURES, 0, nullptr);
        VN_setTexview(dialog, WEARERS, 0, nullptr);
        VN_dialogClose(dialog);
        // After the dialog has closed, but while the list that chosen points into still exists.
        if (chosen)
            edit(*chosen);
        again = chosen != nullptr;
    }
    VN_refreshAll(1);
}
