// The dialog that lists the textures of the scene, with the models that use each, and whether it is animated

#include <algorithm>
#include <string>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/status.h"
#include "dialogs/texture_information.h"
#include "editor/info_dialog.h"
#include "editor/matter/editors.h"
#include "editor/ui/text_rows.h"

namespace
{
// One row of the list. Textures with the same name count as one, except that 2D and 3D ones are
// kept apart.
struct Texture {
    std::string name;
    const glb_map *picture; // null: not loaded
    bool is3d, isAnimated;
    struct User {
        __VN_Model *model;
        int isGlobal;               // the texture belongs to the model itself, not to one of its materials
        int material = 0;           // index of the material
        __VN_LclMap *map = nullptr; // only for 2D textures
    };
    // Holds at least one user from the start: add() reads users[0] of the texture it is given.
    std::vector<User> users;
};
} // namespace

// ---- Textures of the scene

static bool isAnimated(int chapter, __VN_Elem *elem)
{
    return VN_edIsElementAnimated(vn_currentDict(), VN_cid.id[chapter], elem, VN_ELEMENT_ALONE,
                                  VN_WITH_INTEREST);
}

// Adds the texture as a new row, or merges it into the row with the same name and kind. The given
// texture must have exactly the one user that is to be added.
static void add(std::vector<Texture> &textures, const Texture &texture)
{
    const auto listed = std::ranges::find_if(textures, [&](const Texture &each) {
        return each.name == texture.name && each.is3d == texture.is3d;
    });
    if (listed == textures.end()) {
        textures.push_back(texture);
        return;
    }
    // One animated texture among those merged is enough to show the row as animated.
    listed->isAnimated |= texture.isAnimated;
    // A model is listed once per texture, with the first place where it was found. If materials 0
    // and 2 both use "wood", the user keeps material 0, and that is the one EDIT opens.
    if (std::ranges::none_of(listed->users,
                             [&](const Texture::User &user) { return user.model == texture.users[0].model; }))
        listed->users.push_back(texture.users[0]);
}

// Follows the chain of 2D textures from first, which may be null. The user is taken by value, so
// that map can be set anew for each texture in the chain.
static void add(std::vector<Texture> &textures, __VN_LclMap *first, Texture::User user)
{
    for (__VN_LclMap *each = first; each; each = each->next) {
        user.map = each;
        add(textures, {each->name ? each->name : "",
                       each->mapEntry,
                       false,
                       isAnimated(VN_CHAP_TEXTURES2D, vn_elementOf(each)),
                       {user}});
    }
}

static void add(std::vector<Texture> &textures, __VN_Texture3D *texture, Texture::User user)
{
    if (texture)
        add(textures, {texture->name ? texture->name : "",
                       nullptr,
                       true,
                       isAnimated(VN_CHAP_TEXTURES3D, vn_elementOf(texture)),
                       {user}});
}

// Rows appear in the order in which the textures are first met. The list points into the models,
// so it must not be kept while an editor changes them.
static std::vector<Texture> texturesOfScene()
{
    std::vector<Texture> textures;
    __VN_GrafNode *node = nullptr;
    while (VN_nextGrafnode(vn_currentGrafList(), &node)) {
        __VN_Model *model = vn_modelOf(node);
        if (!model)
            continue;
        // Materials come before the model's own textures, so a model that uses a texture both ways
        // is listed with its material.
        for (int i = 0; i < model->nbMtrl; ++i)
            if (const __VN_Material *material = model->mtrl[i]) {
                add(textures, material->texture2D, {model, /*isGlobal=*/0, i});
                add(textures, material->texture3D, {model, /*isGlobal=*/0, i});
            }
        add(textures, model->txt, {model, /*isGlobal=*/1});
        add(textures, model->txt3D, {model, /*isGlobal=*/1});
    }
    return textures;
}

// ---- The dialog

namespace
{
using enum dialogs::texture_information::Item;
} // namespace

// Cuts off the start of a long name, as its end tells more.
static std::string rowOf(const std::string &name)
{
    constexpr size_t width = 30;
    // The three dots count towards the width: a name of 31 characters loses its first 4, and "..."
    // plus the remaining 27 makes 30.
    return name.size() > width ? "..." + name.substr(name.size() - width + 3) : name;
}

