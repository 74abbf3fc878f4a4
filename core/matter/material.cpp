// The settings of materials: defaults, copies, comparison, and their end.

#include "core/matter/material.h"

#include <stdlib.h>
#include <string.h>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/matter/settings_list.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/matter/users.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/model.h"
#include "core/system/alloc.h"

static constexpr __VN_Material newMaterial(float alpha)
{
    // Fields that aren't set below stay zero: no shaders, textures, user data or neighbours in the
    // chain.
    __VN_Material material{};
    const char name[] = "default";
    // The loop includes the terminating zero, as sizeof counts it: 8 characters for "default".
    for (size_t i = 0; i < sizeof name; ++i)
        material.name[i] = name[i];
    material.shadingModel = VN_SHADING_PHONG;
    material.smoothing = 2;
    material.scale = 1;
    material.ambient = {0.5f, 0.5f, 0.5f, 0};
    material.diffuse = {0.7f, 0.7f, 0.7f, 0};
    material.specular = {1, 1, 1, 0};
    material.exponent = 50;
    material.refraction = 1;
    material.work.refraction = 1;
    material.work.blurFraction = 1;
    material.blurWidth = 1;
    material.blurDecay = 3;
    material.flags = 1;
    material.glId = -1;
    material.dirty = 1;
    material.alpha = alpha;
    return material;
}

// Built at compile time, so that initializers of other static objects can already copy it.
constinit __VN_Material VN_defaultMaterial = newMaterial(0);

void VN_materialInitialize(__VN_Material *material)
{
    // The whole record is overwritten, pointers included, and nothing is freed. What the material
    // owned must be gone before.
    if (material)
        *material = newMaterial(1);
}

__VN_Material *VN_materialAllocate()
{
    auto *material = static_cast<__VN_Material *>(VN_malloc(sizeof(__VN_Material)));
    VN_materialInitialize(material);
    return material;
}

// Copies

// Gives the destination's element a free name that is derived from the source's.
static void setFreeName(const __VN_Material *source, __VN_Material *destination)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(destination);
    if (!elem)
        return;

    VN_elemdictChangeName(dict, chapters::materials, elem, elem->listNode->prefix,
                          VN_elemdictGetNewName(dict, chapters::materials, source->name));
    // The name in the dictionary decides; the material takes it over, cut to 29 characters if it
    // is longer.
    snprintf(destination->name, sizeof destination->name, "%s", elem->listNode->name);
}

using M = __VN_Material;
// vn_materialTakeLook copies and vn_materialEqual compares by this one list, so a setting added
// here counts for both. Name, textures, shaders and user data are handled apart.
static constexpr std::tuple look{
    &M::shadingModel,       &M::smoothing,  &M::scale,       &M::fileShort,
    &M::fileFloat,          &M::ambient,    &M::diffuse,     &M::specular,
    vn_Exact{&M::exponent}, &M::reflect,    &M::reflectBlur, &M::transp,
    &M::transpBlur,         &M::refraction, &M::staticBlur,  vn_Exact{&M::blurWidth},
    vn_Exact{&M::blurDecay}};

void vn_materialTakeLook(const __VN_Material *source, __VN_Material *destination)
{
    vn_copySettings(look, *source, *destination);
    destination->dirty = 1;
}

void VN_materialTransfer(__VN_Material *source, __VN_Material *destination, int rename)
{
    if (!source || !destination || source == destination)
        return;

    // Copied even with rename, since setFreeName changes nothing for a destination without an
    // element.
    memcpy(destination->name, source->name, sizeof source->name);
    if (rename)
        setFreeName(source, destination);

    vn_materialTakeLook(source, destination);

    const VN_ShaderCopyType copyType = rename ? VN_SHADERCOPY_COPY : VN_SHADERCOPY_SHARE;
    vn_shaderTransfer(source->materialShader, &destination->materialShader, copyType);
    vn_shaderTransfer(source->volumeShader, &destination->volumeShader, copyType);
    vn_shaderTransfer(source->shadowShader, &destination->shadowShader, copyType);

    vn_userDataTransfer(source->userData, &destination->userData);
}

__VN_Material *VN_materialCopy(__VN_Material *source)
{
    auto *copy = source ? static_cast<__VN_Material *>(VN_malloc(sizeof(__VN_Material))) : nullptr;
    if (!copy)
        return nullptr;

    *copy = VN_defaultMaterial;
    // vn_materialEnterChain doesn't write the former of the new head, so it has to be null before.
    copy->next = copy->former = nullptr;
    VN_materialTransfer(source, copy, /*rename=*/0);
    vn_materialEnterChain(vn_currentGrafList(), copy);
    return copy;
}

