#pragma once

#include <stdint.h>
#include <stdio.h>

// Two containers of pointers: a ring with a cursor, and a forest ordered by "lies inside". They own their elements, not
// the data. Trimming, NURBS and meshes also use their fields directly.

struct GenList;
struct GenTree;

// `data` has to stay the first field, so that a release callback can be given the element's address.
struct GenListElem {
    void *data;
    GenListElem *prev; // that of the head is the tail
    GenListElem *next; // that of the tail is the head
    GenList *list;
};

struct GenList {
    GenListElem *head; // null when empty
    GenListElem *tail;
    GenListElem *cursor; // the element that the walk has reached; a list can have only one walk at a time
    GenListElem *start;  // where that walk began
    int32_t headGone;    // the head was removed under the cursor, so the walk doesn't end at the next element
    int32_t count;
    int32_t flags; // for the owner
};

struct GenTreeElem {
    void *data;
    GenTreeElem *prev; // siblings form a chain, not a ring: null for the first one
    GenTreeElem *next;
    GenTreeElem *parent;
    GenTreeElem *child; // first one
    GenTree *tree;
};

struct GenTree {
    GenTreeElem *root; // first of the top level
    void *aux;         // one block that belongs to the owner and is freed with the tree
    int32_t count;
    int32_t flags; // for the owner
};

// Gets the address of the element's data pointer; it frees the data and sets the pointer to null. If a caller passes
// null in place of this function, the data stay.
using VN_GenRelease = void (*)(void **data);
using VN_GenCompare = int (*)(void *a, void *b); // what its result means differs between functions
using VN_GenCopy = void *(*)(void *data);
using VN_GenPrint = void (*)(void *data, FILE *file);

GenList *VN_genListCreate();                                   // null without memory
void VN_genListDestroy(GenList **list, VN_GenRelease release); // nulls *list
// The copy is sorted, by VN_genListInsertS
GenList *VN_genListCopy(GenList *list, VN_GenCopy copy, VN_GenCompare compare);

// These return the new element, or null for a null list or without memory
GenListElem *VN_genListInsertB(GenList *list, void *data); // at the beginning
GenListElem *VN_genListInsertE(GenList *list, void *data); // at the end

// Inserts before the first element for which compare(data, its data) is 0. For ascending order, compare has to be "is
// greater".
GenListElem *VN_genListInsertS(GenList *list, void *data, VN_GenCompare compare);
GenListElem *VN_genListInsertElemAfter(GenListElem *elem, GenListElem *added); // returns `added`

// Returns the new head if the head was removed, else the element before; null if the list is now empty.
GenListElem *VN_genListRemove(GenList *list, GenListElem *elem, VN_GenRelease release);

GenListElem *VN_genListGetHead(GenList *list);
GenListElem *VN_genListFindNth(GenList *list, int n); // from 0; null beyond

// The first element for which compare(data, its data) isn't 0.
GenListElem *VN_genListElemOf(GenList *list, void *data, VN_GenCompare compare);

// A walk round the ring. Both marks are 0 at first. They become 1 when the walk is back at the head or back where it
// began. In an empty list they are 1 at once, and the result is null:
//
//     for (GenListElem *e = VN_genListIterInit(list, &atHead, &atStart); !atHead;
//          e = VN_genListIterNext(list, &atHead, &atStart))
//
// If the element under the cursor is removed, the next step forward gives the element that followed it.
GenListElem *VN_genListIterInit(GenList *list, int *atHead, int *atStart);
GenListElem *VN_genListIterSet(GenList *list, GenListElem *elem, int *atHead, int *atStart); // begins at elem
GenListElem *VN_genListIterNext(GenList *list, int *atHead, int *atStart);
GenListElem *VN_genListIterPrev(GenList *list, int *atHead, int *atStart);

int VN_genListGetFlags(GenList *list); // 0 for null
void VN_genListSetFlags(GenList *list, int flags);
void VN_genListDump(GenList *list, VN_GenPrint print, FILE *file);

GenListElem *VN_genListElemCreate();                                   // zeroed, in no list
void VN_genListElemDestroy(GenListElem **elem, VN_GenRelease release); // doesn't unlink it
void *VN_genListElemGetData(GenListElem *elem);                        // null for null
GenListElem *VN_genListElemSetData(GenListElem *elem, void *data); // null data: changes nothing, returns null
void VN_genListElemDump(GenListElem *elem, VN_GenPrint print, FILE *file);

// Releases the old data first; `release` must not be null. Null data: changes nothing, returns null.
GenListElem *VN_genListElemReplaceData(GenListElem *elem, VN_GenRelease release, void *data);

GenTree *VN_genTreeCreate();
void VN_genTreeDestroy(GenTree **tree, VN_GenRelease release); // nulls *tree

// inside(a, b) isn't 0 if a lies inside b. The new node goes below the node that it lies in, and above those that lie
// in it.
GenTreeElem *VN_genTreeInsertS(GenTree *tree, void *data, VN_GenCompare inside);

// Removes one node; its children take its place. Returns the node that is in that place now. These functions set *elem
// to null.
GenTreeElem *VN_genTreeElemDestroy(GenTreeElem **elem, VN_GenRelease release);
void VN_genTreeRemove(GenTree *tree, GenTreeElem **elem, VN_GenRelease release);

// Removes a node with all below it. Returns its former next sibling.
GenTreeElem *VN_genTreeRemoveSubTree(GenTree *tree, GenTreeElem **elem, VN_GenRelease release);
// Also removes all later siblings
void VN_genTreeElemDestroySubTree(GenTreeElem **elem, VN_GenRelease release);

GenTreeElem *VN_genTreeGetRoot(GenTree *tree);
int VN_genTreeGetFlags(GenTree *tree); // 0 for null
void VN_genTreeSetFlags(GenTree *tree, int flags);
void VN_genTreeDump(GenTree *tree, VN_GenPrint print, FILE *file);

GenTreeElem *VN_genTreeElemCreate(); // zeroed, in no tree
void *VN_genTreeElemGetData(GenTreeElem *elem);
GenTreeElem *VN_genTreeElemSetData(GenTreeElem *elem, void *data);
GenTreeElem *VN_genTreeElemReplaceData(GenTreeElem *elem, VN_GenRelease release, void *data);
void VN_genTreeElemDump(GenTreeElem *elem, VN_GenPrint print, FILE *file);
