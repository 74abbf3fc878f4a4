// Renderers use a dictionary of their own. These functions give its objects materials, textures and shader instances by
// relations only. The objects themselves and the scene's elements don't change.

#include "core/database/sceneelem.h"

#include <stdio.h>

#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"

namespace
{
// A type of relation by which one object uses another.
struct Use {
    int id;
    // Both are kinds, not chapter numbers. VN_cid.id turns a kind into the number of its chapter
    // when a relation is made or looked up. The owner is the source of the relation and the used
    // object is its target.
    VN_ChapKind owner, used;
};
} // namespace

// A model can have several of these relations, and their order has a meaning: curMtrl of the model
// is a position in the list that usedBy returns for this use.
static const Use modelMaterial = {VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS, VN_CHAP_MATERIALS};
static const Use modelTexture2D = {VN_REL_GLOBAL_TEXTURE2D, VN_CHAP_MODELS, VN_CHAP_TEXTURES2D};
static const Use modelTexture3D = {VN_REL_GLOBAL_TEXTURE3D, VN_CHAP_MODELS, VN_CHAP_TEXTURES3D};
static const Use materialTexture2D = {VN_REL_LOCAL_TEXTURE2D, VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D};
static const Use materialTexture3D = {VN_REL_LOCAL_TEXTURE3D, VN_CHAP_MATERIALS, VN_CHAP_TEXTURES3D};

// Materials and textures share one relation type for their shaders, so the chapter of the shader
// is what tells, for example, a volume shader of a material from its shadow shader.
static Use shaderUse(VN_ChapKind owner, VN_ChapKind shaders)
{
    return {VN_REL_SHADER_INSTANCE, owner, shaders};
}

static constexpr int firstRule = 0; // 1 also means the first rule

// Owner and used are indexes within the two chapters of the use, so an object needs an element in
// this dictionary before it can be related.
static void relate(VN_ElemDict *dict, const Use &use, int owner, int used)
{
    VN_elemdictAddUnCompleteRelation(dict, &VN_RD, VN_cid.id[use.owner], VN_cid.id[use.used], owner, used,
                                     use.id, firstRule);
}

static void unrelate(VN_ElemDict *dict, const Use &use, int owner, int used)
{
    VN_elemdictRemoveUncompleteRelPair(dict, &VN_RD, VN_cid.id[use.owner], VN_cid.id[use.used], owner, used,
                                       use.id, firstRule);
}

// The result is a list of its own, so callers can remove or add relations while they go through
// it.
static std::vector<__VN_Elem *> usedBy(VN_ElemDict *dict, const Use &use, const __VN_Elem *owner)
{
    return vn_relationTargets(dict, owner, VN_RELGR_RENDER, use.id, VN_cid.id[use.used]);
}

// A null dictionary gives a null element, so the functions below can pass on the dictionary they
// got and test just the element.
static __VN_Elem *element(VN_ElemDict *dict, VN_ChapKind kind, int index)
{
    return dict ? VN_elemdictGetElem(dict, VN_cid.id[kind], index) : nullptr;
}

static void removeAll(VN_ElemDict *dict, const Use &use, const __VN_Elem *owner)
{
    if (!dict || !owner)
        return;
    const std::vector<__VN_Elem *> used = usedBy(dict, use, owner);
    // The list was taken before the first removal, so the loop still knows the elements whose
    // relations are gone. With three entries it handles 2, 1 and 0. The test comes before the
    // decrement takes effect, so the body doesn't see an index below 0.
    for (size_t i = used.size(); i-- > 0;)
        unrelate(dict, use, owner->index, used[i]->index);
}

// Meant for uses with at most one target, which are shader instances and solid textures. Further
// relations of the same use would stay. The used element itself remains in the dictionary.
static void removeFirst(VN_ElemDict *dict, const Use &use, const __VN_Elem *owner)
{
    const std::vector<__VN_Elem *> used = usedBy(dict, use, owner);
    if (!used.empty())
        unrelate(dict, use, owner->index, used.front()->index);
}

int VN_dictAddElemData(VN_ElemDict *dict, int chapter, void *data)
{
    if (!dict || chapter < 0 || chapter >= dict->nbChapters)
        return -1;

    int index = -1;
    // An object that already has an element in the chapter keeps it, so a texture shared by two
    // materials gets one element and two relations. Null data isn't searched for, so each such
    // call adds another element.
    if (data && VN_elemdictGetElemFromData(dict, chapter, data, &index))
        return index;
    return VN_elemlistAddElem(&dict->chapters[chapter], /*node=*/nullptr, data, /*grafNode=*/nullptr,
                              /*sceneId=*/0, /*dscId=*/0,
                              /*makeGroups=*/1,
                              /*reuseSlot=*/0);
}

