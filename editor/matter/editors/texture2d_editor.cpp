// The editor of 2D textures. The user steps through the textures of a model or of its material; the place after the
// last one is for a new texture. Cancel undoes all changes since the editor was opened.

#include <algorithm>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/savekey.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_effects.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "dialogs/texture_file_2d.h"
#include "editor/matter/editors.h"
#include "editor/matter/editors/element_dialog.h"
#include "editor/matter/editors/preview_render.h"
#include "editor/matter/editors/texture2d_page.h"
#include "editor/matter/editors/texture_target.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/colour_fields.h"

namespace
{
using enum dialogs::texture_file_2d::Item;

// What the textures belong to: a material, or the model itself
struct TextureOwner {
    __VN_Model *model = nullptr;
    __VN_Material *material = nullptr; // null: the textures belong to the model itself
    __VN_LclMap **first = nullptr, **current = nullptr;
    int32_t *count = nullptr;
};

class Texture2DEditor
{
  public:
    Texture2DEditor(__VN_Dialog *dialog, const TextureOwner &owner, const __VN_Material *shownOn,
                    __VN_LclMap *edited, __VN_LclMap *sample);
    Texture2DEditor(const Texture2DEditor &) = delete;
    ~Texture2DEditor();

    bool run(); // true: something was accepted

  private:
    void edit(__VN_LclMap *texture);
    void step(int direction);
    __VN_LclMap *neighbour(int direction) const;
    void remove();
    bool apply(); // false: refused, and the dialog stays open
    __VN_LclMap *append(__VN_LclMap *from);
    void drop(__VN_LclMap *texture);
    void accept();
    void undoChanges();
    void renderPreview();

    __VN_Dialog *dialog;
    const TextureOwner owner;
    vn_Texture2DPage page;
    __VN_LclMap *edited; // null: a new one
    __VN_LclMap *formerCurrent;
    std::map<__VN_LclMap *, __VN_LclMap *> formers; // copies of changed textures from before the change
    std::vector<__VN_LclMap *> added, removed;      // `removed` ones are deleted when the user accepts
};
} // namespace

// ---- Copy settings to textures

// Copies all settings except the shader.
static void copySettings(__VN_LclMap *from, __VN_LclMap *to)
{
    VN_global2dMapRemove(&to->mapEntry);
    from->glTexId = to->glTexId;
    from->glUpdate = VN_UPDATE_ALL;
    __VN_UDF *shader = to->shader;
    __VN_UserNode *userData = std::exchange(to->userData, nullptr);
    VN_txt2dTransfer(from, to, VN_SHADERCOPY_NONE);
    to->glFlagB = from->glFlagB;
    VN_userDataDispose(&userData);
    to->shader = shader;
}

static void nameElement(__VN_LclMap *texture, const char *name)
{
    if (name)
        vn_edNameElement(vn_elementOf(texture), chapters::textures2D, std::string(name).c_str());
}

static void applySettings(__VN_LclMap *from, __VN_LclMap *to)
{
    copySettings(from, to);
    vn_udfHandOver(to, chapters::textures2D, &to->shader, &from->shader);
    VN_texture2DSetDirty(to);
}

// Reflections don't change the surface itself, so their effects are switched off.
static void clearAmounts(__VN_LclMap *texture)
{
    if (texture->method != VN_T2D_TRACED_REFLECTION && texture->method != VN_T2D_REFLECTION)
        return;
    texture->blending = 0;
    vn_copyEffectAmounts(__VN_LclMap{}, *texture);
    VN_updTxt2dEffects(texture);
}

// ---- The editor

Texture2DEditor::Texture2DEditor(__VN_Dialog *shown, const TextureOwner &owner, const __VN_Material *shownOn,
                                 __VN_LclMap *texture, __VN_LclMap *sample)
    : dialog(shown), owner(owner), page(shown, owner.model, shownOn), edited(texture),
      formerCurrent(owner.current ? *owner.current : nullptr)
{
    for (const int item : {int(PREVIOUS), int(NEXT), int(PREVIEW), int(REMOVE), int(KEY)})
        VN_setStateGhost(dialog, item, !owner.model);
    edit(texture);
    if (sample)
        page.load(sample);
}

Texture2DEditor::~Texture2DEditor()
{
    for (auto &[texture, former] : formers)
        VN_txt2dDispose(nullptr, &former);
}

void Texture2DEditor::edit(__VN_LclMap *texture)
{
    edited = texture;
    page.load(texture);
    page.draw();
}

