// Checks whether a dictionary is valid. The rest of the system relies on every rule here without checking it.

#include <stdarg.h>
#include <stdio.h>
#include <string.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/udf.h"
#include "core/model/graflist.h"
#include "core/model/model.h"

namespace
{

// Each check returns false at the first fault, which `message` describes.
class DictCheck
{
  public:
    explicit DictCheck(VN_ElemDict *dict) : dict(dict) {}

    // The order matters: later checks rely on the earlier ones.
    bool isValid()
    {
        // checkSlot ensures the list nodes that checkHierarchy and checkNames read without a test.
        // checkGroups ensures that the group arrays can be walked, as checkCopies does, and
        // checkCopies that the far end of a relation exists before checkHierarchy follows it.
        return eachElem(&DictCheck::checkSlot) && eachElem(&DictCheck::checkGroups) && checkCopies() &&
               eachElem(&DictCheck::checkObject) && eachElem(&DictCheck::checkHierarchy) && checkChapters();
    }

    std::string message;

  private:
    VN_ElemDict *dict;

    // The format is argument 4, not 3, because the hidden this pointer counts as the first.
    [[gnu::format(printf, 4, 5)]] bool fault(int chapter, int index, const char *format, ...);
    bool eachElem(bool (DictCheck::*check)(int chapter, int index));
    bool checkChapters();
    bool checkSlot(int chapter, int index);
    bool checkGroups(int chapter, int index);
    bool checkObject(int chapter, int index);
    bool checkHierarchy(int chapter, int index);
    bool checkOrder(int chapter, const int32_t *order, const char *name);
    bool checkNames(int chapter);
    bool checkCopies();
    bool hasCopy(int chapter, int index, bool fwd, int group, const VN_ARelation &rel);
};

} // namespace

// Writes a text like "MODELS 12 (car): ..." and returns false
bool DictCheck::fault(int chapter, int index, const char *format, ...)
{
    const VN_ElemList &list = dict->chapters[chapter];
    // The index may lie outside the list, since checkOrder passes on the bad entry itself. The
    // name is then left empty. Free elements have no node either.
    const VN_DbListNode *node = index >= 0 && index < list.nbElems ? list.elems[index]->listNode : nullptr;
    char text[400];
    va_list values;
    va_start(values, format);
    vsnprintf(text, sizeof text, format, values);
    va_end(values);
    message = std::string(list.name) + " " + std::to_string(index) + " (" +
              (node && node->name ? node->name : "") + ") " + text;
    return false;
}

// Finishes one check for the whole dictionary before the next one starts. This is what lets a
// check look at elements other than its own and rely on what was checked earlier.
bool DictCheck::eachElem(bool (DictCheck::*check)(int, int))
{
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
            if (!(this->*check)(chapter, i))
                return false;
    return true;
}

bool DictCheck::checkChapters()
{
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        const VN_ElemList &list = dict->chapters[chapter];
        if (!checkOrder(chapter, list.order, "order") || !checkOrder(chapter, list.hierOrder, "hierOrder") ||
            !checkNames(chapter))
            return false;
    }
    return true;
}

// An element knows its slot in three places: its own index, that of its data and that of its list
// node. All must agree with its place in the list. Free slots stay in the list, but must be bare.
bool DictCheck::checkSlot(int chapter, int index)
{
    const __VN_Elem *elem = dict->chapters[chapter].elems[index];
    if (elem->index != index || elem->data.slot != index)
        return fault(chapter, index, "calls itself %d, and its object's place %d", elem->index,
                     elem->data.slot);
    if (elem->deleteState == VN_ELEM_FREE)
        return (!elem->listNode && !elem->data.object && !elem->grafNode) ||
               fault(chapter, index, "is free, but has a name, an object or a graph node");

    if (!elem->listNode)
        return fault(chapter, index, "has no list node");
    if (elem->listNode->slot != index)
        return fault(chapter, index, "is called by a list node that belongs to %d", elem->listNode->slot);
    return true;
}

