#pragma once

#include <deque>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_ScrollType : int32_t;
enum VN_StateControl : int32_t;
struct __VN_Menu;
struct __VN_Textnode;
struct vn_ColourFields;
struct VN_RGBA;
struct VN_Scroll;

// Dialogs are read from their definitions at the start, opened by number, and driven by a loop of the caller, which
// asks for one event after the other. An item is known by its place in the definition, from 1.

// VN_systemDialog has one record for each number. The canvas reader fills it, and every opening uses it in place, so
// values that a caller sets stay. Dialogs of effects and the sub-dialogs of colour sliders belong to the code that
// creates them
struct __VN_Dialog {
    int32_t number;
    int32_t rgb;            // draws in RGB, in a window of its own
    int32_t x1, x2, y1, y2; // without the title bar, which is the 20 pixels above
    int32_t nitems;
    int32_t defaultItem; // chosen by Return; from 1, 0 or less: none
    int32_t active;      // text edit that has the keyboard focus; from 0, -1: none
    int32_t cancelItem;  // chosen by Escape; from 0, -1: none
    VN_Scroll *items;    // owned; items[n - 1] is item n
    char *title;         // owned
    int32_t window;      // GL window while open, VN_sysid in index mode; else -1. A sub-dialog has that of its parent
    int32_t ownWindow;   // always opens in a window of its own, so that the views below can be redrawn
    // Where the dialog is drawn; -1 while it is closed. The other values are those of DrawMode in the editor's
    // ui/dialog/window.cpp
    int32_t mode;
    // Called after each drawing; for dialogs 1565, 9001, 9041 and 9051 also after events that the event filter handled.
    // Callers set it to null before they close the dialog
    int (*changeHook)(__VN_Dialog *);
    // The object whose animated values are shown; in dialog 100 a VN_CustomDialog*, in a sub-dialog a
    // VN_StructColSliders*
    void *source;
    int32_t sourceKind; // VN_DialogSource
    int32_t customFlag; // slider drags are reported to VN_cusHandleDragEvents
    VN_Irect defined;   // the rectangle in the definition; empty: the program that shows the dialog places it

    VN_Scroll &item(int number) const; // from 1
};

// An item of a dialog
struct VN_Scroll {
    VN_ScrollType type;
    int32_t number; // first number of its definition line; connects browser buttons to text edits
    int32_t x1, x2, y1, y2;
    void *data; // owned; its type depends on the item's type, see VN_ScrollType
    VN_StateControl state;
    int (*refresh)(__VN_Dialog *); // called after the user or the program changed the item's value
    void *attachment;              // VN_DbIconLayout of an icon list
    int32_t visible;               // initially 1
    char *symbol;                  // owned; name from _SYMBOLS
    VN_Irect defined;              // rectangle in the definition
};

inline VN_Scroll &__VN_Dialog::item(int number) const
{
    return items[number - 1];
}

// STIPPLED marks included objects in the selection dialog
enum VN_StateControl : int32_t { VN_STATE_ACTIVE, VN_STATE_GHOSTED, VN_STATE_STIPPLED };

// Types of items; the comments name the records that VN_Scroll::data points to
enum VN_ScrollType : int32_t {
    VN_ITEM_LABEL,         // VN_TitleData
    VN_ITEM_PLACEHOLDER,   // no data
    VN_ITEM_BUTTON,        // VN_TitleData
    VN_ITEM_CHECKBOX,      // VN_CheckData
    VN_ITEM_RADIO,         // VN_RadioData
    VN_ITEM_TEXTEDIT,      // VN_TextEdit
    VN_ITEM_AREA,          // for drawing: VN_AreaData
    VN_ITEM_TEXTVIEW,      // VN_TextView
    VN_ITEM_SHADOW_BUTTON, // VN_TitleData
    VN_ITEM_HSLIDER,       // VN_SliderData
    VN_ITEM_VSLIDER,       // VN_SliderData
    VN_ITEM_ARROWS,        // VN_ArrowData
    VN_ITEM_POPUP,         // VN_PopupData
    VN_ITEM_COLSLIDERS     // VN_StructColSliders
};

