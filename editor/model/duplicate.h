#pragma once

#include <stdint.h>

enum VN_SelectState : int32_t;
struct __VN_GrafNode;
struct __VN_Model;
struct __VN_RepetitionData;
struct VN_Vector;

// The values of VN_glbDuplic.connectionTo: where copies are joined to the hierarchy
enum VN_CopyParent : int32_t {
    VN_COPIES_AT_ROOT,
    VN_COPIES_BELOW_NEW_PARENT,
    VN_COPIES_BELOW_SOURCES_PARENT
};

// Commands that copy the selection, as real objects or as instances

void vn_duplicate();                          // copies objects, polygons or tagged points: see the mode box
void vn_duplicateRepeatedly(int instance);    // copies objects or polygons; asks for the number of copies
void vn_duplicateFromAnimation(int instance); // copies the selected objects as they are at other frames
void vn_duplicateSelection(int polygons = 0, int instance = 0);
void vn_warnOfIncompleteCopies(__VN_GrafNode *node, VN_SelectState state); // tells the user what copies lack
void vn_dialogDuplicationOptions();                                        // edits VN_glbDuplic

// Dialogs. The first returns 1 for OK and always allocates *data, which the caller frees. The second returns 0 if the
// user cancels; nothing has changed then.
int VN_dialogRepetitiveTransformation(const char *title, __VN_RepetitionData **data, int showCount);
int VN_dialogCopiesVsSteps(const char *title, float *start, float *end, float *step, int *copies,
                           int *byStep);

// Adds one copy of `source`, the model of `node`, as a new object. steps 1: scaling, rotation and translation are
// applied to the copy. link 1: the copy is joined to the parent of the node, or to `parent`: with always 1 in any case,
// with roots 1 if the node has no parent. Returns null if memory runs out.
__VN_GrafNode *VN_duplicAndConnectGrafnode(__VN_GrafNode *node, __VN_GrafNode *parent, __VN_Model *source,
                                           VN_Vector scaling, VN_Vector rotation, VN_Vector translation,
                                           VN_SelectState state, int link, int always, int roots, int steps,
                                           int unused, int select, int instance);
