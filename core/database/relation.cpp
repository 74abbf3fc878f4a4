// Adds and removes relations, always at both elements; relation_find.cpp searches for them.

#include "core/database/relation.h"

#include <algorithm>
#include <atomic>
#include <limits.h>
#include <mutex>
#include <new>
#include <stdlib.h>
#include <string.h>
#include <unordered_set>
#include <utility>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/passed_relations.h"
#include "core/database/elemdict/record_store.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/database/sceneelem.h"
#include "core/matter/udf.h"
#include "core/system/alloc.h"
#include "core/system/check.h"

static const int nbGroups = 6;
static const int firstRule = 1, anyGroup = -1, anySerial = -1;
static const int noLimit = 32767; // of the fan-out

static int serialNumber = 0;
static std::atomic<int64_t> removals = 0; // counts all removed relations

int VN_elemdictGetRelSerialNumber()
{
    return ++serialNumber;
}

static RecordStore relationStore(sizeof(VN_ARelation));
static RecordStore groupStore(nbGroups * sizeof(VN_RelList));

void *VN_ARelation::operator new(size_t)
{
    void *rel = relationStore.allocate();
    if (!rel)
        throw std::bad_alloc();
    return rel;
}

void VN_ARelation::operator delete(void *rel)
{
    relationStore.release(rel);
}

// Most groups have few relations, so arrays for 4, 8, 16 and 32 have object pools, too.
static RecordStore smallArrays[] = {
    RecordStore(4 * sizeof(VN_ARelation *)), RecordStore(8 * sizeof(VN_ARelation *)),
    RecordStore(16 * sizeof(VN_ARelation *)), RecordStore(32 * sizeof(VN_ARelation *))};

static RecordStore *arrayStore(int capacity)
{
    for (int i = 0; i < 4; ++i)
        if (capacity == 4 << i)
            return &smallArrays[i];
    return nullptr;
}

static void freeArray(VN_RelList *list)
{
    RecordStore *store = arrayStore(list->capacity);
    if (store)
        store->release(list->rels);
    else
        free(list->rels);
}

static bool growArray(VN_RelList *list)
{
    const int capacity = std::max(4, 2 * list->capacity);
    const size_t size = sizeof(VN_ARelation *) * static_cast<size_t>(capacity);
    RecordStore *store = arrayStore(capacity);
    void *block = store ? store->allocate() : VN_malloc(size);
    if (!block)
        return false;

    if (list->nbRels > 0)
        memcpy(block, list->rels, sizeof(VN_ARelation *) * list->nbRels);
    freeArray(list);
    list->rels = static_cast<VN_ARelation **>(block);
    list->capacity = capacity;
    return true;
}

static void emptyGroup(VN_RelList *list)
{
    freeArray(list);
    *list = {};
    list->enabled = 1;
}

void vn_relAllocate(VN_Relations *side)
{
    side->groups = static_cast<VN_RelList *>(groupStore.allocate());
    side->nbGroups = side->groups ? nbGroups : 0;
    for (int group = 0; group < side->nbGroups; ++group) {
        side->groups[group] = {};
        side->groups[group].enabled = 1;
    }
}

void vn_relDispose(VN_Relations *side)
{
    ++removals;
    for (int group = 0; group < side->nbGroups; ++group) {
        VN_RelList &relations = side->groups[group];
        for (int i = 0; i < relations.nbRels; ++i) {
            if (relations.rels[i]->data)
                VN_elemdictDisposeRelationData(relations.rels[i]);
            delete relations.rels[i];
        }
        freeArray(&relations);
    }
    if (side->groups)
        groupStore.release(side->groups);
    *side = {};
}

namespace
{
// Everything that defines a new relation.
struct Link {
    int id;
    int srcChapter = 0, dstChapter = 0;
    int srcGroup = 0, dstGroup = 0;
    int source, dest;
    int serial = -1;  // relations with the same number belong together, such as those of one expression
    int rank = 0;     // the order in a group of relations
    int fanout = 0;   // how many such relations a source can have
    int position = 0; // among the equal relations of the source, from 1; 0: the last
    void *data = nullptr;
    int active = 1;
    int checkFanout = 1;
    bool isSingle = false; // the same two elements can have only one such relation
    bool forSort = false;
};

// The ranks of relations. Neighbours in a group usually have the same type, so the last rank is cached.
class Ranks
{
  public:
    Ranks(VN_ElemDict *elemDict, VN_RelDict *relDict) : dict(elemDict), rd(relDict) {}

