#pragma once

#include <stdint.h>

enum VN_SelectState : int32_t;
struct __VN_GrafNode;
struct __VN_Model;
struct __VN_RepetitionData;
struct VN_Vector;

// Commands that copy what is selected, as real objects or as instances

void vn_duplicate();                          // of objects, polygons or tagged points, as the mode box has it
void vn_duplicateRepeatedly(int instance);    // of objects or polygons; asks how often
void vn_duplicateFromAnimation(int instance); // where the selected objects are at other frames
void vn_duplicateSelection(int polygons, int instance);
void vn_tellWhatCopiesLack(__VN_GrafNode *node, VN_SelectState state); // of the node, copied in this state
void vn_duplicateRepetitive(int polygons, const char *title, int instance); // several, each a step further
void vn_dialogDuplicationOptions();                                         // of VN_glbDuplic

// Questions. The first one: 1 OK; *data is new even on 0: free it. The second one: 0 cancelled, all untouched
int VN_dialogRepetitiveTransformation(const char *title, __VN_RepetitionData **data, int showCount);
int VN_dialogCopiesVsSteps(const char *title, float *start, float *end, float *step, int *copies,
                           int *byStep);

// One copy of `source`, the model that a node shows, as a new object. steps 1: moved on by scaling, rotation and translation.
// link: it joins `parent`, or the parent that the node's has; always and roots as vn_groupCopies gives them. Null: no memory
__VN_GrafNode *VN_duplicAndConnectGrafnode(__VN_GrafNode *node, __VN_GrafNode *parent, __VN_Model *source,
                                           VN_Vector scaling, VN_Vector rotation, VN_Vector translation,
                                           VN_SelectState state, int link, int always, int roots, int steps,
                                           int unused, int select, int instance);