void vn_materialCopyTextureLinks(const __VN_Material *source, __VN_Material *destination)
{
    // Copying from an empty material clears the links by the same assignments.
    const __VN_Material none{};
    if (!source)
        source = &none;

    destination->nbTexture2D = source->nbTexture2D;
    destination->texture2D = source->texture2D;
    destination->lastTexture2D = source->lastTexture2D;
    destination->reflectionMap = source->reflectionMap;
    destination->texture3D = source->texture3D;
}

void vn_materialEnterChain(VN_GrafList *list, __VN_Material *material)
{
    if (!list)
        return;

    // The new material goes in front: with the chain A, B, adding C gives C, A, B, and the former
    // of A becomes C. A material that is already in the chain must leave it first, or the chain
    // would loop.
    material->next = list->materials;
    if (material->next)
        material->next->former = material;
    list->materials = material;
}

// Comparison

static bool hasShader(const __VN_Material &material)
{
    return material.materialShader || material.volumeShader || material.shadowShader;
}

int vn_materialEqual(const __VN_Material *a, const __VN_Material *b)
{
    // A material doesn't count as equal to itself, so a search for duplicates can't merge it away.
    if (a == b || !a || !b || hasShader(*a) || hasShader(*b))
        return 0;

    // A count of 0 or less means no 2D textures, so 0 and -1 are the same here.
    const bool sameCount = a->nbTexture2D == b->nbTexture2D || (a->nbTexture2D <= 0 && b->nbTexture2D <= 0);
    return sameCount && a->reflectionMap == b->reflectionMap && vn_equalSettings(look, *a, *b) &&
           vn_textureEqual(a->texture2D, b->texture2D) && vn_texture3DEqual(a->texture3D, b->texture3D);
}

// The end

// The list may be gone, or may have lost its materials: then only the neighbours know the material.
static void leaveChain(VN_GrafList *list, __VN_Material *material)
{
    __VN_Material *former = material->former, *next = material->next;
    // A neighbour is changed only while it points back to this material. Removing B from A, B, C
    // makes C the next of A and A the former of C; removing A moves the head of the list to B.
    if (former && former->next == material)
        former->next = next;
    else if (list && list->materials == material)
        list->materials = next;
    if (next && next->former == material)
        next->former = former;
    material->next = material->former = nullptr;
}

// Another owner may share a solid texture that has no element: it isn't freed.
static void disposeTextures(__VN_Material *material)
{
    vn_textureChainDispose(&material->texture2D);

    __VN_Texture3D *solid = material->texture3D;
    material->texture3D = nullptr;
    if (!solid)
        return;
    VN_edModelRelaxLTexture3D(material, solid); // else this material would still count as a user
    if (!VN_texture3DStillUsed(solid))
        VN_edDisposeTexture3D(solid);
}

void VN_materialDispose(__VN_Model *model, __VN_Material **material)
{
    // Comes before the test of the material: the triangles go even if there is no material to
    // dispose.
    if (model)
        VN_removeTriangle(model, VN_WITH_SUBTREE);
    __VN_Material *old = material ? *material : nullptr;
    if (!old)
        return;

    // Unlinked first, so that the chain doesn't contain a material whose parts are being freed.
    leaveChain(vn_currentGrafList(), old);
    disposeTextures(old);
    VN_modelResetMaterial(model, old);
    // Each pointer is nulled because the record stays; a later disposal would otherwise free the
    // same instances again.
    for (__VN_UDF **shader : {&old->materialShader, &old->volumeShader, &old->shadowShader}) {
        VN_udfDispose(*shader);
        *shader = nullptr;
    }
    VN_userDataDispose(&old->userData);

    // The texture count, current texture and reflection map are still set, and the last two may
    // point into the chain that disposeTextures has disposed of.
    vn_materialCopyTextureLinks(/*source=*/nullptr, old);
    *material = nullptr;
}

// In the scene

int VN_materialStillUsed(__VN_Material *material)
{
    const __VN_Elem *elem = vn_elementOf(material);
    return vn_isUsed(elem, VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS);
}

void VN_materialSetDirty(__VN_Material *material, int flags)
{
    if (!material)
        return;

    // Set whatever the flags are: the GL definition counts as outdated even if only textures
    // changed.
    material->dirty = 1;
    __VN_Elem *elem = vn_elementOf(material);
    if (elem)
        elem->dirty |= flags & VN_CHANGED_MATERIALS; // textures have files of their own
    for (auto *model : vn_usersOf<__VN_Model>(elem, VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS)) {
        // The models get all flags, while the element above took only VN_CHANGED_MATERIALS.
        vn_modelMarkChanged(model, uint32_t(flags));
        vn_mdlTxtSetDirtyHW(model, VN_WITH_SUBTREE);
    }
}
