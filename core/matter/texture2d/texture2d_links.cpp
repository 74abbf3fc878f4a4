// 2D textures on models and materials: their chains, the models to redraw, and the user's commands.

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/users.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/status.h"

// Keeps the chains of textures on models and materials, together with their current texture and
// count, and tells users of a texture when it changes. Models and materials share the same helpers
// for linking and unlinking; the functions around them save history, set the change flags and
// maintain the relations between elements. Since the links are stored in the textures themselves,
// the order of these steps matters. VN_globalTextures selects which of the two kinds of chain
// supplies the current texture.
int32_t VN_globalTextures = 1;

void VN_textureSetGlobal()
{
    VN_globalTextures = 1;
}

void VN_textureSetLocal()
{
    VN_globalTextures = 0;
}

void vn_mdlTxtSetDirtyHW(__VN_Model *model, int recursive)
{
    model->changedHw |= VN_CHANGED_TEXTURES;
    if (!recursive)
        return;

    // Sons without materials show those of their father.
    std::vector<__VN_Model *> fathers = {model};
    // Works through the subtree with a stack of its own instead of recursion. The order of the
    // visits doesn't matter, since flags are only added.
    while (!fathers.empty()) {
        const __VN_Model *father = fathers.back();
        fathers.pop_back();
        for (__VN_Model *son = father->son; son && son->nbMtrl == 0; son = son->brother) {
            son->changedHw |= VN_CHANGED_TEXTURES;
            fathers.push_back(son);
        }
    }
}

// Passes a change on to the models and materials related to the texture's element. A texture
// without an element is left as it is, its own flags included.
void VN_texture2DSetDirty(__VN_LclMap *texture)
{
    __VN_Elem *elem = vn_elementOf(texture);
    if (!elem)
        return;

    elem->dirty |= VN_CHANGED_TEXTURES;
    texture->glUpdate |= VN_UPDATE_COORDINATES;
    texture->boundKey = -1;
    for (auto *model : vn_usersOf<__VN_Model>(elem, VN_REL_GLOBAL_TEXTURE2D, VN_CHAP_MODELS)) {
        vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
        vn_mdlTxtSetDirtyHW(model, VN_WITH_SUBTREE);
    }
    for (auto *material : vn_usersOf<__VN_Material>(elem, VN_REL_LOCAL_TEXTURE2D, VN_CHAP_MATERIALS))
        VN_materialSetDirty(material, VN_CHANGED_TEXTURES);
}

// Chains. Models and materials store them in the same way: the first texture, the current one and their count.

bool vn_textureChainHolds(const __VN_LclMap *first, const __VN_LclMap *texture)
{
    // Compares addresses up to the null at the end, so a null texture is never found.
    while (first && first != texture)
        first = first->next;
    return first != nullptr;
}

void vn_textureLink(__VN_LclMap **first, __VN_LclMap **current, int32_t *count, __VN_LclMap *texture)
{
    // Holding the address of the link makes an empty chain no special case: end is then first
    // itself. The texture must not be in this chain already, because clearing its next would cut
    // off those behind it.
    __VN_LclMap **end = first;
    while (*end)
        end = &(*end)->next;
    *end = texture;
    texture->next = nullptr; // it may come from another chain

    *current = texture;
    ++*count;
}

// The `next` of the removed texture stays, since models that share textures also share the rest of the chain.
static bool unlink(__VN_LclMap **first, __VN_LclMap **current, int32_t *count, const __VN_LclMap *texture)
{
    if (!texture || !vn_textureChainHolds(*first, texture))
        return false;

    __VN_LclMap **link = first;
    // The test above guarantees that this walk ends at the texture. In a chain A, B, C, removing B
    // makes C current and removing C makes A current, whichever was current before.
    while (*link != texture)
        link = &(*link)->next;
    *link = texture->next;

    *current = *link ? *link : *first;
    *count = std::max(0, *count - 1);
    return true;
}

// Textures without an element have no other owner, so they are freed here.
void vn_textureChainDispose(__VN_LclMap **first)
{
    while (__VN_LclMap *texture = *first) {
        // Read before the disposal, since the texture may be freed by then. The current texture
        // and the count are not updated here; that is left to the caller.
        __VN_LclMap *next = texture->next;
        if (!VN_edDisposeTexture2D(texture))
            VN_txt2dDispose(nullptr, &texture);
        *first = next;
    }
}

