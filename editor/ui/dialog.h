#pragma once

#include <stdint.h>

#include "core/dialog/dialog.h"

struct __VN_Dialog;
struct __VN_Textnode;
struct VN_Event;
struct VN_Scroll;

// whose animated values a dialog shows, as its `source`
enum VN_DialogSource : int32_t {
    VN_SOURCE_NONE,
    VN_SOURCE_MODEL = 2,
    VN_SOURCE_CAMERA = 4,
    VN_SOURCE_LIGHT = 6,
    VN_SOURCE_SETTINGS = 13, // of the render
    VN_SOURCE_MATERIAL,
    VN_SOURCE_TEXTURE2D,
    VN_SOURCE_TEXTURE3D,
    VN_SOURCE_SUN = 20 // a light
};

struct VN_DialogEventStruct {
    int32_t item;                                       // below 512
    void (*handler)(int16_t *done, VN_Event *, void *); // null ends the table
    void *data;                                         // writes a table of it
};
extern int32_t VN_dialogsOpen;
extern int32_t VN_dialogActive; // keys go to dialogs; VN_dialogStart, VN_dialogEnd
extern int32_t vn_dialogMoved;  // the last dialog event was a drag

using VN_DialogFunc = int (*)(__VN_Dialog *dialog); // changeHook, refresh of items
using VN_DialogStepFunc = void (*)(__VN_Dialog *dialog, void *data);
using VN_ItemDrawFunc = void (*)(VN_Scroll *item, int pressed);
__VN_Dialog *VN_dialogOpen(int number);  // null not defined; draws nothing
__VN_Dialog *VN_openDialog(int number);  // another name of VN_dialogOpen
void VN_dialogDraw(__VN_Dialog *dialog); // first drawing
void VN_showDialog(__VN_Dialog *dialog); // another name of VN_dialogDraw
void VN_dialDraw(__VN_Dialog *dialog, int first);   // 0 redraws; leaves VN_rgbmode alone
void vn_dialogsSetCursor(int shape);                // in the windows of all that are shown
void VN_dialogClose(__VN_Dialog *dialog);           // restores the RGB flags, redraws below; the record stays
void VN_dialClose(__VN_Dialog *dialog, int redraw); // without the RGB flags
void vn_dialogCloseId(int number);                  // all open ones of that number; 0 all
void VN_dialogClosedTmp();                          // hides all open dialogs
void VN_dialogOpenTmp();                            // shows them again
void VN_dialogRefresh();                            // redraws the open dialogs
void VN_dialogRefreshDrawOver();                    // the draw-over views under them
void VN_dialogStart();                              // dialog mode on: keys go to dialogs
void VN_dialogEnd();                                // dialog mode off
int vn_dialIsOpenWinId(int window);                 // 1 an open dialog uses that GL window
__VN_Dialog *vn_fndDialogActive(int window);        // that dialog, or null

// handles one event; item in code, type DIALOG_NONE: skip; VN_activeDialEvent itself, valid until
// the next
VN_Event *VN_dialogHandleEvent(__VN_Dialog *dialog);
int VN_dialogGetEvent(__VN_Dialog *dialog); // handles one event; item, 0 or -1 none: call in a loop
int VN_getDialogEvent(__VN_Dialog *dialog); // another name of VN_dialogGetEvent

// returns event; reads a press's x and y from the GL queue
VN_Event *vn_dialogFilterEvent(__VN_Dialog *dialog, VN_Event *event, int device, int value);

// 1 Return or Escape accepted
int vn_dialogHandleKeyDown(__VN_Dialog *dialog, int device, int value, VN_Event *event);

// 0 not opened; steps may be null
int VN_manageDialog(int number, VN_DialogEventStruct *rows, VN_DialogStepFunc beforeDraw,
                    VN_DialogStepFunc afterDraw, VN_DialogStepFunc beforeClose, VN_DialogStepFunc afterClose,
                    void *data);
void VN_dialogUpdateFcv(); // open dialogs show the current frame's values

