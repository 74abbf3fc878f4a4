#pragma once

#include "core/model/graflist.h"

struct __VN_GrafNode;
struct __VN_Model;
struct __VN_RepetitionData;
struct link;
struct VN_Event;
struct VN_Vector;

void VN_menuDuplicate(VN_Event *event);
void vn_duplicateSelection(int polygons, int instance);
void vn_duplicateRepetitive(int polygons, const char *title, int instance);
void vn_dialogDuplicationOptions(); // of VN_glbDuplic
__VN_GrafNode *VN_duplicAndConnectGrafnode(__VN_GrafNode *, __VN_GrafNode *parent, __VN_Model *,
                                           VN_Vector scal, VN_Vector rot, VN_Vector pos, VN_SelectState,
                                           int link, int always, int roots, int steps, int, int select,
                                           int inst);

// 1 OK; *data is new even on 0: free it
int VN_dialogRepetitiveTransformation(const char *title, __VN_RepetitionData **data, int showCount);

// 0 cancelled, all untouched
int VN_dialogCopiesVsSteps(const char *title, float *start, float *end, float *step, int *copies,
                           int *byStep);
