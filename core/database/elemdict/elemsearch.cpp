/*
 * Finds elements of a chapter by object, name, prefix or state, and the greatest number after a
 * name, mostly without scanning the chapter. Each list owns a search, built when first needed,
 * with hash tables that map to slots. Changes are only noted by slot in a ring shared by all
 * chapters; the next search in a chapter examines the noted slots and new ones before it looks
 * anything up. Table hits are candidates that are checked against the elements, so outdated or
 * colliding entries do no harm, but a change that nobody notes can be missed. The ring has no
 * lock, so changes and searches must not run in parallel.
 */
#include "core/database/elemdict/elemsearch.h"

#include <ctype.h>
#include <functional>
#include <queue>
#include <string.h>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/model/graflist.h"
#include "core/system/text.h"

// The slots that were changed last, in any chapter: examining a slot in vain costs little. A search that has missed
// some changes examines its whole chapter again.
static const int64_t nbNotes = 16384;
static int32_t notes[nbNotes];
// Counts all notes ever made and is never reset. Note n is at n % nbNotes, so note 16384
// overwrites note 0.
static int64_t noteCount = 0;

// The note has no chapter, so each chapter examines its own slot with this number. The slot is
// read at the next search, not here; the note may thus come shortly before the change, if no
// search runs between them.
void VN_elemlistNoteChange(int slot)
{
    notes[noteCount++ % nbNotes] = slot;
}

namespace
{
// A hash table of slots; slots with the same hash form a linked list.
class SlotTable
{
  public:
    // The mask replaces a modulo, as the size is a power of two. A list also contains slots whose
    // hashes share only the low bits, so callers must compare the elements.
    int first(uint32_t hash) const { return heads.empty() ? -1 : heads[hash & (heads.size() - 1)]; }
    int next(int slot) const { return links[slot].next; }

    void append()
    {
        // A new slot has hash 0, which means that it is in no list until set() is called.
        links.push_back({0, -1, -1});
        // There are at least as many lists as slots, which keeps the lists short. The 17th slot
        // doubles 16 lists to 32; the mask then changes, so all slots with a hash are linked
        // again.
        if (links.size() > heads.size()) {
            heads.assign(heads.empty() ? 16 : 2 * heads.size(), -1);
            for (size_t slot = 0; slot < links.size(); ++slot)
                if (links[slot].hash)
                    link(slot);
        }
    }

    // hash 0: removes the slot
    void set(int slot, uint32_t hash)
    {
        Link &old = links[slot];
        if (old.hash == hash)
            return;

        // The first slot of a list has no predecessor, so the head itself must move on to the next
        // slot.
        if (old.hash) {
            (old.prev >= 0 ? links[old.prev].next : heads[old.hash & (heads.size() - 1)]) = old.next;
            if (old.next >= 0)
                links[old.next].prev = old.prev;
        }
        old.hash = hash;
        if (hash)
            link(slot);
    }

  private:
    struct Link {
        uint32_t hash;
        int32_t next, prev;
    };

    // Inserts at the front, so the order within a list says nothing about the slot numbers.
    void link(int slot)
    {
        int32_t &head = heads[links[slot].hash & (heads.size() - 1)];
        links[slot].next = head;
        links[slot].prev = -1;
        if (head >= 0)
            links[head].prev = slot;
        head = slot;
    }

    std::vector<int32_t> heads; // the size is a power of two
    std::vector<Link> links;    // by slot
};

// The number at the end of a name, and the slot of the element with this name
struct NumberedName {
    // "car_12" in slot 5 is stored as {12, 5} for the stem "car_".
    int number = 0;
    int slot = -1;
    bool operator==(const NumberedName &) const = default;
};

// The greatest number and the second greatest one. A copy first gets a new name and then that of its model, so the
// second number becomes the greatest again. All other numbers are smaller or equal
struct GreatestNumbers {
    NumberedName first, second;

