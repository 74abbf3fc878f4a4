// The shader instances of materials, textures and lights, which are copied, freed and registered with their owner

#include "core/database/chapters.h"
#include "core/database/sceneelem.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"

static constexpr struct {
    __VN_UDF *__VN_Material::*slot;
    VN_ChapKind kind;
} materialSlots[] = {
    {&__VN_Material::materialShader, VN_CHAP_MATERIAL_SHADERS},
    {&__VN_Material::volumeShader, VN_CHAP_VOLUME_SHADERS},
    {&__VN_Material::shadowShader, VN_CHAP_SHADOW_SHADERS},
};

// Internal instances aren't copied: the slot is empty then.
static void copyInto(__VN_UDF *&slot, __VN_UDF *shader, void *owner, VN_ChapKind ownerKind)
{
    slot = VN_udfCopy(shader);
    vn_udfTakeElements(slot, shader);
    if (slot)
        VN_edAddUDF(owner, VN_cid.id[ownerKind], slot);
}

void VN_copyMaterialShaders(__VN_Material *to, __VN_Material *from)
{
    if (!to || !from)
        return;

    // The chapter of a shader decides about its new slot, not the slot that it had
    __VN_UDF *const shaders[] = {from->materialShader, from->volumeShader, from->shadowShader};
    for (__VN_UDF *shader : shaders)
        for (const auto &[slot, kind] : materialSlots)
            if (shader && shader->chapterId == VN_cid.id[kind])
                copyInto(to->*slot, shader, to, VN_CHAP_MATERIALS);
}

void VN_connectMaterialShaders(__VN_Material *material)
{
    for (const auto &[slot, kind] : materialSlots)
        if (material && material->*slot)
            VN_edAddUDF(material, chapters::materials, material->*slot);
}

void VN_deleteMaterialShaders(__VN_Material *material)
{
    if (!material)
        return;

    for (const auto &[slot, kind] : materialSlots) {
        __VN_UDF *&shader = material->*slot;
        if (!shader)
            continue;
        VN_edDisposeUDF(shader, shader->chapterId);
        VN_udfDispose(shader);
        shader = nullptr;
    }
}

// A texture keeps an instance that it has already, as after copying.
static void copyUnlessThere(__VN_UDF *&slot, __VN_UDF *shader, void *owner, VN_ChapKind ownerKind)
{
    if (slot) {
        if (slot->shader == shader->shader) // the user may have chosen another one for the copy
            vn_udfTakeElements(slot, shader);
        VN_edAddUDF(owner, VN_cid.id[ownerKind], slot);
    } else {
        copyInto(slot, shader, owner, ownerKind);
    }
}

void VN_copyT2DShader(__VN_LclMap *texture, __VN_UDF *shader)
{
    if (texture && shader)
        copyUnlessThere(texture->shader, shader, texture, VN_CHAP_TEXTURES2D);
}

void VN_copyT3DShader(__VN_Texture3D *texture, __VN_UDF *shader)
{
    if (texture && shader)
        copyUnlessThere(texture->udf, shader, texture, VN_CHAP_TEXTURES3D);
}

void VN_copyLightShader(light *lig, __VN_UDF *shader)
{
    if (lig && shader)
        copyInto(lig->shader, shader, lig, VN_CHAP_LIGHTS);
}
