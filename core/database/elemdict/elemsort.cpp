// Sorts chapters and their elements, and prints dictionaries. A sorted order is a list of indexes: elements never move.

#include "core/database/elemdict.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <sys/stat.h>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/elemdict/growing_array.h"
#include "core/database/list_settings.h"
#include "core/database/listnode.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"

// Replaces chapterOrder with the indexes of the chapters, sorted by the bytes of their names. The
// sort is stable, so chapters with the same name keep the order of their indexes.
void VN_elemdictSortChapNames(VN_ElemDict *dict)
{
    if (!dict || dict->nbChapters == 0)
        return;

    free(dict->chapterOrder);
    dict->chapterOrder = newArray<int32_t>(dict->nbChapters);
    std::iota(dict->chapterOrder, dict->chapterOrder + dict->nbChapters, 0);
    std::stable_sort(dict->chapterOrder, dict->chapterOrder + dict->nbChapters, [dict](int a, int b) {
        return strcmp(dict->chapters[a].name, dict->chapters[b].name) < 0;
    });
}

// Yields -1, 0 or 1; subtracting the values instead could overflow or lose fractions. compare(3,
// 5) gives 0 - 1 = -1.
template <class Number>
static int compare(Number a, Number b)
{
    return (a > b) - (a < b);
}

// atoi stops at the first character after the leading digits, so "12.3" counts as 12. A missing
// version, or one that doesn't begin with a number, counts as 0.
static int majorVersion(const VN_DbListNode *node)
{
    return node->vers ? atoi(node->vers) : 0;
}

static bool isDirectory(const VN_DbListNode *node)
{
    return S_ISDIR(node->mode);
}

enum Axis { X_AXIS, Y_AXIS };

// Sizes of boxes are compared in whole units.
static int compareBoxes(const __VN_Elem *a, const __VN_Elem *b, int firstAxis)
{
    for (int axis : {firstAxis, 1 - firstAxis}) {
        const float extentA = a->schemBox[axis + 2] - a->schemBox[axis];
        const float extentB = b->schemBox[axis + 2] - b->schemBox[axis];
        // The second axis counts only if the first extents are exactly equal. Extents of 12.5 and
        // 10 differ by 2 whole units and give 1; 10.4 and 10 give 0.
        if (extentA != extentB)
            return compare(std::trunc(extentA - extentB), 0.0f);
    }
    return 0;
}

// Sorts by suffix, name without number, and number, so that picture sequences stay together.
static int compareSequences(const VN_ElemList *list, const __VN_Elem *a, const __VN_Elem *b)
{
    const char *suffixA = a->extension ? a->extension : list->suffix;
    const char *suffixB = b->extension ? b->extension : list->suffix;
    const int suffixes = suffixA && suffixB ? strcmp(suffixA, suffixB) : 0;
    if (suffixes != 0)
        return suffixes;

    // Copies, since VN_strStripDigit gets writable text and the nodes must keep their names. The
    // numbers are read before it runs.
    std::string nameA = a->listNode->fullName ? a->listNode->fullName : "";
    std::string nameB = b->listNode->fullName ? b->listNode->fullName : "";
    const int numberA = VN_strGetSeqNum(nameA.c_str()), numberB = VN_strGetSeqNum(nameB.c_str());
    const int names = strcmp(VN_strStripDigit(nameA.data()), VN_strStripDigit(nameB.data()));
    // Of two equal names with the numbers 2 and 10, the one with 2 comes first; a comparison of
    // the digits as text would put "10" before "2".
    return names != 0 ? names : compare(numberA, numberB);
}

// The text by which elements are sorted; false: the element has none.
static bool sortText(const VN_DbListNode *node, int sortKey, std::string &joined, const char *&text)
{
    switch (sortKey) {
    case VN_ELM_SUBDIR:
        text = node->subdir;
        break;
    case VN_ELM_EXTRA:
        text = node->extra;
        break;
    case VN_ELM_NAME:
        text = node->name;
        break;
    case VN_ELM_FULL_NAME:
        text = node->fullName;
        break;
    // VN_ELM_PREFIX_NAME ends up here: prefix "A" and name "B" give "A-B". The text then points
    // into joined, so the caller owns that string and must keep it until the comparison is done.
    default:
        text = node->name;
        if (node->name && node->prefix && *node->prefix) {
            joined = std::string(node->prefix) + '-' + node->name;
            text = joined.c_str();
        }
    }
    return text != nullptr;
}

static int compareTexts(const __VN_Elem *a, const __VN_Elem *b, int sortKey)
{
    std::string joinedA, joinedB;
    const char *textA, *textB;
    // If one of the texts is missing, the elements count as equal and the tie-breakers below are
    // skipped.
    if (!sortText(a->listNode, sortKey, joinedA, textA) || !sortText(b->listNode, sortKey, joinedB, textB))
        return 0;

    if (const int order = VN_compareElemName(textA, textB))
        return order;
    // Among equal texts, the lower deleteState comes first, then elements without isNew, then the
    // lower hierarchy level and the lower major version.
    if (const int order = compare(a->deleteState, b->deleteState))
        return order;
    if (const int order = compare(a->isNew, b->isNew))
        return order;
    if (const int order = compare(a->hierLevel, b->hierLevel))
        return order;
    return compare(majorVersion(a->listNode), majorVersion(b->listNode));
}