    // After 3, 7 and 5, the numbers are 7 and 5. If another slot has 7 as well, it becomes the
    // second and can replace the first one later. Noting the same slot and number again changes
    // nothing, so a slot can be examined repeatedly.
    void note(NumberedName next)
    {
        if (next.number > first.number)
            second = std::exchange(first, next);
        else if (next.number > second.number && next != first)
            second = next;
    }
};
using Numbers = std::unordered_map<size_t, GreatestNumbers>;
} // namespace

struct VN_ElemSearch {
    // Older notes don't matter to a new search, since it examines all slots anyway.
    int64_t notesSeen = noteCount;
    int nbKnown = 0; // number of slots examined
    SlotTable byObject, byName, byPrefixedName, byFullName;
    // Gives the lowest slot first. A slot that is used again stays inside until it reaches the
    // top.
    std::priority_queue<int, std::vector<int>, std::greater<int>> freeSlots; // also some that are used
    std::vector<bool> queued;                                                // by slot: in freeSlots
    Numbers inNames, inPrefixes;                                             // by hash of the stem
};

// The top bit is always set for an object, because hash 0 means "not in the table".
static uint32_t hashOf(const void *object)
{
    // Addresses are multiples of 16, so their low bits alone would use only a few lists.
    return object ? (reinterpret_cast<uintptr_t>(object) * 0x9E3779B97F4A7C15u >> 32) | 1u << 31 : 0;
}

static uint32_t hashOf(const char *text)
{
    return text ? std::hash<std::string_view>()(text) | 1u << 31 : 0;
}

// Copies have the names of their originals with other prefixes. No prefix counts as an empty one
static uint32_t hashOf(const char *prefix, const char *name)
{
    // The multiplication makes the order count: prefix "a" with name "b" differs from "b" with
    // "a". Without it, all elements whose name equals their prefix would also share one hash.
    return name ? (hashOf(prefix ? prefix : "") * 0x9E3779B1u ^ hashOf(name)) | 1u << 31 : 0;
}

// The number at the start of a text; 0 if it is too long, since adding 1 must not overflow.
static int leadingNumber(const char *text)
{
    // All digits are counted, but only the allowed ones are added up. "007" gives 7, and "0" gives
    // the same result as no number.
    int number = 0;
    size_t digits = 0;
    for (; isdigit(static_cast<unsigned char>(*text)); ++text)
        if (++digits <= vn_elemsearchMostDigits)
            number = 10 * number + (*text - '0');

    return digits <= vn_elemsearchMostDigits ? number : 0;
}

// Text after the number is ignored: with the stem "car_", "car_12x" counts as 12, so the next new
// name gets 13.
static int numberAfter(const char *text, std::string_view stem)
{
    return text && strncmp(text, stem.data(), stem.size()) == 0 ? leadingNumber(text + stem.size()) : 0;
}

static const char *numberedText(const __VN_Elem *elem, bool inPrefixes)
{
    // Deleted elements still count, so new names avoid theirs; only free slots are left out.
    if (elem->deleteState == VN_ELEM_FREE || !elem->listNode || !elem->listNode->name)
        return nullptr;
    return inPrefixes ? elem->listNode->prefix : elem->listNode->name;
}

// Each sequence of digits may be a number, with all text before it as the name.
static void noteNumbers(Numbers &numbers, const char *text, int slot)
{
    if (!text)
        return;

    // "a1b22" is noted as 1 after "a" and as 22 after "a1b". The second digit of 22 starts no
    // number, so no stem ends with a digit.
    for (const char *character = text; *character; ++character) {
        if (!isdigit(static_cast<unsigned char>(*character)) ||
            (character > text && isdigit(static_cast<unsigned char>(character[-1]))))
            continue;
        if (const int number = leadingNumber(character))
            numbers[std::hash<std::string_view>()({text, static_cast<size_t>(character - text)})].note(
                {number, slot});
    }
}

