/*
 * Keeps caller data in two containers: a doubly linked ring with a head and a tail, and a tree
 * whose elements nest by a caller's "inside" test. Both store bare pointers and leave copying,
 * comparing, printing and releasing to callbacks. The list holds the state of its walk itself, so
 * it supports one walk at a time, and removal adjusts that state so that the walk can go on. In
 * the tree, siblings form an open chain that ends in null, and the first of them is reached from
 * the parent's child or the tree's root.
 */
#include "core/system/genlist.h"

#include <stdlib.h>

#include "core/system/alloc.h"

namespace
{
long addressOf(const void *record)
{
    return reinterpret_cast<intptr_t>(record);
}

template <class Record>
Record *create()
{
    // The code below relies on new records having null links and zero counts.
    return static_cast<Record *>(VN_calloc(1, sizeof(Record)));
}

// Elements of lists and of trees have the same first fields.
template <class Elem>
void destroyElem(Elem **elem, VN_GenRelease release)
{
    // The callback gets the address of the data field, not the data. Without a callback the data
    // stay with the caller. Links to the element must be mended separately, since only its memory
    // goes here.
    if (release)
        release(&(*elem)->data);
    free(*elem);
    *elem = nullptr;
}

template <class Elem>
Elem *replaceData(Elem *elem, VN_GenRelease release, void *data)
{
    // Null data are refused before anything is released, so the old data survive a refused call.
    // Unlike in destroyElem, `release` must not be null.
    if (!elem || !data)
        return nullptr;

    release(&elem->data);
    elem->data = data;

    return elem;
}

GenListElem *createListElem(GenList *list, void *data)
{
    // The element knows its list from here on, but it is neither linked nor counted until
    // linkBefore.
    GenListElem *elem = list ? VN_genListElemCreate() : nullptr;
    if (elem) {
        elem->data = data;
        elem->list = list;
    }

    return elem;
}

// Links `elem` before `next`, which is null for an empty list
void linkBefore(GenListElem *next, GenListElem *elem)
{
    // A first element becomes its own neighbour on both sides, so links within a list are never
    // null. Head and tail are left to the callers: before the head is also behind the tail, so
    // both ends use the same link operation.
    GenListElem *prev = next ? next->prev : elem;
    elem->prev = prev;
    elem->next = next ? next : elem;
    prev->next = elem;
    elem->next->prev = elem;
    ++elem->list->count;
}

// Both flags are set, so a loop that waits for either one ends on an empty list too.
GenListElem *endWalk(int *atHead, int *atStart)
{
    *atHead = *atStart = 1;
    return nullptr;
}

GenListElem *stepTo(GenList *list, GenListElem *elem, int *atHead, int *atStart)
{
    // The flags are worked out before `start` is renewed. Otherwise an element that has just
    // become the beginning would be reported as the end of the round.
    list->cursor = elem;
    *atHead = elem == list->head && !list->headGone;
    *atStart = elem == list->start;

    // The element where the walk began was removed under the cursor. The next element counts as the beginning now.
    if (!list->start)
        list->start = elem;
    // The mark holds for one step only, so the new head is reported when the walk comes round to
    // it again.
    list->headGone = 0;

    return elem;
}

// Must run while `elem` is still linked and `head` is still the old one. Example: in A B C, with
// start and cursor on A, removing A puts the cursor on C, clears the start and sets headGone. The
// next step forward reaches B with both flags 0 and makes B the start; after C, B comes again with
// both flags 1.
void moveWalkOff(GenList *list, const GenListElem *elem)
{
    const bool isLast = elem->next == elem;

    if (list->start == elem)
        list->start = isLast || list->cursor == elem ? nullptr : elem->next;
    if (list->cursor == elem) {
        // One step back, so that the next step forward reaches the element behind the removed one.
        list->cursor = isLast ? nullptr : elem->prev;
        list->headGone = elem == list->head;
    }
}
} // namespace

GenList *VN_genListCreate()
{
    return create<GenList>();
}

void VN_genListDestroy(GenList **list, VN_GenRelease release)
{
    if (!list || !*list)
        return;

    GenListElem *elem = (*list)->head;
    // The count ends the loop, since following a ring never arrives at null.
    for (int i = (*list)->count; i > 0 && elem; --i) {
        // Has to be read first: destroyElem frees the element and sets `elem` to null.
        GenListElem *next = elem->next;
        destroyElem(&elem, release);
        elem = next;
    }
    free(*list);
    *list = nullptr;
}

