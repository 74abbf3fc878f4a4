#pragma once

#include <stdint.h>
#include <stdio.h>

enum VN_RelGroup : int32_t;
struct VN_AttribCond;
struct VN_AttributeDict;
struct VN_ChapIds;
struct VN_ElemDict;
struct VN_EnumValDict;
struct VN_RelDict;
struct VN_RelRule;
struct VN_RelTypes;
struct VN_CustomRelData;
struct VN_cusRelInfo;
struct custom_effect_list_struct;

// The rules of all relation types. VN_initDictionaries fills it; custom effects add rules while the program runs
struct VN_RelDict {
    int32_t count;
    int32_t lastId;     // = -1; unused
    VN_RelRule *rules;  // addresses change when a rule is added; the rules of a type are consecutive
    VN_RelTypes *types; // private: where the rules of an id begin
};

extern VN_RelDict VN_RD; // the rules of all types of relations

// Additional data of custom operators: "result" is the source of the relation, "argument" its destination. Texts and
// conditions belong to the reader of the operator and live as long as the process
struct VN_cusRelInfo {
    char *module;
    VN_AttribCond *resCond; // or null
    VN_AttribCond *argCond; // or null
    char *resName;
    char *argName;
    char *resMessage; // prompt for picking the result, or null
    char *argMessage; // prompt for picking the argument, or null
    int32_t newResult;
    int32_t resFanout;
    int32_t argFanout;
    int32_t resScope; // VN_Scope
    int32_t argScope;
};

constexpr int32_t VN_ANY_CHAPTER = -10; // a rule that fits all chapters

struct VN_RelRule {
    int32_t id; // VN_RelationType; VN_REL_CUSTOM_EFFECT for every custom operator
    char *name;
    int32_t srcChapter; // or VN_ANY_CHAPTER
    int32_t dstChapter; // or VN_ANY_CHAPTER
    int32_t srcGroup;   // VN_RelGroup
    int32_t dstGroup;
    int32_t rank;         // order of evaluation; 50 for operators
    int32_t fanout;       // 32767 = no limit
    int32_t dopeDisp;     // shown in the dope sheet, and counted for deactivation
    int32_t noNode;       // 1: never a step of the update list
    int32_t transfoFirst; // 1: the models' matrices are updated before it
    int32_t active;       // = 1; key commands save and change its keys
    int32_t depActive;    // = 1; updates follow and evaluate it
    VN_cusRelInfo cus;
    int32_t render; // copied into render dictionaries
};

// rsrc/Relations.rsrc lists the groups of all types
enum VN_RelGroup : int32_t {
    VN_RELGR_PARAM,
    VN_RELGR_TRANSFO,
    VN_RELGR_GEOM,
    VN_RELGR_RENDER,
    VN_RELGR_CUSTOM,
    VN_RELGR_OTHER
};

void VN_reldictInit(VN_RelDict *rd); // makes it empty

// Reads the resource file and sets the accessors of its attributes. 0: can't be opened; report: with a message
int VN_dbLoadRelationDictionary(VN_ElemDict *dict, VN_RelDict *rd, const char *path, int report);

// Adds the rules in a file, and replaces VN_ATD and VN_EVD. 0: the file can't be opened
int VN_reldictReadRelations(VN_ElemDict *dict, VN_RelDict *rd, const char *path);

// Reads the sections of an open file, after its header. 0: an operator couldn't be read
int VN_reldictReadNewRelations(VN_ElemDict *dict, VN_RelDict *rd, VN_AttributeDict *atd, VN_EnumValDict *evd,
                               FILE *file);

// Reads an operator section, either of the resource file when the word OPERATOR is in VN_dbInToken, or of an
// effect's description (custom 1). 0: error or end of file
int VN_reldictReadOneOperator(VN_ElemDict *dict, VN_RelDict *rd, VN_AttributeDict *atd, FILE *file,
                              int custom, custom_effect_list_struct *effect);

// copy 0: takes over `name`
int VN_reldictAddRelation(VN_RelDict *rd, char *name, int id, int srcChap, int dstChap, int srcGrp,
                          int dstGrp, int rank, int fanout, int dope, int noNode, int transfoFirst, int copy,
                          VN_cusRelInfo *cus, int render);
void VN_reldictDispose(VN_RelDict *rd);                   // leaves it empty
void VN_reldictDump(VN_RelDict *rd);                      // on standard error
void VN_reldictCusOpDump(VN_RelDict *rd);                 // does nothing
int VN_reldictGetRelIndexFromId(VN_RelDict *rd, int id);  // first rule of the type, or -1
const char *VN_reldictGetRelName(VN_RelDict *rd, int id); // "unknown" if there is no such type

