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

// A static value in a structure key
struct VN_HaStaticVal {
    int32_t type; // VN_FcurveType; must be first, as in fcurve, since VN_fcvGetName takes either
    float value;
};

// The animation of a hierarchy: the data of an animation-file element, or the dope sheet's copy buffer.
// Made by VN_hieranimAllocate or VN_hieranimInit. VN_hieranimDispose frees its contents, but not the curves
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

// The arrays are parallel and have an entry for each item
struct VN_HierAnimElem {
    char *name;
    int32_t fth; // the parent's index; -1: root
    int32_t nbItems;
    int32_t *kind;   // VN_HierItemKind
    int32_t *relid;  // -1: no relation
    int32_t *occid;  // for the curve that switches a relation: which of those with this id; -1: none
    void **data;     // static values are owned, curves aren't
    int32_t *sel;    // = 1
    int32_t *act;    // set by the track filter
    __VN_Elem *elem; // the element that this entry was matched with
};

struct name_list {
    char name[80];
    name_list *next;
};

VN_HierAnim *VN_hieranimAllocate(int chapter);        // empty; release it by VN_hieranimDispose, then free()
void VN_hieranimInit(VN_HierAnim *anim, int chapter); // frees nothing
void VN_hieranimDispose(VN_HierAnim *anim);           // contents only: neither the record nor the curves
int VN_hieranimAddElem(VN_HierAnim *anim, const char *name, int father); // returns the index; father -1: none
int VN_hieranimFindElemIndex(VN_HierAnim *anim, const char *name);       // -1: none
const char *VN_hieranimGetName(VN_HierAnim *anim, int elem);             // null: no such element
void VN_hieranimAddItem(VN_HierAnim *anim, int elem, int kind, int relid, int occid, int active, void *data);
int VN_hieranimGetType(VN_HierAnimElem *elem, int item); // VN_FcurveType
void vn_hieranimBinaryWrite(const char *chapterName, VN_HierAnim *anim, FILE *file);
void vn_hieranimBinaryRead(VN_ElemDict *dict, VN_HierAnim *anim, FILE *file); // the record must be empty
void VN_hieranimDump(VN_HierAnim *anim);                                      // on standard output

// Adds all elements below `elem`, which must be in `anim` already
void VN_elemdictCreateHierAnim(VN_ElemDict *dict, __VN_Elem *elem, VN_HierAnim *anim, int fullNames);

// The hierarchy whose curves an element of ANIMATION keeps in its file, and its chapter. Null: none
__VN_Elem *vn_animFileOwner(VN_ElemDict *dict, __VN_Elem *anim, int *chapter);

// Animation files that currently belong to no hierarchy
std::vector<__VN_Elem *> vn_looseAnimFiles(VN_ElemDict *dict);

// Writes an element's animation file: the curves of its owner, or its own data if `owner` is null. path has no suffix.
// 0: the file couldn't be written completely, and an older one stays
int vn_elemdictWriteAnimFile(VN_ElemDict *dict, const char *path, __VN_Elem *anim, __VN_Elem *owner = nullptr,
                             int chapter = 0);

// Writes the current values of a hierarchy's parameters. path includes the suffix; 0: failed, with a message
int VN_elemdictSaveHierStructKey(const char *path, VN_ElemDict *dict, VN_ElemList *list, VN_DbInfo *db,
                                 int chapter, __VN_Elem *elem);

// Gives an object the name of its element; in MODELS also all objects below it.
void vn_elemdictSetNamesFromHierarchy(VN_ElemDict *dict, VN_ElemList *list, __VN_Elem *elem, int chapter);

// --- The curves and static values in an animation or structure key file, each with its element and relation

// *data becomes a new fcurve or VN_HaStaticVal; 0: end of the list
int VN_elemdictReadAnimation(const char *unused, FILE *file, void **data, int *kind, int *elem, int *relId,
                             int *occurrence, int toDegrees, int *active);

// relId -1: no relation
int VN_elemdictWriteAnimation(FILE *file, void *data, int elem, int kind, int relId, int occurrence,
                              int active);