GenList *VN_genListCopy(GenList *list, VN_GenCopy copy, VN_GenCompare compare)
{
    GenList *copied = list ? VN_genListCreate() : nullptr;
    if (!copied)
        return nullptr;

    // Flags and data are copied, but not the state of a walk. The elements are inserted by
    // `compare`, so the copy's order follows it and not the order of the source.
    copied->flags = list->flags;
    const GenListElem *elem = list->head;
    for (int i = 0; i < list->count; ++i, elem = elem->next)
        VN_genListInsertS(copied, copy(elem->data), compare);

    return copied;
}

GenListElem *VN_genListInsertB(GenList *list, void *data)
{
    GenListElem *elem = createListElem(list, data);
    if (!elem)
        return nullptr;

    // The same link operation as in VN_genListInsertE; what makes this the front is that `head`
    // moves and not `tail`.
    linkBefore(list->head, elem);
    list->head = elem;
    if (!list->tail)
        list->tail = elem;

    return elem;
}

GenListElem *VN_genListInsertE(GenList *list, void *data)
{
    GenListElem *elem = createListElem(list, data);
    if (!elem)
        return nullptr;

    linkBefore(list->head, elem);
    list->tail = elem;
    if (!list->head)
        list->head = elem;

    return elem;
}

GenListElem *VN_genListInsertS(GenList *list, void *data, VN_GenCompare compare)
{
    // A null list also goes this way, and VN_genListInsertB returns null for it.
    if (!list || !list->head)
        return VN_genListInsertB(list, data);

    GenListElem *next = list->head;
    // `compare` returns true as long as the new data belong behind the element. With "greater
    // than", 7 passes 2 and 5 in the list 2 5 9 and stops before 9.
    while (compare(data, next->data)) {
        next = next->next;
        // Back at the head, the data belong behind all elements. This has to be told apart from
        // stopping at the head at once, which means the front.
        if (next == list->head)
            return VN_genListInsertE(list, data);
    }
    if (next == list->head)
        return VN_genListInsertB(list, data);

    GenListElem *elem = createListElem(list, data);
    if (elem)
        linkBefore(next, elem);

    return elem;
}

GenListElem *VN_genListInsertElemAfter(GenListElem *elem, GenListElem *added)
{
    // Without `elem` the added element comes back unlinked and still belongs to the caller.
    if (!elem || !added)
        return added;

    // Must be set first, because linkBefore counts the element in its list. `added` must not be
    // linked anywhere yet, as its old neighbours aren't mended.
    added->list = elem->list;
    linkBefore(elem->next, added);
    if (elem->list->tail == elem)
        elem->list->tail = added;

    return added;
}

GenListElem *VN_genListRemove(GenList *list, GenListElem *elem, VN_GenRelease release)
{
    if (!list || !elem)
        return nullptr;

    // Comes before the unlinking, because it reads the element's neighbours and compares it with
    // the old head.
    moveWalkOff(list, elem);

    GenListElem *replacement = nullptr;
    if (elem->next == elem) {
        list->head = list->tail = nullptr;
    } else {
        // Removing the head returns the new head; any other removal returns the element before.
        // The only element leaves null.
        replacement = list->head == elem ? elem->next : elem->prev;
        if (list->head == elem)
            list->head = elem->next;
        if (list->tail == elem)
            list->tail = elem->prev;
        elem->prev->next = elem->next;
        elem->next->prev = elem->prev;
    }
    // Clears just the local pointer. The caller's own pointer to the element is invalid
    // afterwards.
    destroyElem(&elem, release);
    --list->count;

    return replacement;
}

GenListElem *VN_genListGetHead(GenList *list)
{
    return list ? list->head : nullptr;
}

GenListElem *VN_genListFindNth(GenList *list, int n)
{
    // `n` counts from 0. Without the upper limit the ring would wrap, and n = 3 in a list of 3
    // would give the head again.
    if (!list || n < 0 || n >= list->count)
        return nullptr;

    GenListElem *elem = list->head;
    while (n-- > 0)
        elem = elem->next;

    return elem;
}

GenListElem *VN_genListElemOf(GenList *list, void *data, VN_GenCompare compare)
{
    if (!list || !data || !compare || !list->head)
        return nullptr;

    GenListElem *elem = list->head;
    // The test comes at the end, since the ring starts and stops at the same element. `compare`
    // means "matches" here, not "belongs behind" as in VN_genListInsertS.
    do {
        if (compare(data, elem->data))
            return elem;
        elem = elem->next;
    } while (elem != list->head);

    return nullptr;
}

