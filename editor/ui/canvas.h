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

// The screen page of a module: the selector of modules, panels with groups of controls, views, and the status area. It is read
// from a file, for the life of the process. The layout record, VN_template, has the same type.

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
    VN_Irect defined[5];   // the zones as the file has them, in its order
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

struct VN_ModuleSlot {
    int32_t started;
    // VN_ModuleKind; keep slot = kind: menu calls take one for the other. Effects number their
    // modules otherwise
    int32_t kind;
    VN_Canvas *canvas;
    int32_t disabled;
};

extern VN_Canvas *VN_activeCanvas; // page of the running module
extern VN_Canvas VN_template;      // zeroed

// ---- Pages

VN_Canvas *VN_canvasNew();

// null: cannot be opened, told when verbose. Its dialogs join VN_systemDialog; lists, module as of vn_popupRead
VN_Canvas *VN_canvasRead(const char *path, int verbose, __VN_CustomStatus **lists, int listCount, int module);

// The colour file: colours of the interface, and sizes, below. 0 cannot be opened
int VN_canvasReadColor(const char *path, int verbose);

// When all pages and dialogs have been read: frames, mouse and bell as their dialogs have them
void VN_initDefault();

void VN_canvasDraw(VN_Canvas *canvas, int full); // 0: only module selector and panels

// Parts of the screen, VN_fndCanvasPart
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
int VN_fndCanvasPart(VN_Canvas *canvas, int x, int y); // makes the window with the input current

// A press does what the part below it is for; the result stands in VN_activeEvent. Double clicks are told apart before
// (VN_DoubleClickStatus)
int vn_mouseButtonDown(int device, int value, int x, int y);

bool vn_exitAgreed(); // asks the user when work isn't saved

// ---- Groups of controls in the panels

void VN_controlInit(VN_Canvas *canvas, int front); // draws the panel
void vn_groupDraw(VN_Group *group, int front);

VN_Group *vn_groupFind(int id); // in VN_activeCanvas, or null

// zone 0: the second zone; null none; part 1 corner square, 2 value box
void vn_groupFindIt(VN_Canvas *canvas, int zone, int x, int y, VN_Group **group, VN_Control **control,
                    int *part);

// By a letter; 1 found
int vn_groupMnemonicFindIt(VN_Canvas *canvas, int key, VN_mnemonicsTypes type, VN_Group **group,
                           VN_Control **control, int *part);

// A press on one, whose part vn_groupFindIt tells; control null: the group. 1: to be acted on
int vn_controlChoose(VN_Group *group, VN_Control *control, int part, int device);

void VN_groupSelect(VN_Canvas *canvas, VN_Group *group,
                    VN_Control *control);                      // as a click; control may be null
void vn_groupDeactivateCanvas(VN_Canvas *canvas, int refresh); // the first lit group or control
void VN_controlOff(VN_Event *unused, int refresh);             // that of VN_activeCanvas
void VN_superModeOff(int refresh); // ends scale, rotate, translate; the held-key mode stays

// The group of a held-key mode and its first control look active, or no more; that clears VN_supraMode in any case. side 0: in
// the first group list
void VN_activeSupraMode(int group, int side);
void VN_deactiveSupraMode(int group, int side);

// ---- What the value fields of scale, rotate and translate show. Rotations in degrees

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
void VN_refreshAllControls(); // values of the selection
void VN_controlSet(int cell, float value);
void VN_controlSetStr(int group, int control, const char *text); // groups 1 to 3, controls 0 to 2
float vn_get_ctrl_values(int group, int axis);

// ---- Sizes in pixels, from the colour file. Groups that are read later follow them

extern int32_t vn_zonGrpHoff, vn_zonGrpVoff, vn_grpCtrHoff, vn_grpCtrVoff, vn_zonPopHoff, vn_ctrPopVoff,
    vn_tPFamillyW, vn_tPFamillyH, vn_sFFamillyW, vn_sFFamillyH;
void vn_panelSizesFit(); // to the letters of the screen
extern int32_t vn_left_box, vn_right_box,
    vn_top_box; // from the lower left corner of a value field to its number

// Reads a group, which lies below vn_lastPlaceGrp; this moves on to its bottom. lists as of vn_popupRead
void vn_groupRead(FILE *file, int zoneX1, int zoneX2, VN_Group *group, __VN_CustomStatus **lists,
                  int listCount, int moduleSlot);
extern int32_t vn_lastPlaceGrp;
