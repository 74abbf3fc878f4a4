#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/model/view/canvas.h"

enum VN_mnemonicsTypes : int32_t;
struct __VN_CustomStatus;
struct __VN_Menu;
struct VN_Control;
struct VN_Event;

// The parts of a module's screen page (core/model/view/canvas.h)

// The looks of groups and controls. A kept group stays lit when other groups are switched off. Held keys light their
// group in another colour, and the group returns to its former state afterwards.
enum VN_ControlState : int32_t {
    VN_CONTROL_OFF,
    VN_CONTROL_LIT,
    VN_CONTROL_KEPT,
    VN_CONTROL_BY_KEY = 99,
    VN_CONTROL_KEPT_AND_BY_KEY = 999
};

struct VN_Group {
    int32_t id;    // VN_PanelGroup (canvas/groups.h), or another number in rsrc/ui/panels.txt
    int32_t state; // VN_ControlState
    int32_t side;  // 0: left
    int32_t x1, x2, y1, y2;
    int32_t count;
    VN_Control *controls; // owned
};

enum VN_ControlKind : int32_t {
    VN_CONTROL_BUTTON,
    VN_CONTROL_LABEL,
    VN_CONTROL_VALUE,
    VN_CONTROL_SWITCHED_MENU, // a pop-up menu that opens only while the control is off
    VN_CONTROL_MENU
};

struct VN_Control {
    int32_t id;    // in groups 1 to 3: the axis
    int32_t state; // VN_ControlState
    int32_t kind;  // VN_ControlKind
    int32_t x1, x2, y1, y2;
    char *label; // owned
    int32_t mnemonicPos;
    char mnemonic[2];
    VN_mnemonicsTypes mnemonicType; // as for menu entries
    __VN_Menu *menu;                // owned, for both kinds of menus
};

struct VN_ModuleSlot {
    int32_t started;
    // VN_ModuleKind. It must be equal to the index in VN_network, since menu calls use one for the other. Effects
    // number the modules differently
    int32_t kind;
    VN_Canvas *canvas;
    int32_t disabled;
};

extern VN_Canvas *VN_activeCanvas; // the page of the running module

// ---- Pages

VN_Canvas *VN_canvasNew();

// Returns null if the file can't be opened, with a message if `verbose`. The dialogs of the page are added to
// VN_systemDialog. lists, listCount and module: as for vn_popupRead
VN_Canvas *VN_canvasRead(const char *path, int verbose, __VN_CustomStatus **lists, int listCount, int module);

// Reads the colour file: the colours of the interface, and the sizes declared below. Returns 0 if it can't be opened
int VN_canvasReadColor(const char *path, int verbose);

// Takes frames, mouse and bell from the values in their dialogs. Call after all pages and dialogs were read
void VN_initDefault();

void VN_canvasDraw(VN_Canvas *canvas, int full); // full 0: only the module selector and the panels

// Draws numbers, frame slider, mode box and play box if they show something else than what is set. This is done whenever
// the program waits for the user
void vn_panelUpdate();

// Parts of the screen, returned by VN_fndCanvasPart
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
int VN_fndCanvasPart(VN_Canvas *canvas, int x, int y); // also makes the window that gets the input current

// Handles a press on the part of the screen under the pointer; the result is in VN_activeEvent. Double clicks are
// detected before (VN_DoubleClickStatus)
int vn_mouseButtonDown(int device, int value, int x, int y);

bool vn_confirmExit(); // asks the user if there are unsaved changes

// ---- Groups of controls in the panels

void VN_controlInit(VN_Canvas *canvas, int front); // draws the panel; `front`: shows it at once
void vn_groupDraw(VN_Group *group, int front);

VN_Group *vn_groupFind(int id); // in VN_activeCanvas; null: no such group

enum VN_ControlPart : int {
    VN_PART_LABEL,
    VN_PART_CORNER,
    VN_PART_VALUE_BOX
};                                 // the corner selects only one axis
enum : int { VN_CORNER_CODE = 4 }; // the `code` of events for a corner

// Finds the group and the control at a position, and the control's VN_ControlPart; null: none. zone 0: searches the
// second panel, otherwise the first
void vn_groupFindIt(VN_Canvas *canvas, int zone, int x, int y, VN_Group **group, VN_Control **control,
                    int *part);

// Finds a control by its mnemonic letter; 1: found
int vn_groupMnemonicFindIt(VN_Canvas *canvas, int key, VN_mnemonicsTypes type, VN_Group **group,
                           VN_Control **control, int *part);

// Handles a press on a control, or on the group if `control` is null. part: from vn_groupFindIt. Returns 1 if the
// caller has to act on the event
int vn_controlChoose(VN_Group *group, VN_Control *control, int part, int device);

// Acts like a click on the control, or on the group if `control` is null
void VN_groupSelect(VN_Canvas *canvas, VN_Group *group, VN_Control *control);
void vn_groupDeactivateCanvas(VN_Canvas *canvas, int refresh); // switches off the first lit group or control
void VN_controlOff(VN_Event *unused, int refresh);             // the same for VN_activeCanvas
void VN_buttonOff(int group);
void VN_buttonKeepHilite(int group); // a group's id, not a control's
void VN_superModeOff(int refresh);   // ends scale, rotate or translate; a held-key mode stays on

// Light or unlight the group of a held-key mode with its first control. VN_deactiveSupraMode also clears
// VN_supraMode. side: 0 for the first panel, 1 for the second
void VN_activeSupraMode(int group, int side);
void VN_deactiveSupraMode(int group, int side);

// ---- Value fields of scale, rotate and translate. Rotations are in degrees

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
void VN_refreshAllControls(); // shows the values of the selection
void VN_controlSet(int cell, float value);
void VN_controlSetStr(int group, int control, const char *text); // groups 1 to 3, controls 0 to 2
float vn_get_ctrl_values(int group, int axis);

// ---- Sizes in pixels, from the colour file. They apply to groups that are read later

extern int32_t vn_zonGrpHoff, vn_zonGrpVoff, vn_grpCtrHoff, vn_grpCtrVoff, vn_zonPopHoff, vn_ctrPopVoff,
    vn_tPFamillyW, vn_tPFamillyH, vn_sFFamillyW, vn_sFFamillyH;
void vn_panelSizesFit(); // adapts the sizes to the screen's font size
// Position of the value box, from the lower left corner of the field
extern int32_t vn_left_box, vn_right_box, vn_top_box;

// Reads a group and places it below vn_groupsBottom, which then moves to the group's bottom. lists, listCount: as for
// vn_popupRead
void vn_groupRead(FILE *file, int zoneX1, int zoneX2, VN_Group *group, __VN_CustomStatus **lists,
                  int listCount, int moduleSlot);
extern int32_t vn_groupsBottom;
