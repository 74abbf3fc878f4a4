// Elements for the picture files of 2D textures, one for each file.

#include "core/database/sceneelem.h"

#include <stdlib.h>
#include <string.h>

#include <string>
#include <unordered_set>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/matter/texture2d.h"
#include "core/system/text.h"

// Splits the file's path: the name becomes that of the element, and `subdir` the whole path.
static VN_DbListNode *newPictureNode(const char *file)
{
    char *name = VN_dbfilenameAddSuffix(VN_dbfilenameRemovePath(file), "pic");
    VN_DbListNode *node = VN_dbScnGetListNode(name, /*extra=*/nullptr, /*cutSuffix=*/1);
    free(name);
    if (node)
        VN_strSet(&node->subdir, file);

    return node;
}

// The first live picture for which match() is true, or null.
template <class Match>
static __VN_Elem *findPicture(VN_ElemDict *dict, Match match)
{
    const VN_ElemList &list = dict->chapters[chapters::pictures];
    for (__VN_Elem *elem : vn_liveElements(list))
        if (elem->listNode && match(elem))
            return elem;

    return nullptr;
}

int VN_elemdictAddPicture(VN_ElemDict *dict, const char *file, glb_map *map, int oncePerFile)
{
    VN_DbListNode *node = dict && file && VN_addInDictionary ? newPictureNode(file) : nullptr;
    if (!node)
        return 1;

    // Pictures with the same name in different directories are different.
    __VN_Elem *known = findPicture(dict, [=](const __VN_Elem *elem) {
        return vn_textsEqual(elem->listNode->subdir, file) && (oncePerFile || !elem->data);
    });
    if (known) {
        if (!oncePerFile)
            known->data = map;
        VN_dbListNodeFree(node);
        return 1;
    }

    const int index = VN_elemdictAddElem(dict, chapters::pictures, node, map, /*grafNode=*/nullptr,
                                         /*sceneId=*/0, /*dscId=*/0);
    if (__VN_Elem *elem = VN_elemdictGetElem(dict, chapters::pictures, index))
        elem->isNew = VN_ELEM_LOADING; // the file exists, so there is nothing to write
    return 1;
}

int VN_elemdictPictureElemRemove(VN_ElemDict *dict, glb_map *map, const char *)
{
    const int index = map ? VN_elemdictFindElemByData(dict, chapters::pictures, map) : -1;
    if (index < 0)
        return 0;

    vn_elemdictFreeElement(dict, chapters::pictures, index);
    return 1;
}

int VN_edPictureElemRename(const char *oldFile, const char *newFile)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !oldFile || !newFile)
        return 0;

    // Searches by path first, since pictures in different directories may have the same name, and then by name.
    __VN_Elem *elem =
        findPicture(dict, [=](auto *picture) { return vn_textsEqual(picture->listNode->subdir, oldFile); });
    VN_DbListNode *old = elem ? nullptr : newPictureNode(oldFile);
    if (old)
        elem = findPicture(dict,
                           [=](auto *picture) { return vn_textsEqual(picture->listNode->name, old->name); });
    VN_dbListNodeFree(old);
    VN_DbListNode *node = elem ? newPictureNode(newFile) : nullptr;
    if (!node)
        return 0;

    VN_dbListNodeFree(elem->listNode);
    VN_dbIconFree(elem);
    elem->listNode = node;
    node->slot = elem->index;
    elem->isNew = VN_ELEM_MADE;
    return 1;
}

void vn_edRemoveDoubledPictures(VN_ElemDict *dict)
{
    const VN_ElemList &list = dict->chapters[chapters::pictures];
    std::unordered_set<std::string> known;
    for (const bool withMap : {true, false})
        for (const __VN_Elem *elem : vn_liveElements(list)) {
            if (!elem->listNode || (elem->data != nullptr) != withMap)
                continue;
            if (!known.insert(elem->listNode->subdir).second && !withMap)
                vn_elemdictFreeElement(dict, chapters::pictures, elem->index);
        }
}

void VN_deleteImageMapElems(VN_ElemDict *dict)
{
    for (const __VN_Elem *elem : vn_liveElements(vn_elemdictChapter(dict, chapters::pictures)))
        if (elem->data)
            vn_elemdictFreeElement(dict, chapters::pictures, elem->index);
}