// Adds a copy after the last texture. With a model, also adds it to the scene; otherwise the caller does that.
__VN_LclMap *Texture2DEditor::append(__VN_LclMap *from)
{
    __VN_LclMap *made = VN_textureCopy(from);
    if (!made)
        return nullptr;
    made->glTexId = -1;
    int32_t uncounted = 0;
    vn_textureLink(owner.first, owner.current, owner.model ? owner.count : &uncounted, made);
    if (!owner.model)
        return made;

    VN_graflistAddData(vn_currentGrafList(), made, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    VN_copyT2DShader(made, made->shader);
    if (owner.material)
        VN_edModelSetLTexture2D(owner.material, made);
    else
        VN_edModelSetGTexture2D(owner.model, made);
    added.push_back(made);
    return made;
}

void Texture2DEditor::drop(__VN_LclMap *texture)
{
    if (owner.material)
        VN_texture2Dldisassociate(owner.material, texture, VN_ACCEPT_MISSING);
    else
        VN_texture2Dgdisassociate(owner.model, texture, VN_ACCEPT_MISSING);
    VN_edDisposeTexture2D(texture);
}

bool Texture2DEditor::apply()
{
    page.store();
    if (!page.hasPicture()) {
        displayStatusWarning(" Cannot accept the NO_NAME texture.");
        return false;
    }
    __VN_Elem *elem = vn_elementOf(edited);
    const std::string former = edited && edited->name ? edited->name : "";
    if (!vn_renameElement(dialog, NAME, elem, VN_CHAP_TEXTURES2D) || !page.storeNames())
        return false;

    __VN_LclMap *work = page.texture();
    if (elem && elem->listNode) // characters that file names can't have were replaced
        VN_strSet(&work->name, elem->listNode->name);
    if (edited) {
        if (!formers.contains(edited)) {
            formers[edited] = VN_textureCopy(edited);
            VN_strSet(&formers[edited]->name, former.c_str());
        }
        applySettings(work, edited);
    } else if (__VN_LclMap *made = append(work)) {
        if (owner.model)
            nameElement(made, work->name);
        edited = made;
    }
    if (edited)
        clearAmounts(edited);
    if (owner.model)
        vn_modelMarkChanged(owner.model, VN_CHANGED_TEXTURES);
    return true;
}

// Accepts the changes of the present texture, so that Cancel doesn't undo them.
void Texture2DEditor::accept()
{
    if (const auto former = formers.find(edited); former != formers.end()) {
        VN_txt2dDispose(nullptr, &former->second);
        formers.erase(former);
    }
    std::erase(added, edited);
    formerCurrent = edited;
}

void Texture2DEditor::undoChanges()
{
    for (const bool isAgain : {false, true}) // another one may still have the former name
        for (auto &[texture, former] : formers) {
            nameElement(texture, former->name);
            if (isAgain)
                applySettings(former, texture);
        }
    for (__VN_LclMap *texture : added)
        drop(texture);
    if (owner.current)
        *owner.current = formerCurrent;
}

// ---- Steps between textures

// Goes to the previous or next texture. Changes are accepted on the way, but a new texture only if the user wants to
// keep it.
void Texture2DEditor::step(int direction)
{
    if (edited ? !apply()
               : page.isChosen && page.hasPicture() &&
                     VN_systemWarning("This is a new texture.", "Press OK to accept it.", "") && !apply())
        return;

    __VN_LclMap *next = neighbour(direction);
    edit(next);
    if (next)
        *owner.current = next;
    VN_displayStatus(!next ? " New texture." : direction > 0 ? " Next texture." : " Previous texture.");
}

// Returns the previous or next texture. Null is the place for a new texture, after the last one.
__VN_LclMap *Texture2DEditor::neighbour(int direction) const
{
    std::vector<__VN_LclMap *> textures;
    for (__VN_LclMap *texture = *owner.first; texture; texture = texture->next)
        if (texture == edited || std::find(removed.begin(), removed.end(), texture) == removed.end())
            textures.push_back(texture);
    textures.push_back(nullptr);
    const size_t index = size_t(std::find(textures.begin(), textures.end(), edited) - textures.begin());
    return textures[(index + textures.size() + size_t(direction)) % textures.size()];
}

void Texture2DEditor::remove()
{
    if (!edited) {
        displayStatusWarning(" New texture is not assigned to the current material.");
        return;
    }
    __VN_LclMap *next = neighbour(1);
    removed.push_back(edited);
    edit(next);
    VN_displayStatus(next ? " Next texture." : " New texture.");
}

// ---- Preview

// Renders with the typed settings, which are then taken back. Removed textures have no effect.
void Texture2DEditor::renderPreview()
{
    page.store();
    __VN_LclMap *work = page.texture(), *shown = edited ? edited : page.hasPicture() ? append(work) : nullptr;
    __VN_LclMap *former = edited ? VN_textureCopy(edited) : nullptr;
    __VN_UDF *shader = edited ? edited->shader : nullptr;
    std::vector<float> blendings;
    for (__VN_LclMap *texture : removed)
        blendings.push_back(std::exchange(texture->blending, 0.0f));
    if (edited) {
        copySettings(work, edited);
        edited->shader = work->shader;
    }

    vn_renderEdited({owner.material ? VN_PREVIEW_LOCAL_TEXTURE2D : VN_PREVIEW_GLOBAL_TEXTURE2D, owner.model,
                     vn_modelCurrentMaterial(owner.model), shown, nullptr});

    if (edited) {
        copySettings(former, edited);
        edited->shader = shader;
        VN_txt2dDispose(nullptr, &former);
    } else if (shown) {
        added.pop_back();
        drop(shown);
    }
    for (size_t i = 0; i < removed.size(); ++i)
        removed[i]->blending = blendings[i];
}

// ---- Input

bool Texture2DEditor::run()
{
    VN_dialogDraw(dialog);
    bool isKeyed = false;
    for (;;) {
        const int item = vn_dialogGetItem(dialog);
        if (item == CANCEL) {
            undoChanges();
            return isKeyed;
        }
        // At the place for a new texture, OK can also mean that nothing more is added.
        const bool isDone =
            !edited && !page.hasPicture() && !(added.empty() && formers.empty() && removed.empty());
        if (item == OK && (isDone || apply())) {
            std::for_each(removed.begin(), removed.end(), [this](__VN_LclMap *texture) { drop(texture); });
            return true;
        }
        if (item == KEY && apply()) {
            isKeyed = true;
            accept();
            *owner.current = edited;
            owner.material ? VN_savekeyLTexture(owner.model) : VN_savekeyGTexture(owner.model);
            edit(edited);
        } else if (item == PREVIOUS || item == NEXT) {
            step(item == NEXT ? 1 : -1);
        } else if (item == PREVIEW) {
            renderPreview();
        } else if (item == REMOVE) {
            remove();
        } else if (item > 0 && item != OK && item != KEY) {
            page.handle(item);
        }
    }
}

// ---- Which texture is edited

static bool run(const char *title, const TextureOwner &owner, const __VN_Material *shownOn,
                __VN_LclMap *edited, __VN_LclMap *sample)
{
    const vn_UseRgbMode inRgb;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;
    VN_setTitle(dialog, title);
    const bool isAccepted = Texture2DEditor(dialog, owner, shownOn, edited, sample).run();
    VN_dialogClose(dialog);
    vn_checkScene();
    VN_cleanUpTriangle(/*onlySelected=*/1);
    return isAccepted;
}

int VN_smallt2dEditor(__VN_GrafNode *node)
{
    __VN_LclMap *texture = vn_texture2DOf(node);
    if (!texture || !vn_elementOf(texture))
        return 0;
    displayStatusWarning("Blendings are shown with the default material.");
    return run("Info 2D Texture", {}, /*shownOn=*/nullptr, texture, /*sample=*/nullptr);
}

void VN_txt2dDialog(int scope, __VN_LclMap *texture, __VN_LclMap **chain, __VN_LclMap **current)
{
    VN_displayStatus("");
    if (texture && chain && current) {
        run("2D Texture File", {nullptr, nullptr, chain, current, nullptr}, /*shownOn=*/nullptr,
            /*edited=*/nullptr, texture);
        return;
    }
    const vn_TextureTarget target =
        vn_textureTarget(VN_GRAF_TEXTURE2D, {"Select either a model or a 2D texture...",
                                             "2D textures need single selection mode.",
                                             "2DTexture edit in single select mode only."});
    if (target.texture)
        VN_smallt2dEditor(target.texture);
    if (!target.model)
        return;
    vn_GivenMaterial given(target.model, scope);
    __VN_Material *material = given.material();
    if (!material)
        return;
    __VN_Model *model = target.model;
    const TextureOwner owner = scope ? TextureOwner{model, nullptr, &model->txt, &model->gTxt, &model->nbTxt}
                                     : TextureOwner{model, material, &material->texture2D,
                                                    &material->lastTexture2D, &material->nbTexture2D};
    if (run("2D Texture File", owner, material, *owner.current, /*sample=*/nullptr))
        given.keep();
}
