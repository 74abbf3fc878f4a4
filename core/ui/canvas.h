#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_CanvasPart : int32_t;
enum VN_ModuleKind : int32_t;
enum VN_SuperCell : int32_t;
enum VN_mnemonicsTypes : int32_t;
struct VN_Canvas;
struct VN_Control;
struct VN_Event;
struct VN_Group;
struct VN_Irect;
struct VN_ModuleSlot;
struct __VN_CustomStatus;
struct __VN_Grafport;
struct __VN_Menu;
struct __VN_Model;

// The screen page of a module: the selector of modules, panels with groups of controls, views, and the status area; and
// the change from one module to another.

// the screen page of a module (VN_canvasRead makes it, for the life of the process); VN_template,
// the layout record, has the same type
struct VN_Canvas {
    int32_t number;         // = -1; indexes VN_appcol; kept in quick keys
    char *name;             // owned: first text line, shown in the module selector
    VN_Irect titleZone;     // module selector
    int32_t transformOn;    // scale, rotate or translate is on
    int32_t transformGroup; // 1 scale, 2 rotate, 3 translate
    int32_t axes[3];        // X, Y, Z
    VN_Irect panelZone1, panelZone2;
    int32_t groupCount1, groupCount2;
    VN_Group *groups1, *groups2; // owned
    int32_t nbViews;
    __VN_Grafport *views; // owned; only VN_template has any
    VN_Irect viewArea;
    VN_Irect zoomSaved; // frame of the zoomed view
    VN_Irect statusZone;
    int32_t currentWindow; // = -1; GL window that has the input
    // a new dialog leaves the mouse 0, moves it to its default button 1, to its centre 2
    int32_t dialMousePos;
    int32_t cursorShape; // 1 large arrow
};

// The second text line and header2, header3 have no reader.

struct VN_Group {
    int32_t id;    // 1 scale, 2 rotate, 3 translate, 4 held-key selection, -100 Exit
    int32_t state; // 0 off, 1 lit, 2 kept lit, 99 lit by a held key, 999 both
    int32_t side;  // 0 left
    int32_t x1, x2, y1, y2;
    int32_t count;
    VN_Control *controls; // owned
};

struct VN_Control {
    int32_t id;    // in groups 1 to 3 the axis
    int32_t state; // 0, 1 lit, 2 kept, also 99, 999
    int32_t kind;  // 0 button, 1 label, 2 value, 3, 4 popup
    int32_t x1, x2, y1, y2;
    char *label; // owned
    int32_t mnemonicPos;
    char mnemonic[2];
    VN_mnemonicsTypes mnemonicType; // as in a menu entry
    __VN_Menu *menu;                // owned, kinds 3, 4
};

// rotation in degrees
enum VN_SuperCell : int32_t {
    VN_CELL_SCALE_X,
    VN_CELL_SCALE_Y,
    VN_CELL_SCALE_Z,
    VN_CELL_ROTATE_X,
    VN_CELL_ROTATE_Y,
    VN_CELL_ROTATE_Z,
    VN_CELL_TRANSLATE_X,
    VN_CELL_TRANSLATE_Y,
    VN_CELL_TRANSLATE_Z
};

// parts of the screen, VN_fndCanvasPart
enum VN_CanvasPart : int32_t {
    VN_CANVAS_NONE,
    VN_CANVAS_VIEWS,
    VN_CANVAS_PANEL1,
    VN_CANVAS_PANEL2,
    VN_CANVAS_TIMELINE,
    VN_CANVAS_MODULES,
    VN_CANVAS_COLORBOX,
    VN_CANVAS_PLAYBOX,
    VN_CANVAS_FRAMEBOX,
    VN_CANVAS_DIALOG,
    VN_CANVAS_STATUSBOX,
    VN_CANVAS_MODEBOX = 13,
    VN_CANVAS_LOGO
};

enum VN_ModuleKind : int32_t {
    VN_MODULE_MODEL,
    VN_MODULE_MOTION,
    VN_MODULE_ACTOR,
    VN_MODULE_MATTER,
    VN_MODULE_TOOLS,
    VN_MODULE_COUNT
};

struct VN_ModuleSlot {
    int32_t started;
    // VN_ModuleKind; keep slot = kind: menu calls take one for the other. Effects number their
    // modules otherwise
    int32_t kind;
    VN_Canvas *canvas;
    int32_t disabled;
};

