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

// The dictionary of attributes. Dialogs keep pointers to attributes, so none may be added while a dialog is open
struct VN_AttributeDict {
    int32_t nbGroups;
    __VN_AttribGroup *groups;
    int32_t nbAttribs;
    VN_Attribute *attribs; // all attributes of all groups
    int32_t nbFcvs;
    VN_FcvIndexEntry *fcvIndex; // sorted by curve id
    int32_t changed;            // = 1; the index must be built again
};

extern VN_AttributeDict VN_ATD; // all attributes that elements can have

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

// The path that leads to an attribute through the groups; copied and compared by value
struct VN_AttGrpIndex {
    int32_t nbLevels;
    int32_t path[7];   // group, sub-groups, and last the place in the innermost group's list
    int32_t component; // which of the attribute's curves
};

struct VN_Attribute {
    int32_t kind;         // VN_AttribKind
    int32_t owner;        // chapter (-1 top level) or operator's relation id
    VN_AttGrpIndex index; // where the attribute stands
    int32_t id;
    char *name;
    char *description; // or null
    int32_t access;    // VN_AttribAccess
    int32_t scope;     // VN_Scope
    int32_t type;      // VN_ValueType, = VN_TYP_FLOAT
    int32_t enumType;  // index in VN_EVD; -1: unknown
    float min;
    float max;
    int32_t minKind; // VN_BoundKind
    int32_t maxKind; // VN_BoundKind
    int32_t minIncl; // = 1; 1: the bound itself is allowed ("[" in the file)
    int32_t maxIncl; // = 1; likewise
    int32_t relGroup; // this and the next two as in VN_RelRule, for relations to the attribute's curves
    int32_t rank;
    int32_t fanout;
    int32_t nbFcvs;
    int32_t *fcvIds; // types of f-curves, one for each component
    char **fcvNames; // or null entries
    int32_t dopeDisp; // shown in the dope sheet
};

struct VN_AttribCond {
    int32_t attrib; // index; -1: unknown
    int32_t nbValues;
    int32_t *values; // enumerated ids
};

