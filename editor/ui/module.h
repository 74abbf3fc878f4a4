#pragma once

#include <stdint.h>

enum VN_SelectOper : int32_t;
struct __VN_Model;
struct VN_Canvas;
struct VN_Event;
struct VN_ModuleSlot;

// The modules: Model, Motion, Actor, Matter and Tools. One of them runs, VN_active; its client reads the events until
// the user changes to another module. The tables in ui/module/ define its commands and modes.

extern VN_ModuleSlot *VN_network; // five modules, indexed by VN_ModuleKind

// ---- The event loops of the modules. *event: the event that ended the loop. Return 1 if another module follows; 0:
// clean up, or no more events can come

int VN_modelClient(VN_Event **event);
int VN_motionClient(VN_Event **event);
int VN_actorClient(VN_Event **event);
int VN_matterClient(VN_Event **event);
int VN_toolsClient(VN_Event **event);
int VN_moduleRun(int module, VN_Event **event); // runs the loop of any module

// ---- Changing modules

void VN_serverDraw(VN_Canvas *canvas);                           // draws the module selector
void vn_serverMonitor(VN_Canvas *canvas, int x, int unused = 0); // handles a press on it
void vn_setActiveCanvas(int module); // changes the module, like a click on its name

// Makes a module the running one, draws its page, and queues its START or REENTER event; its loop must run next. views
// 1: also draws the views, not only the selector and the panels
void VN_clientActivate(int module, int views);

// ---- Ending the program

void VN_serverClean();             // sends VN_EVENT_EXIT to all other started modules
void VN_serverExit(int signal);    // 0: normal end; can be used as a handler for signal()
void VN_vantCleanup(int abnormal); // ends effects, releases display and keyboard; the caller ends the process

// ---- Modes, which decide what clicks in the views do. 0: none

extern int32_t VN_mdlMod, vn_actorMode, VN_mtrMod; // of Model, Actor and Matter
int VN_scnGetMode();                               // of Motion
int VN_actorGetMode();
int VN_mtrGetMode();
int VN_toolsGetMode();

// These show in the status area what the mouse buttons do
void VN_scnmodStatus();
void VN_actorStatus();
void VN_mtrstatus();

extern int32_t vn_actorConstraintId;  // the relation that the next pick makes
extern int32_t vn_actorNewChain;      // = 1; 1: the next joint begins a chain
extern __VN_Model *vn_actorMoveJoint; // the joint that the next click places

// The last VN_GroupType that the user chose. After a selection of points: the button, 1 left, 2 middle, 3 right
extern int32_t VN_type;
extern int32_t VN_fastMeta; // = 1: metaball surfaces are not updated while a ball is dragged
extern int32_t VN_editTag;  // 1: drags only pick tagged points

// ---- Selecting

// Single or multiple selection. after: called after the change; may be null
using VN_SwitchedFunc = void (*)();
void VN_setSingleSelection(VN_SwitchedFunc after);
void VN_setMultiSelection(VN_SwitchedFunc after);
void VN_motionRefreshMulti(); // can be passed as `after`: updates the buttons of the Motion module

// Selects nodes, despite its name: the left button a node, the middle one a branch, the right one a tree
void VN_ptsSelect(VN_Event *event, VN_SelectOper oper);

void VN_setInterpDot(__VN_Model *model); // sets the marks for shape and cluster interpolation; null: none

// ---- Queries with a fixed answer

int VN_needInter();      // always 1
int VN_isDialogEditor(); // always 0

void VN_mdlStatusMessages(); // shows the prompts of the Model module's mode
