#pragma once

#include <deque>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_ScrollType : int32_t;
enum VN_StateControl : int32_t;
struct __VN_Menu;
struct __VN_Textnode;
struct VN_RGBA;
struct VN_Scroll;

// Dialogs: read from their definitions at the start, opened by number, and driven by a loop of their caller, who asks
// for one event after the other. Items are known by their place in the definition, from 1.

// one for each number, in VN_systemDialog, filled by the canvas reader and used in place at every
// opening: what a caller sets stays. Effect dialogs and the sub-dialogs of colour sliders belong to
// their makers
struct __VN_Dialog {
    int32_t number;
    int32_t rgb;            // draw in RGB, in a window of its own
    int32_t x1, x2, y1, y2; // body; the title bar is the 20 pixels above
    int32_t nitems;
    int32_t defaultItem; // from 1, 0 or less none: Return
    int32_t active;      // = -1; from 0: text edit that takes keys
    int32_t cancelItem;  // = -1; from 0: Escape
    VN_Scroll *items;    // owned
    char *title;         // owned
    int32_t window;      // = -1; GL window while open, VN_sysid in index mode
    int32_t ownWindow;   // always a window of its own, so that the views below can be redrawn
    // = -1; -1 closed, 1 own RGB window, 2 own index window, 6 pop-up planes of the main one; 0 as 2;
    // 3, 4, 5 as 1
    int32_t mode;
    // after each drawing; in 1565, 9001, 9041, 9051 also after events that the filter handled itself.
    // Callers null it before closing
    int (*changeHook)(__VN_Dialog *);
    // object whose animated values are shown; VN_CustomDialog* in number 100; VN_StructColSliders* in
    // a sub-dialog
    void *source;
    int32_t sourceKind; // VN_DialogSource
    int32_t customFlag; // slider drags go to VN_cusHandleDragEvents
    VN_Irect defined;   // the body as its definition has it; empty: the place is its program's
};

// dialog item
struct VN_Scroll {
    VN_ScrollType type;
    int32_t number; // first number of its definition line; links browser buttons to text fields
    int32_t x1, x2, y1, y2;
    void *data; // owned block, by type, below
    VN_StateControl state;
    int (*refresh)(__VN_Dialog *); // after the item's value changed, by user or program
    void *attachment;              // VN_DbIconLayout of the icon list
    int32_t visible;               // = 1
    char *symbol;                  // name from _SYMBOLS, owned
    VN_Irect defined;              // its place as the definition has it
};

// 2: inclusion mark of the selection dialog
enum VN_StateControl : int32_t { VN_STATE_ACTIVE, VN_STATE_GHOSTED, VN_STATE_STIPPLED };

// with the record behind data
enum VN_ScrollType : int32_t {
    VN_ITEM_LABEL,       // VN_TitleData, as BUTTON and SHADOW_BUTTON
    VN_ITEM_PLACEHOLDER, // none
    VN_ITEM_BUTTON,
    VN_ITEM_CHECKBOX,
    VN_ITEM_RADIO, // ..., VN_CheckData, VN_RadioData
    VN_ITEM_TEXTEDIT,
    VN_ITEM_AREA,
    VN_ITEM_TEXTVIEW, // VN_TextEdit, VN_AreaData (for drawing), VN_TextView
    VN_ITEM_SHADOW_BUTTON,
    VN_ITEM_HSLIDER,
    VN_ITEM_VSLIDER,
    VN_ITEM_ARROWS, // VN_SliderData twice, VN_ArrowData
    VN_ITEM_POPUP,
    VN_ITEM_COLSLIDERS // VN_PopupData, VN_StructColSliders
};

// 6, 7 without calculation
enum VN_FieldType : int32_t {
    VN_FIELD_TEXT,
    VN_FIELD_FLOAT,
    VN_FIELD_INT,
    VN_FIELD_FLOAT_FROM0,
    VN_FIELD_INT_FROM0,
    VN_FIELD_INT_FROM1,
    VN_FIELD_FLOAT_PLAIN,
    VN_FIELD_INT_PLAIN
};

struct VN_TitleData {
    char *title; // owned; records of other items with a title begin with it too
};

struct VN_CheckData {
    char *title;
    int32_t state;
    int32_t frame; // id of the animated parameter, 0 none
};

struct VN_RadioData {
    char *title;
    int32_t state;
    int32_t groupCount;
    int16_t *group; // owned, its exclusive partners
};

struct VN_AreaData {
    int32_t shown;
};

struct VN_SliderData {
    int32_t textItem; // from 1, 0 none
    float min, max;
    float pixelsPerUnit;
};

struct VN_ArrowData {
    int32_t textItem, second;
    float steps[3]; // left, middle, right button
};

struct VN_PopupData {
    __VN_Menu *menu; // owned
};

struct VN_TextEdit {
    char *text; // owned, grows in place, never null
    VN_FieldType fieldType;
    int32_t length, firstVisible, anchor, cursor, selectionEnd;
    int32_t frame; // id of the animated parameter, drawn as a double frame
    float min, max;
    int32_t linkedSlider; // from 1
    int32_t browser;      // -1 none
};

struct VN_TextView {
    __VN_Textnode *entries; // borrowed
    int32_t scrollable, topRow, count;
    int32_t arrowState; // 1 up held, 2 down
    int32_t visibleRows;
    float thumbScale;
    int32_t multiSelect; // written directly by callers
};