struct VN_FcvIndexEntry {
    int32_t attrib;   // index of the attribute
    int32_t position; // which of its components, from 0
    int32_t flag; // in the "f-curve type table": whether copies, resets and save-key include this type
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

// Building. Groups, attributes and enumerated types take over the texts and conditions given to them. A pointer
// to a group, attribute or type is valid until the next one is added beside it.
void VN_attdictInit(VN_AttributeDict *atd); // makes it empty
void VN_attdictDispose(VN_AttributeDict *atd);
// Returns nothing: search for the new group by its name
void vn_attdictAddAttribGroup(VN_AttributeDict *atd, char *name, VN_AttribCond *cond, int type);
__VN_AttribGroup *vn_attdictAddAttribSubGroup(__VN_AttribGroup *group, char *name, VN_AttribCond *cond);
void vn_attdictInitAttribute(VN_Attribute *attrib);
void vn_attdictAllocateFcurveArray(VN_Attribute *attrib, int count); // ids -1, no names
void vn_attdictAddAttribute(VN_AttributeDict *atd, __VN_AttribGroup *group, const VN_Attribute *attrib);
void VN_attdictUpdateIndexes(VN_AttributeDict *atd);           // stores in each attribute its own path
void VN_attdictSortAttribFromFcurveIds(VN_AttributeDict *atd); // builds the f-curve type table, with flags 0
int VN_attdictCountAnimatedParams(VN_AttributeDict *atd);      // number of f-curve types of all attributes
void VN_attdictDump(VN_AttributeDict *atd);                    // on standard error

// Searches depth first; null: no such group
__VN_AttribGroup *VN_attdictAttribGroupGetByName(VN_AttributeDict *atd, const char *name);
// The group itself comes first
__VN_AttribGroup *vn_attdictAttribSubGroupGetByName(__VN_AttribGroup *group, const char *name);

// `path` is names joined by "/", such as module/effect
__VN_AttribGroup *VN_attdictGetAttGrpByPath(VN_AttributeDict *atd, const char *path);
__VN_AttribGroup *VN_attdictGetAttSubGrpByPath(__VN_AttribGroup *group, const char *path); // below the group

// The innermost group on the path
__VN_AttribGroup *VN_attdictAttribGroupGetByIndex(VN_AttributeDict *atd, const VN_AttGrpIndex *index);

// null: no such attribute
VN_Attribute *VN_attdictAttributeGetByIndex(VN_AttributeDict *atd, const VN_AttGrpIndex *index);
VN_Attribute *VN_attdictAttributeGetByName(VN_AttributeDict *atd, const char *name); // or null

// The attributes of the group itself, without those of its sub-groups
int VN_attdictAttGrpGetNbAttributes(__VN_AttribGroup *group);
int VN_attdictAttGrpGetNbAnimatableAttribs(VN_AttributeDict *atd, __VN_AttribGroup *group);

// null: `i` is out of range
VN_Attribute *VN_attdictAttGrpGetAttribute(VN_AttributeDict *atd, __VN_AttribGroup *group, int i);

// The attribute after `attrib`, or the first one if `attrib` is null; null after the last
VN_Attribute *VN_attdictAttGrpGetAttrib(VN_AttributeDict *atd, __VN_AttribGroup *group,
                                        const VN_Attribute *attrib);

// 1: same attribute and component
int VN_attdictCompareGrpIndex(const VN_AttGrpIndex *a, const VN_AttGrpIndex *b);

// 1: found; `mode` gets bits of VN_AttribAccess
int VN_attdictAttributeGetAccessMode(VN_AttributeDict *atd, const VN_AttGrpIndex *index, int *mode);
void VN_attdictAttributeSetAccessMode(VN_AttributeDict *atd, const VN_AttGrpIndex *index, int mode);
int VN_attdictAttributeIsAnimatable(VN_Attribute *attrib);
int VN_attdictAttribGetDefWidth(VN_AttributeDict *atd, const VN_AttGrpIndex *index); // in characters

// Clamps a value to the hard bounds. 0: the value is no number, and stays as it is
int VN_attdictRangeAdjust(VN_Attribute *attrib, VN_AttributeValue *value);

// 1: the condition holds, or is null
int VN_attdictEvalCond(const VN_AttribCond *cond, const VN_ElemIdentity *elem);

// 1: the conditions of all groups on the path hold for the element
int VN_attdictValidateAttr(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index);
// The attribute's group if the element has the attribute: the conditions of all groups on the path hold. Else null
__VN_AttribGroup *vn_attdictGroupOfElem(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index);
void VN_attdictSetFctsPointers(VN_AttributeDict *atd); // binds the group accessors to the 27 groups

int VN_attdictFindFcurve(VN_AttributeDict *atd, int fcvType); // place in the f-curve type table, or -1

// Sets a flag in the f-curve type table; 0: unknown type
int VN_attdictSetFcurveFlag(VN_AttributeDict *atd, int fcvType, int flag);
int VN_attdictGetFcurveFlag(VN_AttributeDict *atd, int fcvType); // 0 for an unknown type

// 0: VN_FCV_CUSTOM_VALUE or an unknown type
int VN_attdictGetGrpIndexFromFcurve(VN_AttributeDict *atd, int fcvType, VN_AttGrpIndex *index);

// VN_RelGroup; VN_RELGR_OTHER for VN_FCV_CUSTOM_VALUE and unknown types
int VN_attdictGetGroupFromFcurve(VN_AttributeDict *atd, int fcvType);
int VN_attdictGetGroupCustomFcurve();

// "notfound" for VN_FCV_CUSTOM_VALUE and unknown types
const char *VN_attdictGetNameFromFcurve(VN_AttributeDict *atd, int fcvType);

// -1: unknown type, 0: no dictionary
int VN_attdictGetChapidFromFcurve(VN_AttributeDict *atd, int fcvType);

// Unknown types give relation 0, group VN_RELGR_OTHER, rule 1 and component 1. Components count from 1; 0: the
// attribute has only this curve
void VN_attdictGetInfoFromFcurve(VN_AttributeDict *atd, int fcvType, int *relId, int *group, int *rule,
                                 int *component);
int VN_attdictGetFcurveFromName(VN_AttributeDict *atd, const char *name); // type or -1
int VN_attdictGetFcurveFromAttId(VN_AttributeDict *atd, int attribId);    // first type or -1
int VN_attdictGetNbFcurvesForAttId(VN_AttributeDict *atd, int attribId);  // -1: no curves; never 0

void VN_enmdictInit(VN_EnumValDict *evd); // makes it empty
void VN_enmdictDispose(VN_EnumValDict *evd);
VN_EnumValType *vn_enmdictAddEnumType(VN_EnumValDict *evd, char *name);
void vn_enmdictAddValue(VN_EnumValType *type, int id, char *code, char *name);
// Returns the INDEX of the type with this name, or -1
int VN_enmdictEnumTypeGetName(VN_EnumValDict *evd, const char *name);
void VN_enmdictDump(VN_EnumValDict *evd);                                            // on standard error
const char *VN_enmdictEnumCodeGetByValue(VN_EnumValDict *evd, int enumType, int id); // or null
const char *VN_enmdictEnumValGetNameById(VN_EnumValDict *evd, int enumType, int id); // or null
VN_EnumVal *VN_enmdictEnumValGetByCode(VN_EnumValDict *evd, int enumType, const char *code); // or null

// The first enumerated type behind `enumType` that has the code. Start with -1, and call again for the next type
VN_EnumVal *VN_enmdictEnumValGetByAnyCode(VN_EnumValDict *evd, int *enumType, const char *code);

// The accessors of a new group; both return 0
int VN_dummyAttrGetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
int VN_dummyAttrSetValue(VN_ElemIdentity *, VN_AttGrpIndex *, VN_AttributeValue *);
