#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct GenList;
struct GenListElem;
struct GenTree;
struct GenTreeElem;
struct tree;

// Trimming, NURBS and meshes walk and relink these by field.
// circular both ways; VN_genListCreate, VN_genListDestroy
struct GenList {
    GenListElem *head; // null when empty
    GenListElem *tail;
    GenListElem *cursor; // current place of the walk (one walk a list)
    GenListElem *start;  // where the walk began
    int32_t count;
    int32_t flags; // the owner's (28: bit 0x1 a ray has no hit)
};

// data stays first: release callbacks get the element's address as void **
struct GenListElem {
    void *data;
    GenListElem *prev;
    GenListElem *next;
    GenList *list;
};

// VN_genTreeCreate, VN_genTreeDestroy
struct GenTree {
    GenTreeElem *root;
    void *aux; // one block, freed with the tree (28: a matrix)
    int32_t count;
    int32_t flags;
};

// data first, as above; sibling chains are linear
struct GenTreeElem {
    void *data;
    GenTreeElem *prev;
    GenTreeElem *next;
    GenTreeElem *parent;
    GenTreeElem *child; // first one
    GenTree *tree;
};

// gets the address of the element's data pointer; frees and nulls it
using VN_GenRelease = void (*)(void **data);
using VN_GenCompare = int (*)(void *a, void *b); // meaning differs: see each function
using VN_GenCopy = void *(*)(void *data);        // a copy of one item
using VN_GenPrint = void (*)(void *data, FILE *file);
GenList *VN_genListCreate();                                   // null without memory
void VN_genListDestroy(GenList **list, VN_GenRelease release); // slot; release null: the data stay

// sorted by compare, not in the source's order; null for null
GenList *VN_genListCopy(GenList *list, VN_GenCopy copy, VN_GenCompare compare);
GenListElem *VN_genListInsertE(GenList *list, void *data); // at the end; the new element, null on failure

// before the first element for which compare(data, its data) is 0
GenListElem *VN_genListInsertS(GenList *list, void *data, VN_GenCompare compare);
GenListElem *VN_genListInsertElemAfter(GenListElem *elem, GenListElem *added); // added

// new head if it was the head, else the one before; null when empty
GenListElem *VN_genListRemove(GenList *list, GenListElem *elem, VN_GenRelease release);
GenListElem *VN_genListGetHead(GenList *list);        // the ELEMENT; null when empty
GenListElem *VN_genListFindNth(GenList *list, int n); // from 0; null beyond

// first with compare(data, its data) NOT 0; null none
GenListElem *VN_genListElemOf(GenList *list, void *data, VN_GenCompare compare);

// head, marks 0; empty: null, marks 1; one walk a list
GenListElem *VN_genListIterInit(GenList *list, int *atHead, int *atStart);

// stop when the mark you test is 1: the list is a ring
GenListElem *VN_genListIterNext(GenList *list, int *atHead, int *atStart);

// walk from elem
GenListElem *VN_genListIterSet(GenList *list, GenListElem *elem, int *atHead, int *atStart);
int VN_genListGetFlags(GenList *list); // 0 for null
void VN_genListSetFlags(GenList *list, int flags);
void VN_genListDump(GenList *list, VN_GenPrint print, FILE *file);
GenListElem *VN_genListElemCreate();
void *VN_genListElemGetData(GenListElem *elem);                    // null for null
GenListElem *VN_genListElemSetData(GenListElem *elem, void *data); // null data: nothing set, null

// release must not be null; null data: nothing done
GenListElem *VN_genListElemReplaceData(GenListElem *elem, VN_GenRelease release, void *data);
GenTree *VN_genTreeCreate();
void VN_genTreeDestroy(GenTree **tree, VN_GenRelease release); // slot; frees aux too; release may be null

// inside(a, b): a lies in b; the new node
GenTreeElem *VN_genTreeInsertS(GenTree *tree, void *data, VN_GenCompare inside);

// its former next sibling
GenTreeElem *VN_genTreeRemoveSubTree(GenTree *tree, GenTreeElem **elem, VN_GenRelease release);
GenTreeElem *VN_genTreeElemCreate(); // zeroed

// children take its place; the node now there
GenTreeElem *VN_genTreeElemDestroy(GenTreeElem **elem, VN_GenRelease release);
void *VN_genTreeElemGetData(GenTreeElem *elem); // null for null
