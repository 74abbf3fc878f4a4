#pragma once

#include <stdint.h>

struct VN_AttGrpIndex;
struct VN_AttribCond;
struct VN_Attribute;
struct VN_AttributeDict;
struct VN_AttributeValue;
struct VN_ElemIdentity;
struct VN_EnumVal;
struct VN_EnumValDict;
struct VN_EnumValType;
struct VN_FcvIndexEntry;
struct __VN_AttribGroup;

// attribute pointers are kept by dialogs: no additions while one is open, or one block each
struct VN_AttributeDict {
    int32_t nbGroups;
    __VN_AttribGroup *groups;
    int32_t nbAttribs;
    VN_Attribute *attribs; // all attributes of all groups
    int32_t nbFcvs;
    VN_FcvIndexEntry *fcvIndex; // sorted by curve id
    int32_t changed;            // = 1; index to be rebuilt
};

extern VN_AttributeDict VN_ATD;

enum VN_AttribKind : int32_t { VN_ATTRIB_OF_ELEMENT, VN_ATTRIB_OF_OPERATOR };
enum VN_AttribAccess : int32_t { VN_ACCESS_READ = 1, VN_ACCESS_WRITE = 2, VN_ACCESS_ANIMATE = 4 };
enum VN_BoundKind : int32_t { VN_BOUND_NONE, VN_BOUND_HARD, VN_BOUND_ADVISORY };

// What an attribute or an operator acts on: the model alone, with all below it, or its whole hierarchy.
enum VN_Scope : int32_t { VN_SCOPE_UNSET = -1, VN_SCOPE_NODE, VN_SCOPE_BRANCH, VN_SCOPE_TREE };