    int rankOf(VN_ARelation *rel)
    {
        if (rel->id == VN_REL_CUSTOM_EFFECT) {
            int rank = 0, fanout;
            const auto *data = static_cast<VN_CustomRelData *>(vn_relCustomData(dict, rel));
            return VN_reldictCusGetRelAttributes(rd, data, /*rule=*/1, &rank, &fanout) ? rank : 0;
        }
        if (!isKnown || rel->id != id) {
            id = rel->id;
            rank = VN_reldictGetRelRank(rd, id);
            isKnown = true;
        }
        return rank;
    }

  private:
    VN_ElemDict *dict;
    VN_RelDict *rd;
    bool isKnown = false;
    int id = 0, rank = 0;
};
} // namespace

// Types of which the same two elements may have several relations.
static bool mayRepeat(int id)
{
    return id == VN_REL_CUSTOM_EFFECT || id == VN_REL_SHADER_REFERENCE || id == VN_REL_SELECTION_MEMBER ||
           id == VN_REL_EXPRESSION_LINK || id == VN_REL_CLUSTER_CENTRE || id == VN_REL_CLUSTER_CENTRE_MATRIX;
}

// The index for a new relation in its group, which is sorted by rank; -1: the group is full. `rel` is the copy to be
// stored there; only the source's copy can be refused.
static int findIndex(Ranks ranks, const VN_RelList *list, const VN_ARelation &rel, const Link &link,
                     bool forward)
{
    const bool byPosition = link.fanout >= 2 && link.position > 0;

    int nbEqual = 0;
    bool isAfterEqual = false, isInSeries = false;
    int index = 0;
    for (; index < list->nbRels; ++index) {
        VN_ARelation *old = list->rels[index];
        const int rank = ranks.rankOf(old);
        if (rank > link.rank)
            break;

        const bool isEqual =
            rank == link.rank && old->id == rel.id && old->chapter == rel.chapter && old->group == rel.group;
        nbEqual += isEqual;
        if (isEqual && byPosition && nbEqual >= link.position)
            break;

        // A relation with a serial number is added at the end of its series. The first of a series goes before the
        // current relation.
        if (link.serial != -1 && old->serial != link.serial &&
            (isInSeries || (old->current && rank == link.rank)))
            break;
        isInSeries |= link.serial != -1 && old->serial == link.serial;
        isAfterEqual = isEqual;
    }

    const bool isLimited = forward && link.checkFanout && link.fanout < noLimit;
    return isLimited && isAfterEqual && nbEqual >= link.fanout ? -1 : index;
}

namespace
{
// The set of elements in a long group. Usually one element gets relations with many others in a row, so the group that
// they share is searched at most twice. Threads work on different scenes, so a lock is needed.
class KnownGroup
{
  public:
    // Whether the set is up to date. It is built by the second call for the same group
    bool knows(const VN_RelList *list)
    {
        if (group != list || removalsThen != removals) {
            group = list;
            removalsThen = removals;
            count = -1;
            return false;
        }
        if (count != list->nbRels) {
            ends.clear();
            for (VN_ARelation &relation : vn_relations(*list))
                ends.insert(endOf(relation));
            count = list->nbRels;
        }
        return true;
    }
    bool holds(const VN_ARelation &rel) const { return ends.contains(endOf(rel)); }
    void add(const VN_RelList *list, const VN_ARelation &rel)
    {
        if (group != list || count != list->nbRels - 1)
            return;
        ends.insert(endOf(rel));
        ++count;
    }

  private:
    static uint64_t endOf(const VN_ARelation &rel)
    {
        return uint64_t(uint32_t(rel.elem)) << 32 | uint64_t(uint16_t(rel.id)) << 16 |
               uint64_t(uint16_t(rel.chapter)) << 3 | uint64_t(rel.group);
    }

