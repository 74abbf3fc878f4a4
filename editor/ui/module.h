#pragma once

#include <stdint.h>

enum VN_SelectOper : int32_t;
struct __VN_Model;
struct VN_Canvas;
struct VN_Event;
struct VN_ModuleSlot;

// The modules: Model, Motion, Actor, Matter and Tools. One of them runs, VN_active; its client reads the events until the user
// turns to another one. What its menus and modes do stands in the tables of ui/module/.

extern VN_ModuleSlot *VN_network; // five, by VN_ModuleKind

// ---- The loops of their clients. *event: the one that ended it. 1 left, 0 to be cleaned up, or no event can come

int VN_modelClient(VN_Event **event);
int VN_motionClient(VN_Event **event);
int VN_actorClient(VN_Event **event);
int VN_matterClient(VN_Event **event);
int VN_toolsClient(VN_Event **event);
int VN_moduleRun(int module, VN_Event **event); // the one of the module in that slot

// ---- From one to another

void VN_serverDraw(VN_Canvas *canvas);                       // module selector
void vn_serverMonitor(VN_Canvas *canvas, int x, int unused); // a press on it
void vn_setActiveCanvas(int module);                         // changes module, as a click on its name

// Makes a module the running one, draws its page and pushes its START or REENTER event; its client runs next.
// views: draws them too, else only selector and panels
void VN_clientActivate(int module, int views);

// ---- The end

void VN_serverClean();            // every other started module gets CLEAN
void VN_serverExit(int signal);   // 0 normal end; can be a handler for signal()
void VN_vantCleanup(int abnormal); // effects, display and keyboard are given back; the caller ends the process

// ---- Modes: what clicks in the views are for. 0 none

extern int32_t VN_mdlMod, vn_actorMode, VN_mtrMod; // of Model, Actor and Matter
int VN_scnGetMode();                               // of Motion
int VN_actorGetMode();
int VN_mtrGetMode();
int VN_toolsGetMode();

// They tell what the mouse buttons do
void VN_scnmodStatus();
void VN_actorStatus();
void VN_mtrstatus();

extern int32_t vn_actorConstraintId;  // relation that the next pick makes
extern int32_t vn_actorNewChain;      // = 1; the next joint begins a chain
extern __VN_Model *vn_actorMoveJoint; // that the next click places

// VN_GroupType that the user asked for last; after a point selection the button: 1 left, 2 middle, 3 right
extern int32_t VN_type;
extern int32_t VN_fastMeta; // = 1: metaball systems wait while a ball is dragged
extern int32_t VN_editTag;  // 1: drags pick tagged points only

// ---- Selecting

// One object or several; after: once it switched, may be null
using VN_SwitchedFunc = void (*)();
void VN_setSingleSelection(VN_SwitchedFunc after);
void VN_setMultiSelection(VN_SwitchedFunc after);
void VN_motionRefreshMulti(); // such a function: the buttons of the Motion module follow

// Picks nodes, for all its name: the left button a node, the middle one a branch, the right one a tree
void VN_ptsSelect(VN_Event *event, VN_SelectOper oper);

void VN_setInterpDot(__VN_Model *model); // check marks of shape and cluster interpolation; null clears

// ---- Questions with one answer

int VN_needInter();      // always 1
int VN_isDialogEditor(); // always 0
