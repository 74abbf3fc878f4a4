#pragma once

#include <stdint.h>
#include <stdio.h>

enum VN_SelectOper : int32_t;
struct __VN_GrafNode;
struct VN_ARelation;
struct VN_ElemDict;

// Named selections keep objects, active clusters and f-curves under a name, so that they can be selected together. User
// tags are named selections of objects only; renderers write for each pixel which user tags contain the visible object.

enum VN_NselType : int32_t { VN_NSEL_SELECTION, VN_NSEL_USERTAG };

// The record of a node of type VN_GRAF_SELECTION, and of its element in NSELECTIONS. VN_nselectionAllocate makes it
struct VN_NamedSelection {
    int32_t type; // VN_NselType; the loader sets VN_NSEL_USERTAG when it meets VN_REL_USER_TAG_MEMBER
    char *name;
    int32_t serial; // tells it from all others of the process; a selection that undo makes anew keeps it
};

// Refers to an f-curve in a RELDATA block
struct VN_NSelFcvData {
    int32_t chapter, element; // the animated element; -1: not found, drop the reference
    int32_t fcvType;
    int32_t occurrence; // index among the element's curves of that type, from 0
};

extern int32_t vn_nselCounter, vn_userTagCounter; // numbers of default names

// Which parts of the present selection are stored
struct vn_NselKinds {
    bool nodes, clusters, curves;
};

VN_NamedSelection *VN_nselectionAllocate(char *name, VN_NselType type); // owns `name` afterwards

// vn_nselectionCreate makes record, node and element, and owns `name` afterwards. vn_nselectionSetContent replaces the
// content by the present selection. If nothing is selected, it deletes the named selection and informs the user. It
// returns 1 if schematic views have to be drawn again
__VN_GrafNode *vn_nselectionCreate(char *name, VN_NselType type);
void vn_nselectionDispose(VN_NamedSelection *selection); // with its element, while its node is being deleted
int vn_nselectionSetContent(__VN_GrafNode *node, const vn_NselKinds &kinds, int isNew);
void VN_nselectionSelectContent(__VN_GrafNode *node, VN_SelectOper oper);
int VN_nselectionUpdate(VN_ElemDict *dict); // finds the f-curves of loaded selections; call after loading

// data null: the block is skipped
void VN_nselReadSpecialRelationData(FILE *file, VN_ElemDict *dict, int unused, VN_NSelFcvData *data);
void VN_nselWriteSpecialRelationData(FILE *file, VN_ElemDict *dict, VN_ARelation *rel);
int VN_tagMdlUpdate(); // makes the models' tables of user tags, for tag files; returns the number of tags
void VN_tagMdlRm();    // frees these tables