    const VN_RelList *group = nullptr;
    int64_t removalsThen = 0;
    int count = -1;
    std::unordered_set<uint64_t> ends;
};
} // namespace

static const int shortGroup = 32; // a group of this length is searched as quickly
static std::mutex knownLock;
static KnownGroup knownForward, knownBackward;

// Whether the group has a relation of this type with this element.
static bool holds(const VN_RelList *list, const VN_ARelation &wanted)
{
    for (int i = list->nbRels - 1; i >= 0; --i) {
        const VN_ARelation *rel = list->rels[i];
        if (rel->elem == wanted.elem && rel->id == wanted.id && rel->chapter == wanted.chapter &&
            rel->group == wanted.group)
            return true;
    }
    return false;
}

// Gives the same result as findIndex for a relation without serial number, position and limit: the end of its rank.
// Walking through long groups, such as the models that a light shines on, would take too long for each new relation.
static int findEnd(Ranks ranks, const VN_RelList *list, const Link &link)
{
    int index = list->nbRels;
    while (index > 0 && ranks.rankOf(list->rels[index - 1]) > link.rank)
        --index;

    return index;
}

static bool insert(VN_RelList *list, int index, const VN_ARelation &rel)
{
    VN_CHECK(index >= 0 && index <= list->nbRels);
    if (list->nbRels == list->capacity && !growArray(list))
        return false;

    memmove(list->rels + index + 1, list->rels + index, (list->nbRels - index) * sizeof *list->rels);
    list->rels[index] = new VN_ARelation(rel);
    list->nbRels++;
    if (index < list->cursor)
        list->cursor++;
    if (list->nbRels > shortGroup) {
        const std::lock_guard lock(knownLock);
        knownForward.add(list, rel);
        knownBackward.add(list, rel);
    }
    return true;
}

static VN_RelList *groupOf(VN_Relations *side, int group)
{
    if (!side->groups)
        vn_relAllocate(side);
    return side->groups ? &side->groups[group] : nullptr;
}

// Whether the two elements have such a relation. Both have a copy, so the shorter group is searched.
static bool areJoined(const VN_RelList *forward, const VN_RelList *backward, const VN_ARelation &toDest,
                      const VN_ARelation &toSource)
{
    if (std::min(forward->nbRels, backward->nbRels) > shortGroup) {
        const std::lock_guard lock(knownLock);
        if (knownForward.knows(forward))
            return knownForward.holds(toDest);
        if (knownBackward.knows(backward))
            return knownBackward.holds(toSource);
    }
    return forward->nbRels <= backward->nbRels ? holds(forward, toDest) : holds(backward, toSource);
}

// False: the source has reached its limit, or has an equal relation.
static bool storeBothCopies(Ranks ranks, __VN_Elem *source, __VN_Elem *dest, const Link &link)
{
    VN_RelList *forward = groupOf(&source->forward, link.srcGroup);
    VN_RelList *backward = groupOf(&dest->backward, link.dstGroup);
    if (!forward || !backward)
        return false;

    VN_ARelation toDest = {};
    toDest.id = link.id;
    toDest.active = link.active;
    toDest.fcvElem = -1;
    toDest.serial = link.serial;
    toDest.forSort = link.forSort;
    VN_ARelation toSource = toDest;

    toDest.chapter = link.dstChapter;
    toDest.elem = link.dest;
    toDest.group = link.dstGroup;
    toDest.data = link.data;
    toSource.chapter = link.srcChapter;
    toSource.elem = link.source;
    toSource.group = link.srcGroup;
    if (link.isSingle && areJoined(forward, backward, toDest, toSource))
        return false;

    const bool isPlain = link.serial == -1 && (link.position <= 0 || link.fanout < 2);
    const bool isLimited = link.checkFanout && link.fanout < noLimit;
    int index = isPlain && !isLimited ? findEnd(ranks, forward, link)
                                      : findIndex(ranks, forward, toDest, link, VN_FORWARD);
    if (index < 0 || !insert(forward, index, toDest))
        return false;

    index =
        isPlain ? findEnd(ranks, backward, link) : findIndex(ranks, backward, toSource, link, VN_BACKWARD);
    insert(backward, index, toSource);
    return true;
}