// Gives the ascending order for one key; only the sign of the result counts. An unknown key makes
// all elements equal, so mergeSort leaves them as they were.
static int compareParts(const VN_ElemList *list, const __VN_Elem *a, const __VN_Elem *b, int sortKey)
{
    switch (sortKey) {
    case VN_ELM_SUBDIR:
    case VN_ELM_EXTRA:
    case VN_ELM_NAME:
    case VN_ELM_FULL_NAME:
    case VN_ELM_PREFIX_NAME:
        return compareTexts(a, b, sortKey);
    case VN_ELM_MAJOR_VERSION:
        return compare(majorVersion(a->listNode), majorVersion(b->listNode));
    case VN_ELM_TIME:
        return compare(a->listNode->time, b->listNode->time);
    case VN_ELM_DIRS_LAST:
        return compare(isDirectory(a->listNode), isDirectory(b->listNode));
    case VN_ELM_SEQUENCE:
        return compareSequences(list, a, b);
    case VN_ELM_SIZE:
        return compare(a->listNode->size, b->listNode->size);
    case VN_ELM_BOX_HEIGHT:
        return compareBoxes(a, b, Y_AXIS);
    case VN_ELM_BOX_WIDTH:
        return compareBoxes(a, b, X_AXIS);
    case VN_ELM_SCHEM_X:
        return compare(a->schemX, b->schemX);
    case VN_ELM_SCHEM_Y:
        return compare(a->schemY, b->schemY);
    default:
        return 0;
    }
}

// Free slots come last, whether the order is ascending or descending.
static int compareElems(const VN_ElemList *list, int a, int b, int sortKey, bool ascending)
{
    const __VN_Elem *first = list->elems[a], *second = list->elems[b];
    // Returns before the reversal for descending order, which keeps free slots at the end. Two
    // free slots are equal.
    if (first->deleteState == VN_ELEM_FREE || second->deleteState == VN_ELEM_FREE)
        return compare(first->deleteState == VN_ELEM_FREE, second->deleteState == VN_ELEM_FREE);
    if (!first->listNode || !second->listNode)
        return 0;

    const int order = compareParts(list, first, second, sortKey);
    // Turns the sign without negating, which would overflow for the smallest int: an order of 7
    // becomes compare(0, 7) = -1. Equal elements stay equal, so they keep their sequence in
    // descending order too.
    return ascending ? order : compare(0, order);
}

// A merge sort, since the order of names isn't transitive: "_" comes before "0" and "a", "G" before "_", and "0" before
// "G". std::sort could access memory outside of the array then.
template <class Compare>
static void mergeSort(std::vector<int> &items, Compare order)
{
    std::vector<int> merged(items.size());
    // Sorted runs of this width are merged in pairs; 5 items take passes with widths 1, 2 and 4.
    // The number of passes doesn't depend on the comparisons, so a contradictory order can't
    // prolong them.
    for (size_t width = 1; width < items.size(); width *= 2) {
        for (size_t start = 0; start < items.size(); start += 2 * width) {
            // The last runs may be short or empty: with 5 items and width 2, start 4 gives middle
            // = end = 5, and the item is just copied.
            const size_t middle = std::min(start + width, items.size()),
                         end = std::min(middle + width, items.size());
            size_t left = start, right = middle;
            for (size_t out = start; out < end; ++out) {
                // Taking the left item on a tie makes the sort stable. The test of right comes
                // first, so that order never gets an item from beyond the right run.
                const bool takeLeft =
                    right == end || (left < middle && order(items[left], items[right]) <= 0);
                merged[out] = items[takeLeft ? left++ : right++];
            }
        }
        items.swap(merged);
    }
}

// Writes each root, and its members in reverse. In a damaged scene a cycle of parents may list elements several times,
// and some have a root that doesn't exist; the result still contains each element once.
static void writeTrees(VN_ElemList *list, const std::vector<int> &roots)
{
    int index = 0;
    std::vector<bool> isListed(list->nbElems);
    auto append = [&](int element) {
        // Skipping duplicates also keeps index below nbElems, so the writes stay inside
        // list->order.
        if (isListed[element])
            return false;
        isListed[element] = true;
        list->order[index++] = element;
        return true;
    };

    bool isDamaged = false;
    // Members stand directly before their root in hierOrder, and hierCounts has their number at
    // the root's place: a root at 5 with count 2 writes places 5, 4 and 3. The bound of 0 catches
    // a count greater than the place.
    for (const int root : roots)
        for (int i = root; i >= std::max(0, root - list->hierCounts[root]); --i)
            isDamaged |= !append(list->hierOrder[i]);
    // Adds the elements that no root led to, by index; append ignores the others.
    for (int i = 0; i < list->nbElems; ++i)
        append(i);

    if (isDamaged)
        vn_printMessage(VN_SEVERITY_ERROR, "ERROR in elemlistSortChapterElements. Please report");
}