// --- shader instances

static void addShader(VN_ElemDict *dict, const Use &use, int owner, __VN_UDF *shader)
{
    // Without a shader nothing is related. Since the callers remove the old relation first, a
    // shader that was taken off an object also disappears from the dictionary's relations.
    if (shader)
        relate(dict, use, owner, VN_dictAddElemData(dict, VN_cid.id[use.used], shader));
}

static void setMaterialShaders(VN_ElemDict *dict, int material, __VN_UDF *materialShader,
                               __VN_UDF *volumeShader, __VN_UDF *shadowShader)
{
    const __VN_Elem *elem = element(dict, VN_CHAP_MATERIALS, material);
    // A deleted material keeps the relations it has.
    if (!elem || elem->deleteState != VN_ELEM_LIVE)
        return;

    const struct {
        Use use;
        __VN_UDF *shader;
    } slots[] = {{shaderUse(VN_CHAP_MATERIALS, VN_CHAP_MATERIAL_SHADERS), materialShader},
                 {shaderUse(VN_CHAP_MATERIALS, VN_CHAP_VOLUME_SHADERS), volumeShader},
                 {shaderUse(VN_CHAP_MATERIALS, VN_CHAP_SHADOW_SHADERS), shadowShader}};
    // All old relations go before new ones are made. A slot whose shader is null now ends up
    // without a relation, instead of keeping the former shader.
    for (const auto &slot : slots)
        removeFirst(dict, slot.use, elem);
    for (const auto &slot : slots)
        addShader(dict, slot.use, material, slot.shader);
}

static void setShader2D(VN_ElemDict *dict, int texture, __VN_UDF *shader)
{
    const __VN_Elem *elem = element(dict, VN_CHAP_TEXTURES2D, texture);
    if (!elem)
        return;

    // The shader of a 2D texture is in one of two chapters, depending on the mapping method. Both
    // relations are removed, because the method may have changed since the last call. If a
    // reflection becomes another method, the old relation is in the environment chapter and the
    // new one goes to the texture chapter.
    const Use asEnvironment = shaderUse(VN_CHAP_TEXTURES2D, VN_CHAP_ENVIRON_SHADERS);
    const Use asTexture = shaderUse(VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURE2D_SHADERS);
    removeFirst(dict, asEnvironment, elem);
    removeFirst(dict, asTexture, elem);
    if (const __VN_LclMap *map = vn_texture2DOf(elem)) {
        const bool reflects = map->method == VN_T2D_TRACED_REFLECTION || map->method == VN_T2D_REFLECTION;
        addShader(dict, reflects ? asEnvironment : asTexture, texture, shader);
    }
}

static void setShader3D(VN_ElemDict *dict, int texture, __VN_UDF *shader)
{
    const __VN_Elem *elem = element(dict, VN_CHAP_TEXTURES3D, texture);
    if (!elem)
        return;

    const Use use = shaderUse(VN_CHAP_TEXTURES3D, VN_CHAP_TEXTURE3D_SHADERS);
    removeFirst(dict, use, elem);
    // An element without data loses its shader relation and gets no new one.
    if (elem->data)
        addShader(dict, use, texture, shader);
}

// --- textures

static void addTextures2D(VN_ElemDict *dict, const Use &use, int owner, __VN_LclMap *first)
{
    // Goes from the given texture to the end of its list, so callers pass the head to relate all
    // of it. A null dictionary makes the loop end at once. Relations that the owner already has
    // are not removed here, which is why replaceTextures2D does that first.
    for (__VN_LclMap *texture = dict ? first : nullptr; texture; texture = texture->next) {
        const int index = VN_dictAddElemData(dict, chapters::textures2D, texture);
        relate(dict, use, owner, index);
        // Comes after the texture was added, since setShader2D looks the texture up by its index.
        setShader2D(dict, index, texture->shader);
    }
}

static void addTexture3D(VN_ElemDict *dict, const Use &use, int owner, __VN_Texture3D *texture)
{
    if (!dict || !texture)
        return;
    const int index = VN_dictAddElemData(dict, chapters::textures3D, texture);
    relate(dict, use, owner, index);
    setShader3D(dict, index, texture->udf);
}