void vn_relFreeData(int id, int dstChapter, int dest, void *data)
{
    VN_ARelation refused = {};
    refused.id = id;
    refused.chapter = dstChapter;
    refused.elem = dest;
    refused.data = data;
    if (data)
        VN_elemdictDisposeRelationData(&refused);
}

static bool addLink(VN_ElemDict *dict, VN_RelDict *rd, Link link)
{
    __VN_Elem *source = vn_elemdictLiveElem(dict, link.srcChapter, link.source);
    __VN_Elem *dest = vn_elemdictLiveElem(dict, link.dstChapter, link.dest);
    const bool goodGroups =
        link.srcGroup >= 0 && link.srcGroup < nbGroups && link.dstGroup >= 0 && link.dstGroup < nbGroups;
    if (!source || !dest || !goodGroups)
        return false;

    link.isSingle = !mayRepeat(link.id) && VN_reldictGetRelNbRules(rd, link.id) == 1;
    if (!storeBothCopies(Ranks(dict, rd), source, dest, link))
        vn_relFreeData(link.id, link.dstChapter, link.dest, link.data);

    vn_elemdictSetChanged(dict);
    return true;
}

// Copies chapters, groups, rank and fan-out from the rule; false: no such rule.
static bool readRule(VN_RelDict *rd, int rule, Link *link)
{
    return VN_reldictGetRelAttributes(rd, link->id, rule, /*unused=*/0, &link->srcChapter, &link->dstChapter,
                                      &link->srcGroup, &link->dstGroup, &link->rank, &link->fanout);
}

int VN_elemdictAddRelation(VN_ElemDict *dict, VN_RelDict *rd, int source, int dest, int id, int rule,
                           int position)
{
    return VN_elemdictAddCompleteRelation(dict, rd, source, dest, id, rule, position, /*data=*/nullptr);
}

int VN_elemdictAddCompleteRelation(VN_ElemDict *dict, VN_RelDict *rd, int source, int dest, int id, int rule,
                                   int position, void *data, int active)
{
    return VN_elemdictAddUnCompleteRelation(dict, rd, VN_ANY_CHAPTER, VN_ANY_CHAPTER, source, dest, id, rule,
                                            position, data, active);
}

int VN_elemdictAddUnCompleteRelation(VN_ElemDict *dict, VN_RelDict *rd, int srcChap, int dstChap, int source,
                                     int dest, int id, int rule, int position, void *data, int active)
{
    Link link = {};
    link.id = id;
    if (!readRule(rd, rule, &link))
        return 0;

    if (link.srcChapter == VN_ANY_CHAPTER)
        link.srcChapter = srcChap;
    if (link.dstChapter == VN_ANY_CHAPTER)
        link.dstChapter = dstChap;
    link.source = source;
    link.dest = dest;
    link.position = position;
    link.data = data;
    link.active = active;

    return addLink(dict, rd, link);
}

int VN_elemdictAddSerialRelation(VN_ElemDict *dict, VN_RelDict *rd, int srcChap, int dstChap, int srcGrp,
                                 int dstGrp, int source, int dest, int id, int serial, int rule, int position,
                                 void *data, int active, int checkFanout)
{
    Link link = {};
    link.id = id;
    const bool isKnown = id == VN_REL_CUSTOM_EFFECT
                             ? VN_reldictCusGetRelAttributes(rd, static_cast<VN_CustomRelData *>(data), rule,
                                                             &link.rank, &link.fanout)
                             : readRule(rd, rule, &link);
    if (!isKnown)
        return 0;

    link.srcChapter = srcChap;
    link.dstChapter = dstChap;
    link.srcGroup = srcGrp;
    link.dstGroup = dstGrp;
    link.source = source;
    link.dest = dest;
    link.serial = serial;
    link.position = position;
    link.data = data;
    link.active = active;
    link.checkFanout = checkFanout;

    return addLink(dict, rd, link);
}

