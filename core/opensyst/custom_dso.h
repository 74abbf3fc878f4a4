#pragma once

#include <stdint.h>

#include "sceneapi/element.h"

enum VN_CusCallState : int32_t;
struct VN_CustomDsoData;
struct VN_CustomRelData;
struct VN_ElemDict;
struct VN_UpdList;
struct VN_UpdNode;
struct __VN_CustomContext;
struct __VN_Model;
struct custom_effect_list_struct;
struct custom_value_struct;
struct dynamic_link;
struct dynamic_symbol;
struct dynamic_symbol_list;
struct link;

// Custom effects that are functions of a shared object, loaded into the process: their entry points, the elements that
// they read and change, and their turn when the scene is evaluated.

struct dynamic_symbol_list {
    dynamic_symbol *first; // last added first
};

// VN_dynamicLinkCreate, VN_dynamicLinkDelete; shared by an effect and its instances: never change
// it for one of them
struct dynamic_link {
    char *path;
    dynamic_symbol_list symbols;
    void *handle; // null: closed
};

struct dynamic_symbol {
    char *name;
    // = 1 CUSTOM_INIT_, 2 CUSTOM_UPDATE_, 3 CUSTOM_CLEANUP_, 4 DIALOG_SETUP_, 5 DIALOG_EDIT_, 9
    // INIT_, 10 UPDATE_, 11 CLEANUP_, 12 SAVE_FUNCTION
    int32_t type;
    void *address;
    dynamic_symbol *next;
};

// an effect's own: vn_cusDsoDataCreate, ...Copy (arrays copied, link shared), ...Delete
struct VN_CustomDsoData {
    dynamic_link *link;
    int32_t nbArgLines;
    int32_t *argOccurrences;       // elements on each line
    int32_t nbArgs;                // slots: max(occurrences, 1) a line, in line order
    VN_CustomElem *args;           // with an icon the last one is the icon's own, hidden from the effect
    int32_t nbResLines, nbResults; // the same for results
    int32_t *resOccurrences;
    VN_CustomElem *results;
    void *instanceData; // the effect code's own
    // the effect's functions, set when it is loaded
    int (*customUpdate)(custom_value_struct *, int nbArgs, VN_CustomElem *, int nbResults, VN_CustomElem *,
                        int resultIndex, void **instanceData);
    int (*update)(__VN_CustomContext *);
    int32_t noAutoUpdate; // the effect is called when its values change, not by the update list
    int32_t pickTime;     // = 1; 0 PRE_POP, 1 POST_POP
    int32_t rank;         // = 50; 0 FIRST, 96 PRE_EXP, 98 POST_EXP, 100 POST_IK, 102 POST_SHAPE, 115 POST_DEF
};

// data of VN_REL_CUSTOM_EFFECT; VN_cusRelDataDestroy
struct VN_CustomRelData {
    int32_t iconElem;         // MODELS index of the icon
    char *dscId;              // the icon's number in the scene description
    int32_t resLine, argLine; // from 1
    int32_t resGroup, argGroup;
    int32_t resOccurrence, argOccurrence; // from 0
    char *effectName, *moduleName;        // VN_cusPrepareEffect takes (module, effect)
};

// In a VN_CustomElem groupid holds a VN_RelGroup; empty elements are -1 -1 -1 -1 0
// In scene files: resLine argLine dscId resGroup argGroup AOCC argOccurrence ROCC resOccurrence
// ENAME effectName MNAME moduleName.

int VN_cusDsoGetRefreshFlag();                          // bit 0 set: progress and lists may show
void VN_cusDsoSetRefreshFlag(int flags);                // put the old word back
custom_effect_list_struct *VN_cusGetCurrentDsoEffect(); // whose init function runs, or null
void *VN_customInitDataGet();                           // the QLN_SceneTable
void VN_customInitDataSet(void *data);                  // not taken over

// copies elem into that line, grows *elems; line from 0; 0 failed
int VN_cusParamAdd(const VN_CustomElem *elem, int line, int unused, int *occurrences, int *count,
                   VN_CustomElem **elems);

// new; mind the groups' order
VN_CustomRelData *VN_cusRelDataCreate(__VN_Model *icon, int resLine, int argLine, int resOccurrence,
                                      int argOccurrence, int argGroup, int resGroup, const char *effect,
                                      const char *module);
void VN_cusRelDataDestroy(VN_CustomRelData **data);        // nulls the pointer
int VN_cusRelDataSetDscId(VN_CustomRelData *data, int id); // before writing; 0 failed

// VN_REL_CUSTOM_EFFECT, in every update group; vn_cusUpdateEffect is another function
void VN_cusUpdateEffect(VN_UpdNode *node, float time);

// after each sort: POST_DEF effects behind the deformations; 0 null
int VN_cusResortUpdList(VN_UpdList *list);
void VN_cusExit(VN_CusCallState state);             // EXIT or CLEANUP_EXIT
void VN_cusSceneSave(VN_CusCallState state);        // PRE_SAVE, POST_SAVE
void VN_cusRestoreCustomEffects(VN_ElemDict *dict); // instances of a loaded scene; dict must be current