static std::string pictureOf(const Texture &texture)
{
    // Checked first, since 3D textures have no picture and would otherwise be reported as not
    // loaded.
    if (texture.is3d)
        return "3D procedural texture";
    if (!texture.picture || texture.picture->width <= 0)
        return "unknown (not loaded)";
    return "X = " + std::to_string(texture.picture->width) +
           "  Y = " + std::to_string(texture.picture->height);
}

static void showCounts(__VN_Dialog *dialog, const std::vector<Texture> &textures)
{
    // Takes a condition and shows how many rows meet it. A texture used by several models counts
    // once.
    const auto show = [&](int item, auto counts) {
        VN_setItemTitle(dialog, item, std::to_string(std::ranges::count_if(textures, counts)).c_str());
    };
    show(COUNT_2D, [](const Texture &texture) { return !texture.is3d; });
    show(COUNT_3D, [](const Texture &texture) { return texture.is3d; });
    show(ANIMATED_COUNT, [](const Texture &texture) { return texture.isAnimated; });
}

// Opens the editor for a texture. Editors work on the selected model and its current material and texture.
static void edit(const Texture &texture, const Texture::User &user)
{
    VN_GrafList *list = vn_currentGrafList();
    // The steps build on each other: the model is made the sole selection, then its material
    // current, then the texture within that material or the model.
    VN_graflistUnselectAll(list);
    VN_graflistSelectData(list, user.model, VN_ONLY_NODE);
    if (!user.isGlobal)
        vn_modelMakeMaterialCurrent(user.model, user.material);
    // Picks the field to set by where the texture belongs: gTxt of the model, or lastTexture2D of
    // the material. The map is null for 3D textures, which skip this step.
    if (user.map)
        (user.isGlobal ? user.model->gTxt : user.model->mtrl[user.material]->lastTexture2D) = user.map;
    if (texture.is3d)
        VN_txt3dDialog(user.isGlobal, /*texture=*/nullptr, /*current=*/nullptr);
    else
        VN_txt2dDialog(user.isGlobal);
}

// Returns true if the dialog must be opened again after an edit.
static bool showTextures()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;

    // Stays unchanged while the dialog runs, so chosen and user can point into it. It also has to
    // live until edit() has used them.
    const std::vector<Texture> textures = texturesOfScene();
    const Texture *chosen = nullptr;
    const Texture::User *user = nullptr;
    {
        // These rows have to be gone before the dialog is closed, hence the block around them.
        vn_TextRows names(dialog, TEXTURES), users(dialog, USERS);
        const auto show = [&] {
            std::vector<std::string> rows;
            if (chosen)
                for (const Texture::User &each : chosen->users)
                    rows.push_back(rowOf(each.model->name));
            users.set(rows);
            VN_setItemTitle(dialog, PICTURE, chosen ? pictureOf(*chosen).c_str() : "");
            VN_setItemTitle(dialog, IS_ANIMATED, !chosen ? "" : chosen->isAnimated ? "Yes" : "No");
        };
        std::vector<std::string> rows;
        for (const Texture &texture : textures)
            rows.push_back(rowOf(texture.name));
        names.set(rows);
        showCounts(dialog, textures);
        show();
        VN_dialogDraw(dialog);

        // EDIT ends the loop only when a user is chosen; without one it has no effect and the
        // dialog stays open.
        for (int item = 0; item != EXIT && !(item == EDIT && user);) {
            item = VN_dialogGetEvent(dialog);
            if (item == TEXTURES) {
                const int row = names.chosen();
                chosen = row >= 0 ? &textures[size_t(row)] : nullptr;
                // The old user belongs to the texture chosen before, so EDIT must wait for a new
                // choice.
                user = nullptr;
                VN_displayStatus(chosen ? chosen->name.c_str() : "");
                show();
            } else if (item == USERS && chosen) {
                const int row = users.chosen();
                user = row >= 0 ? &chosen->users[size_t(row)] : nullptr;
                VN_displayStatus(user ? user->model->name : "");
            } else if (item == EXIT) {
                // A user may still be chosen at this point; clearing it keeps EXIT from opening
                // the editor and makes the function return false.
                user = nullptr;
            }
        }
    }
    // The dialog closes before the editor opens; the caller then opens it again.
    VN_dialogClose(dialog);
    if (user)
        edit(*chosen, *user);
    return user;
}

void VN_textureInfoDialogBox()
{
    // Each round builds the list afresh, so names, users and animation changed in the editor show
    // up when the dialog returns.
    while (showTextures())
        ;
}