static void copyRenderRelations(VN_ElemDict *dict, VN_RelDict *rd, int chapter, const __VN_Elem *elem)
{
    constexpr int rule = 0; // means the first rule, as 1 does
    for (const VN_ARelation &rel : vn_relations(elem->forward)) {
        if (VN_reldictGetRelRenderFlag(rd, rel.id))
            VN_elemdictAddUnCompleteRelation(dict, rd, chapter, rel.chapter, elem->index, rel.elem, rel.id,
                                             rule);
    }
}

void VN_elemdictCopyRenderRelations(VN_ElemDict *source, VN_ElemDict *dict, VN_RelDict *rd)
{
    for (int chapter = 0; chapter < source->nbChapters; ++chapter) {
        const VN_ElemList &list = source->chapters[chapter];
        for (__VN_Elem *elem : vn_liveElements(list))
            copyRenderRelations(dict, rd, chapter, elem);
    }
}

// Removes a relation from its group, and resets the group if it was the last one.
static VN_ARelation *takeOut(VN_RelList *list, int i)
{
    VN_CHECK(i >= 0 && i < list->nbRels);
    VN_ARelation *rel = list->rels[i];
    ++removals;
    list->nbRels--;
    if (i < list->cursor)
        list->cursor--; // so that loops continue at the right place
    memmove(list->rels + i, list->rels + i + 1, (list->nbRels - i) * sizeof *list->rels);
    if (list->nbRels == 0)
        emptyGroup(list);

    return rel;
}

// Frees a relation that was taken out of its group, its data, and the curve that switches it. Deleting the element of
// this curve may remove other relations.
static void disposeRelation(VN_ElemDict *dict, VN_ARelation *rel, int parentChapter, int parent)
{
    if (rel->data)
        VN_elemdictDisposeRelationData(rel);

    __VN_Elem *curve =
        rel->fcvElem >= 0 ? VN_elemdictGetElem(dict, chapters::animation, rel->fcvElem) : nullptr;
    if (curve)
        VN_elemdictSetDeleteElem(dict, chapters::animation, curve, rel->fcvElem, parent, /*keepIfShared=*/1,
                                 /*freeSlot=*/1, parentChapter);

    delete rel;
}

// Takes all matching relations out of a group, from the end on, and passes each to dispose(). This may remove more
// relations from the group, but those that follow in the loop keep an index below the current one.
template <class Match, class Dispose>
static void removeEach(VN_RelList *list, Match match, Dispose dispose)
{
    for (int i = list->nbRels - 1; i >= 0; --i) {
        if (i >= list->nbRels || !match(list->rels[i]))
            continue;
        dispose(takeOut(list, i));
    }
}

// Scenes are emptied object by object, either in the order of their creation or in reverse. So the relation is usually
// near the start or the end of the group. -1: none
template <class Match>
static int findNearEnd(const VN_RelList *list, Match match)
{
    for (int first = 0, last = list->nbRels - 1; first <= last; ++first, --last) {
        if (match(list->rels[last]))
            return last;
        if (match(list->rels[first]))
            return first;
    }
    return -1;
}

// Removes up to `most` relations of this type with the element (chapter, elem), which holds their copies in `group`.
// serial below 0: any. Returns how many were removed.
static int removeCopies(VN_ElemDict *dict, VN_RelList *list, int id, int chapter, int elem, int group,
                        int serial, int most)
{
    auto match = [=](const VN_ARelation *rel) {
        return rel->elem == elem && rel->id == id && rel->chapter == chapter && rel->group == group &&
               (serial < 0 || rel->serial == serial);
    };

    int removed = 0;
    for (int i; removed < most && (i = findNearEnd(list, match)) >= 0; ++removed)
        disposeRelation(dict, takeOut(list, i), chapter, elem);
    return removed;
}

static VN_RelList *existingGroup(VN_Relations *side, int group)
{
    return group >= 0 && group < side->nbGroups ? &side->groups[group] : nullptr;
}

// The index of the copy at the other end of a relation. `chapter` and `index` are those of this end.
static int findCopy(const VN_RelList *list, const VN_ARelation *rel, int chapter, int index)
{
    const int i = findNearEnd(list, [=](const VN_ARelation *copy) {
        return copy->elem == index && copy->id == rel->id && copy->chapter == chapter &&
               copy->serial == rel->serial;
    });
    VN_CHECK(i >= 0); // each relation has a copy at both ends
    return i;
}