// Can be called again for an unchanged slot. Missing texts and objects give hash 0, which removes
// the slot from that table. Old numbers stay recorded after a renaming;
// vn_elemsearchGreatestNumber() checks them.
static void examineSlot(VN_ElemSearch *search, const VN_ElemList *list, int slot)
{
    const __VN_Elem *elem = list->elems[slot];
    const VN_DbListNode *node = elem->listNode;

    search->byObject.set(slot, hashOf(elem->data.object));
    search->byName.set(slot, node ? hashOf(node->name) : 0);
    search->byPrefixedName.set(slot, node ? hashOf(node->prefix, node->name) : 0);
    search->byFullName.set(slot, node ? hashOf(node->fullName) : 0);
    constexpr bool inPrefixes = true;
    noteNumbers(search->inNames, numberedText(elem, !inPrefixes), slot);
    noteNumbers(search->inPrefixes, numberedText(elem, inPrefixes), slot);
    // Without this flag, a slot that is examined several times while free would be queued each
    // time.
    if (elem->deleteState == VN_ELEM_FREE && !search->queued[slot]) {
        search->freeSlots.push(slot);
        search->queued[slot] = true;
    }
}

// The search of a chapter, updated with all changes.
static VN_ElemSearch *updatedSearch(VN_ElemList *list)
{
    if (!list->search)
        list->search = new VN_ElemSearch;
    VN_ElemSearch *search = list->search;

    // With up to 16384 new notes, all of them are still in the ring. One more has overwritten the
    // oldest unseen one.
    const bool missedSome = noteCount - search->notesSeen > nbNotes;
    if (missedSome)
        for (int slot = 0; slot < search->nbKnown; ++slot)
            examineSlot(search, list, slot);
    else
        for (int64_t note = search->notesSeen; note < noteCount; ++note)
            if (const int slot = notes[note % nbNotes]; slot >= 0 && slot < search->nbKnown)
                examineSlot(search, list, slot);
    search->notesSeen = noteCount;

    // Slots are only ever added, so the list must not become shorter while it has a search. Each
    // table gets its entry before the slot is examined, since set() needs it.
    for (; search->nbKnown < list->nbElems; ++search->nbKnown) {
        search->byObject.append();
        search->byName.append();
        search->byPrefixedName.append();
        search->byFullName.append();
        search->queued.push_back(false);
        examineSlot(search, list, search->nbKnown);
    }

    return search;
}

int vn_elemsearchFreeSlot(VN_ElemList *list)
{
    VN_ElemSearch *search = updatedSearch(list);
    auto &slots = search->freeSlots;
    // Slots that have been used since they were queued are dropped only now. The flag is cleared
    // before pop(), while top() is still this slot, so that it can be queued when it becomes free
    // again.
    while (!slots.empty() && list->elems[slots.top()]->deleteState != VN_ELEM_FREE) {
        search->queued[slots.top()] = false;
        slots.pop();
    }

    // The slot stays queued, as the caller may not use it. Until its state changes, the next call
    // returns it again.
    return slots.empty() ? -1 : slots.top();
}

int vn_elemsearchGreatestNumber(VN_ElemList *list, std::string_view stem, bool inPrefixes)
{
    VN_ElemSearch *search = updatedSearch(list);
    Numbers &numbers = inPrefixes ? search->inPrefixes : search->inNames;
    const auto entry = numbers.find(std::hash<std::string_view>()(stem));
    if (entry == numbers.end())
        return 0;

    // The element with the greatest number may have been deleted or renamed.
    GreatestNumbers &greatest = entry->second;
    const auto numberOf = [&](int slot) {
        return slot < 0 ? 0 : numberAfter(numberedText(list->elems[slot], inPrefixes), stem);
    };
    // If slot 4 with 8 was renamed and slot 2 still has 7, the result is 7, without a scan. An
    // empty second entry matches as 0: no other number was noted.
    for (const NumberedName &candidate : {greatest.first, greatest.second})
        if (numberOf(candidate.slot) == candidate.number) {
            greatest.first = candidate;
            return candidate.number;
        }

    // Both elements have lost their numbers, and smaller ones were not kept, so the chapter must
    // be scanned once.
    greatest = {};
    for (int slot = 0; slot < list->nbElems; ++slot)
        greatest.note({numberOf(slot), slot});
    return greatest.first.number;
}

