#pragma once

#include <stdint.h>
#include <stdio.h>

#include <vector>

struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_HaStaticVal;
struct VN_HierAnim;
struct VN_HierAnimElem;
struct __VN_Elem;
struct name_list;

// a static value of a structure key
struct VN_HaStaticVal {
    int32_t type; // VN_FcurveType, first, as in fcurve (VN_fcvGetName takes either)
    float value;
};

// animation of a hierarchy: data of an animation-file element, copy buffer of the dope sheet.
// VN_hieranimAllocate or VN_hieranimInit, VN_hieranimDispose (the curves stay)
struct VN_HierAnim {
    int32_t nbElems;
    VN_HierAnimElem *elems;
    int32_t chapid; // chapter of the animated elements
};

enum VN_HierItemKind : int32_t {
    VN_HIERITEM_CURVE,
    VN_HIERITEM_STATIC_VALUE, // a VN_HaStaticVal
    VN_HIERITEM_NOTHING
};

// the arrays run in parallel, one entry an item
struct VN_HierAnimElem {
    char *name;
    int32_t fth; // parent's index, -1 root
    int32_t nbItems;
    int32_t *kind;  // VN_HierItemKind
    int32_t *relid; // -1 none
    int32_t *occid;
    void **data;     // static values owned, curves not
    int32_t *sel;    // = 1
    int32_t *act;    // written by the track filter
    __VN_Elem *elem; // matched element
};

struct name_list {
    char name[80];
    name_list *next;
};

VN_HierAnim *VN_hieranimAllocate(int chapter);        // empty; after VN_hieranimDispose release it with free
void VN_hieranimInit(VN_HierAnim *anim, int chapter); // frees nothing
void VN_hieranimDispose(VN_HierAnim *anim);           // contents only: neither the record nor the curves
int VN_hieranimAddElem(VN_HierAnim *anim, const char *name, int father); // index; father -1 none
int VN_hieranimFindElemIndex(VN_HierAnim *anim, const char *name);       // -1 none
const char *VN_hieranimGetName(VN_HierAnim *anim, int elem);             // null = no such element
void VN_hieranimAddItem(VN_HierAnim *anim, int elem, int kind, int relid, int occid, int active, void *data);
int VN_hieranimGetType(VN_HierAnimElem *elem, int item); // VN_FcurveType
void vn_hieranimBinaryWrite(const char *chapterName, VN_HierAnim *anim, FILE *file);
void vn_hieranimBinaryRead(VN_ElemDict *dict, VN_HierAnim *anim, FILE *file); // into an empty record
void VN_hieranimDump(VN_HierAnim *anim);                                      // on standard output

// adds all below elem, which anim holds already
void VN_elemdictCreateHierAnim(VN_ElemDict *dict, __VN_Elem *elem, VN_HierAnim *anim, int fullNames);

// The hierarchy whose curves a file element of ANIMATION holds, with its chapter. Null: none
__VN_Elem *vn_animFileOwner(VN_ElemDict *dict, __VN_Elem *anim, int *chapter);

std::vector<__VN_Elem *>
vn_looseAnimFiles(VN_ElemDict *dict); // that belong to nobody, with what was taken from somebody

// Writes such an element: the curves of its owner, or without owner its own data. path without suffix. 0: not whole, an
// older file still stands
int vn_elemdictWriteAnimFile(VN_ElemDict *dict, const char *path, __VN_Elem *anim, __VN_Elem *owner,
                             int chapter);

// Writes the values that the parameters of a hierarchy have now. path with suffix; 0: the user was told why not
int VN_elemdictSaveHierStructKey(const char *path, VN_ElemDict *dict, VN_ElemList *list, VN_DbInfo *db,
                                 int chapter, __VN_Elem *elem);

// Objects take the names of their elements; in MODELS the whole hierarchy below does.
void vn_elemdictSetNamesFromHierarchy(VN_ElemDict *dict, VN_ElemList *list, __VN_Elem *elem, int chapter);

// The curves and static values in an animation or structure key file, each with what it belongs to.

// new fcurve or VN_HaStaticVal; 0 end
int VN_elemdictReadAnimation(const char *unused, FILE *file, void **data, int *kind, int *elem, int *relId,
                             int *occurrence, int toDegrees, int *active);

// relId -1 none
int VN_elemdictWriteAnimation(FILE *file, void *data, int elem, int kind, int relId, int occurrence,
                              int active);