// Rebuilds list->order for one sort key. A flat sort orders all elements; a hierarchical one
// orders just the roots, and writeTrees then puts the members after each root. If there is no
// hierarchy order, the sort is flat even when a hierarchical one is requested.
void VN_elemlistSortChapterElements(VN_ElemList *list, int chapter, int sortKey, int ascending,
                                    int hierarchical)
{
    if (!list || list->nbElems == 0)
        return;

    const bool hasPictures = chapter == chapters::pictures || chapter == chapters::renderPictures;
    if (hasPictures && (sortKey == VN_ELM_NAME || sortKey == VN_ELM_FULL_NAME))
        sortKey = VN_ELM_SEQUENCE;
    if (hierarchical)
        vn_elemlistSortStale(list, chapter);
    const bool byTree = hierarchical && list->hierOrder;

    // Indexes of elements, or with byTree the places of roots in the hierarchy order.
    std::vector<int> items;
    for (int i = 0; i < list->nbElems; ++i)
        if (!byTree || list->elems[list->hierOrder[i]]->hierLevel == 0)
            items.push_back(i);
    mergeSort(items, [=](int a, int b) {
        // Places become element indexes only for the comparison; items keeps the places, because
        // writeTrees looks up hierCounts by them.
        return byTree ? compareElems(list, list->hierOrder[a], list->hierOrder[b], sortKey, ascending)
                      : compareElems(list, a, b, sortKey, ascending);
    });

    free(list->order);
    list->order = newArray<int32_t>(list->nbElems);
    if (byTree)
        writeTrees(list, items);
    else
        std::copy(items.begin(), items.end(), list->order);
}

static long long number(const void *pointer)
{
    return reinterpret_cast<intptr_t>(pointer);
}

// Null must not reach %s, for which printf's behavior is undefined.
static const char *text(const char *given)
{
    return given ? given : "";
}

static void dumpNode(const VN_DbListNode *node)
{
    fprintf(stderr, "  |  |  |  |(%s) %s [%s %s]", text(node->extra), text(node->fullName),
            text(node->prefix), text(node->name));
    if (node->origin) {
        const size_t length = strlen(node->origin);
        // Prints at most the last 20 characters: an origin of 25 characters is shown from offset
        // 5.
        fprintf(stderr, " DB ...%s", node->origin + (length > 20 ? length - 20 : 0));
    }
    fprintf(stderr, "\n  |  |  |  | subdir [%s]\n", text(node->subdir));
}

// Goes through the slots by index, not by list->order, and includes free ones. The list must not
// be null.
void VN_elemlistDump(VN_ElemList *list)
{
    fprintf(stderr, "  |  |Elements  ===============================\n");
    for (int i = 0; i < list->nbElems; ++i) {
        const __VN_Elem *elem = list->elems[i];
        fprintf(stderr,
                "  |  |  |Element %d (selected %d)(dirty %d)(new %d)(wrkid %d)(lev %d)(root %d)(FLAG %d)\n",
                i, elem->selected, elem->dirty, elem->isNew, elem->dscId, elem->hierLevel, elem->hierRoot,
                elem->workFlag);
        if (elem->deleteState != VN_ELEM_LIVE)
            fprintf(stderr, "  |  |  |Deleted = %d\n", elem->deleteState);
        if (elem->listNode)
            dumpNode(elem->listNode);
        fprintf(stderr, "  |  |  |  |%lld aux(%lld) icn(%lld)\n  |  |  |Relations >> for elem %d\n",
                number(elem->data), number(elem->grafNode), number(elem->icon), i);
        for (int group = 0; group < elem->forward.nbGroups; ++group)
            vn_relGroupDump(&elem->forward, group);
    }
    fprintf(stderr, "  |  |==========================================\n");
}

void VN_elemdictDump(VN_ElemDict *dict)
{
    fprintf(stderr, "Dictionnary >>>>>>>>>>>>>>>>>>>>>>>\n");
    for (int i = 0; i < dict->nbChapters; ++i) {
        // Without a sorted order, the chapters come by index. The number printed is the chapter's
        // index in both cases, not its place in the order.
        const int chapter = dict->chapterOrder ? dict->chapterOrder[i] : i;
        VN_ElemList *list = &dict->chapters[chapter];
        fprintf(stderr, "  |Chapter %d (%s) chpicn(%lld)\n", chapter, list->name, number(list->icon));
        VN_elemlistDump(list);
    }
    fprintf(stderr, ">>>>>>>>>>>>>>>>>>>>>>>>>>>>>>>>>>>\n");
}
