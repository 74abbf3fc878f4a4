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

// rules of all relation types, filled by VN_initDictionaries; effects add rules at run time
struct VN_RelDict {
    int32_t count;
    int32_t lastId;     // = -1; unused
    VN_RelRule *rules;  // move when one is added; the rules of a type are consecutive
    VN_RelTypes *types; // private: where the rules of an id begin
};

extern VN_RelDict VN_RD;

// custom part; result = source side, argument = destination side. Texts and conditions are borrowed
// from the operator's reader and live as long as the process
struct VN_cusRelInfo {
    char *module;
    VN_AttribCond *resCond; // or null
    VN_AttribCond *argCond; // or null
    char *resName;
    char *argName;
    char *resMessage; // pick prompt, or null
    char *argMessage; // pick prompt, or null
    int32_t newResult;
    int32_t resFanout;
    int32_t argFanout;
    int32_t resScope; // VN_Scope
    int32_t argScope;
};

constexpr int32_t VN_ANY_CHAPTER = -10; // of a rule

struct VN_RelRule {
    int32_t id; // VN_RelationType; VN_REL_CUSTOM_EFFECT for every custom operator
    char *name;
    int32_t srcChapter; // or VN_ANY_CHAPTER
    int32_t dstChapter; // or VN_ANY_CHAPTER
    int32_t srcGroup;   // VN_RelGroup
    int32_t dstGroup;
    int32_t rank;         // order of evaluation; operators 50
    int32_t fanout;       // 32767 = no limit
    int32_t dopeDisp;     // shown in the dope sheet, counts for deactivation
    int32_t noNode;       // first update attribute
    int32_t transfoFirst; // second one
    int32_t active;       // = 1; one direction, switched by VN_reldictActiveSet
    int32_t depActive;    // = 1; the other
    VN_cusRelInfo cus;
    int32_t render; // copied into render dictionaries
};

// ids, ranks and groups of the types: relations.md
enum VN_RelGroup : int32_t {
    VN_RELGR_PARAM,
    VN_RELGR_TRANSFO,
    VN_RELGR_GEOM,
    VN_RELGR_RENDER,
    VN_RELGR_CUSTOM,
    VN_RELGR_OTHER
};

void VN_reldictInit(VN_RelDict *rd); // empty

// reads the resource file and binds the accessors of its attributes; report: complains when it
// can't be opened. 0 not opened
int VN_dbLoadRelationDictionary(VN_ElemDict *dict, VN_RelDict *rd, const char *path, int report);

// 0 not opened; appends rules, replaces VN_ATD and VN_EVD
int VN_reldictReadRelations(VN_ElemDict *dict, VN_RelDict *rd, const char *path);

// the sections of an open file, behind its header; 0 when an operator could not be read
int VN_reldictReadNewRelations(VN_ElemDict *dict, VN_RelDict *rd, VN_AttributeDict *atd, VN_EnumValDict *evd,
                               FILE *file);

// An operator section: of the resource file, with the word OPERATOR in VN_dbInToken, or of an effect's
// description (custom 1). 0 error or end of file
int VN_reldictReadOneOperator(VN_ElemDict *dict, VN_RelDict *rd, VN_AttributeDict *atd, FILE *file,
                              int custom, custom_effect_list_struct *effect);

// copy 0 takes name
int VN_reldictAddRelation(VN_RelDict *rd, char *name, int id, int srcChap, int dstChap, int srcGrp,
                          int dstGrp, int rank, int fanout, int dope, int attr1, int attr2, int copy,
                          VN_cusRelInfo *cus, int render);
void VN_reldictDispose(VN_RelDict *rd);                   // empty again
void VN_reldictDump(VN_RelDict *rd);                      // standard error
void VN_reldictCusOpDump(VN_RelDict *rd);                 // does nothing
int VN_reldictGetRelIndexFromId(VN_RelDict *rd, int id);  // first rule of the type or -1
const char *VN_reldictGetRelName(VN_RelDict *rd, int id); // "unknown" for an absent id

// -1 none; other ids below 0 exist: test for -1
int VN_reldictGetRelIdByName(VN_RelDict *rd, const char *name);
int VN_reldictGetRelNbRules(VN_RelDict *rd, int id); // 0 absent