// A later search of this list builds everything anew.
void vn_elemsearchDispose(VN_ElemList *list)
{
    delete list->search;
    list->search = nullptr;
}

// The lowest matching slot of a list, or -1.
template <class Match>
static int lowestSlot(const VN_ElemList *list, const SlotTable &table, uint32_t hash, Match match)
{
    int result = -1;
    // The list isn't sorted, so it must be followed to its end. Candidates above the best slot are
    // skipped before the costlier match.
    for (int slot = table.first(hash); slot >= 0; slot = table.next(slot))
        if ((result < 0 || slot < result) && match(list->elems[slot]))
            result = slot;

    return result;
}

template <class Match>
static int firstSlot(const VN_ElemList *list, Match match)
{
    for (int slot = 0; slot < list->nbElems; ++slot)
        if (match(list->elems[slot]))
            return slot;

    return -1;
}

static bool isLive(const __VN_Elem *elem)
{
    return elem->deleteState == VN_ELEM_LIVE;
}
static bool isLiveOrDeleted(const __VN_Elem *elem)
{
    return elem->deleteState == VN_ELEM_LIVE || elem->deleteState == VN_ELEM_DELETED;
}
template <class State>
static int findByObject(VN_ElemDict *dict, int chapter, const void *data, State state)
{
    VN_ElemList *list = vn_elemdictChapter(dict, chapter);
    if (!list)
        return -1;

    // Null objects are in no table, so elements without an object are found by scanning.
    auto match = [=](const __VN_Elem *elem) { return elem->data.object == data && state(elem); };
    return data ? lowestSlot(list, updatedSearch(list)->byObject, hashOf(data), match)
                : firstSlot(list, match);
}

int VN_elemdictFindElemByData(VN_ElemDict *dict, int chapter, void *data)
{
    return findByObject(dict, chapter, data, isLive);
}

int VN_elemdictFindElemByDelData(VN_ElemDict *dict, int chapter, void *data)
{
    return findByObject(dict, chapter, data, isLiveOrDeleted);
}

// `index` becomes -1 if nothing is found, but stays untouched if `dict` or `data` is null.
__VN_Elem *VN_elemdictGetElemFromData(VN_ElemDict *dict, int chapter, void *data, int *index)
{
    if (!dict || !data)
        return nullptr;

    const int elemIndex = VN_elemdictFindElemByData(dict, chapter, data);
    if (index)
        *index = elemIndex;
    return VN_elemdictGetElem(dict, chapter, elemIndex);
}

template <class State>
static int findByGrafNode(VN_ElemDict *dict, int chapter, __VN_GrafNode *grafNode, State state)
{
    VN_ElemList *list = vn_elemdictChapter(dict, chapter);
    if (!list)
        return -1;

    // The node must belong to the element's object.
    auto match = [=](const __VN_Elem *elem) { return elem->grafNode == grafNode && state(elem); };
    // The table only knows objects, so a node without one needs a scan.
    if (!grafNode || !grafNode->data)
        return firstSlot(list, match);
    return lowestSlot(list, updatedSearch(list)->byObject, hashOf(grafNode->data), match);
}

int VN_elemdictFindElemByAuxData(VN_ElemDict *dict, int chapter, __VN_GrafNode *grafNode)
{
    return findByGrafNode(dict, chapter, grafNode, isLive);
}

int VN_elemdictFindElemByDelAuxData(VN_ElemDict *dict, int chapter, __VN_GrafNode *grafNode)
{
    return findByGrafNode(dict, chapter, grafNode, isLiveOrDeleted);
}

int VN_elemdictFindElemByCB(VN_ElemDict *dict, int chapter, VN_ElemMatch match, void *arg)
{
    VN_ElemList *list = vn_elemdictChapter(dict, chapter);
    // The callback can test anything, so no table helps. It is called only for live elements, in
    // the order of their slots, until it accepts one.
    return list && match ? firstSlot(list, [=](auto *elem) { return isLive(elem) && match(elem, arg); }) : -1;
}

