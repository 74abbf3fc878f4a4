#pragma once

#include <stdint.h>

enum VN_TagType : int32_t;
struct VN_Event;
struct __VN_GrafNode;
struct __VN_Model;

enum VN_FreezeKind : int {
    VN_FREEZE_ALL,
    VN_FREEZE_SCALING,
    VN_FREEZE_ROTATION,
    VN_FREEZE_TRANSLATION,
    VN_FREEZE_CONSTRUCTION // forgets from what the models were made
};

int VN_modelClient(VN_Event **event); // event loop of the Model module; 0 when it is left
void VN_mdlStatusMessages();          // prompts of the current mode
int VN_needInter();                   // always 1
using VN_SwitchedFunc = void (*)();
void VN_setSingleSelection(VN_SwitchedFunc after); // after: once it switched; may be null
void VN_setMultiSelection(VN_SwitchedFunc after);
void VN_modSetCutPasteKeyMode(); // f-curve modes 1000 to 1006
void VN_modSetEditKeyMode();
void VN_modSetSlopeManagementMode();
void VN_modSetInterpManagementMode();
void VN_modSetSetKeyMode();
void VN_modSetEditFcvMode();
void VN_modSetEditTagMode();

// 1 right, 2 middle, 4 left; null: given up, *event may wait
__VN_GrafNode *VN_pickGrafNode(VN_Event **event, int abortButtons);

// The next click in a view, with the left or the middle button. Null: given up with the right one, or by another kind of
// event, which is left to the module with VN_gotcha 1
VN_Event *vn_nextPick();

// keeps its place; models, nodes and elements
void VN_modelCreateParent(__VN_GrafNode *father, __VN_GrafNode *child, int selectFather);

// A new object joins its father where it stands, whether or not what the user parents keeps its place
void vn_modelJoinInPlace(__VN_GrafNode *father, __VN_GrafNode *child);
void vn_modelCutFromFather(__VN_GrafNode *node); // the reverse; VN_modelCut asks first
void VN_doFather(VN_Event *event);
int vn_modelMayJoin(__VN_Model *father, __VN_Model *child); // 0 refused; asks and tells the user
int vn_nullMakesSurface(const __VN_Model *model);           // 1: a surface follows the curves below it
void VN_cutSelected();
void VN_deleteAll(); // asks first, but not without a screen
void VN_deleteSelection(int noQuestions);
void vn_freezeSelection(int kind); // VN_FreezeKind: of the selected models
void VN_updateDeformation();       // ALL models of the scene, selected or not

// Tags of points: of the selected models, in a rectangle that the user drags, or at the pointer, where on a surface the
// point's line may come along. The event's button sets, clears or toggles
void VN_tagAll();
void VN_tagClear(int saveHistory);
void VN_tagInverse();
void VN_tagRect(VN_Event *event);
void VN_mdltag(VN_Event *event, VN_TagType type);

// edge flag 1, 2, 4, 8; the event's button sets, clears or toggles
void VN_mtrEdge(VN_Event *event, int flag);
void VN_mtrRectEdge(VN_Event *event, int flag);
