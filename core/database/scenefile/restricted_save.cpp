// Saves without materials and textures, which can be created again from the models. Materials and textures are still
// saved if no model uses them, if an animation or anything else refers to them, or if another material or texture
// that is saved needs them.

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/database/spreadsheet.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"

int32_t vn_saveOptNoMatTxt, vn_saveOptNoOldVer;

void VN_elemdictSetSaveOptions(int noMatTxt, int keepOldVersions)
{
    vn_saveOptNoMatTxt = noMatTxt;
    vn_saveOptNoOldVer = keepOldVersions;
}

void VN_elemdictGetSaveOptions(int *noMatTxt, int *keepOldVersions)
{
    *noMatTxt = vn_saveOptNoMatTxt;
    *keepOldVersions = vn_saveOptNoOldVer;
}

namespace
{

enum Direction { users, used }; // elements with a relation to this one, or those that it relates to

// Whether the test is true for a related element. It doesn't change which relation is current, so calls can be nested.
template <class Test>
bool anyRelated(VN_ElemDict *dict, const __VN_Elem *elem, Direction direction, int id, VN_ChapKind kind,
                Test test)
{
    const VN_Relations &side = direction == used ? elem->forward : elem->backward;
    const int group = direction == used ? VN_RELGR_RENDER : VN_RELGR_PARAM;
    if (group >= side.nbGroups)
        return false;
    for (const VN_ARelation &rel : vn_relations(side.groups[group])) {
        if (rel.id != id || rel.chapter != VN_cid.id[kind])
            continue;
        __VN_Elem *other = vn_elementAt(dict, rel);
        if (other && test(other))
            return true;
    }
    return false;
}

__VN_Elem *firstRelated(VN_ElemDict *dict, const __VN_Elem *elem, Direction direction, int id,
                        VN_ChapKind kind)
{
    __VN_Elem *first = nullptr;
    anyRelated(dict, elem, direction, id, kind, [&](__VN_Elem *other) { return first = other; });
    return first;
}

bool isUse(int relation)
{
    switch (relation) {
    case VN_REL_MODEL_MATERIAL:
    case VN_REL_GLOBAL_TEXTURE2D:
    case VN_REL_LOCAL_TEXTURE2D:
    case VN_REL_REFLECTION_TEXTURE:
    case VN_REL_GLOBAL_TEXTURE3D:
    case VN_REL_LOCAL_TEXTURE3D:
        return true;
    default:
        return relation < 0; // created again for each evaluation
    }
}

// Whether other relations than the use by models and materials refer to the element, for example those of its curves,
// of expressions, effects, shaders and selections. Such an element can't be created again from its model.
bool isNeeded(const __VN_Elem *elem)
{
    for (const VN_Relations *side : {&elem->forward, &elem->backward})
        for (const VN_ARelation &rel : vn_relations(*side))
            if (!isUse(rel.id))
                return true;
    return false;
}

// All materials or textures of one owner are saved together, since their order matters.
bool isAnyNeeded(VN_ElemDict *dict, const __VN_Elem *owner, int id, VN_ChapKind kind)
{
    return anyRelated(dict, owner, used, id, kind, isNeeded);
}

bool isFirstNeeded(VN_ElemDict *dict, const __VN_Elem *owner, int id, VN_ChapKind kind)
{
    const __VN_Elem *first = firstRelated(dict, owner, used, id, kind);
    return first && isNeeded(first);
}

// Whether no model or material uses the element.
bool isUnused(const __VN_Elem *elem)
{
    for (const VN_ARelation &rel : vn_relations(elem->backward))
        if (rel.id >= 0 && isUse(rel.id))
            return false;
    return true;
}

bool isSaved(VN_ElemDict *dict, VN_ChapKind kind, __VN_Elem *elem)
{
    return !vn_elemCheckRestrictedSave(dict, VN_cid.id[kind], elem, /*deep=*/0);
}

bool keepsMaterial(VN_ElemDict *dict, const __VN_Elem *elem)
{
    if (anyRelated(dict, elem, users, VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS, [=](__VN_Elem *model) {
            return isAnyNeeded(dict, model, VN_REL_MODEL_MATERIAL, VN_CHAP_MATERIALS);
        }))
        return true;

    const __VN_Material *material = vn_materialOf(elem);
    if (!material)
        return false;
    for (__VN_LclMap *texture = material->texture2D; texture; texture = texture->next) {
        const int index = VN_elemdictFindElemByData(dict, chapters::textures2D, texture);
        if (isSaved(dict, VN_CHAP_TEXTURES2D, VN_elemdictGetElem(dict, chapters::textures2D, index)))
            return true;
    }
    return isSaved(dict, VN_CHAP_TEXTURES3D,
                   firstRelated(dict, elem, used, VN_REL_LOCAL_TEXTURE3D, VN_CHAP_TEXTURES3D));
}

bool keepsTexture2D(VN_ElemDict *dict, const __VN_Elem *elem)
{
    return anyRelated(dict, elem, users, VN_REL_GLOBAL_TEXTURE2D, VN_CHAP_MODELS,
                      [=](__VN_Elem *model) {
                          return isAnyNeeded(dict, model, VN_REL_GLOBAL_TEXTURE2D, VN_CHAP_TEXTURES2D);
                      }) ||
           anyRelated(dict, elem, users, VN_REL_LOCAL_TEXTURE2D, VN_CHAP_MATERIALS, [=](__VN_Elem *material) {
               return isAnyNeeded(dict, material, VN_REL_LOCAL_TEXTURE2D, VN_CHAP_TEXTURES2D);
           });
}

// Each owner has only one 3D texture.
bool keepsTexture3D(VN_ElemDict *dict, const __VN_Elem *elem)
{
    return anyRelated(dict, elem, users, VN_REL_GLOBAL_TEXTURE3D, VN_CHAP_MODELS,
                      [=](__VN_Elem *model) {
                          return isFirstNeeded(dict, model, VN_REL_GLOBAL_TEXTURE3D, VN_CHAP_TEXTURES3D);
                      }) ||
           anyRelated(dict, elem, users, VN_REL_LOCAL_TEXTURE3D, VN_CHAP_MATERIALS, [=](__VN_Elem *material) {
               return isFirstNeeded(dict, material, VN_REL_LOCAL_TEXTURE3D, VN_CHAP_TEXTURES3D);
           });
}

// A texture is also saved if the material that uses it is saved.
bool keepsOwner(VN_ElemDict *dict, const __VN_Elem *elem, int id)
{
    return isSaved(dict, VN_CHAP_MATERIALS, firstRelated(dict, elem, users, id, VN_CHAP_MATERIALS));
}

} // namespace

int vn_elemCheckRestrictedSave(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int deep)
{
    if (!elem)
        return 1;
    if (chapter == chapters::spreadsheets)
        return VN_spdIsPredefined(elem);
    if (!vn_saveOptNoMatTxt)
        return 0;

    const bool isLook =
        chapter == chapters::materials || chapter == chapters::textures2D || chapter == chapters::textures3D;
    if (!isLook || isUnused(elem))
        return 0;
    if (chapter == chapters::materials)
        return !keepsMaterial(dict, elem);
    if (chapter == chapters::textures2D)
        return !(deep && keepsOwner(dict, elem, VN_REL_LOCAL_TEXTURE2D)) && !keepsTexture2D(dict, elem);
    return !(deep && keepsOwner(dict, elem, VN_REL_LOCAL_TEXTURE3D)) && !keepsTexture3D(dict, elem);
}