int VN_elemdictFindElemByName(VN_ElemDict *dict, int chapter, const char *fullName, const char *extra)
{
    VN_ElemList *list = vn_elemdictChapter(dict, chapter);
    if (!list || !fullName)
        return -1;

    return lowestSlot(list, updatedSearch(list)->byFullName, hashOf(fullName), [=](const __VN_Elem *elem) {
        const VN_DbListNode *node = elem->listNode;
        return node && vn_textsEqual(node->fullName, fullName) &&
               (!extra || vn_textsEqual(node->extra, extra));
    });
}

int VN_elemdictFindElemByFullName(VN_ElemDict *dict, int chapter, __VN_Elem *skip, const char *fullName,
                                  int loadedOnly)
{
    VN_ElemList *list = vn_elemdictChapter(dict, chapter);
    if (!list || !fullName)
        return -1;

    return lowestSlot(list, updatedSearch(list)->byFullName, hashOf(fullName), [=](const __VN_Elem *elem) {
        return elem != skip && isLive(elem) && (!loadedOnly || elem->isNew == VN_ELEM_LOADING) &&
               elem->listNode && vn_textsEqual(elem->listNode->fullName, fullName);
    });
}

static bool hasName(const __VN_Elem *elem, const char *name)
{
    return isLive(elem) && elem->listNode && vn_textsEqual(elem->listNode->name, name);
}

int VN_elemdictFindElemByNameOnly(VN_ElemDict *dict, int chapter, __VN_Elem *skip, const char *name, int root,
                                  int loadedOnly)
{
    VN_ElemList *list = vn_elemdictChapter(dict, chapter);
    if (!list || !name)
        return -1;

    return lowestSlot(list, updatedSearch(list)->byName, hashOf(name), [=](const __VN_Elem *elem) {
        // The comparison of texts comes last, as it costs most. It is still needed, because
        // different names can share a list.
        return elem != skip && (!loadedOnly || elem->isNew == VN_ELEM_LOADING) &&
               (root < 0 || elem->hierRoot == root) && hasName(elem, name);
    });
}

// The first live element with this name and prefix for which fits(elem) returns true
template <class Fits>
static int findByPrefixedName(VN_ElemDict *dict, int chapter, const __VN_Elem *skip, const char *prefix,
                              const char *name, Fits fits)
{
    VN_ElemList *list = vn_elemdictChapter(dict, chapter);
    if (!list || !name)
        return -1;

    return lowestSlot(
        list, updatedSearch(list)->byPrefixedName, hashOf(prefix, name), [=](const __VN_Elem *elem) {
            if (elem == skip || !hasName(elem, name) || !fits(elem))
                return false;
            const char *ownPrefix = elem->listNode->prefix;
            // Null and empty prefixes are equal here, as they are in the hash; otherwise such
            // elements would be looked up in the wrong list.
            return vn_textIsEmpty(prefix) ? vn_textIsEmpty(ownPrefix) : vn_textsEqual(ownPrefix, prefix);
        });
}

int VN_elemdictFindElemByPrjName(VN_ElemDict *dict, int chapter, __VN_Elem *skip, const char *prefix,
                                 const char *name, const char *, int root, int loadedOnly)
{
    // The minor version is only compared if there is an element to skip, whose version then
    // counts.
    return findByPrefixedName(dict, chapter, skip, prefix, name, [=](const __VN_Elem *elem) {
        return (!loadedOnly || elem->isNew == VN_ELEM_LOADING) && (root < 0 || elem->hierRoot == root) &&
               (!skip || elem->minorVersion == skip->minorVersion);
    });
}

int VN_elemdictCheckDuplElemName(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    const VN_DbListNode *node = elem ? elem->listNode : nullptr;
    // Unlike VN_elemdictFindElemByPrjName(), this ignores minor versions, so the same name in
    // another version counts as a duplicate.
    return node ? findByPrefixedName(dict, chapter, elem, node->prefix, node->name,
                                     [](const __VN_Elem *) { return true; })
                : -1;
}
