// Solid textures on models and materials, which have at most one each, and the user's commands.

#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/matter/texture3d.h"
#include "core/matter/users.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/status.h"

// Attaches solid textures to models and materials and removes them again. A use is recorded twice:
// as a pointer in the model or material, and as a relation in the scene, through which the users
// of a texture are found. Each command checks its arguments, saves the history while the old
// pointer is still in place, and only then changes pointer and relation. A refused command returns
// 0 and changes nothing.
static std::vector<__VN_Model *> modelsWith(const __VN_Elem *elem)
{
    return vn_usersOf<__VN_Model>(elem, VN_REL_GLOBAL_TEXTURE3D, VN_CHAP_MODELS);
}

static std::vector<__VN_Material *> materialsWith(const __VN_Elem *elem)
{
    return vn_usersOf<__VN_Material>(elem, VN_REL_LOCAL_TEXTURE3D, VN_CHAP_MATERIALS);
}

int VN_texture3DStillUsed(__VN_Texture3D *texture)
{
    const __VN_Elem *elem = vn_elementOf(texture);
    return vn_isUsed(elem, VN_REL_GLOBAL_TEXTURE3D, VN_CHAP_MODELS) ||
           vn_isUsed(elem, VN_REL_LOCAL_TEXTURE3D, VN_CHAP_MATERIALS);
}

void VN_texture3DSetDirty(__VN_Texture3D *texture)
{
    __VN_Elem *elem = vn_elementOf(texture);
    if (elem)
        elem->dirty |= VN_CHANGED_TEXTURES;
    for (__VN_Model *model : modelsWith(elem))
        vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
    for (__VN_Material *material : materialsWith(elem))
        VN_materialSetDirty(material, VN_CHANGED_TEXTURES);
}

// False becomes 0 in the callers, so one statement shows the message and fails.
static bool refuse(const char *message)
{
    VN_displayStatusMessage(message);
    return false;
}

int vn_texture3Dlassociate(__VN_Material *material, __VN_Texture3D *texture)
{
    if (!material || !texture)
        return 0;
    if (material->texture3D)
        return refuse("Material already has a 3D texture");

    vn_materialSaveHistoryTextures(material);
    material->texture3D = texture;
    VN_edModelSetLTexture3D(material, texture);
    // After the relation is set, since the material is found through it.
    VN_texture3DSetDirty(texture);
    return 1;
}

int VN_texture3Dldisassociate(__VN_Material *material, __VN_Texture3D *texture, int relax)
{
    // A null texture passes here only if the material has none, and then gets the message below; a
    // wrong texture fails silently.
    if (!material || material->texture3D != texture)
        return 0;
    if (!texture)
        return refuse("Material doesn't have a 3D texture");

    vn_materialSaveHistoryTextures(material);
    material->texture3D = nullptr;
    VN_texture3DSetDirty(texture); // before the relation is removed, since it leads to the material
    if (relax)
        VN_edModelRelaxLTexture3D(material, texture);
    return 1;
}

int vn_texture3Dgassociate(__VN_Model *model, __VN_Texture3D *texture)
{
    if (!model || !texture)
        return 0;
    if (model->nbMtrl < 1)
        return refuse("Cannot associate a texture without a material");
    if (model->txt3D)
        return refuse("Model already has a global 3D texture");

    vn_modelSaveHistoryTextures(model);
    model->txt3D = texture;
    // Marks the model directly, so this needs no relation yet. The texture's own element isn't
    // marked.
    vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
    VN_edModelSetGTexture3D(model, texture);
    return 1;
}

int VN_texture3Dgdisassociate(__VN_Model *model, __VN_Texture3D *texture, int relax)
{
    if (!model || model->txt3D != texture)
        return 0;
    if (!texture)
        return refuse("Model doesn't have a global 3D texture");

    vn_modelSaveHistoryTextures(model);
    model->txt3D = nullptr;
    vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
    // With VN_KEEP_RELATION, which is 0, the scene still has the model as a user.
    if (relax)
        VN_edModelRelaxGTexture3D(model, texture);
    return 1;
}