// rule from 1; 0 no such rule, outs untouched
int VN_reldictGetRelAttributes(VN_RelDict *rd, int id, int rule, int unused, int *srcChap, int *dstChap,
                               int *srcGrp, int *dstGrp, int *rank, int *fanout);

// source chapter; -1 and group 0 for an absent id
int VN_reldictGetRelChapGrp(VN_RelDict *rd, int id, int *srcGrp);
int VN_reldictGetRelRank(VN_RelDict *rd, int id);       // 0 absent
int VN_reldictGetRelRenderFlag(VN_RelDict *rd, int id); // 0 absent
int reldictGetRelDopeDisp(VN_RelDict *rd, int id);      // 0 absent

// rule number that fits, else 1
int vn_reldictGetRelSub(VN_RelDict *rd, int id, int srcChap, int dstChap, int srcGrp, int dstGrp,
                        int *fanout);
int vn_reldictGetRelUpdlattr(VN_RelDict *rd, int id, int *noNode, int *transfoFirst); // 0 absent

// 1 animation relation, with its fan-out
int VN_reldictCheckRelAnim(VN_RelDict *rd, int id, int *fanout, const VN_ChapIds *ids);
int VN_reldictCheckUnCompleteRelation(VN_RelDict *rd, int id); // 1 open chapter
int VN_reldictNbRelForDeactCount(VN_RelDict *rd, int id);
int VN_reldictIsRelActive(VN_RelDict *rd, int id, int dependent); // flag of one direction

// on VN_RD; id below 0: all types
void VN_reldictActiveSet(int id, int on, int dependent);

// first rule of an operator, -1; the `i` of all below
int VN_reldictGetRelIndexFromName(VN_RelDict *rd, const char *module, const char *effect);
int VN_reldictGetNbRes(VN_RelDict *rd, int i); // results

// arguments; argument a, result r: rule i + a * results + r
int VN_reldictGetNbArgs(VN_RelDict *rd, int i);
int VN_reldictGetNbDistinctRes(VN_RelDict *rd, int i);
int VN_reldictGetNbDistinctArgs(VN_RelDict *rd, int i);
int VN_reldictGetNbResInstances(VN_RelDict *rd, int i);
int VN_reldictGetNbArgInstances(VN_RelDict *rd, int i);

// rule index, may lie past the last one: count with NbDistinctRes
int VN_reldictGetNextDistinctRes(VN_RelDict *rd, int i);
int VN_reldictGetNextDistinctArg(VN_RelDict *rd, int i);        // rule index, may lie past the last one
const char *VN_reldictGetResPickMessage(VN_RelDict *rd, int i); // or null
const char *VN_reldictGetArgPickMessage(VN_RelDict *rd, int i); // or null
VN_AttribCond *VN_reldictGetResCond(VN_RelDict *rd, int i);     // first one among the instances, or null
VN_AttribCond *VN_reldictGetArgCond(VN_RelDict *rd, int i);     // or null

// `result` in all of these: 1 result side, 0 argument side
int VN_reldictGetChap(VN_RelDict *rd, int i, int result);
int VN_reldictGetGrp(VN_RelDict *rd, int i, int result);
VN_AttribCond *VN_reldictGetCond(VN_RelDict *rd, int i, int result); // of this rule alone
int VN_reldictGetScope(VN_RelDict *rd, int i, int result);           // VN_Scope
const char *VN_reldictGetName(VN_RelDict *rd, int i, int result);    // or null
int VN_reldictGetMaxFanout(VN_RelDict *rd, int i, int result);
int VN_reldictIsNewSrc(VN_RelDict *rd, int i); // 1 the result is made anew; -1 no rule: test for 1
int VN_reldictGetRelRankByIndex(VN_RelDict *rd, int i);

// group of the n-th instance, from 0
int VN_reldictOpParamInstanceGetGrp(VN_RelDict *rd, int i, int n, int result);

// of a VN_REL_CUSTOM_EFFECT; 0 when its effect has no such rule
int VN_reldictCusGetRelAttributes(VN_RelDict *rd, const VN_CustomRelData *data, int rule, int *rank,
                                  int *fanout);
