// Names, prefixes and versions of elements. The file of an element is named after them, so two elements of a chapter
// must never have the same ones.

#include "core/database/elemdict.h"

#include <algorithm>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/elemdict/elemsearch.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/load_steps.h"
#include "core/system/text.h"

static bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

static bool isHexDigit(unsigned char c)
{
    return isDigit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F');
}

// The order is decided at the first difference; if one text ends there, it comes first. In ASCII,
// "_" stands after digits and capitals, so "car_1" comes before "car1" only through the special
// cases. They also form a circle: "_" is before "A", "A" before "G", and "G" before "_".
int VN_compareElemName(const char *a, const char *b)
{
    while (*a && *a == *b) {
        ++a;
        ++b;
    }

    const unsigned char first = *a, second = *b;
    if (!first || !second)
        return (first != 0) - (second != 0);
    if (first == '_' && isHexDigit(second))
        return -1;
    if (second == '_' && isHexDigit(first))
        return 1;
    return first - second;
}

// "car_12" becomes "car_", and "123" becomes empty.
static void cutDigits(std::string &stem)
{
    while (!stem.empty() && isDigit(stem.back()))
        stem.pop_back();
}

// The stem is the base name without its final digits, and the number is one more than the greatest
// one that follows this stem in the chapter. With "car_2" and "car_7", the base "car_2" gives
// "car_8". Nothing is reserved: until an element has the name, the next call may return it again.
const char *VN_elemdictGetNewNameId(VN_ElemDict *dict, int chapter, const char *base, int *number,
                                    int usePrefixes)
{
    // Elements only have characters that file names allow, so the base name is converted before it is compared.
    char *validName = VN_dbnameCheckValidity(strdup(base ? base : "obj"), usePrefixes);
    std::string stem = validName ? validName : "";
    free(validName);
    cutDigits(stem);

    // The number must fit at the end of a long name, and must not be too long for the search, or the next call would
    // give the same name again. In both cases the name is shortened, and numbers for the shorter name are searched.
    VN_ElemList *list = vn_elemdictChapter(dict, chapter);
    int next;
    std::string digits;
    for (;;) {
        next = list ? vn_elemsearchGreatestNumber(list, stem, usePrefixes) + 1 : 1;
        digits = std::to_string(next);
        const size_t room = vn_dbNameLimit - digits.size();
        if (stem.empty() || (stem.size() <= room && digits.size() <= vn_elemsearchMostDigits))
            break;
        // At least one character goes in each round, so the loop ends, at the latest with an empty
        // stem.
        stem.resize(std::min(room, stem.size() - 1));
        // The search records a number only from its first digit. A stem that was cut to "x9" would
        // thus find nothing, so it becomes "x".
        cutDigits(stem);
    }

    static char buffer[vn_dbNameLimit + 1];
    const std::string name = stem + digits;
    // copy() returns how many characters it has written, at most the limit, so the final zero
    // stays within the buffer.
    buffer[name.copy(buffer, vn_dbNameLimit)] = 0;
    if (number)
        *number = next;

    return buffer;
}

const char *VN_elemdictGetNewName(VN_ElemDict *dict, int chapter, const char *base)
{
    return VN_elemdictGetNewNameId(dict, chapter, base, nullptr, /*usePrefixes=*/0);
}

const char *VN_elemdictGetNewPrefix(VN_ElemDict *dict, int chapter, const char *base)
{
    return VN_elemdictGetNewNameId(dict, chapter, base, nullptr, /*usePrefixes=*/1);
}

// The copy is made before the old prefix is freed, so `prefix` may be the node's own text. The
// full name must be formatted again, as searches compare it.
static void setPrefix(VN_DbListNode *node, const char *prefix)
{
    char *copy = prefix ? strdup(prefix) : nullptr;
    free(node->prefix);
    node->prefix = copy;
    node->fullName = VN_dbFormatFullName(node);
}

// After a change of its prefix, the element may have the name of another one, whose file it would replace.
static void renameIfTaken(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    if (!elem->data || VN_elemdictCheckDuplElemName(dict, chapter, elem) < 0)
        return;
    VN_DbListNode *node = elem->listNode;
    // The name must leave the static buffer, which the next request for a name overwrites. The old
    // name is freed only afterwards, since the new one is made from it.
    char *name = strdup(VN_elemdictGetNewName(dict, chapter, node->name));
    free(node->name);
    node->name = name;
    node->fullName = VN_dbFormatFullName(node);
    VN_edVantElemChangeName(elem, chapter, name);
}

