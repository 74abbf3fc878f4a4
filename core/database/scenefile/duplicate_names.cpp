// Makes names unique, since elements of a chapter are identified by them: all elements with the same name except one
// get a number.

#include "core/database/scenefile/duplicate_names.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/elemdict/elemsearch.h"
#include "core/database/list_settings.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"

// Whether an element needs a unique name. Shared elements are also used by other scenes, and the curves of an animation
// file are found by what they animate. Expressions and setups have one file in each scene, with the scene's name. If it
// can't be read, the element that stands in for it has this name, too, and keeps it.
static bool needsUniqueName(const __VN_Elem *elem, int chapter)
{
    if (elem->standIn && vn_isFileOfScene(chapter))
        return false;
    if (chapter == chapters::expressions && elem->deleteState == VN_ELEM_DELETED)
        return false; // an unreadable expression, whose name undo needs
    return elem->deleteState != VN_ELEM_FREE && elem->deleteState != VN_ELEM_UNREAD && !elem->shared &&
           elem->listNode && (chapter != chapters::animation || elem->hierLevel == 0);
}

static std::string prefixed(const __VN_Elem *elem, const std::string &name)
{
    const char *prefix = elem->listNode->prefix;
    return prefix && prefix[0] ? prefix + ("-" + name) : name;
}

static std::string nameOf(const __VN_Elem *elem)
{
    return elem->listNode->name ? elem->listNode->name : "";
}

// The number must not be cut off, or two elements would have the same file.
static std::string numbered(const std::string &name, int number)
{
    const std::string ending = "_" + std::to_string(number);
    return name.substr(0, vn_dbNameLimit - ending.size()) + ending;
}

static void rename(__VN_Elem *elem, int chapter, const std::string &name)
{
    const std::string former = nameOf(elem);
    vn_dbListNodeSetName(elem->listNode, name.c_str());
    if (elem->deleteState == VN_ELEM_LIVE) {
        VN_edVantElemChangeName(elem, chapter, name.c_str());
        vn_edAnimElemChangeName(elem, chapter, former.c_str(), elem->listNode->prefix, name.c_str());
    }
    elem->isNew = VN_ELEM_MADE;
    elem->standIn = 0; // its name doesn't lead to the unreadable file any more
}

// Of all elements with the same name, the first one with the highest rank keeps it. Elements that are loaded into an
// open scene have a lower rank than those of the scene, and deleted ones need no name until undo restores them.
// Unreadable files and the expressions in them have the highest rank, since they are found only by their names.
static int rankOf(const __VN_Elem *elem, int chapter)
{
    enum Rank { DELETED, LOADED, IN_SCENE, UNREAD };
    const bool isUnread =
        elem->standIn || (chapter == chapters::expressions && elem->hierLevel > 0 && !elem->data);
    return elem->deleteState == VN_ELEM_DELETED ? DELETED
           : isUnread                           ? UNREAD
           : elem->isNew == VN_ELEM_LOADING     ? LOADED
                                                : IN_SCENE;
}

void vn_dbCheckChapterDuplicateNames(VN_ElemList *list, int chapter)
{
    VN_elemlistSortChapterElements(list, chapter, VN_ELM_FULL_NAME, /*ascending=*/1, /*hierarchical=*/0);

    std::vector<__VN_Elem *> elems;
    std::unordered_set<std::string> taken;
    for (int i = 0; i < list->nbElems; ++i) {
        __VN_Elem *elem = list->elems[list->order[i]];
        if (needsUniqueName(elem, chapter)) {
            elems.push_back(elem);
            taken.insert(prefixed(elem, nameOf(elem)));
        }
    }

    struct Name {
        const __VN_Elem *owner;
        int lastNumber = 0;
    };
    std::unordered_map<std::string, Name> used;
    for (const __VN_Elem *elem : elems) {
        const __VN_Elem *&owner =
            used.try_emplace(prefixed(elem, nameOf(elem)), Name{elem}).first->second.owner;
        if (rankOf(elem, chapter) > rankOf(owner, chapter))
            owner = elem;
    }

    // The first number to try follows from how many elements begin with this name: "box_1" and "box_2" follow "box".
    for (size_t i = 0; i < elems.size(); ++i) {
        const std::string name = nameOf(elems[i]), fullName = prefixed(elems[i], name);
        Name &entry = used.at(fullName);
        if (entry.owner == elems[i])
            continue;

        int &number = entry.lastNumber;
        ++number;
        for (size_t next = i + 1; next < elems.size(); ++next, ++number)
            if (!prefixed(elems[next], nameOf(elems[next])).starts_with(fullName + "_"))
                break;
        std::string freeName = numbered(name, number);
        while (!taken.insert(prefixed(elems[i], freeName)).second)
            freeName = numbered(name, ++number);
        rename(elems[i], chapter, freeName);
    }
}

void vn_dbGiveFreeName(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    if (!needsUniqueName(elem, chapter))
        return;
    const std::string name = nameOf(elem);
    int number = vn_elemsearchGreatestNumber(&dict->chapters[chapter], name + "_", /*inPrefixes=*/false);
    std::string freeName;
    do
        freeName = numbered(name, ++number);
    while (VN_elemdictFindElemByPrjName(dict, chapter, elem, elem->listNode->prefix, freeName.c_str()) >= 0);
    rename(elem, chapter, freeName);
}

void VN_dbCheckDuplicateNames(VN_ElemDict *dict)
{
    // These belong to models and are renamed with them, so they are checked last.
    const int late[] = {chapters::animation, chapters::clusters, chapters::shapes};
    const auto check = [=](int chapter) {
        if (dict->chapters[chapter].nbElems > 1)
            vn_dbCheckChapterDuplicateNames(&dict->chapters[chapter], chapter);
    };

    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        if (chapter != late[0] && chapter != late[1] && chapter != late[2] && chapter != chapters::pictures)
            check(chapter);
    for (const int chapter : late)
        check(chapter);
}