// -1: no such relation. Other ids may also be below 0, so compare with -1
int VN_reldictGetRelIdByName(VN_RelDict *rd, const char *name);
int VN_reldictGetRelNbRules(VN_RelDict *rd, int id); // 0: no such type

// rule counts from 1; 0: no such rule, and nothing is written
int VN_reldictGetRelAttributes(VN_RelDict *rd, int id, int rule, int unused, int *srcChap, int *dstChap,
                               int *srcGrp, int *dstGrp, int *rank, int *fanout);

// Returns the source chapter. For an unknown id it returns -1 and the group 0
int VN_reldictGetRelChapGrp(VN_RelDict *rd, int id, int *srcGrp);
int VN_reldictGetRelRank(VN_RelDict *rd, int id);       // 0: no such type
int VN_reldictGetRelRenderFlag(VN_RelDict *rd, int id); // 0: no such type
int reldictGetRelDopeDisp(VN_RelDict *rd, int id);      // 0: no such type

// The number of the rule that fits, or 1
int vn_reldictGetRelSub(VN_RelDict *rd, int id, int srcChap, int dstChap, int srcGrp, int dstGrp,
                        int *fanout);
int vn_reldictGetRelUpdlattr(VN_RelDict *rd, int id, int *noNode, int *transfoFirst); // 0: no such type

// 1: relations of this type lead to f-curves; also gives the fan-out
int VN_reldictCheckRelAnim(VN_RelDict *rd, int id, int *fanout, const VN_ChapIds *ids);
int VN_reldictCheckUnCompleteRelation(VN_RelDict *rd, int id); // 1: the rule leaves a chapter open
// A step of the update list is switched off if at least this many of its relations are
int VN_reldictNbRelForDeactCount(VN_RelDict *rd, int id);

// dependent 0: whether key commands save and change its keys, 1: whether updates follow and evaluate it
int VN_reldictIsRelActive(VN_RelDict *rd, int id, int dependent);

// The same switches, in VN_RD; id below 0: all types
void VN_reldictActiveSet(int id, int on, int dependent);

// The first rule of an operator, or -1. The functions below take it as `i`. A result or argument that uses several
// groups of relations has several rules with its name, its instances
int VN_reldictGetRelIndexFromName(VN_RelDict *rd, const char *module, const char *effect);
int VN_reldictGetNbRes(VN_RelDict *rd, int i); // number of results

// The number of arguments. Argument a with result r has the rule i + a * results + r
int VN_reldictGetNbArgs(VN_RelDict *rd, int i);
int VN_reldictGetNbDistinctRes(VN_RelDict *rd, int i);
int VN_reldictGetNbDistinctArgs(VN_RelDict *rd, int i);
int VN_reldictGetNbResInstances(VN_RelDict *rd, int i);
int VN_reldictGetNbArgInstances(VN_RelDict *rd, int i);

// Returns the index of a rule, which may be beyond the last one: count with VN_reldictGetNbDistinctRes
int VN_reldictGetNextDistinctRes(VN_RelDict *rd, int i);
int VN_reldictGetNextDistinctArg(VN_RelDict *rd, int i);        // may be beyond the last rule, too
const char *VN_reldictGetResPickMessage(VN_RelDict *rd, int i); // or null
const char *VN_reldictGetArgPickMessage(VN_RelDict *rd, int i); // or null
VN_AttribCond *VN_reldictGetResCond(VN_RelDict *rd, int i);     // of the first instance that has one, or null
VN_AttribCond *VN_reldictGetArgCond(VN_RelDict *rd, int i);     // or null

// `result` chooses the side: 1: result, 0: argument
int VN_reldictGetChap(VN_RelDict *rd, int i, int result);
int VN_reldictGetGrp(VN_RelDict *rd, int i, int result);
VN_AttribCond *VN_reldictGetCond(VN_RelDict *rd, int i, int result); // only of this rule
int VN_reldictGetScope(VN_RelDict *rd, int i, int result);           // VN_Scope
const char *VN_reldictGetName(VN_RelDict *rd, int i, int result);    // or null
int VN_reldictGetMaxFanout(VN_RelDict *rd, int i, int result);
int VN_reldictIsNewSrc(VN_RelDict *rd, int i); // 1: the operator creates its result; -1: no such rule
int VN_reldictGetRelRankByIndex(VN_RelDict *rd, int i);

// The group of the n-th instance; n counts from 0
int VN_reldictOpParamInstanceGetGrp(VN_RelDict *rd, int i, int n, int result);

// For a VN_REL_CUSTOM_EFFECT. 0: its effect has no such rule
int VN_reldictCusGetRelAttributes(VN_RelDict *rd, const VN_CustomRelData *data, int rule, int *rank,
                                  int *fanout);