static void removeOtherEnd(VN_ElemDict *dict, const VN_ARelation *rel, bool otherIsSource, int chapter,
                           int index)
{
    __VN_Elem *other = vn_elementAt(dict, *rel);
    VN_RelList *list =
        other ? existingGroup(otherIsSource ? &other->forward : &other->backward, rel->group) : nullptr;
    if (!list)
        return;

    const int i = findCopy(list, rel, chapter, index);
    if (i >= 0)
        disposeRelation(dict, takeOut(list, i), chapter, index);
}

// Removes the matching relations in one group of the element (chapter, index), and their copies.
template <class Match>
static void removePairs(VN_ElemDict *dict, VN_RelList *list, bool otherIsSource, int chapter, int index,
                        Match match)
{
    removeEach(list, match, [=](VN_ARelation *rel) {
        removeOtherEnd(dict, rel, otherIsSource, chapter, index);
        disposeRelation(dict, rel, chapter, index);
    });
}

// Removes the relations between two elements. If a type has several rules, the relation may have been created by any of
// them, so all rules for the same chapters are tried.
static bool removeBetween(VN_ElemDict *dict, VN_RelDict *rd, int srcChap, int dstChap, int source, int dest,
                          int id, int rule, int serial)
{
    auto chaptersOf = [=](int number, Link *link) {
        link->id = id;
        if (!readRule(rd, number, link))
            return false;
        if (link->srcChapter == VN_ANY_CHAPTER)
            link->srcChapter = srcChap;
        if (link->dstChapter == VN_ANY_CHAPTER)
            link->dstChapter = dstChap;
        return true;
    };

    Link wanted = {};
    if (!chaptersOf(rule, &wanted))
        return false;
    auto slot = [=](int chapter, int index) -> __VN_Elem * {
        const bool isInside = chapter >= 0 && chapter < dict->nbChapters && index >= 0 &&
                              index < dict->chapters[chapter].nbElems;
        return isInside ? dict->chapters[chapter].elems[index] : nullptr;
    };
    __VN_Elem *from = slot(wanted.srcChapter, source), *to = slot(wanted.dstChapter, dest);
    if (!from || !to)
        return false;

    for (int number = 1; number <= VN_reldictGetRelNbRules(rd, id); ++number) {
        Link link = {};
        if (!chaptersOf(number, &link) || link.srcChapter != wanted.srcChapter ||
            link.dstChapter != wanted.dstChapter)
            continue;
        VN_RelList *forward = existingGroup(&from->forward, link.srcGroup);
        VN_RelList *backward = existingGroup(&to->backward, link.dstGroup);
        if (!forward || !backward)
            continue;

        auto fromSource = [&](int most) {
            return removeCopies(dict, forward, id, link.dstChapter, dest, link.dstGroup, serial, most);
        };
        auto fromDest = [&](int most) {
            return removeCopies(dict, backward, id, link.srcChapter, source, link.srcGroup, serial, most);
        };
        // Both groups have the same number of these relations. The shorter group is searched first to find this number.
        if (forward->nbRels <= backward->nbRels)
            fromDest(fromSource(INT_MAX));
        else
            fromSource(fromDest(INT_MAX));
    }

    vn_elemdictSetChanged(dict);
    return true;
}

int VN_elemdictRemoveRelationPair(VN_ElemDict *dict, VN_RelDict *rd, int source, int dest, int id, int rule,
                                  int)
{
    return removeBetween(dict, rd, VN_ANY_CHAPTER, VN_ANY_CHAPTER, source, dest, id, rule, anySerial);
}

int VN_elemdictRemoveUncompleteRelPair(VN_ElemDict *dict, VN_RelDict *rd, int srcChap, int dstChap,
                                       int source, int dest, int id, int rule, int, int serial)
{
    return removeBetween(dict, rd, srcChap, dstChap, source, dest, id, rule, serial);
}

