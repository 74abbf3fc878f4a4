/*
 * Takes the materials that have an object but no node and no live user out of the live elements,
 * then the textures and shaders that nothing live uses any more. Both steps share `hidden`, which
 * serves as the queue of the search and as the list from which the destructor restores the
 * elements.
 */
#include "core/database/scenefile/merged_materials.h"

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"

static bool isPartOfMaterials(int chapter)
{
    const VN_ChapKind kind = vn_chapterKind(chapter);
    return kind == VN_CHAP_TEXTURES2D || kind == VN_CHAP_TEXTURES3D || vn_isShaderChapter(kind);
}

static bool isUsed(VN_ElemDict *dict, const __VN_Elem *elem)
{
    for (const VN_ARelation &user : vn_relations(elem->backward)) {
        if (vn_elemdictLiveElem(dict, user.chapter, user.elem))
            return true;
    }
    return false;
}

vn_WithoutMergedMaterials::vn_WithoutMergedMaterials(VN_ElemDict *dict)
{
    const VN_ElemList &materials = dict->chapters[chapters::materials];
    for (__VN_Elem *elem : vn_liveElements(materials))
        if (elem->data && !elem->grafNode && !isUsed(dict, elem)) {
            elem->deleteState = VN_ELEM_UNWRITTEN;
            hidden.push_back(elem);
        }
    // An index instead of iterators, because the body appends to `hidden`. Parts found here are
    // searched in turn, which leads from a material to its texture and on to the texture's shader.
    for (size_t next = 0; next < hidden.size(); ++next)
        for (const VN_ARelation &relation : vn_relations(hidden[next]->forward)) {
            __VN_Elem *part = isPartOfMaterials(relation.chapter)
                                  ? vn_elemdictLiveElem(dict, relation.chapter, relation.elem)
                                  : nullptr;
            // A texture that a live material uses stays. One shared by two hidden materials is
            // hidden with the first; for the second it is no longer live, so it isn't listed
            // twice.
            if (!part || isUsed(dict, part))
                continue;
            part->deleteState = VN_ELEM_UNWRITTEN;
            hidden.push_back(part);
        }
}

vn_WithoutMergedMaterials::~vn_WithoutMergedMaterials()
{
    for (__VN_Elem *elem : hidden)
        elem->deleteState = VN_ELEM_LIVE;
}
