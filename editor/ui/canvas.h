#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_mnemonicsTypes : int32_t;
struct __VN_CustomStatus;
struct __VN_Grafport;
struct __VN_Menu;
struct VN_Control;
struct VN_Event;
struct VN_Group;
struct VN_Irect;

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
};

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

struct VN_ModuleSlot {
    int32_t started;
    // VN_ModuleKind; keep slot = kind: menu calls take one for the other. Effects number their
    // modules otherwise
    int32_t kind;
    VN_Canvas *canvas;
    int32_t disabled;
};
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

// zone 0: the second one of the group; null none; part 1 corner square, 2 value box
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
void VN_superModeOff(int refresh);              // ends scale, rotate, translate; the held-key mode stays
void VN_deactiveSupraMode(int group, int side); // panel group off; clears VN_supraMode in any case

void VN_refreshAllControls();                                    // values of the selection
void VN_controlSet(int cell, float value);                       // cell: VN_SuperCell
void VN_controlSetStr(int group, int control, const char *text); // groups 1 to 3, controls 0 to 2
float vn_get_ctrl_values(int group, int axis);                   // what the value field shows

// = 940, 135; bar length and origin of the frame slider
extern int32_t VN_statusLen, VN_statusRight2;

void vn_fsliderInitPos();       // for this screen
void VN_setTimeline(int x);     // the user drags it; writes VN_frameCurrent

// ---- Colour box ----

void vn_colorBoxDisplay();
void vn_colorBoxHide();
int vn_colorBoxFnd(int x, int y); // swatch from 0
void vn_colorBoxSelect(int swatch, int highlight);

void VN_modeBoxHandle(int x, int y);         // click at a screen point
void vn_modeBoxActivate(int row, int value); // row 0 target, 1 scale, 2 rotate, 3 translate
void vn_modeBoxInit();                       // layout
void vn_statusDisplayModeBox();              // draws the box

int VN_canvasReadColor(const char *path, int verbose); // the colour file; 0 cannot be opened

// What the event reader hands its input to: a press to the part of the screen page below it, a key to the held-key
// modes and the quick keys. What comes of it stands in VN_activeEvent.

// ---- Presses (ui/canvas/). Double clicks are told apart before (VN_DoubleClickStatus) ----

int vn_mouseButtonDown(int device, int value, int x, int y);

// part as of vn_groupFindIt; control null: the group. 1: to be acted on
int vn_controlChoose(VN_Group *group, VN_Control *control, int part, int device, int value, int x, int y);

bool vn_exitAgreed(); // asks the user when work isn't saved

// a held-key mode's group and its first control look active; side 0 the first group list
void VN_activeSupraMode(int group, int side);