bool DictCheck::checkGroups(int chapter, int index)
{
    const __VN_Elem *elem = dict->chapters[chapter].elems[index];
    for (const VN_Relations *side : {&elem->forward, &elem->backward}) {
        // The groups exist either all or not at all. Without an array the number must be 0, so
        // loops up to nbGroups never touch a null pointer.
        if (side->nbGroups != (side->groups ? VN_RELGR_OTHER + 1 : 0))
            return fault(chapter, index, "has %d relation groups", side->nbGroups);
        for (int group = 0; group < side->nbGroups; ++group) {
            const VN_RelList &list = side->groups[group];
            // The cursor may stand just behind the last relation: with 3 relations in room for 4,
            // the values 0 to 3 are valid and 4 is not.
            if (list.nbRels < 0 || list.nbRels > list.capacity || list.cursor < 0 ||
                list.cursor > list.nbRels)
                return fault(chapter, index,
                             "group %d holds %d relations in room for %d, and stands on number %d", group,
                             list.nbRels, list.capacity, list.cursor);
            // Since free slots hold no relations, one that points to a free slot can't have its
            // copy there, and checkCopies will find that.
            if (list.nbRels > 0 && elem->deleteState == VN_ELEM_FREE)
                return fault(chapter, index, "is free, but has relations in group %d", group);
        }
    }
    return true;
}

// The element index that an object stores, or -1 if this kind of object has none. The interest of a light has its own
// element, but not its own object.
static int indexKeptBy(VN_ChapKind kind, const __VN_Elem *elem)
{
    switch (kind) {
    case VN_CHAP_MODELS:
        return vn_modelOf(elem)->elem;
    case VN_CHAP_LIGHTS:
        if (elem->grafNode && elem->grafNode->type == VN_GRAF_SPOT_INTEREST)
            return -1;
        return vn_lightOf(elem)->elemIndex;
    case VN_CHAP_MATERIALS:
        return vn_materialOf(elem)->glId;
    case VN_CHAP_TEXTURES2D: {
        // Only a lower index is excused. Element 7 may store 3, but if it stores 9, that is
        // returned and reported as a fault.
        const int storedIndex = vn_texture2DOf(elem)->glTexId;
        // Textures with the same picture may share the first index
        return storedIndex < elem->index ? -1 : storedIndex;
    }
    default:
        return vn_isShaderChapter(kind) ? vn_shaderOf(elem)->elemIndex : -1;
    }
}

bool DictCheck::checkObject(int chapter, int index)
{
    const __VN_Elem *elem = dict->chapters[chapter].elems[index];
    // Without an object there is nothing to compare, and indexKeptBy would read through a null
    // pointer.
    if (elem->deleteState != VN_ELEM_LIVE || !elem->data.object)
        return true;

    const int storedIndex = indexKeptBy(vn_chapterKind(chapter), elem);
    if (storedIndex != -1 && storedIndex != index)
        return fault(chapter, index, "stands for an object that takes itself for element %d", storedIndex);
    if (elem->grafNode && elem->grafNode->data != elem->data.object)
        return fault(chapter, index, "has a graph node that stands for another object");

    // Several elements may share an object, so the search may give an earlier one: if 4 and 9
    // share it, 4 is accepted for 9. A later index or none means that the search doesn't know this
    // slot.
    const int firstIndex = VN_elemdictFindElemByData(dict, chapter, elem->data);
    return (firstIndex >= 0 && firstIndex <= index) ||
           fault(chapter, index, "isn't found by its object, which was changed behind the search's back");
}