// Removes the relations of a type at one element, and their copies; group -1: in all groups.
static bool removeById(VN_ElemDict *dict, int chapter, int index, bool forward, int group, int id, int serial)
{
    if (!dict || chapter < 0 || chapter >= dict->nbChapters || index < 0 ||
        index >= dict->chapters[chapter].nbElems)
        return false;

    __VN_Elem *elem = dict->chapters[chapter].elems[index];
    VN_Relations *side = forward ? &elem->forward : &elem->backward;
    for (int g = 0; g < side->nbGroups; ++g)
        if (group < 0 || g == group)
            removePairs(dict, &side->groups[g], !forward, chapter, index, [=](const VN_ARelation *rel) {
                return rel->id == id && (serial < 0 || rel->serial == serial);
            });

    vn_elemdictSetChanged(dict);
    return true;
}

int VN_elemdictRemoveRelationId(VN_ElemDict *dict, VN_RelDict *rd, int source, int id)
{
    int group;
    const int chapter = VN_reldictGetRelChapGrp(rd, id, &group);
    return removeById(dict, chapter, source, VN_FORWARD, group, id, anySerial);
}

int VN_elemdictRemoveSerialRelId(VN_ElemDict *dict, VN_RelDict *, int chapter, int index, int id, int serial)
{
    return removeById(dict, chapter, index, VN_FORWARD, anyGroup, id, serial);
}

int VN_elemdictRemoveBackwardRelId(VN_ElemDict *dict, int chapter, int index, int id, int serial)
{
    return removeById(dict, chapter, index, VN_BACKWARD, anyGroup, id, serial);
}

int VN_relRemoveRelations(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int backward)
{
    VN_Relations *side = backward ? &elem->backward : &elem->forward;
    for (int group = 0; group < side->nbGroups; ++group)
        removePairs(dict, &side->groups[group], backward, chapter, index,
                    [](const VN_ARelation *) { return true; });

    return 1;
}

void vn_relAddForSort(VN_ElemDict *dict, int source, int dest, int id)
{
    Link link = {.id = id, .source = source, .dest = dest, .forSort = true};
    if (readRule(&VN_RD, firstRule, &link))
        addLink(dict, &VN_RD, link);
}

void vn_relRemoveForSort(__VN_Elem *elem)
{
    for (const VN_Relations *side : {&elem->forward, &elem->backward})
        for (int group = 0; group < side->nbGroups; ++group)
            removeEach(
                &side->groups[group], [](const VN_ARelation *rel) { return rel->forSort; },
                [](VN_ARelation *rel) { delete rel; });
}

void vn_relRedirect(VN_ElemDict *dict, int chapter, __VN_Elem *from, __VN_Elem *to)
{
    const auto isOfOthers = [=](const VN_ARelation *rel) { return rel->chapter != chapter; };
    for (int group = 0; group < from->backward.nbGroups; ++group)
        removeEach(&from->backward.groups[group], isOfOthers, [=](VN_ARelation *rel) {
            __VN_Elem *source = vn_elementAt(dict, *rel);
            VN_RelList *forward = source ? existingGroup(&source->forward, rel->group) : nullptr;
            VN_RelList *backward = groupOf(&to->backward, group);
            const int i = forward ? findCopy(forward, rel, chapter, from->index) : -1;
            if (i >= 0 && backward && insert(backward, backward->nbRels, *rel))
                forward->rels[i]->elem = to->index;
            delete rel;
        });
    vn_elemdictSetChanged(dict);
}

int vn_relCount(const VN_Relations *side)
{
    int count = 0;
    for (int group = 0; group < side->nbGroups; ++group)
        count += side->groups[group].nbRels;

    return count;
}

// Removes the index of a switching curve from its relations, since another curve may get this index.
static void forgetSwitch(VN_ElemDict *dict, const __VN_Elem *curve)
{
    for (const VN_ARelation &back : vn_relations(curve->backward)) {
        const __VN_Elem *owner = back.id == VN_REL_ACTIVATION_CURVE ? vn_elementAt(dict, back) : nullptr;
        if (owner)
            for (VN_ARelation &rel : vn_relations(owner->forward))
                if (rel.fcvElem == curve->index)
                    rel.fcvElem = -1;
    }
}