extern VN_ModuleSlot *VN_network;  // five
extern int32_t VN_active;          // running module; after a leave the next one
extern VN_Canvas *VN_activeCanvas; // its canvas
extern VN_Canvas VN_template;      // a RECORD, zeroed
extern uint32_t VN_canvasMask;     // 0x20: colour box shown

// ---- Screen pages ----

VN_Canvas *VN_canvasNew();

// null: cannot be opened, told when verbose. Its dialogs join VN_systemDialog; lists, module as of vn_popupRead
VN_Canvas *VN_canvasRead(const char *path, int verbose, __VN_CustomStatus **lists, int listCount, int module);
void VN_canvasDraw(VN_Canvas *canvas, int full); // 0: only module selector and panels

// At the start, when all pages and dialogs have been read: frames, mouse and bell as their dialogs have them
void VN_initDefault();

int VN_fndCanvasPart(VN_Canvas *canvas, int x, int y); // VN_CANVAS_; makes the window with the input current

// ---- Control panel ----

// Sizes in pixels; the colour file sets them, and groups that are read later follow them
extern int32_t vn_zonGrpHoff, vn_zonGrpVoff, vn_grpCtrHoff, vn_grpCtrVoff, vn_zonPopHoff, vn_ctrPopVoff,
    vn_tPFamillyW, vn_tPFamillyH, vn_sFFamillyW, vn_sFFamillyH;
extern int32_t vn_lastPlaceGrp; // bottom of the last group placed

// From the lower left corner of a value field to the box with its number; set with the sizes
extern int32_t vn_left_box, vn_right_box, vn_top_box;

// Below vn_lastPlaceGrp, which moves on; lists as of vn_popupRead
void vn_groupRead(FILE *file, int zoneX1, int zoneX2, VN_Group *group, __VN_CustomStatus **lists,
                  int listCount, int moduleSlot);
VN_Group *vn_groupFind(int id); // in VN_activeCanvas, or null

// zone 0 = the SECOND zone; null none; part 1 corner square, 2 value box
void vn_groupFindIt(VN_Canvas *canvas, int zone, int x, int y, VN_Group **group, VN_Control **control,
                    int *part);

// 1 found
int vn_groupMnemonicFindIt(VN_Canvas *canvas, int key, VN_mnemonicsTypes type, VN_Group **group,
                           VN_Control **control, int *part);

void VN_controlInit(VN_Canvas *canvas, int front); // draws the panel
void vn_groupDraw(VN_Group *group, int front);

// as a click; control may be null
void VN_groupSelect(VN_Canvas *canvas, VN_Group *group, VN_Control *control);
void vn_groupDeactivateCanvas(VN_Canvas *canvas, int refresh); // the first lit group or control
void VN_controlOff(VN_Event *unused, int refresh);             // vn_groupDeactivateCanvas of VN_activeCanvas
void VN_buttonKeepHilite(int group);                           // a group's id, not a control's
void VN_buttonOff(int group);
void VN_superModeOff(int refresh);              // ends scale, rotate, translate; the held-key mode stays
void VN_deactiveSupraMode(int group, int side); // panel group off; clears VN_supraMode in any case

void VN_refreshAllControls();                                    // values of the selection
void VN_controlSet(int cell, float value);                       // cell: VN_SuperCell
void VN_controlSetStr(int group, int control, const char *text); // groups 1 to 3, controls 0 to 2
float vn_get_ctrl_values(int group, int axis);                   // what the value field shows

// ---- Frame slider ----

// = 940, 135; bar length and origin of the frame slider
extern int32_t VN_statusLen, VN_statusRight2;

void vn_fsliderInitPos();       // for this screen
void VN_fsliderDraw(int frame); // marks it
void VN_setTimeline(int x);     // the user drags it; writes VN_frameCurrent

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

// ---- Colour box ----

void vn_colorBoxDisplay();
void vn_colorBoxHide();
int vn_colorBoxFnd(int x, int y); // swatch from 0
void vn_colorBoxSelect(int swatch, int highlight);

// ---- Actor and Tools ----

extern int32_t vn_actorMode, vn_actorConstraintId;
extern int32_t vn_actorNewChain; // = 1
extern __VN_Model *vn_actorMoveJoint;

int VN_actorGetMode(); // 0 none
int VN_toolsGetMode();
void VN_actorStatus();                         // help of the mode
void VN_actorDirectionFlagSet(int on);         // VN_shwDircns and its check mark
void VN_skeletonFlagSet(int which, int value); // 8, 9 constraint type of new chains, 10 VN_shwCZone
void VN_actSetCutPasteKeyMode();               // f-curve modes 1000 to 1006 of Actor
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
