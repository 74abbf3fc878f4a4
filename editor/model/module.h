#pragma once

#include "editor/model/model_types.h"

struct __VN_Model;
struct VN_Event;

// The next click in a view, with the left or the middle button. Null: given up with the right one, or by another kind of
// event, which is left to the module with VN_gotcha 1
VN_Event *vn_nextPick();
void VN_doFather(VN_Event *event);
int vn_modelMayJoin(__VN_Model *father, __VN_Model *child); // 0 refused; asks and tells the user
int vn_nullMakesSurface(const __VN_Model *model);           // 1: a surface follows the curves below it
void VN_cutSelected();
void VN_deleteSelection(int noQuestions);
enum VN_FreezeKind : int {
    VN_FREEZE_ALL,
    VN_FREEZE_SCALING,
    VN_FREEZE_ROTATION,
    VN_FREEZE_TRANSLATION,
    VN_FREEZE_CONSTRUCTION // forgets from what the models were made
};

void vn_freezeSelection(int kind); // VN_FreezeKind: of the selected models
void VN_tagRect(VN_Event *event);
void VN_mdltag(VN_Event *event, VN_TagType type);

// edge flag 1, 2, 4, 8; the event's button sets, clears or toggles
void VN_mtrEdge(VN_Event *event, int flag);
void VN_mtrRectEdge(VN_Event *event, int flag);