// Membership in a named selection doesn't count as use.
static int countUses(const VN_Relations &side)
{
    int count = 0;
    for (VN_ARelation &relation : vn_relations(side))
        count += relation.id != VN_REL_SELECTION_MEMBER;
    return count;
}

int VN_elemdictSetDeleteElem(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int index, int parent,
                             int keepIfShared, int freeSlot, int parentChapter)
{
    // Other elements still use this one: it only loses its relations with the parent.
    if (keepIfShared && countUses(elem->backward) > 1) {
        for (int group = 0; group < elem->backward.nbGroups; ++group)
            removePairs(dict, &elem->backward.groups[group], /*otherIsSource=*/true, chapter, index,
                        [=](const VN_ARelation *rel) {
                            return rel->elem == parent &&
                                   (parentChapter < 0 || rel->chapter == parentChapter);
                        });
        vn_elemdictSetChanged(dict);
        return 1;
    }

    if (chapter == chapters::animation)
        forgetSwitch(dict, elem);
    VN_relRemoveRelations(dict, elem, chapter, index, /*backward=*/1);
    VN_relRemoveRelations(dict, elem, chapter, index, /*backward=*/0);

    if (freeSlot) {
        if (dict->savedState)
            dict->savedState->unread.forget(chapter, index);
        elem->deleteState = VN_ELEM_FREE;
        VN_dbListNodeFree(elem->listNode);
        VN_dbIconFree(elem);
        free(elem->extension);
        elem->listNode = nullptr;
        elem->extension = nullptr;
        elem->data = nullptr;
        elem->grafNode = nullptr;
        elem->hierLevel = 0;
        elem->hierRoot = index;
        elem->isNew = VN_ELEM_SETTLED;
    }

    vn_elemdictSetChanged(dict);
    return 1;
}

void VN_elemdictDeleteChapterElems(VN_ElemDict *dict, int chapter, int root)
{
    if (!dict || chapter < 0 || chapter >= dict->nbChapters)
        return;

    const VN_ElemList &list = dict->chapters[chapter];
    for (__VN_Elem *elem : vn_liveElements(list))
        if (root == -1 || elem->hierRoot == root)
            VN_elemdictSetDeleteElem(dict, chapter, elem, elem->index);
}

// The relation from a shader instance to the element that one of its parameters refers to, or null.
static VN_ARelation *shaderRelation(VN_ElemDict *dict, const __VN_UDF *udf, int chapter, int index,
                                    int serial)
{
    __VN_Elem *instance = VN_elemdictGetElem(dict, udf->chapterId, udf->elemIndex);
    return instance && index >= 0 ? VN_elemdictGetRelationFromIds(dict, instance, VN_REL_SHADER_REFERENCE,
                                                                  chapter, index, serial)
                                  : nullptr;
}

void VN_elemdictAddUDFElemRelation(__VN_UDF *shader, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                                   int arrayId)
{
    if (!shader || !elem || shader->elemIndex < 0)
        return;

    const int index = VN_elemdictFindElemByData(dict, chapter, elem->data);
    Link rule = {};
    rule.id = VN_REL_SHADER_REFERENCE;
    if (shaderRelation(dict, shader, chapter, index, arrayId) || !readRule(&VN_RD, firstRule, &rule))
        return;

    VN_elemdictAddSerialRelation(dict, &VN_RD, shader->chapterId, chapter, rule.srcGroup, rule.dstGroup,
                                 shader->elemIndex, index, VN_REL_SHADER_REFERENCE, arrayId, firstRule,
                                 /*position=*/0, /*data=*/nullptr, /*active=*/1, /*checkFanout=*/0);
}

void VN_elemdictRemoveUDFElemRelation(__VN_UDF *shader, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                                      int arrayId)
{
    if (!shader || !elem || shader->elemIndex < 0)
        return;

    const int index = VN_elemdictFindElemByData(dict, chapter, elem->data);
    if (shaderRelation(dict, shader, chapter, index, arrayId))
        VN_elemdictRemoveUncompleteRelPair(dict, &VN_RD, shader->chapterId, chapter, shader->elemIndex, index,
                                           VN_REL_SHADER_REFERENCE, firstRule, /*unused=*/0, arrayId);
}