GenListElem *VN_genListIterInit(GenList *list, int *atHead, int *atStart)
{
    return VN_genListIterSet(list, VN_genListGetHead(list), atHead, atStart);
}

// Starts a walk at any element of this list. Both flags are 0 even at the head, so that a loop
// running until a flag is set handles the first element.
GenListElem *VN_genListIterSet(GenList *list, GenListElem *elem, int *atHead, int *atStart)
{
    if (!list || !elem)
        return endWalk(atHead, atStart);

    *atHead = *atStart = list->headGone = 0;

    return list->cursor = list->start = elem;
}

GenListElem *VN_genListIterNext(GenList *list, int *atHead, int *atStart)
{
    // The cursor is null before the first walk, and after the last element was removed under it.
    if (!list || !list->head || !list->cursor)
        return endWalk(atHead, atStart);

    return stepTo(list, list->cursor->next, atHead, atStart);
}

GenListElem *VN_genListIterPrev(GenList *list, int *atHead, int *atStart)
{
    if (!list || !list->head || !list->cursor)
        return endWalk(atHead, atStart);

    // From the head this goes to the tail, so a backward walk that began at the head visits the
    // head first and then the others from the tail.
    return stepTo(list, list->cursor->prev, atHead, atStart);
}

int VN_genListGetFlags(GenList *list)
{
    return list ? list->flags : 0;
}

void VN_genListSetFlags(GenList *list, int flags)
{
    if (list)
        list->flags = flags;
}

void VN_genListDump(GenList *list, VN_GenPrint print, FILE *file)
{
    fprintf(file, "\nDumping Generic List: %ld\n", addressOf(list));
    if (!list) {
        fprintf(file, "Generic List is empty!\n");
        return;
    }

    fprintf(file, "List has %d elements\n", list->count);
    fprintf(file, "list head: %ld list tail: %ld flags %d\n\n", addressOf(list->head), addressOf(list->tail),
            list->flags);
    GenListElem *elem = list->head;
    for (int i = 0; i < list->count; ++i, elem = elem->next) {
        fprintf(file, "Item %d:\n\n", i);
        VN_genListElemDump(elem, print, file);
    }
    fprintf(file, "-------Finished dumping Generic List--------\n");
}

GenListElem *VN_genListElemCreate()
{
    return create<GenListElem>();
}

void VN_genListElemDestroy(GenListElem **elem, VN_GenRelease release)
{
    // Doesn't unlink or count down, so it suits only elements that are in no list.
    // VN_genListRemove is for the others.
    if (elem && *elem)
        destroyElem(elem, release);
}

void *VN_genListElemGetData(GenListElem *elem)
{
    return elem ? elem->data : nullptr;
}

GenListElem *VN_genListElemSetData(GenListElem *elem, void *data)
{
    if (!elem || !data)
        return nullptr;

    // The old data aren't released; the caller must still have them or lose them.
    // VN_genListElemReplaceData releases them.
    elem->data = data;

    return elem;
}

GenListElem *VN_genListElemReplaceData(GenListElem *elem, VN_GenRelease release, void *data)
{
    return replaceData(elem, release, data);
}

void VN_genListElemDump(GenListElem *elem, VN_GenPrint print, FILE *file)
{
    fprintf(file, "Dumping Generic List Element: %ld\n", addressOf(elem));
    if (!elem) {
        fprintf(file, "Generic List element is empty!\n");
        return;
    }

    fprintf(file, "Next list elem: %ld previous list elem: %ld\n", addressOf(elem->next),
            addressOf(elem->prev));
    fprintf(file, "list info (pointer back to parent list): %ld\n", addressOf(elem->list));
    print(elem->data, file);
    fprintf(file, "\n");
}