// A model's element must be below that of its parent.
bool DictCheck::checkHierarchy(int chapter, int index)
{
    // Elements whose chapter gives no model are passed over. The parent is known twice, from the
    // relations and from the father pointer of the model, and both must name the same object.
    __VN_Elem *elem = dict->chapters[chapter].elems[index];
    const __VN_Model *model = vn_modelOf(elem, chapter);
    if (elem->deleteState != VN_ELEM_LIVE || !model)
        return true;

    const std::vector<__VN_Elem *> parents =
        vn_relationTargets(dict, elem, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK, chapter);
    if (parents.size() > 1)
        return fault(chapter, index, "hangs below %d others", int(parents.size()));
    if ((parents.empty() ? nullptr : parents[0]->data.object) != model->father)
        return fault(chapter, index, "hangs below %s, but its model below %s",
                     parents.empty() ? "nothing" : parents[0]->listNode->name,
                     model->father ? model->father->name : "nothing");
    // Comparing with the direct parent is enough, since the parent is checked in the same way. If
    // 5 has no parent, its root is 5; 8 below 5 and 9 below 8 must then also have 5.
    if (elem->hierRoot != (parents.empty() ? index : parents[0]->hierRoot))
        return fault(chapter, index, "has the root %d, not that of its father", elem->hierRoot);
    return true;
}

// A null order is accepted. Otherwise, as many entries as there are elements, all in range and
// none twice, must name each slot exactly once, free ones included. For 3 elements, the order 2,
// 0, 2 fails at place 2.
bool DictCheck::checkOrder(int chapter, const int32_t *order, const char *name)
{
    const int count = dict->chapters[chapter].nbElems;
    std::vector<bool> isListed(order ? size_t(count) : 0);
    for (int i = 0; order && i < count; ++i) {
        if (order[i] < 0 || order[i] >= count || isListed[size_t(order[i])])
            return fault(chapter, order[i], "stands at place %d of %s, where it can't or twice", i, name);
        isListed[size_t(order[i])] = true;
    }
    return true;
}

// Some names may be equal: shared elements are used by other scenes, the curves of an animation file are found by what
// they animate, and pictures by their paths.
bool DictCheck::checkNames(int chapter)
{
    if (chapter == chapters::pictures || !VN_uniqueNameFlag)
        return true;

    // The keys only refer to the texts in the list nodes, which must not change while this map is
    // in use.
    std::unordered_map<std::string_view, int> taken;
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
        if (elem->shared || elem->hierLevel > 0 || !elem->listNode->fullName)
            continue;
        // If the name is taken, nothing is inserted and other is the entry of the element that
        // came first, whose index goes into the message.
        const auto [other, isNew] = taken.try_emplace(elem->listNode->fullName, elem->index);
        if (!isNew)
            return fault(chapter, elem->index, "has the same full name as %d, %s", other->second,
                         elem->listNode->fullName);
    }
    return true;
}

// ---- Relations: each must have a copy at both ends ----

// A hash of a relation that is the same for both copies.
static uint64_t relationHash(int srcChapter, int source, int srcGroup, int dstChapter, int dest, int dstGroup,
                             const VN_ARelation &rel)
{
    uint64_t hash = 0;
    // Each step mixes in the result so far, so the order of the values counts: a relation from 3
    // to 5 normally hashes differently from one from 5 to 3. The cast keeps negative values from
    // filling the upper half.
    for (const int value : {srcChapter, source, srcGroup, dstChapter, dest, dstGroup, rel.id, rel.serial}) {
        hash = (hash ^ uint32_t(value)) * 0x9E3779B97F4A7C15u;
        hash ^= hash >> 32;
    }
    return hash;
}

