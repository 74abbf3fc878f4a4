#pragma once

#include <stdint.h>

enum VN_SelectOper : int32_t;
struct __VN_Model;
struct VN_Canvas;
struct VN_Event;
struct VN_ModuleSlot;

// runs the module; *event: the one that ended it; 1 left, 0 cleaned up
int VN_motionClient(VN_Event **event);
int VN_scnGetMode();                     // 0 none
void VN_scnmodStatus();                  // help of the mode
void VN_motionRefreshMulti();            // panel buttons; handed to VN_setSingleSelection and its like
void VN_setInterpDot(__VN_Model *model); // check marks of shape and cluster interpolation; null clears

// The f-curve modes, as the Actor and Tools modules have them (ui/canvas.h)
void VN_motSetEditFcvMode();
void VN_motSetCutPasteKeyMode();
void VN_motSetEditKeyMode();
void VN_motSetSlopeManagementMode();
void VN_motSetInterpManagementMode();
void VN_motSetSetKeyMode();
void VN_motSetEditTagMode();

extern int32_t VN_mdlMod;   // mode of the Model module, 0 none: editor/ui/module/model.cpp
extern int32_t VN_fastMeta; // = 1: metaball systems wait while a ball is dragged
extern int32_t VN_editTag;  // 1: drags pick tagged points only

// VN_GroupType that the user asked for last; after a point selection the button: 1 left, 2 middle, 3 right
extern int32_t VN_type;

int VN_modelClient(VN_Event **event); // event loop of the Model module; 0 when it is left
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

extern VN_ModuleSlot *VN_network; // five

// ---- Modules ----

void VN_serverDraw(VN_Canvas *canvas); // module selector

// Makes a module the running one, draws its page and pushes its START or REENTER event; its client runs next.
// views: draws them too, else only selector and panels
void VN_clientActivate(int module, int views);

// The modules' event loops; the others stand with their subsystems. 1 left, 0 to be cleaned up, or no event can come
int VN_actorClient(VN_Event **event);
int VN_toolsClient(VN_Event **event);
int VN_moduleRun(int module, VN_Event **event);              // the one of the module in that slot
void vn_serverMonitor(VN_Canvas *canvas, int x, int unused); // a press on the module selector
void vn_setActiveCanvas(int module);                         // changes module, as a click on its name
void VN_serverClean();                                       // every other started module gets CLEAN
// 0 normal end; can be a handler for signal()
void VN_serverExit(int signal);

// releases effects, display, keyboard and RETURNS: callers end the process, each with its own
// status
void VN_vantCleanup(int abnormal);
int VN_isDialogEditor(); // always 0

extern int32_t vn_actorMode, vn_actorConstraintId;
extern int32_t vn_actorNewChain; // = 1
extern __VN_Model *vn_actorMoveJoint;

int VN_actorGetMode(); // 0 none
int VN_toolsGetMode();
void VN_actorStatus();           // help of the mode
void VN_actSetCutPasteKeyMode(); // f-curve modes 1000 to 1006 of Actor
void VN_actSetEditKeyMode();
void VN_actSetSlopeManagementMode();
void VN_actSetInterpManagementMode();
void VN_actSetSetKeyMode();
void VN_actSetEditFcvMode();
void VN_actSetEditTagMode();
void VN_tolSetCutPasteKeyMode(); // Tools
void VN_tolSetEditKeyMode();
void VN_tolSetSlopeManagementMode();
void VN_tolSetInterpManagementMode();
void VN_tolSetSetKeyMode();
void VN_tolSetEditFcvMode();
void VN_tolSetEditTagMode();

extern int32_t VN_mtrMod; // others ask VN_mtrGetMode

// event loop of the module; 0 after LEAVE or CLEAN, the event left in *event
int VN_matterClient(VN_Event **event);
int VN_mtrGetMode(); // 0 = no command under way
void VN_mtrstatus(); // shows the mode's prompts

// The modes of the f-curve gadgets
void VN_matSetCutPasteKeyMode();      // 1000
void VN_matSetEditKeyMode();          // 1001
void VN_matSetSlopeManagementMode();  // 1002
void VN_matSetInterpManagementMode(); // 1003
void VN_matSetSetKeyMode();           // 1004
void VN_matSetEditFcvMode();          // 1005
void VN_matSetEditTagMode();          // 1006

// picks NODES: left button a node, middle a branch, right a tree
void VN_ptsSelect(VN_Event *event, VN_SelectOper oper);