int VN_texture2Dgdisassociate(__VN_Model *model, __VN_LclMap *texture, int report)
{
    if (!model)
        return 0;
    if (!model->txt) {
        if (report)
            VN_displayStatusMessage("Model doesn't have any global 2D texture");
        return 0;
    }
    // History is saved while the chain is still whole, and only if the texture is in it, so a call
    // without effect saves nothing. Such a call returns 0 without a message, even with report set.
    if (vn_textureChainHolds(model->txt, texture))
        vn_modelSaveHistoryTextures(model);
    if (!unlink(&model->txt, &model->gTxt, &model->nbTxt, texture))
        return 0;

    vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
    VN_edModelRelaxGTexture2D(model, texture);
    return 1;
}

// Each disassociation takes off the first texture until the chain is empty, then the new ones are
// linked in the given order. The last of them becomes current; an empty span leaves the model
// without textures.
void vn_modelSetTextures(__VN_Model *model, std::span<__VN_LclMap *const> textures)
{
    while (model->txt)
        VN_texture2Dgdisassociate(model, model->txt, VN_ACCEPT_MISSING);
    for (__VN_LclMap *texture : textures) {
        vn_textureLink(&model->txt, &model->gTxt, &model->nbTxt, texture);
        VN_edModelSetGTexture2D(model, texture);
    }
    vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
}

int VN_texture2Dldisassociate(__VN_Material *material, __VN_LclMap *texture, int report)
{
    if (!material)
        return 0;
    if (!material->texture2D) {
        if (report)
            VN_displayStatusMessage("Material doesn't have any 2D texture");
        return 0;
    }
    if (vn_textureChainHolds(material->texture2D, texture))
        vn_materialSaveHistoryTextures(material);
    if (!unlink(&material->texture2D, &material->lastTexture2D, &material->nbTexture2D, texture))
        return 0;

    // The material must not keep pointing to a texture that it no longer holds.
    if (material->reflectionMap == texture)
        material->reflectionMap = nullptr;
    VN_texture2DSetDirty(texture); // before the relation is removed, since it leads to the material
    VN_edModelRelaxLTexture2D(material, texture);
    return 1;
}

// Returns 0 and changes nothing unless the texture is in the material's own chain.
int vn_texture2DlSetCurrent(__VN_Material *material, __VN_LclMap *texture)
{
    if (!material || !texture || !vn_textureChainHolds(material->texture2D, texture))
        return 0;

    material->lastTexture2D = texture;
    return 1;
}

// Searches the model's own chain first, then its materials in order; the first material that holds
// the texture becomes the current one. VN_globalTextures stays as it is, so
// VN_modelGetCurrentTexture may still return another texture.
int vn_texture2DgSetCurrent(__VN_Model *model, __VN_LclMap *texture)
{
    if (!model || !texture)
        return 0;
    if (vn_textureChainHolds(model->txt, texture)) {
        model->gTxt = texture;
        return 1;
    }

    for (int i = 0; i < model->nbMtrl; ++i)
        if (vn_texture2DlSetCurrent(model->mtrl[i], texture)) {
            model->curMtrl = i;
            return 1;
        }
    return 0;
}

// The model must not be null, but the result can be, in either mode.
__VN_LclMap *VN_modelGetCurrentTexture(__VN_Model *model)
{
    if (VN_globalTextures)
        return model->gTxt;
    const __VN_Material *material = vn_modelCurrentMaterial(model);
    return material ? material->lastTexture2D : nullptr;
}

// Keeps the middle of the picture on the support.
void vn_adjustTxtSupportCoords(__VN_LclMap *texture)
{
    VN_Vector &trans = texture->trans;
    const auto limit = [](float value) { return std::clamp(value, -1.0f, 1.0f); };
    if (texture->method == VN_T2D_XY || texture->method == VN_T2D_XZ || texture->method == VN_T2D_YZ) {
        trans = {limit(trans.x), limit(trans.y), limit(trans.z)};
    } else if (texture->method == VN_T2D_CYLINDRICAL) {
        const float distance = std::max(std::hypot(trans.x, trans.z), 1.0f);
        trans = {trans.x / distance, limit(trans.y), trans.z / distance};
    } else if (texture->method == VN_T2D_SPHERICAL) {
        // Dividing all three by the same distance keeps the direction: (0, 3, 4) moves to (0, 0.6,
        // 0.8), while a point within a distance of 1 stays.
        const float distance = std::max(std::hypot(trans.x, trans.y, trans.z), 1.0f);
        trans = {trans.x / distance, trans.y / distance, trans.z / distance};
    }
}

int vn_elemIsSirius(VN_ElemDict *dict, int index)
{
    const __VN_Elem *elem = vn_elemdictLiveElem(dict, chapters::textures2D, index);
    // The order of the tests ensures that vn_texture2DOf is called only for a live element with
    // data. Flag values other than 1 count as no.
    return elem && elem->data && vn_texture2DOf(elem)->glFlagB == 1;
}