// Adds the hashes at the sources and subtracts those at the destinations. Only if the sum isn't 0 are the copies
// compared one by one, to describe the fault.
bool DictCheck::checkCopies()
{
    uint64_t sum = 0;
    // The first round only adds up, which takes one pass over the relations. The second runs only
    // if the sum isn't 0, and calls hasCopy for each relation until one fails.
    for (const bool isSearching : {false, true}) {
        for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
            for (int i = 0; i < dict->chapters[chapter].nbElems; ++i) {
                const __VN_Elem *elem = dict->chapters[chapter].elems[i];
                for (int fwd = 0; fwd < 2; ++fwd) {
                    const VN_Relations &side = fwd ? elem->forward : elem->backward;
                    for (int group = 0; group < side.nbGroups; ++group)
                        for (const VN_ARelation &rel : vn_relations(side.groups[group])) {
                            if (isSearching && !hasCopy(chapter, i, fwd, group, rel))
                                return false;
                            // A backward relation names its source in rel, so the two ends trade
                            // places to give the same hash as the forward copy. Unsigned
                            // arithmetic wraps around, so matching copies cancel out in whatever
                            // order they are met.
                            sum +=
                                fwd ? relationHash(chapter, i, group, rel.chapter, rel.elem, rel.group, rel)
                                    : -relationHash(rel.chapter, rel.elem, rel.group, chapter, i, group, rel);
                        }
                }
            }
        if (sum == 0)
            return true;
    }
    return true;
}

static int count(const VN_Relations &side, int group, const VN_ARelation &like, int chapter, int index,
                 int otherGroup)
{
    // The group comes from a stored relation that nobody has checked yet, and the other element
    // may have no groups at all. Counting 0 turns both cases into a missing copy.
    if (group < 0 || group >= side.nbGroups)
        return 0;
    int result = 0;
    for (const VN_ARelation &rel : vn_relations(side.groups[group]))
        result += rel.id == like.id && rel.serial == like.serial && rel.chapter == chapter &&
                  rel.elem == index && rel.group == otherGroup;
    return result;
}

bool DictCheck::hasCopy(int chapter, int index, bool fwd, int group, const VN_ARelation &rel)
{
    const char *direction = fwd ? "to" : "from";
    const __VN_Elem *other = vn_elementAt(dict, rel);
    if (!other)
        return fault(chapter, index, "has a relation %d %s chapter %d, element %d, which isn't there", rel.id,
                     direction, rel.chapter, rel.elem);

    const __VN_Elem *elem = dict->chapters[chapter].elems[index];
    // Numbers are compared because equal relations may occur more than once. If two lie here and
    // one at the other end, each has a partner, but the result is still a fault. The far end is
    // searched on the opposite side, with the two groups exchanged.
    const int here =
        count(fwd ? elem->forward : elem->backward, group, rel, rel.chapter, rel.elem, rel.group);
    const int there = count(fwd ? other->backward : other->forward, rel.group, rel, chapter, index, group);
    return here == there ||
           fault(chapter, index,
                 "has %d relations %d %s %s %d, in group %d with serial %d, but %d copies lie there", here,
                 rel.id, direction, dict->chapters[rel.chapter].name, rel.elem, group, rel.serial, there);
}

// Returns null if the dictionary is valid or there is none, otherwise a text that the caller must
// not free.
const char *VN_elemdictFault(VN_ElemDict *dict)
{
    if (!dict)
        return nullptr;

    // The text has to outlive the DictCheck. Each thread has its own, which stays as it is until
    // the same thread finds another fault.
    static thread_local std::string message;
    DictCheck check(dict);
    if (check.isValid())
        return nullptr;
    message = check.message;
    return message.c_str();
}

bool vn_isOfKind(const __VN_Elem *elem, std::initializer_list<VN_ChapKind> kinds)
{
    VN_ElemDict *dict = vn_currentDict();
    // The element doesn't know its chapter, and its index occurs in many of them, so the pointers
    // are compared to find the right one.
    for (int chapter = 0; dict && chapter < dict->nbChapters; ++chapter)
        if (VN_elemdictGetElem(dict, chapter, elem->index) == elem) {
            const VN_ChapKind kind = vn_chapterKind(chapter);
            // Shapes count as models, so a caller that accepts them has to list VN_CHAP_MODELS.
            return std::ranges::count(kinds, kind == VN_CHAP_SHAPES ? VN_CHAP_MODELS : kind) > 0;
        }
    return true; // of another dictionary
}
