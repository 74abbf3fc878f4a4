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

// Custom effects in shared objects, which are loaded into the process: their functions, the elements that they read and
// change, and their place in the evaluation of the scene

// The functions and callbacks of an effect that the system calls
enum VN_CusEntry : int32_t {
    VN_CUS_ENTRY_OLD_INIT = 1, // these three get lists of elements instead of a context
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
    dynamic_symbol *first; // the last one added comes first
};

// Made by VN_dynamicLinkCreate and freed by VN_dynamicLinkDelete. An effect shares it with its instances, so never
// change it for one of them.
struct dynamic_link {
    char *path; // file name, in the folder of the description or on the library path
    dynamic_symbol_list symbols;
    void *handle;  // null: closed
    int32_t users; // how many times it is open
};

struct dynamic_symbol {
    char *name;
    int32_t type;  // VN_CusEntry
    void *address; // null while the shared object is closed
    dynamic_symbol *next;
};

// When an effect is evaluated, compared with the other relations of its elements (VN_RelRule::rank)
enum VN_CusRank : int32_t {
    VN_CUS_RANK_FIRST = 0,
    VN_CUS_RANK_DEFAULT = 50,
    VN_CUS_RANK_PRE_EXP = 96,
    VN_CUS_RANK_POST_EXP = 98,
    VN_CUS_RANK_POST_IK = 100,
    VN_CUS_RANK_POST_SHAPE = 102,
    VN_CUS_RANK_POST_DEF = 115
};

// The data of one effect. vn_cusDsoDataCopy copies the arrays and shares the link.
struct VN_CustomDsoData {
    dynamic_link *link;
    int32_t nbArgLines;
    int32_t *argOccurrences;       // number of elements on each line
    int32_t nbArgs;                // size of args: at least one for each line, in the order of the lines
    VN_CustomElem *args;           // if the effect has an icon, it is the last one, hidden from the effect
    int32_t nbResLines, nbResults; // the same for results
    int32_t *resOccurrences;
    VN_CustomElem *results;
    void *instanceData; // for the effect's own use
    // the effect's functions, set when it is loaded
    int (*customUpdate)(custom_value_struct *, int nbArgs, VN_CustomElem *, int nbResults, VN_CustomElem *,
                        int resultIndex, void **instanceData);
    int (*update)(const __VN_CustomContext *);
    int32_t noAutoUpdate;     // 1: called after the update list is evaluated, not as a part of it
    int32_t picksAfterDialog; // = 1: elements are picked after the dialog; 0: before it
    int32_t rank;             // VN_CusRank
};

// The data of VN_REL_CUSTOM_EFFECT relations. Freed by VN_cusRelDataDestroy.
struct VN_CustomRelData {
    int32_t iconElem;         // index of the icon in the MODELS chapter
    char *dscId;              // number of the icon in the scene description
    int32_t resLine, argLine; // from 1
    int32_t resGroup, argGroup;
    int32_t resOccurrence, argOccurrence; // from 0
    char *effectName, *moduleName;        // VN_cusPrepareEffect takes (module, effect)
};

// groupid of a VN_CustomElem is a VN_RelGroup here. Empty elements are -1 -1 -1 -1 0. A scene file holds a relation as:
// resLine argLine dscId resGroup argGroup AOCC argOccurrence ROCC resOccurrence ENAME effectName MNAME moduleName.

// --- Shared objects. The functions return 0, or the error, which was reported

int VN_dynalinkLoad(const char *path, void **handle);
int VN_dynalinkResolveSymbol(void *handle, const char *name, void **address);
int VN_dynalinkUnload(void *handle);

// Opens the shared object named by the first argument, calls its function and closes it again. Returns the result of
// the function, or the error.
int VN_cusRunStandalone(const char *function, int count, char **arguments);

dynamic_link *VN_dynamicLinkCreate();
void VN_dynamicLinkDelete(dynamic_link **link); // closes it and sets *link to null, which it may be already
dynamic_symbol *VN_dynamicLinkAddSymbol(dynamic_link *link, const char *name, int type);

VN_CustomDsoData *vn_cusDsoDataCreate();
int vn_cusDsoDataCopy(const VN_CustomDsoData *from, VN_CustomDsoData *to); // 0: no memory
void vn_cusDsoDataDelete(VN_CustomDsoData *data);                          // keeps the link

// --- The running effect

int VN_cusDsoGetRefreshFlag();           // bit 0 set: progress boxes and lists may be shown
void VN_cusDsoSetRefreshFlag(int flags); // sets the flags; callers must restore the former ones
custom_effect_list_struct *VN_cusGetCurrentDsoEffect(); // the effect whose init function runs, or null
void *VN_customInitDataGet();                           // the QLN_SceneTable
void VN_customInitDataSet(void *data);                  // the caller keeps ownership

// Adds an element to a line, from 0, and enlarges *elems if necessary. Returns 0 on failure.
int VN_cusParamAdd(const VN_CustomElem *elem, int line, int unused, int *occurrences, int *count,
                   VN_CustomElem **elems);

// Returns a new record. Note that argGroup comes before resGroup.
VN_CustomRelData *VN_cusRelDataCreate(__VN_Model *icon, int resLine, int argLine, int resOccurrence,
                                      int argOccurrence, int argGroup, int resGroup, const char *effect,
                                      const char *module);
void VN_cusRelDataDestroy(VN_CustomRelData **data);        // sets *data to null
int VN_cusRelDataSetDscId(VN_CustomRelData *data, int id); // call before writing; 0: failed

void VN_cusExit(VN_CusCallState state); // lets all effects clean up; state: EXIT or CLEANUP_EXIT