struct VN_StructColSliders {
    char *title;            // owned
    __VN_Dialog *subDialog; // owned copy of dialog 100, from the first drawing on
    int32_t hasAlpha;       // first of the five shorts read
    int32_t showSwatch;     // the fourth
    int32_t colourModel;    // 0 RGB, 1 HLS, 2 HSV
    VN_RGBA colour;
};

extern std::deque<__VN_Dialog> &VN_systemDialog;
extern int32_t VN_systemNbdial;
__VN_Dialog *VN_dialogGet(int number); // from VN_systemDialog, or null; 100 = colour-slider template

// frees items and title; record and text-view lists stay their owners'
void VN_dialogDispose(__VN_Dialog *dialog);

// texts and items copied; lists, popups, colour blocks shared
void vn_dialCopy(const __VN_Dialog *source, __VN_Dialog *target);
void vn_dialogRead(FILE *file, __VN_Dialog *dialog); // one definition into a zeroed record
void vn_dialogFit(__VN_Dialog *dialog); // as large as the letters of the screen need it, and in its middle

void VN_setTitle(__VN_Dialog *dialog, const char *title);               // dialog may be null; no redraw
void VN_setDialogTitle(__VN_Dialog *dialog, const char *title);         // another name of VN_setTitle
void VN_setItemTitle(__VN_Dialog *dialog, int item, const char *title); // a long one loses its beginning
void VN_setItemTitleGhost(__VN_Dialog *dialog, int item, const char *title, int ghost);
void VN_getItemTitle(__VN_Dialog *dialog, int item, char **title); // new copy

// check box, radio button; no exclusion of partners
void VN_setStateItem(__VN_Dialog *dialog, int item, int state);
void VN_getStateItem(__VN_Dialog *dialog, int item, int *state);
void VN_setStateGhost(__VN_Dialog *dialog, int item, int ghost);
int VN_getStateGhost(__VN_Dialog *dialog, int item); // VN_StateControl: 2 is stippled, not ghosted
void VN_setStateControl(__VN_Dialog *dialog, int item, VN_StateControl state);
VN_StateControl VN_getStateControl(__VN_Dialog *dialog, int item);
void VN_setGrafVisible(__VN_Dialog *dialog, int item, int shown); // drawing area
int VN_getGrafVisible(__VN_Dialog *dialog, int item);

// moves the linked slider, runs the item's refresh
void VN_setTexed(__VN_Dialog *dialog, int item, const char *text);

// new copy, no trailing blanks; null without text; another kind: unchanged, so null it before
void VN_getTexed(__VN_Dialog *dialog, int item, char **text);
float VN_getTexedFloat(__VN_Dialog *dialog, int item);
int VN_getTexedLong(__VN_Dialog *dialog, int item);
void VN_getShort(__VN_Dialog *dialog, int item, int *value); // = VN_getInt
void VN_getInt(__VN_Dialog *dialog, int item, int *value);
void VN_getFloat(__VN_Dialog *dialog, int item, float *value);
void VN_setTextedState(__VN_Dialog *dialog, int index, VN_FieldType type); // index from 0

// to -1: the end; 0 refused
int VN_setTextedSelectionCursor(__VN_Dialog *dialog, int item, int from, int to, int redraw);
int VN_getTextedSelectionCursor(__VN_Dialog *dialog, int item, int *from, int *to);
void VN_getTexedSelection(__VN_Dialog *dialog, int item, char **text); // new copy, null nothing selected

// cursor of the active text edit and its item; both -1 without one
int VN_getTexedCursorLowPos(__VN_Dialog *dialog, int *item);
void VN_setTexedCursorPos(__VN_Dialog *dialog, int item, int position); // -1 the end; becomes active

// sets text, selects the word at position, a pointer INTO text, or null
void VN_setTexedSelectedWord(__VN_Dialog *dialog, int item, const char *text, const char *position);
void VN_insertTexedWord(__VN_Dialog *dialog, int item, const char *word); // in place of the selection

// item: the text edit, not its slider
void VN_setSliderMinMaxf(__VN_Dialog *dialog, int item, float min, float max);
void VN_setSliderMinMaxi(__VN_Dialog *dialog, int item, int min, int max);

// index from 0, of the slider
void VN_scrollSetInterval(__VN_Dialog *dialog, int index, float min, float max);

// item: the tuning arrows, not the slider; a step for each mouse button
void VN_setSliderStepsFloat(__VN_Dialog *dialog, int item, float left, float middle, float right);
void VN_getTuningStepsFloat(__VN_Dialog *dialog, int item, float *left, float *middle, float *right);
void VN_setPopMenuSel(__VN_Dialog *dialog, int item, int menuId, int entry); // entry from 0

// entry from 1, of the top menu; no menu id
void VN_setPopMenuGhost(__VN_Dialog *dialog, int item, int entry, int ghost);
VN_RGBA VN_getColor(__VN_Dialog *dialog, int item); // colour sliders
void VN_setColor(__VN_Dialog *dialog, int item, VN_RGBA colour);
void VN_scrollRead(FILE *file, VN_Scroll *item);                // one item definition
int VN_popupGetSelItem(__VN_Dialog *dialog, int item);          // entry from 0
const char *VN_popupGetItemName(__VN_Dialog *dialog, int item); // its label, or null

// 0 not found: entry 0 is selected
int VN_popupSelectByText(__VN_Dialog *dialog, int item, int menuId, const char *text);

// menuId: the item's own menu, no submenu
void VN_popupReplaceItemList(__VN_Dialog *dialog, int item, int menuId, int count, const char *const *labels);