// Gives the scene's name as a prefix to elements without one, and renames them if another element has this name.
static void fillPrefixes(VN_ElemDict *dict, const char *scene)
{
    // The elements must be collected before the change, because later nobody can tell whose prefix
    // was empty. Only top elements are collected, although members get the prefix, too.
    std::vector<std::pair<int, __VN_Elem *>> changing;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
            if (elem->hierLevel == 0 && elem->listNode && vn_textIsEmpty(elem->listNode->prefix))
                changing.push_back({chapter, elem});
    VN_elemdictChangeDscName(dict, /*unused=*/0, scene, /*fillEmpty=*/1, /*replaceOld=*/0, nullptr);
    // Names are checked when all prefixes are set. In the scene "town", a "car" without a prefix
    // meets an existing "town-car" and becomes "car1". Elements that were passed over, such as
    // shared ones, still have no prefix and keep their names.
    for (const auto &[chapter, elem] : changing)
        if (!vn_textIsEmpty(elem->listNode->prefix))
            renameIfTaken(dict, chapter, elem);
}

// Sets prefix and name, which must have only allowed characters; null: keeps the old one.
static void rename(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const char *prefix, const char *name)
{
    VN_DbListNode *node = elem->listNode;
    // The name must be set before setPrefix(), which formats the full name from the node.
    if (name) {
        free(node->name);
        node->name = strdup(name);
    }
    // A null prefix is stored as an empty text.
    setPrefix(node, prefix ? prefix : "");
    elem->isNew = VN_ELEM_MADE;

    // A renamed scene hands its new name to elements without a prefix. A model hands its prefix
    // and shared state to its whole hierarchy, but only if it is the root.
    if (chapter == chapters::scenes)
        fillPrefixes(dict, node->name);
    else if (chapter == chapters::models)
        VN_elemdictPropagatePrfxAndShare(dict, chapter, elem->index, prefix, elem->shared);
}

// Returns 1 also if there is nothing to rename or the name stays the same.
int VN_elemdictChangeName(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const char *prefix,
                          const char *name)
{
    if (!elem || !elem->listNode)
        return 1;

    // The conversion gets copies, so the caller may pass the element's own texts, which rename()
    // frees.
    char *newPrefix = VN_dbnameCheckValidity(prefix ? strdup(prefix) : nullptr, /*isPrefix=*/1);
    char *newName = VN_dbnameCheckValidity(name ? strdup(name) : nullptr, /*isPrefix=*/0);

    const VN_DbListNode *node = elem->listNode;
    const bool isSamePrefix =
        newPrefix ? vn_textsEqual(node->prefix, newPrefix) : vn_textIsEmpty(node->prefix);
    // Elements outside of the scene describe a file to be written, which may replace one of the scene.
    const bool isInScene = elem->index >= 0;
    // The comparison uses the converted texts, since these are what would be stored. An element
    // with another minor version doesn't count as taking the name.
    const bool isTaken = isInScene && VN_elemdictFindElemByPrjName(dict, chapter, elem, newPrefix,
                                                                   newName ? newName : node->name) >= 0;
    // An unchanged name is not set again, because rename() would mark the element as VN_ELEM_MADE.
    if (!isTaken && !(isSamePrefix && vn_textsEqual(node->name, newName)))
        rename(dict, chapter, elem, newPrefix, newName);

    free(newPrefix);
    free(newName);
    return !isTaken;
}

// The element's file can't be read here, so it must keep its name.
static bool isStandIn(const VN_ElemList &list, const __VN_Elem *elem)
{
    // Members of a hierarchy follow the state of their root. If the root's index is out of range,
    // the element's own state counts.
    const bool isWithin = elem->hierLevel > 0 && elem->hierRoot >= 0 && elem->hierRoot < list.nbElems;
    return (isWithin ? list.elems[elem->hierRoot] : elem)->standIn != 0;
}

// With both flags, the old prefix "town" and the new one "city", an empty prefix and "town" become
// "city", while "park" stays. An element that already has the new prefix is left alone, so its
// isNew doesn't change.
static void changeScenePrefix(__VN_Elem *elem, const char *newPrefix, bool fillEmpty, bool replaceOld,
                              const char *oldPrefix)
{
    const char *prefix = elem->listNode->prefix;
    if (replaceOld && vn_textsEqual(prefix, newPrefix))
        return;

    if ((fillEmpty && vn_textIsEmpty(prefix)) || (replaceOld && vn_textsEqual(prefix, oldPrefix))) {
        setPrefix(elem->listNode, newPrefix);
        elem->isNew = VN_ELEM_MADE;
    }
}

