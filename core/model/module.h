#pragma once

struct VN_Event;
struct __VN_GrafNode;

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

// keeps its place; models, nodes and elements
void VN_modelCreateParent(__VN_GrafNode *father, __VN_GrafNode *child, int selectFather);
void vn_modelCutFromFather(__VN_GrafNode *node); // the reverse; VN_modelCut asks first
void VN_doFather(VN_Event *event);
void VN_cutSelected();
void VN_deleteAll(); // asks first, but not without a screen
void VN_deleteSelection(int noQuestions);
void VN_updateDeformation();       // ALL models of the scene, selected or not
void VN_tagClear(int saveHistory); // points of the selected models
void VN_tagRect(VN_Event *event);  // the event's button sets, clears or toggles

// edge flag 1, 2, 4, 8; the event's button sets, clears or toggles
void VN_mtrEdge(VN_Event *event, int flag);
void VN_mtrRectEdge(VN_Event *event, int flag);