// The user can type a calculation into fields of numbers, except PLAIN ones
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
    char *title; // owned; also the first field of the other records with a title
};

struct VN_CheckData {
    char *title;
    int32_t state;
    int32_t frame; // id of the animated parameter that it shows, 0: none
};

struct VN_RadioData {
    char *title;
    int32_t state;
    int32_t groupCount;
    int16_t *group; // owned; the radio buttons that exclude each other
};

struct VN_AreaData {
    int32_t shown;
};

struct VN_SliderData {
    int32_t textItem; // the text edit that shows its value; from 1, 0: none
    float min, max;
    float pixelsPerUnit;
};

struct VN_ArrowData {
    int32_t textItem; // the text edit that they change; from 1
    int32_t second;   // only read from the definition
    float steps[3]; // for the left, middle and right mouse button
};

struct VN_PopupData {
    __VN_Menu *menu; // owned
};

struct VN_TextEdit {
    char *text; // owned, reallocated when it changes; never null
    VN_FieldType fieldType;
    int32_t length, firstVisible, movingEnd, cursor, selectionEnd;
    int32_t frame; // id of the animated parameter that it shows, 0: none. Marked by a double frame
    float min, max;
    int32_t linkedSlider; // from 1, 0: none
    int32_t browser;      // -1: none
};

struct VN_TextView {
    __VN_Textnode *entries; // borrowed
    int32_t scrollable, topRow, count;
    int32_t arrowState; // which arrow is pressed: 1 up, 2 down
    int32_t visibleRows;
    float thumbScale;
    int32_t multiSelect; // several entries can be selected; callers write it directly
};

struct VN_StructColSliders {
    char *title;            // owned
    __VN_Dialog *subDialog; // owned copy of dialog 100, created when the item is first drawn
    int32_t hasAlpha;       // the first of five numbers in the definition
    int32_t showSwatch;     // the fourth
    int32_t colourModel;    // vn_ColourModel
    VN_RGBA colour;
    const vn_ColourFields *fields; // the texts of subDialog
};

extern std::deque<__VN_Dialog> &VN_systemDialog; // all dialogs, open or not
extern int32_t VN_systemNbdial;
__VN_Dialog *VN_dialogGet(int number); // from VN_systemDialog, or null; 100: the template of colour sliders

// Frees the items and the title, but neither the record itself nor the entries of lists
void VN_dialogDispose(__VN_Dialog *dialog);

// Copies texts and items; lists, popup menus and colour sliders are shared with the source
void vn_dialCopy(const __VN_Dialog *source, __VN_Dialog *target);
void vn_dialogRead(FILE *file, __VN_Dialog *dialog); // reads one definition, and overwrites the record
void vn_dialogFit(__VN_Dialog *dialog);              // sizes the dialog for the screen, and centres it
constexpr int TITLE_HEIGHT = 20; // of the bar above a dialog, which its record doesn't include

void VN_setTitle(__VN_Dialog *dialog, const char *title);               // doesn't redraw; dialog may be null
void VN_setDialogTitle(__VN_Dialog *dialog, const char *title);         // the same as VN_setTitle
void VN_setItemTitle(__VN_Dialog *dialog, int item, const char *title); // long titles lose their beginning
void VN_setItemTitleGhost(__VN_Dialog *dialog, int item, const char *title, int ghost);
void VN_getItemTitle(__VN_Dialog *dialog, int item, char **title); // a new copy

// For check boxes and radio buttons. Other radio buttons of the group don't change
void VN_setStateItem(__VN_Dialog *dialog, int item, int state);
void VN_getStateItem(__VN_Dialog *dialog, int item, int *state);
void VN_setStateGhost(__VN_Dialog *dialog, int item, int ghost); // 1: greys the item
int VN_getStateGhost(__VN_Dialog *dialog, int item); // returns a VN_StateControl, so 2 means stippled
void VN_setStateControl(__VN_Dialog *dialog, int item, VN_StateControl state);
VN_StateControl VN_getStateControl(__VN_Dialog *dialog, int item);
void VN_setGrafVisible(__VN_Dialog *dialog, int item, int shown); // for drawing areas
int VN_getGrafVisible(__VN_Dialog *dialog, int item);