// Levels and roots must be up to date, since they decide which elements are passed over. Names
// that become equal are not resolved here; fillPrefixes() does that after its call.
void VN_elemdictChangeDscName(VN_ElemDict *dict, int, const char *newPrefix, int fillEmpty, int replaceOld,
                              const char *oldPrefix)
{
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        if (chapter == chapters::scenes || chapter == chapters::pictures)
            continue;
        const bool topLevelOnly = chapter == chapters::expressions;
        const VN_ElemList &list = dict->chapters[chapter];
        for (__VN_Elem *elem : vn_liveElements(list))
            if (!elem->shared && elem->listNode && !(topLevelOnly && elem->hierLevel != 0) &&
                !isStandIn(list, elem))
                changeScenePrefix(elem, newPrefix, fillEmpty, replaceOld, oldPrefix);
    }
}

void VN_elemdictPropagatePrfxAndShare(VN_ElemDict *dict, int chapter, int root, const char *prefix,
                                      int shared)
{
    const auto update = [=](__VN_Elem *elem) {
        // The full name is only formatted again if the prefix differs, but the shared state is set
        // in any case, even without a list node.
        if (elem->listNode && !vn_textsEqual(elem->listNode->prefix, prefix))
            setPrefix(elem->listNode, prefix);
        elem->shared = shared;
    };

    if (chapter == chapters::models) { // there may be thousands of models
        // Following the relations from the root visits only its own tree. Nothing happens if the
        // model isn't live or is itself below another one.
        __VN_Elem *head = vn_elemdictLiveElem(dict, chapter, root);
        if (head && head->hierRoot == root)
            for (const VN_TreeElem &node : vn_elemdictTree(dict, head))
                update(node.elem);
        return;
    }
    // Other chapters are scanned for the stored root, which must therefore be up to date.
    for (__VN_Elem *elem : vn_liveElements(vn_elemdictChapter(dict, chapter)))
        if (elem->hierRoot == root)
            update(elem);
}

// Visits every slot, also those of deleted and free elements, so `change` must check the state
// itself where it matters.
template <class Change>
static void forEachElem(VN_ElemDict *dict, Change change)
{
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
            change(dict->chapters[chapter].elems[i]);
}

// `number` chooses the field, here vers or prec. Both are texts owned by the node.
static void setNumber(VN_DbListNode *node, char *VN_DbListNode::*number, int value)
{
    free(node->*number);
    node->*number = strdup(std::to_string(value).c_str());
    node->fullName = VN_dbFormatFullName(node);
}

void elemdictSetVersion(VN_ElemDict *dict, int major)
{
    forEachElem(dict, [=](__VN_Elem *elem) {
        if (elem->deleteState == VN_ELEM_LIVE && elem->listNode)
            setNumber(elem->listNode, &VN_DbListNode::vers, major);
    });
}

void VN_elemdictSetSubstitution(VN_ElemDict *dict, int minor)
{
    forEachElem(dict, [=](__VN_Elem *elem) {
        if (elem->deleteState != VN_ELEM_LIVE)
            return;
        // The minor version exists twice, as a number that VN_elemdictFindElemByPrjName() compares
        // and as a text in the node. Both must change together.
        elem->minorVersion = minor;
        if (elem->listNode)
            setNumber(elem->listNode, &VN_DbListNode::prec, minor);
    });
}

// A negative `from` matches any old value.
void VN_elemdictSetNewFlag(VN_ElemDict *dict, int from, int to)
{
    forEachElem(dict, [=](__VN_Elem *elem) {
        if (from < 0 || elem->isNew == from)
            elem->isNew = to;
    });
}

// The nodes share the caller's pointer and don't own it, so the path must stay valid until they
// get another origin.
void vn_elemdictSetOriginDB(VN_ElemDict *dict, const char *path)
{
    forEachElem(dict, [=](__VN_Elem *elem) {
        if (elem->listNode)
            elem->listNode->origin = const_cast<char *>(path);
    });
}

// The paths are compared as texts, so an equal path in other memory is reset, too.
void vn_elemdictResetOriginDB(VN_ElemDict *dict, const char *path)
{
    forEachElem(dict, [=](__VN_Elem *elem) {
        if (elem->listNode && vn_textsEqual(elem->listNode->origin, path)) {
            elem->listNode->origin = nullptr;
            elem->isNew = VN_ELEM_MADE;
        }
    });
}

int VN_getElemId(const char *name, VN_ElemDict *dict, int chapter)
{
    if (!name || !dict)
        return -1;

    // The two parts are allocated by the split and freed here. Without a name part, the result is
    // -1.
    char *prefix = nullptr, *ownName = nullptr;
    VN_splitElementName(name, &prefix, &ownName);
    const int index = ownName ? VN_elemdictFindElemByPrjName(dict, chapter, nullptr, prefix, ownName) : -1;
    free(prefix);
    free(ownName);
    return index;
}