void VN_dictAddT2dGlbRelations(VN_ElemDict *dict, int model, __VN_LclMap *first)
{
    addTextures2D(dict, modelTexture2D, model, first);
}

void VN_dictAddT2dLclRelations(VN_ElemDict *dict, int material, __VN_LclMap *first)
{
    // Local textures belong to the material's element, so all models that use the material share
    // them.
    addTextures2D(dict, materialTexture2D, material, first);
}

void VN_dictAddT3dGlbRelation(VN_ElemDict *dict, int model, __VN_Texture3D *texture)
{
    addTexture3D(dict, modelTexture3D, model, texture);
}

void VN_dictAddT3dLclRelation(VN_ElemDict *dict, int material, __VN_Texture3D *texture)
{
    addTexture3D(dict, materialTexture3D, material, texture);
}

void VN_dictRemoveMatRelations(VN_ElemDict *dict, int model)
{
    // Only the links from the model go. The materials stay in the dictionary with their own
    // textures and shaders.
    removeAll(dict, modelMaterial, element(dict, VN_CHAP_MODELS, model));
}

void VN_dictRemoveT2dGlobalRelations(VN_ElemDict *dict, __VN_Elem *model)
{
    removeAll(dict, modelTexture2D, model);
}

void VN_dictRemoveT2dLocalRelations(VN_ElemDict *dict, __VN_Elem *material)
{
    removeAll(dict, materialTexture2D, material);
}

void VN_dictRemoveT3dGlbRelation(VN_ElemDict *dict, int model)
{
    removeFirst(dict, modelTexture3D, element(dict, VN_CHAP_MODELS, model));
}

void VN_dictRemoveT3dLclRelation(VN_ElemDict *dict, int material)
{
    removeFirst(dict, materialTexture3D, element(dict, VN_CHAP_MATERIALS, material));
}

// --- copying materials and textures from one element to another

static void copyUses(VN_ElemDict *dict, const Use &use, const __VN_Elem *from, const __VN_Elem *to,
                     size_t limit)
{
    if (!dict || !from || !to)
        return;
    const std::vector<__VN_Elem *> used = usedBy(dict, use, from);
    // The new relations lead to the same elements, and they are added to those the target already
    // has. If the source has three textures, SIZE_MAX copies all three and a limit of 1 copies the
    // first.
    for (size_t i = 0; i < used.size() && i < limit; ++i)
        relate(dict, use, to->index, used[i]->index);
}

void VN_dictCopyMaterialRel(VN_ElemDict *dict, __VN_Elem *from, __VN_Elem *to)
{
    copyUses(dict, modelMaterial, from, to, SIZE_MAX);
}

void VN_dictCopyTexture2dRel(VN_ElemDict *dict, __VN_Elem *from, __VN_Elem *to)
{
    copyUses(dict, modelTexture2D, from, to, SIZE_MAX);
}

void VN_dictCopyTexture3dRel(VN_ElemDict *dict, __VN_Elem *from, __VN_Elem *to)
{
    constexpr size_t limit = 1; // a model has at most one solid texture
    copyUses(dict, modelTexture3D, from, to, limit);
}

// --- attaching materials and textures for the user

// The material that gets new local textures.
static __VN_Elem *currentMaterial(VN_ElemDict *dict, const __VN_Elem *model)
{
    const __VN_Model *object = vn_modelOf(model);
    // A negative number means that there is no current material. It has to be sorted out before
    // the cast below, which would turn it into a huge position.
    if (!object || object->curMtrl < 0)
        return nullptr;
    const std::vector<__VN_Elem *> materials = usedBy(dict, modelMaterial, model);
    const auto current = static_cast<size_t>(object->curMtrl);
    // The current number may equal the count, which is the place where the next material goes.
    // With two materials, 0 and 1 give an element and 2 gives null, so no texture is attached.
    return current < materials.size() ? materials[current] : nullptr;
}

static __VN_Elem *elementOf(VN_ElemDict *dict, __VN_Model *model)
{
    return VN_elemdictGetElemFromData(dict, chapters::models, model, nullptr);
}

static void replaceTextures2D(VN_ElemDict *dict, const Use &use, const __VN_Elem *owner, __VN_LclMap *first)
{
    // This also covers a model that isn't in the dictionary and, for local textures, one without a
    // current material.
    if (!owner)
        return;
    removeAll(dict, use, owner);
    addTextures2D(dict, use, owner->index, first);
}

