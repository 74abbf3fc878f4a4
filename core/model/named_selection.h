#pragma once

#include <stdint.h>
#include <stdio.h>

enum VN_SelectOper : int32_t;
struct __VN_GrafNode;
struct VN_ARelation;
struct VN_ElemDict;

// Named selections keep objects, active clusters and f-curves under a name, to be selected together. User tags are named
// selections of objects alone; renderers write for each pixel which of them it shows.

enum VN_NselType : int32_t { VN_NSEL_SELECTION, VN_NSEL_USERTAG };

// data of a graph node of type 12 and of its element in NSELECTIONS. VN_nselectionAllocate makes it
struct VN_NamedSelection {
    int32_t type; // VN_NselType; the loader writes 1 when it meets VN_REL_USER_TAG_MEMBER
    char *name;
};

// the f-curve of a RELDATA block
struct VN_NSelFcvData {
    int32_t chapter, element; // the animated element; -1 when not found: drop the reference
    int32_t fcvType;
    int32_t occurrence; // from 0 among its curves of that type
};

extern int32_t vn_nselCounter, vn_userTagCounter; // numbers of default names

// what of the present selection is taken
struct vn_NselKinds {
    bool nodes, clusters, curves;
};

VN_NamedSelection *VN_nselectionAllocate(char *name, VN_NselType type); // takes the name over

// Record, node and element; takes over name. Then the present selection goes in, in place of what was there: without any
// it is disposed of, and the user is told. 1: what schematic views show has changed
__VN_GrafNode *vn_nselectionCreate(char *name, VN_NselType type);
void vn_nselectionDispose(VN_NamedSelection *selection); // with its element; its node is being deleted
int vn_nselectionSetContent(__VN_GrafNode *node, const vn_NselKinds &kinds, int isNew);
void VN_nselectionSelectContent(__VN_GrafNode *node, VN_SelectOper oper);
int VN_nselectionUpdate(VN_ElemDict *dict); // after loading

// data null: skipped
void VN_nselReadSpecialRelationData(FILE *file, VN_ElemDict *dict, int unused, VN_NSelFcvData *data);
void VN_nselWriteSpecialRelationData(FILE *file, VN_ElemDict *dict, VN_ARelation *rel);
int VN_tagMdlUpdate(); // user-tag tables of the models, for tag files; how many tags
void VN_tagMdlRm();