struct __VN_AttribGroup {
    char *name;
    int32_t collapsed; // 0 for the first group of a dictionary, else 1; toggled by the spreadsheet dialogs
    int32_t type;      // VN_AttribKind
    int32_t nbAttribs;
    int32_t *attribs;    // indexes in the dictionary's array
    VN_AttribCond *cond; // owned, or null
    int (*getValue)(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *); // = VN_dummyAttrGetValue
    // = VN_dummyAttrSetValue; may be null
    int (*setValue)(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
    int32_t nbSubs;
    __VN_AttribGroup *subs;
};

// path of an attribute; copied and compared by value
struct VN_AttGrpIndex {
    int32_t nbLevels;
    int32_t path[7];   // group, sub-groups, last the place in the innermost group's list
    int32_t component; // which of its curves
};

struct VN_Attribute {
    int32_t kind;         // VN_AttribKind
    int32_t owner;        // chapter (-1 top level) or operator's relation id
    VN_AttGrpIndex index; // own place
    int32_t id;
    char *name;
    char *description; // or null
    int32_t access;    // VN_AttribAccess
    int32_t scope;     // VN_Scope
    int32_t type;      // = 1; 1 FLT, 2 BOO, 3 ENM, 4 INT, 5 STR, 9 COORD, 11 COL
    int32_t enumType;  // index in VN_EVD, -1 unknown
    float min;
    float max;
    int32_t minKind; // VN_BoundKind
    int32_t maxKind; // VN_BoundKind
    int32_t minIncl; // = 1; as written
    int32_t maxIncl; // = 1
    int32_t relGroup;
    int32_t rank;
    int32_t fanout;
    int32_t nbFcvs;
    int32_t *fcvIds; // f-curve types, one a component
    char **fcvNames; // or null entries
    int32_t dopeDisp;
};

struct VN_AttribCond {
    int32_t attrib; // index, -1 unknown
    int32_t nbValues;
    int32_t *values; // enumerated ids
};

struct VN_FcvIndexEntry {
    int32_t attrib;
    int32_t position;
    int32_t flag; // the "f-curve type table" that copies, resets and save-key switch on and off
    int32_t id;   // the curve type: the entries are sorted by it
};

struct VN_EnumValDict {
    int32_t nbTypes;
    VN_EnumValType *types;
};

extern VN_EnumValDict VN_EVD;

struct VN_EnumValType {
    int32_t nbValues;
    VN_EnumVal *values;
    char *name;
};

struct VN_EnumVal {
    int32_t id; // stays first: value lists are read by their first word
    char *code;
    char *name;
};

// Building. Groups, attributes and enumerated types take over the texts and conditions given to them; a
// pointer to one is good until the next is added beside it.
void VN_attdictInit(VN_AttributeDict *atd); // empty
void VN_attdictDispose(VN_AttributeDict *atd);
void vn_attdictAddAttribGroup(VN_AttributeDict *atd, char *name, VN_AttribCond *cond,
                              int type); // find it by name
__VN_AttribGroup *vn_attdictAddAttribSubGroup(__VN_AttribGroup *group, char *name, VN_AttribCond *cond);
void vn_attdictInitAttribute(VN_Attribute *attrib);
void vn_attdictAllocateFcurveArray(VN_Attribute *attrib, int count); // ids -1, no names
void vn_attdictAddAttribute(VN_AttributeDict *atd, __VN_AttribGroup *group, const VN_Attribute *attrib);
void VN_attdictUpdateIndexes(VN_AttributeDict *atd);           // each attribute's own path
void VN_attdictSortAttribFromFcurveIds(VN_AttributeDict *atd); // the table of f-curve types; clears its flags
int VN_attdictCountAnimatedParams(VN_AttributeDict *atd);      // f-curve types of all attributes
void VN_attdictDump(VN_AttributeDict *atd);                    // standard error

// depth first; null none
__VN_AttribGroup *VN_attdictAttribGroupGetByName(VN_AttributeDict *atd, const char *name);
__VN_AttribGroup *vn_attdictAttribSubGroupGetByName(__VN_AttribGroup *group,
                                                    const char *name); // itself first

// names joined by "/", such as module/effect
__VN_AttribGroup *VN_attdictGetAttGrpByPath(VN_AttributeDict *atd, const char *path);
__VN_AttribGroup *VN_attdictGetAttSubGrpByPath(__VN_AttribGroup *group, const char *path); // below the group

// innermost group on the path
__VN_AttribGroup *VN_attdictAttribGroupGetByIndex(VN_AttributeDict *atd, const VN_AttGrpIndex *index);

// null none
VN_Attribute *VN_attdictAttributeGetByIndex(VN_AttributeDict *atd, const VN_AttGrpIndex *index);
VN_Attribute *VN_attdictAttributeGetByName(VN_AttributeDict *atd, const char *name); // null none

// Both count without sub-groups.
int VN_attdictAttGrpGetNbAttributes(__VN_AttribGroup *group);
int VN_attdictAttGrpGetNbAnimatableAttribs(VN_AttributeDict *atd, __VN_AttribGroup *group);

// null out of range
VN_Attribute *VN_attdictAttGrpGetAttribute(VN_AttributeDict *atd, __VN_AttribGroup *group, int i);

// the one after `attrib`, the first for null; null after the last
VN_Attribute *VN_attdictAttGrpGetAttrib(VN_AttributeDict *atd, __VN_AttribGroup *group,
                                        const VN_Attribute *attrib);

// 1 same attribute and component
int VN_attdictCompareGrpIndex(const VN_AttGrpIndex *a, const VN_AttGrpIndex *b);

// 1 found; bits of VN_AttribAccess
int VN_attdictAttributeGetAccessMode(VN_AttributeDict *atd, const VN_AttGrpIndex *index, int *mode);
void VN_attdictAttributeSetAccessMode(VN_AttributeDict *atd, const VN_AttGrpIndex *index, int mode);
int VN_attdictAttributeIsAnimatable(VN_Attribute *attrib);
int VN_attdictAttribGetDefWidth(VN_AttributeDict *atd, const VN_AttGrpIndex *index); // characters

// clamps to hard bounds; 0 other type, untouched
int VN_attdictRangeAdjust(VN_Attribute *attrib, VN_AttributeValue *value);

// 1 holds; no condition holds
int VN_attdictEvalCond(const VN_AttribCond *cond, const VN_ElemIdentity *elem);

// 1 all groups on the path hold for the element
int VN_attdictValidateAttr(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index);
// The attribute's group, when the element has it: its conditions and those of the groups around it hold
__VN_AttribGroup *vn_attdictGroupOfElem(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index);
void VN_attdictSetFctsPointers(VN_AttributeDict *atd); // binds the group accessors to the 27 groups

int VN_attdictFindFcurve(VN_AttributeDict *atd, int fcvType); // place in the f-curve type table, or -1

// the f-curve type table; 0 unknown type
int VN_attdictSetFcurveFlag(VN_AttributeDict *atd, int fcvType, int flag);
int VN_attdictGetFcurveFlag(VN_AttributeDict *atd, int fcvType); // 0 unknown

// 0 for VN_FCV_CUSTOM_VALUE and unknown types
int VN_attdictGetGrpIndexFromFcurve(VN_AttributeDict *atd, int fcvType, VN_AttGrpIndex *index);

// VN_RelGroup; VN_RELGR_OTHER for VN_FCV_CUSTOM_VALUE and unknown types
int VN_attdictGetGroupFromFcurve(VN_AttributeDict *atd, int fcvType);
int VN_attdictGetGroupCustomFcurve();

// "notfound" for VN_FCV_CUSTOM_VALUE and unknown types
const char *VN_attdictGetNameFromFcurve(VN_AttributeDict *atd, int fcvType);

// -1 unknown type, 0 without dictionary
int VN_attdictGetChapidFromFcurve(VN_AttributeDict *atd, int fcvType);

// default 0 5 1 1; component from 1, 0 when alone
void VN_attdictGetInfoFromFcurve(VN_AttributeDict *atd, int fcvType, int *relId, int *group, int *rule,
                                 int *component);
int VN_attdictGetFcurveFromName(VN_AttributeDict *atd, const char *name); // type or -1
int VN_attdictGetFcurveFromAttId(VN_AttributeDict *atd, int attribId);    // first type or -1
int VN_attdictGetNbFcurvesForAttId(VN_AttributeDict *atd, int attribId);  // -1 none, never 0

void VN_enmdictInit(VN_EnumValDict *evd); // empty
void VN_enmdictDispose(VN_EnumValDict *evd);
VN_EnumValType *vn_enmdictAddEnumType(VN_EnumValDict *evd, char *name);
void vn_enmdictAddValue(VN_EnumValType *type, int id, char *code, char *name);
int VN_enmdictEnumTypeGetName(VN_EnumValDict *evd,
                              const char *name); // despite its name the place of that type, or -1
void VN_enmdictDump(VN_EnumValDict *evd);        // standard error
const char *VN_enmdictEnumCodeGetByValue(VN_EnumValDict *evd, int enumType, int id);         // or null
const char *VN_enmdictEnumValGetNameById(VN_EnumValDict *evd, int enumType, int id);         // or null
VN_EnumVal *VN_enmdictEnumValGetByCode(VN_EnumValDict *evd, int enumType, const char *code); // or null

// start with -1, again for the next type that has it
VN_EnumVal *VN_enmdictEnumValGetByAnyCode(VN_EnumValDict *evd, int *enumType, const char *code);

// Functions of a new group; both answer 0
int VN_dummyAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_dummyAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