// With a text to change. "Ok" 0, "Default" 1, "Cancel" 2; -1 not shown, no answer; else answer is a new text
int dialogRequest4(const char *line1, const char *line2, const char *text, char **answer);

// hiding erases, showing does not draw
void VN_scrollSetVisible(__VN_Dialog *dialog, int item, int visible);

// borrowed: set 0 entries before freeing them
void VN_setTexview(__VN_Dialog *dialog, int item, int count, __VN_Textnode *entries);

// borrowed entries, topRow first; it never means the selected one
void VN_setTexView(__VN_Dialog *dialog, int item, int count, __VN_Textnode *entries, int topRow);

// same count, other entries; always redraws, no flag
void VN_setTexViewList(__VN_Dialog *dialog, int item, __VN_Textnode *entries);
int VN_getTexviewSel(__VN_Dialog *dialog, int item); // first selected entry from 0, -1 none

// entry from 0; 0 no such entry
int VN_setTexviewSel(__VN_Dialog *dialog, int item, int entry, int value, int redraw);
int VN_getTexviewNumSel(__VN_Dialog *dialog, int item);
void VN_getTexviewMultSel(__VN_Dialog *dialog, int item, int *count, int **entries); // new array, from 0
void VN_getTexviewType(__VN_Dialog *dialog, int item, int *kind); // of the first selected entry, 0 none

// new copy of the first selected one, or null
void VN_getTexviewEntry(__VN_Dialog *dialog, int item, char **text);
int VN_textviewGetTopItem(__VN_Dialog *dialog, int item);
void VN_textviewSetTopItem(__VN_Dialog *dialog, int item, int row);
int VN_getTexviewNbVisRows(__VN_Dialog *dialog, int item);
int VN_texViewItemIsVisible(VN_Scroll *item, int entry); // takes the item itself

// of its sliders that have none yet; null: the default one
void VN_SetColSliderRefresh(VN_Scroll *item, VN_DialogFunc refresh);
VN_ItemDrawFunc VN_scrollGetDrawFuncPtr(VN_ScrollType type); // null for kinds without a pressed look
void VN_scrollTextViewDraw(VN_Scroll *item, int inDialog, int front);
void vn_texViewSet(VN_Scroll *item, __VN_Textnode *entries, int count, int topRow, int redraw, int inDialog);

// scroll bar until release; inDialog 0 for a list outside dialogs
void vn_handleSliderView(VN_Scroll *item, int x, int y, int inDialog);

// a click on the list; row, -1 beyond it; inDialog 1: inside a dialog
int vn_scrollHandleTextView(VN_Scroll *item, int inDialog, int x, int y);
void vn_calculateTextEdit(__VN_Dialog *dialog, VN_Scroll *item); // by pointer, not by value

// new text, null when not calculated; format may be null
char *vn_textedPerformCalc(const char *text, int fieldType, const char *format);

// the operator at position, a pointer INTO text
int vn_textedExtractI(const char *text, const char *position, int *left, int *right);
int vn_textedExtractF(const char *text, const char *position, float *left, float *right);
int vn_doCalcI(int left, int right, int oper); // '+', '-', '*', '/'; a divisor 0 counts as 1
float vn_doCalcF(float left, float right, int oper);

// until release; gives VN_cusHandleDragEvents item - 1
void VN_handleHsliderBut(__VN_Dialog *dialog, int item);
void VN_handleVsliderBut(__VN_Dialog *dialog, int item);
void vn_colSlidersInit(VN_Scroll *item); // makes the sub-dialog, once
void vn_colSlidersHandle(__VN_Dialog *dialog, VN_Event *event, int item, int isPress); // or a release, at event->x, y

int vn_refreshLightArea(__VN_Dialog *subDialog);                // a VN_DialogFunc: paints the swatch

// The last answer of a dialog came from Escape, or from the window's close button. Where there is only an "OK", it is
// answered, and whoever takes something over then looks here first
extern bool vn_dialogEscaped;

// The dialog has just answered the number of a text edit: 1 for the Return key, 0 for a click that only put the cursor there
int vn_isEntered();