// Also moves the linked slider, and calls the item's refresh callback
void VN_setTexed(__VN_Dialog *dialog, int item, const char *text);

// A new copy without trailing blanks. If the item is no text edit, *text doesn't change, so set it to null before
void VN_getTexed(__VN_Dialog *dialog, int item, char **text);
float VN_getTexedFloat(__VN_Dialog *dialog, int item);
int VN_getTexedLong(__VN_Dialog *dialog, int item);
void VN_getShort(__VN_Dialog *dialog, int item, int *value); // the same as VN_getInt
void VN_getInt(__VN_Dialog *dialog, int item, int *value);
void VN_getFloat(__VN_Dialog *dialog, int item, float *value);
// Sets which texts the item takes. index: item - 1
void VN_setTextedState(__VN_Dialog *dialog, int index, VN_FieldType type);

// Selects the characters between `from` and `to`; to -1: up to the end. 0: the item is no text edit
int VN_setTextedSelectionCursor(__VN_Dialog *dialog, int item, int from, int to, int redraw);
int VN_getTextedSelectionCursor(__VN_Dialog *dialog, int item, int *from, int *to);
void VN_getTexedSelection(__VN_Dialog *dialog, int item, char **text); // a new copy; null: none is selected

// Returns the cursor position in the active text edit, and its item. Both are -1 if there is none
int VN_getTexedCursorLowPos(__VN_Dialog *dialog, int *item);
void VN_setTexedCursorPos(__VN_Dialog *dialog, int item, int position); // activates the item; -1: at the end

// Sets the text, and selects the word at `position`, a pointer into `text`. Null: the first word
void VN_setTexedSelectedWord(__VN_Dialog *dialog, int item, const char *text, const char *position);
void VN_insertTexedWord(__VN_Dialog *dialog, int item, const char *word); // replaces the selection

// `item` is the text edit, not its slider
void VN_setSliderMinMaxf(__VN_Dialog *dialog, int item, float min, float max);
void VN_setSliderMinMaxi(__VN_Dialog *dialog, int item, int min, int max);

// `index` is that of the slider, from 0
void VN_scrollSetInterval(__VN_Dialog *dialog, int index, float min, float max);

// `item` is that of the arrows beside a number, not its slider. Each mouse button has a step of its own
void VN_setSliderStepsFloat(__VN_Dialog *dialog, int item, float left, float middle, float right);
void VN_getTuningStepsFloat(__VN_Dialog *dialog, int item, float *left, float *middle, float *right);
void VN_setPopMenuSel(__VN_Dialog *dialog, int item, int menuId, int entry); // entry counts from 0

// `entry` counts from 1, in the item's menu itself, not in a submenu
void VN_setPopMenuGhost(__VN_Dialog *dialog, int item, int entry, int ghost);
VN_RGBA VN_getColor(__VN_Dialog *dialog, int item); // for colour sliders
void VN_setColor(__VN_Dialog *dialog, int item, VN_RGBA colour);
void VN_scrollRead(FILE *file, VN_Scroll *item);                // reads the definition of one item
int VN_popupGetSelItem(__VN_Dialog *dialog, int item);          // the chosen entry, from 0
const char *VN_popupGetItemName(__VN_Dialog *dialog, int item); // label of the chosen entry, or null

// Selects the entry with this label. Returns 0 and selects the first entry if there is none
int VN_popupSelectByText(__VN_Dialog *dialog, int item, int menuId, const char *text);

// `menuId` must be the item's menu itself, not a submenu
void VN_popupReplaceItemList(__VN_Dialog *dialog, int item, int menuId, int count, const char *const *labels);