namespace
{
// Replaces `elem` by `replacement` in the links of its neighbours. An element that isn't linked any more has none.
void replaceInPlace(const GenTreeElem *elem, GenTreeElem *replacement)
{
    // Finds the one pointer that leads to a first sibling: the parent's child, or the root at the
    // top level. Only the link towards `elem` changes here, so callers set the replacement's own
    // `prev`.
    GenTreeElem **first = elem->parent ? &elem->parent->child : elem->tree ? &elem->tree->root : nullptr;

    if (elem->prev)
        elem->prev->next = replacement;
    else if (first && *first == elem)
        *first = replacement;
}

GenTreeElem *createTreeElem(GenTree *tree, void *data, GenTreeElem *parent)
{
    GenTreeElem *elem = VN_genTreeElemCreate();
    // Unlike a list element, it is counted at once, so the caller has to link it.
    if (elem) {
        elem->data = data;
        elem->tree = tree;
        elem->parent = parent;
        ++tree->count;
    }

    return elem;
}

void appendSibling(GenTreeElem **last, GenTreeElem *elem, GenTreeElem *parent)
{
    // Cuts off whatever followed `elem`, so a caller that is walking the chain must have read
    // `next` before.
    elem->parent = parent;
    elem->prev = *last;
    elem->next = nullptr;
    (*last)->next = elem;
    *last = elem;
}

// Puts `elem` in the place of `inner`, which lies inside it, and below it all other elements of the chain that lie
// inside it.
void insertAround(GenTreeElem *elem, GenTreeElem *inner, VN_GenCompare inside)
{
    // Siblings before `inner` need no test, as VN_genTreeInsertS has passed them already. Example:
    // in the chain A B C D, a new E around B and D gives A E C, with B D below E.
    GenTreeElem *rest = inner->next;

    elem->prev = inner->prev;
    replaceInPlace(inner, elem);
    elem->child = inner;
    inner->parent = elem;
    inner->prev = inner->next = nullptr;

    // Two chains grow from here, one below `elem` and one beside it; both keep the old order.
    GenTreeElem *lastInside = inner, *lastBeside = elem;
    while (rest) {
        GenTreeElem *next = rest->next;
        if (inside(rest->data, elem->data))
            appendSibling(&lastInside, rest, elem);
        else
            appendSibling(&lastBeside, rest, elem->parent);
        rest = next;
    }
}

void destroyTreeElem(GenTreeElem *elem, VN_GenRelease release)
{
    // An element made by VN_genTreeElemCreate alone has no tree to count it.
    if (elem->tree)
        --elem->tree->count;
    destroyElem(&elem, release);
}
} // namespace

GenTree *VN_genTreeCreate()
{
    return create<GenTree>();
}

void VN_genTreeDestroy(GenTree **tree, VN_GenRelease release)
{
    if (!tree || !*tree)
        return;

    // The elements must go before the tree, since each of them lowers its count. This takes the
    // root's siblings along as well.
    VN_genTreeElemDestroySubTree(&(*tree)->root, release);
    free((*tree)->aux);
    free(*tree);
    *tree = nullptr;
}

GenTreeElem *VN_genTreeInsertS(GenTree *tree, void *data, VN_GenCompare inside)
{
    if (!tree)
        return nullptr;
    if (!tree->root)
        return tree->root = createTreeElem(tree, data, /*parent=*/nullptr);

    // At each level the data go below the first element that contains them, or around the first
    // one that they contain. If neither is found, they become the last sibling.
    GenTreeElem *node = tree->root;
    for (;;) {
        if (inside(data, node->data)) {
            if (!node->child)
                return node->child = createTreeElem(tree, data, node);
            node = node->child;
        } else if (inside(node->data, data)) {
            GenTreeElem *elem = createTreeElem(tree, data, node->parent);
            if (elem)
                insertAround(elem, node, inside);
            return elem;
        } else if (node->next) {
            node = node->next;
        } else {
            GenTreeElem *elem = createTreeElem(tree, data, node->parent);
            if (elem)
                appendSibling(&node, elem, node->parent);
            return elem;
        }
    }
}

GenTreeElem *VN_genTreeElemDestroy(GenTreeElem **elem, VN_GenRelease release)
{
    if (!elem || !*elem)
        return nullptr;

    GenTreeElem *gone = *elem, *last = nullptr;
    // The children move up one level and take the element's place in the chain. If B in A B C has
    // the children X Y, the result is A X Y C, and X is returned.
    for (GenTreeElem *child = gone->child; child; child = child->next) {
        child->parent = gone->parent;
        last = child;
    }

    GenTreeElem *replacement = gone->child ? gone->child : gone->next;
    replaceInPlace(gone, replacement);
    if (replacement)
        replacement->prev = gone->prev;
    // Joins the last child to the siblings behind. Without children, `replacement` is already the
    // next sibling.
    if (last) {
        last->next = gone->next;
        if (gone->next)
            gone->next->prev = last;
    }
    *elem = nullptr;
    destroyTreeElem(gone, release);

    return replacement;
}

