#pragma once

#include <stdint.h>

#include "core/opensyst/custom_element.h"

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

// What the system calls, and in a context also why: the callbacks
enum VN_CusEntry : int32_t {
    VN_CUS_ENTRY_OLD_INIT = 1, // these three get lists of elements in place of a context
    VN_CUS_ENTRY_OLD_UPDATE,
    VN_CUS_ENTRY_OLD_CLEANUP,
    VN_CUS_ENTRY_DIALOG_SETUP,
    VN_CUS_ENTRY_DIALOG_EDIT,
    VN_CUS_ENTRY_ITEM_OF_NEW,
    VN_CUS_ENTRY_ITEM_OF_EDITED,
    VN_CUS_ENTRY_VALUE,
    VN_CUS_ENTRY_INIT,
    VN_CUS_ENTRY_UPDATE,
    VN_CUS_ENTRY_CLEANUP,
    VN_CUS_ENTRY_SAVE
};

struct dynamic_symbol_list {
    dynamic_symbol *first; // last added first
};

// VN_dynamicLinkCreate, VN_dynamicLinkDelete; shared by an effect and its instances: never change
// it for one of them
struct dynamic_link {
    char *path; // name of the file, beside the description or where the system looks for libraries
    dynamic_symbol_list symbols;
    void *handle;  // null: closed
    int32_t users; // how often it was opened and not closed yet
};

struct dynamic_symbol {
    char *name;
    int32_t type;  // VN_CusEntry
    void *address; // null until it is called first
    dynamic_symbol *next;
};

// an effect's own: vn_cusDsoDataCreate, ...Copy (arrays copied, link shared), ...Delete
struct VN_CustomDsoData {
    dynamic_link *link;
    int32_t nbArgLines;
    int32_t *argOccurrences;       // elements on each line
    int32_t nbArgs;                // slots: max(occurrences, 1) a line, in line order
    VN_CustomElem *args;           // with an icon the last one is the icon's own, hidden from the effect
    int32_t nbResLines, nbResults; // as nbArgLines and nbArgs, for results
    int32_t *resOccurrences;
    VN_CustomElem *results;
    void *instanceData; // the effect code's own
    // the effect's functions, set when it is loaded
    int (*customUpdate)(custom_value_struct *, int nbArgs, VN_CustomElem *, int nbResults, VN_CustomElem *,
                        int resultIndex, void **instanceData);
    int (*update)(const __VN_CustomContext *);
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

// --- Shared objects. 0 done, else the error that was told

int VN_dynalinkLoad(const char *path, void **handle);
int VN_dynalinkResolveSymbol(void *handle, const char *name, void **address);
int VN_dynalinkUnload(void *handle);

// Opens the shared object of that name, the first argument, calls its function and closes it again. What that answers, or
// the error
int VN_cusRunStandalone(const char *function, int count, char **arguments);

dynamic_link *VN_dynamicLinkCreate();
void VN_dynamicLinkDelete(dynamic_link **link); // closes it; null is fine
dynamic_symbol *VN_dynamicLinkAddSymbol(dynamic_link *link, const char *name, int type);

VN_CustomDsoData *vn_cusDsoDataCreate();
int vn_cusDsoDataCopy(const VN_CustomDsoData *from, VN_CustomDsoData *to); // 0 no memory
void vn_cusDsoDataDelete(VN_CustomDsoData *data);                          // the link stays

// --- The effect under way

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