void VN_dictAttachT2dGlobal(VN_ElemDict *dict, __VN_Model *model, __VN_LclMap *first)
{
    // An empty list leaves the present textures as they are. VN_dictRemoveT2dGlobalRelations takes
    // them off.
    if (dict && model && first)
        replaceTextures2D(dict, modelTexture2D, elementOf(dict, model), first);
}

void VN_dictAttachT2dLocal(VN_ElemDict *dict, __VN_Model *model, __VN_LclMap *first)
{
    if (dict && model && first)
        replaceTextures2D(dict, materialTexture2D, currentMaterial(dict, elementOf(dict, model)), first);
}

static void replaceTexture3D(VN_ElemDict *dict, const Use &use, const __VN_Elem *owner, int texture)
{
    const __VN_Elem *elem = element(dict, VN_CHAP_TEXTURES3D, texture);
    // Both elements are checked before the old relation is removed, so an index without an element
    // leaves the owner's present texture in place. The texture must be in the dictionary already,
    // unlike for addTexture3D, which adds it.
    if (!owner || !elem)
        return;

    removeFirst(dict, use, owner);
    relate(dict, use, owner->index, texture);
    if (elem->deleteState == VN_ELEM_LIVE && elem->data)
        setShader3D(dict, texture, vn_texture3DOf(elem)->udf);
}

void VN_dictReplaceT3dGlb(VN_ElemDict *dict, int model, int texture)
{
    replaceTexture3D(dict, modelTexture3D, element(dict, VN_CHAP_MODELS, model), texture);
}

void VN_dictReplaceT3dLcl(VN_ElemDict *dict, int model, int texture)
{
    replaceTexture3D(dict, materialTexture3D, currentMaterial(dict, element(dict, VN_CHAP_MODELS, model)),
                     texture);
}

static void relateMaterial(VN_ElemDict *dict, int model, const __VN_Elem *elem)
{
    relate(dict, modelMaterial, model, elem->index);
    if (const __VN_Material *material = vn_materialOf(elem))
        setMaterialShaders(dict, elem->index, material->materialShader, material->volumeShader,
                           material->shadowShader);
}

// The order of the relations is that of the model's materials, so all of them are created again.
static void replaceMaterial(VN_ElemDict *dict, int model, std::vector<__VN_Elem *> materials, size_t index,
                            __VN_Elem *material)
{
    VN_dictRemoveMatRelations(dict, model);
    // The list is a copy, so it outlasts the removal above. If the materials are A, B, C and D
    // replaces position 1, the relations become A, D, C. Removing B alone and adding D would give
    // A, C, D, and the current number 1 would then mean C.
    materials[index] = material;
    for (__VN_Elem *elem : materials) {
        relateMaterial(dict, model, elem);
        if (const __VN_Material *object = vn_materialOf(elem)) {
            VN_dictAddT2dLclRelations(dict, elem->index, object->texture2D);
            VN_dictAddT3dLclRelation(dict, elem->index, object->texture3D);
        }
    }
}

void VN_dictAttachMaterialToSelectedModels(VN_ElemDict *dict, __VN_Material *material)
{
    if (!dict || !material)
        return;

    // The material gets its element even if no model is selected, and all selected models share
    // this element.
    __VN_Elem *elem =
        element(dict, VN_CHAP_MATERIALS, VN_dictAddElemData(dict, chapters::materials, material));
    if (!elem)
        return;
    for (const __VN_Elem *model : vn_liveElements(dict->chapters[chapters::models])) {
        if (!model->data || model->selState < VN_SELECTED_NODE || model->selState > VN_SELECTED_HEAD)
            continue;

        const std::vector<__VN_Elem *> materials = usedBy(dict, modelMaterial, model);
        const int count = static_cast<int>(materials.size());
        const int current = vn_modelOf(model)->curMtrl;
        // A model without materials takes this one whatever its current number is. With two
        // materials, a current number of 2 appends, 1 replaces the second, and 3 or a negative
        // number is an error.
        if (count == 0 || count == current)
            relateMaterial(dict, model->index, elem);
        else if (current < 0 || count < current) {
            vn_printMessage(VN_SEVERITY_ERROR,
                            "%s, %d: VN_dictAttachMaterialToSelectedModels(): Error: mdl->currMtrl > nbMat",
                            "renutil/renu_dict", 346);
            // Ends the whole loop. Models handled before this one keep the new material, and later
            // ones don't get it.
            return;
        } else
            replaceMaterial(dict, model->index, materials, current, elem);
    }
}
