// Save key of materials and textures.

#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// False, and the user is told, when the command finds nothing to key.
static bool has(const void *what, const char *command, const char *name)
{
    if (!what)
        vn_printMessage(VN_SEVERITY_ERROR, "%s... model does not have a %s.", command, name);
    return what != nullptr;
}

static void keyTexture(__VN_Model *model, __VN_LclMap *texture, const char *command)
{
    if (!has(texture, command, "texture"))
        return;

    vn_keyAttributes(VN_edGetElemFromTexture2D(texture, nullptr), texture,
                     {VN_ATTR_TEXTURE2D_U_SCALE, VN_ATTR_TEXTURE2D_V_SCALE, VN_ATTR_TEXTURE2D_U_OFFSET,
                      VN_ATTR_TEXTURE2D_V_OFFSET, VN_ATTR_TEXTURE2D_AMBIENT, VN_ATTR_TEXTURE2D_DIFFUSE,
                      VN_ATTR_TEXTURE2D_SPECULAR, VN_ATTR_TEXTURE2D_REFLECT_MAP,
                      VN_ATTR_TEXTURE2D_TRANSPARENCY, VN_ATTR_TEXTURE2D_ROUGHNESS, VN_ATTR_TEXTURE2D_ROTATION,
                      VN_ATTR_TEXTURE2D_BLENDING, VN_ATTR_TEXTURE2D_REFLECTION,
                      VN_ATTR_TEXTURE2D_SUPPORT_ROTATION, VN_ATTR_TEXTURE2D_SUPPORT_SCALING,
                      VN_ATTR_TEXTURE2D_SUPPORT_TRANSLATION});
    vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
}

static void keyTexture(__VN_Model *model, __VN_Texture3D *texture, const char *command)
{
    if (!has(texture, command, "texture3D"))
        return;

    vn_keyAttributes(
        VN_edGetElemFromTexture3D(texture, nullptr), texture,
        {VN_ATTR_TEXTURE3D_TURBULENCE, VN_ATTR_TEXTURE3D_FREQUENCY,    VN_ATTR_TEXTURE3D_EXPONENT,
         VN_ATTR_TEXTURE3D_ANGLE,      VN_ATTR_TEXTURE3D_RAMP1,        VN_ATTR_TEXTURE3D_RAMP2,
         VN_ATTR_TEXTURE3D_RAMP3,      VN_ATTR_TEXTURE3D_COLOUR1,      VN_ATTR_TEXTURE3D_COLOUR2,
         VN_ATTR_TEXTURE3D_COLOUR3,    VN_ATTR_TEXTURE3D_COLOUR4,      VN_ATTR_TEXTURE3D_COLOUR5,
         VN_ATTR_TEXTURE3D_SCALING,    VN_ATTR_TEXTURE3D_ROTATION,     VN_ATTR_TEXTURE3D_TRANSLATION,
         VN_ATTR_TEXTURE3D_AMBIENT,    VN_ATTR_TEXTURE3D_DIFFUSE,      VN_ATTR_TEXTURE3D_SPECULAR,
         VN_ATTR_TEXTURE3D_REFLECTION, VN_ATTR_TEXTURE3D_TRANSPARENCY, VN_ATTR_TEXTURE3D_BLENDING,
         VN_ATTR_TEXTURE3D_ROUGHNESS});
    vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
}

void VN_savekeyMaterial(__VN_Model *model)
{
    if (!model)
        return;

    vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
    __VN_Material *material = vn_modelCurrentMaterial(model);
    if (has(material, "SavekeyMaterial", "material"))
        vn_keyAttributes(VN_edGetElemFromMaterial(material, nullptr), material,
                         {VN_ATTR_MATERIAL_AMBIENT, VN_ATTR_MATERIAL_DIFFUSE, VN_ATTR_MATERIAL_SPECULAR,
                          VN_ATTR_MATERIAL_EXPONENT, VN_ATTR_MATERIAL_REFLECTION,
                          VN_ATTR_MATERIAL_TRANSPARENCY, VN_ATTR_MATERIAL_REFRACTION,
                          VN_ATTR_MATERIAL_BLUR_WIDTH, VN_ATTR_MATERIAL_BLUR_DECAY});
}

void VN_savekeyLTexture(__VN_Model *model)
{
    const __VN_Material *material = vn_modelCurrentMaterial(model);
    if (model && has(material, "SavekeyLTexture", "material"))
        keyTexture(model, material->texture2D, "SavekeyLTexture");
}

void VN_savekeyGTexture(__VN_Model *model)
{
    if (model)
        keyTexture(model, model->txt ? model->gTxt : nullptr, "SavekeyGTexture");
}

void VN_savekeyLTexture3D(__VN_Model *model)
{
    const __VN_Material *material = vn_modelCurrentMaterial(model);
    if (model && has(material, "SavekeyLTexture3D", "material"))
        keyTexture(model, material->texture3D, "SavekeyLTexture3D");
}

void VN_savekeyGTexture3D(__VN_Model *model)
{
    if (model)
        keyTexture(model, model->txt3D, "SavekeyGTexture3D");
}
