// Save key for materials and textures.

#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/database/chapters.h"
#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Returns false and informs the user if there is nothing for which the command could make keys.
static bool isPresent(const void *object, const char *command, const char *name)
{
    // A null `object` is reported here with the command's name in front, so the callers only have
    // to return.
    if (!object)
        vn_printMessage(VN_SEVERITY_ERROR, "%s... model does not have a %s.", command, name);
    return object != nullptr;
}

// The keys belong to the texture's own element, not to the model's. The model only gets the mark
// that its textures have changed, and only if there is a texture.
static void keyTexture(__VN_Model *model, __VN_LclMap *texture, const char *command)
{
    if (!isPresent(texture, command, "texture"))
        return;

    vn_keyAll(vn_elementOf(texture), texture, VN_CHAP_TEXTURES2D);
    vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
}

// The type of the texture chooses between the two overloads, which differ in the chapter that
// vn_keyAll gets.
static void keyTexture(__VN_Model *model, __VN_Texture3D *texture, const char *command)
{
    if (!isPresent(texture, command, "texture3D"))
        return;

    vn_keyAll(vn_elementOf(texture), texture, VN_CHAP_TEXTURES3D);
    vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
}

void VN_savekeyMaterial(__VN_Model *model)
{
    if (!model)
        return;

    vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
    __VN_Material *material = vn_modelCurrentMaterial(model);
    if (isPresent(material, "SavekeyMaterial", "material"))
        vn_keyAll(vn_elementOf(material), material, VN_CHAP_MATERIALS);
}

void VN_savekeyLTexture(__VN_Model *model)
{
    const __VN_Material *material = vn_modelCurrentMaterial(model);
    // A null model ends the command without a message. A missing material is reported here, and a
    // material without a texture by keyTexture.
    if (model && isPresent(material, "SavekeyLTexture", "material"))
        keyTexture(model, material->texture2D, "SavekeyLTexture");
}

void VN_savekeyGTexture(__VN_Model *model)
{
    // `gTxt` only counts while `txt` is set. Otherwise null is passed on, so that keyTexture
    // reports a missing texture even if `gTxt` still points to one.
    if (model)
        keyTexture(model, model->txt ? model->gTxt : nullptr, "SavekeyGTexture");
}

void VN_savekeyLTexture3D(__VN_Model *model)
{
    const __VN_Material *material = vn_modelCurrentMaterial(model);
    if (model && isPresent(material, "SavekeyLTexture3D", "material"))
        keyTexture(model, material->texture3D, "SavekeyLTexture3D");
}

void VN_savekeyGTexture3D(__VN_Model *model)
{
    if (model)
        keyTexture(model, model->txt3D, "SavekeyGTexture3D");
}