void VN_genTreeRemove(GenTree *tree, GenTreeElem **elem, VN_GenRelease release)
{
    // `tree` is only tested for null. Which root and count change depends on the element's own
    // fields.
    if (tree)
        VN_genTreeElemDestroy(elem, release);
}

GenTreeElem *VN_genTreeRemoveSubTree(GenTree *tree, GenTreeElem **elem, VN_GenRelease release)
{
    if (!tree || !elem || !*elem)
        return nullptr;

    GenTreeElem *gone = *elem, *next = gone->next;
    replaceInPlace(gone, next);
    if (next)
        next->prev = gone->prev;
    // Without this, VN_genTreeElemDestroySubTree would also free the siblings behind. It then
    // finds that the element is no longer first in its chain, and leaves the parent's or root's
    // pointer alone.
    gone->prev = gone->next = nullptr;
    *elem = nullptr;
    VN_genTreeElemDestroySubTree(&gone, release);

    return next;
}

// Frees children, following siblings, then the node. No recursion, since a chain has as many elements as a trimmed
// surface has loops.
void VN_genTreeElemDestroySubTree(GenTreeElem **elem, VN_GenRelease release)
{
    if (!elem || !*elem)
        return;

    GenTreeElem *const first = *elem;
    *elem = nullptr;
    // Null, because the siblings behind are freed too and the chain ends before `first`.
    replaceInPlace(first, /*replacement=*/nullptr);

    GenTreeElem *node = first;
    while (node) {
        // A reference to the link itself. Clearing it on the way down marks that branch as done,
        // so on return the node takes its other branch or is freed.
        GenTreeElem *&down = node->child ? node->child : node->next;
        if (down) {
            GenTreeElem *next = down;
            down = nullptr;
            node = next;
            continue;
        }

        // `prev` leads back along the chain and `parent` from a first child upwards. For A with
        // the children B C, the nodes are freed in the order C, B, A.
        GenTreeElem *back = node == first ? nullptr : node->prev ? node->prev : node->parent;
        destroyTreeElem(node, release);
        node = back;
    }
}

GenTreeElem *VN_genTreeGetRoot(GenTree *tree)
{
    return tree ? tree->root : nullptr;
}

int VN_genTreeGetFlags(GenTree *tree)
{
    return tree ? tree->flags : 0;
}

void VN_genTreeSetFlags(GenTree *tree, int flags)
{
    if (tree)
        tree->flags = flags;
}

void VN_genTreeDump(GenTree *tree, VN_GenPrint print, FILE *file)
{
    fprintf(file, "\nDumping Generic Tree: %ld\n", addressOf(tree));
    if (!tree) {
        fprintf(file, "Generic Tree is empty!\n");
        return;
    }

    fprintf(file, "Tree has %d elements\n", tree->count);
    VN_genTreeElemDump(tree->root, print, file);
    fprintf(file, "-------Finished dumping Generic Tree--------\n");
}

GenTreeElem *VN_genTreeElemCreate()
{
    return create<GenTreeElem>();
}

void *VN_genTreeElemGetData(GenTreeElem *elem)
{
    return elem ? elem->data : nullptr;
}

GenTreeElem *VN_genTreeElemSetData(GenTreeElem *elem, void *data)
{
    if (!elem || !data)
        return nullptr;

    // As in lists, the old data aren't released.
    elem->data = data;

    return elem;
}

GenTreeElem *VN_genTreeElemReplaceData(GenTreeElem *elem, VN_GenRelease release, void *data)
{
    return replaceData(elem, release, data);
}

void VN_genTreeElemDump(GenTreeElem *elem, VN_GenPrint print, FILE *file)
{
    fprintf(file, "Dumping Generic Tree Element: %ld\n", addressOf(elem));
    if (!elem) {
        fprintf(file, "Generic Tree element is empty!\n");
        return;
    }

    print(elem->data, file);
    // Children come before siblings, so a dump that starts at the root prints the whole tree.
    if (elem->child) {
        fprintf(file, "Dumping next child\n");
        VN_genTreeElemDump(elem->child, print, file);
    }
    if (elem->next) {
        fprintf(file, "Dumping next sibling\n");
        VN_genTreeElemDump(elem->next, print, file);
    }
    fprintf(file, "\n");
}
