#pragma once

#include <stdint.h>

#include "core/dialog/dialog.h"

struct __VN_Textnode;
struct VN_Event;

// Dialogs on the screen. Their caller drives them:
//
//     __VN_Dialog *dialog = VN_dialogOpen(number);
//     ... set its items (core/dialog/dialog.h)
//     VN_dialogDraw(dialog);
//     while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL)
//         ... do what the item is for
//     VN_dialogClose(dialog);
//
// The editor does all this; it is declared here for effects, which have dialogs, too. Its own mostly need no loop of theirs:
// ui/dialog/run_dialog.h, ui/dialog/record_dialog.h.

using VN_DialogFunc = int (*)(__VN_Dialog *dialog); // __VN_Dialog::changeHook, VN_Scroll::refresh

// What __VN_Dialog::source is: its animated values are shown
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

// ---- Opening, drawing, closing

__VN_Dialog *VN_dialogOpen(int number);             // draws nothing; null: no such dialog
__VN_Dialog *VN_openDialog(int number);             // VN_dialogOpen
void VN_dialogDraw(__VN_Dialog *dialog);            // for the first time
void VN_showDialog(__VN_Dialog *dialog);            // VN_dialogDraw
void VN_dialDraw(__VN_Dialog *dialog, int first);   // 0 redraws; leaves VN_rgbmode alone
void VN_dialogClose(__VN_Dialog *dialog);           // restores the RGB flags, redraws below; the record stays
void VN_dialClose(__VN_Dialog *dialog, int redraw); // without the RGB flags
void vn_dialogCloseId(int number);                  // all open ones of that number; 0 all

void VN_scrollSetVisible(__VN_Dialog *dialog, int item, int visible); // hiding erases, showing doesn't draw

// ---- Events. Each call handles one

int VN_dialogGetEvent(__VN_Dialog *dialog); // the item that the user has turned to; 0 or -1 none
int VN_getDialogEvent(__VN_Dialog *dialog); // VN_dialogGetEvent

// VN_activeDialEvent, valid until the next: the item is its code; type VN_EVENT_DIALOG_NONE: none
VN_Event *VN_dialogHandleEvent(__VN_Dialog *dialog);

// The text that the user changed and left with the last event, by Return, Tab or a press elsewhere; 0: none. The event itself
// tells only Return. Who acts on what is typed handles this item before that of the event, or asks by vn_dialogGetItem: it gives
// such a text first, and with the next call the item that the user has turned to
int vn_dialogTyped(const __VN_Dialog *dialog);
int vn_dialogGetItem(__VN_Dialog *dialog);

// The dialog has just answered the number of a text edit: 1 for the Return key, 0 for a click that only put the cursor there
int vn_isEntered();

// The last answer of a dialog came from Escape, or from the window's close button. Where there is only an "OK", it is
// answered, and whoever takes something over then looks here first
extern bool vn_dialogEscaped;

// The window manager asked for the end of the program. A dialog gives way, and hands the wish on when it closes: to the one
// below it, at last to the module. Any other event puts an end to it.
extern bool vn_dialogQuits;

// The whole loop by a table: each item's handler gets `data` of its row. 0 not opened; steps may be null
struct VN_DialogEventStruct {
    int32_t item;                                           // below 512
    void (*handler)(int16_t *done, VN_Event *, void *data); // null ends the table
    void *data;
};
using VN_DialogStepFunc = void (*)(__VN_Dialog *dialog, void *data);
int VN_manageDialog(int number, VN_DialogEventStruct *rows, VN_DialogStepFunc beforeDraw,
                    VN_DialogStepFunc afterDraw, VN_DialogStepFunc beforeClose, VN_DialogStepFunc afterClose,
                    void *data);

// A question with a text to change. "Ok" 0, "Default" 1, "Cancel" 2; -1 not shown, no answer; else answer is a new text
int dialogRequest4(const char *line1, const char *line2, const char *text, char **answer);

// ---- All that are open

extern int32_t VN_dialogsOpen;  // how many
extern int32_t VN_dialogActive; // keys go to dialogs
void VN_dialogStart();          // from now on
void VN_dialogEnd();            // no more

void VN_dialogClosedTmp();           // hides them
void VN_dialogOpenTmp();             // shows them again
void VN_dialogRefresh();             // redraws them
void VN_dialogRefreshDrawOver();     // redraws the views over pictures, which lie under them
void VN_dialogUpdateFcv();           // they show the current frame's values
void vn_dialogsSetCursor(int shape); // in their windows

__VN_Dialog *vn_fndDialogActive(int window); // the one that is shown in this GL window, or null
int vn_dialIsOpenWinId(int window);          // 1 there is one

// ---- Lists. Entries count from 0 and are borrowed: set none before freeing them

void VN_setTexview(__VN_Dialog *dialog, int item, int count, __VN_Textnode *entries);
void VN_setTexView(__VN_Dialog *dialog, int item, int count, __VN_Textnode *entries, int topRow);
void VN_setTexViewList(__VN_Dialog *dialog, int item,
                       __VN_Textnode *entries); // as many as before; always redraws

int VN_getTexviewSel(__VN_Dialog *dialog, int item);                 // first selected entry, -1 none
void VN_getTexviewType(__VN_Dialog *dialog, int item, int *kind);    // its kind, 0 none
void VN_getTexviewEntry(__VN_Dialog *dialog, int item, char **text); // new copy of its text, or null
int VN_setTexviewSel(__VN_Dialog *dialog, int item, int entry, int value, int redraw); // 0 no such entry
int VN_getTexviewNumSel(__VN_Dialog *dialog, int item);
void VN_getTexviewMultSel(__VN_Dialog *dialog, int item, int *count, int **entries); // new array

int VN_textviewGetTopItem(__VN_Dialog *dialog, int item);
void VN_textviewSetTopItem(__VN_Dialog *dialog, int item, int row);
int VN_getTexviewNbVisRows(__VN_Dialog *dialog, int item);

// ---- Items by their records, also outside dialogs

int VN_texViewItemIsVisible(VN_Scroll *item, int entry);
void VN_scrollTextViewDraw(VN_Scroll *item, int inDialog, int front);

using VN_ItemDrawFunc = void (*)(VN_Scroll *item, int pressed);
VN_ItemDrawFunc VN_scrollGetDrawFuncPtr(VN_ScrollType type); // null for kinds without a pressed look

// Sliders of a colour that tell nobody yet; null: they paint its swatch
void VN_SetColSliderRefresh(VN_Scroll *item, VN_DialogFunc refresh);

// The user drags a slider, until release. Effects hear of each step (VN_cusHandleDragEvents)
void VN_handleHsliderBut(__VN_Dialog *dialog, int item);
void VN_handleVsliderBut(__VN_Dialog *dialog, int item);
