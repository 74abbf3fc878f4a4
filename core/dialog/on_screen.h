#pragma once

#include <stdint.h>

#include "core/dialog/dialog.h"

struct __VN_GrafNode;
struct __VN_Grafport;
struct __VN_Textnode;
struct VN_Event;
struct VN_GrafList;

// Dialogs on the screen. The caller drives them:
//
//     __VN_Dialog *dialog = VN_dialogOpen(number);
//     ... set its items (core/dialog/dialog.h)
//     VN_dialogDraw(dialog);
//     while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL)
//         ... do what the item is for
//     VN_dialogClose(dialog);
//
// The editor implements these functions; they are declared here because effects have dialogs, too. Most dialogs of the
// editor need no loop of their own, see ui/dialog/run_dialog.h and ui/dialog/record_dialog.h.

using VN_DialogFunc = int (*)(__VN_Dialog *dialog); // type of __VN_Dialog::changeHook and VN_Scroll::refresh

// Type of the object in __VN_Dialog::source, whose animated values the dialog shows
enum VN_DialogSource : int32_t {
    VN_SOURCE_NONE,
    VN_SOURCE_MODEL = 2,
    VN_SOURCE_CAMERA = 4,
    VN_SOURCE_LIGHT = 6,
    VN_SOURCE_SETTINGS = 13, // render settings
    VN_SOURCE_MATERIAL,
    VN_SOURCE_TEXTURE2D,
    VN_SOURCE_TEXTURE3D,
    VN_SOURCE_SUN = 20 // a light, too
};

// ---- Opening, drawing, closing

__VN_Dialog *VN_dialogOpen(int number);             // doesn't draw yet; null: no such dialog
__VN_Dialog *VN_openDialog(int number);             // the same as VN_dialogOpen
void VN_dialogDraw(__VN_Dialog *dialog);            // the first drawing, which opens the window
void VN_showDialog(__VN_Dialog *dialog);            // the same as VN_dialogDraw
void VN_dialDraw(__VN_Dialog *dialog, int first);   // first 0: redraws; doesn't change VN_rgbmode
void VN_dialogClose(__VN_Dialog *dialog);           // restores RGB flags and screen; keeps the record
void VN_dialClose(__VN_Dialog *dialog, int redraw); // doesn't restore the RGB flags
void vn_dialogCloseId(int number);                  // closes all open dialogs of this number; 0: all dialogs

// Hiding erases the item, but showing doesn't draw it
void VN_scrollSetVisible(__VN_Dialog *dialog, int item, int visible);

// ---- Events. Each call handles one event

int VN_dialogGetEvent(__VN_Dialog *dialog); // the item that the user has chosen; 0 or -1: none
int VN_getDialogEvent(__VN_Dialog *dialog); // the same as VN_dialogGetEvent

// Returns VN_activeDialEvent, which is valid until the next call. Its code is the item; type VN_EVENT_DIALOG_NONE: no
// item
VN_Event *VN_dialogHandleEvent(__VN_Dialog *dialog);

// vn_dialogTypedItem returns the text edit that the user changed and left with the last event, by Return, Tab or a
// click elsewhere; 0: none. The event itself reports only Return. A caller that acts on typed text handles this item
// before the item of the event. Or it calls vn_dialogGetItem, which returns the text edit first, and the item of the
// event with the next call
int vn_dialogTypedItem(const __VN_Dialog *dialog);
int vn_dialogGetItem(__VN_Dialog *dialog);

// After an event of a text edit: true if the user pressed Return, false if a click only put the cursor there
bool vn_isEndedByReturn();

// The last item was chosen by Escape or by the window's close button. In a dialog that has only "OK", these choose
// "OK", so a caller that then applies changes checks this flag first
extern bool vn_dialogEscaped;

// The window manager asked the program to quit. The dialog cancels, and passes the request on when it closes: to the
// dialog below it, and at last to the module. Any other event clears the flag.
extern bool vn_dialogQuits;

// Runs the whole loop of a dialog from a table: each item's handler gets `data` of its row. Returns 0 if the dialog
// can't be opened. The step functions may be null
struct VN_DialogEventStruct {
    int32_t item;                                           // less than 512
    void (*handler)(int16_t *done, VN_Event *, void *data); // null marks the end of the table
    void *data;
};
using VN_DialogStepFunc = void (*)(__VN_Dialog *dialog, void *data);
int VN_manageDialog(int number, VN_DialogEventStruct *rows, VN_DialogStepFunc beforeDraw,
                    VN_DialogStepFunc afterDraw, VN_DialogStepFunc beforeClose, VN_DialogStepFunc afterClose,
                    void *data);

// Asks the user to edit a text. Returns 0 "Ok", 1 "Default", 2 "Cancel", with a new copy of the text in *answer; -1:
// the dialog couldn't be shown, and *answer doesn't change
int dialogRequest4(const char *line1, const char *line2, const char *text, char **answer);

// ---- All open dialogs

extern int32_t VN_dialogsOpen;  // number of open dialogs
extern int32_t VN_dialogActive; // 1: keys go to dialogs
void VN_dialogStart();          // sends keys to dialogs from now on
void VN_dialogEnd();            // stops that if no dialog is open any more

void VN_dialogClosedTmp();           // hides all dialogs
void VN_dialogOpenTmp();             // shows the hidden dialogs again
void VN_dialogRefresh();             // redraws all dialogs
void VN_dialogRefreshDrawOver();     // redraws the views below that show pictures
void VN_dialogUpdateFcv();           // shows the animated values of the current frame
void vn_dialogsSetCursor(int shape); // sets the mouse cursor of all dialogs

__VN_Dialog *vn_fndDialogActive(int window); // the top dialog in this GL window, or null
int vn_dialIsOpenWinId(int window);          // 1: this GL window shows a dialog

// ---- Lists. Entries count from 0. The dialog borrows the entries: set null before you free them

// Set the entries of a list, and scroll to the first one, or to topRow
void VN_setTexview(__VN_Dialog *dialog, int item, int count, __VN_Textnode *entries);
void VN_setTexView(__VN_Dialog *dialog, int item, int count, __VN_Textnode *entries, int topRow);
// The number of entries must not change; always redraws
void VN_setTexViewList(__VN_Dialog *dialog, int item, __VN_Textnode *entries);

int VN_getTexviewSel(__VN_Dialog *dialog, int item);                 // first selected entry, -1: none
void VN_getTexviewType(__VN_Dialog *dialog, int item, int *kind);    // kind of the first selected, 0: none
void VN_getTexviewEntry(__VN_Dialog *dialog, int item, char **text); // copy of the first selected, or null
// Selects an entry, or deselects it with value 0. Returns 0 if there is no such entry
int VN_setTexviewSel(__VN_Dialog *dialog, int item, int entry, int value, int redraw);
int VN_getTexviewNumSel(__VN_Dialog *dialog, int item);
// Numbers of all selected entries, in a new array
void VN_getTexviewMultSel(__VN_Dialog *dialog, int item, int *count, int **entries);

int VN_textviewGetTopItem(__VN_Dialog *dialog, int item);
void VN_textviewSetTopItem(__VN_Dialog *dialog, int item, int row);
int VN_getTexviewNbVisRows(__VN_Dialog *dialog, int item);

// ---- Functions on single items, which need no dialog

void VN_scrollDraw(VN_Scroll *item);                            // draws an item of any type
void VN_scrollTextEditDraw(VN_Scroll *item, int active);        // active 1: with cursor and selection
void VN_scrollPosDraw(VN_Scroll *item, int which, int pressed); // arrows of a text: 0 both, 1 left, 2 right
// Moves the bar to the number in `text`
void VN_sliderSet(__VN_Dialog *dialog, int item, const char *text, int redraw);
int VN_texViewItemIsVisible(VN_Scroll *item, int entry);
void VN_scrollTextViewDraw(VN_Scroll *item, int inDialog, int front);

using VN_ItemDrawFunc = void (*)(VN_Scroll *item, int pressed);
VN_ItemDrawFunc VN_scrollGetDrawFuncPtr(VN_ScrollType type); // null: the type looks the same when pressed

// Sets the callback of colour sliders that have none yet. Null: one that updates their colour swatch
void VN_SetColSliderRefresh(VN_Scroll *item, VN_DialogFunc refresh);

// Follow the mouse on a slider until its button is released. Effects are called for each step (VN_cusHandleDragEvents)
void VN_handleHsliderBut(__VN_Dialog *dialog, int item);
void VN_handleVsliderBut(__VN_Dialog *dialog, int item);

// ---- The views, while the user picks objects in them

// Waits for a click on an object in a view. abortButtons: bits of the buttons that end this. Null: the user has ended
// it, and *event may hold the next event
__VN_GrafNode *VN_pickGrafNode(VN_Event **event, int abortButtons);
void VN_flashObject(__VN_GrafNode *node, int unused); // takes up to a second

// Marks views to be drawn again; null: all active ones, whatever they show. flags: VN_REFRESH_ bits (core/model/view.h);
// without VN_REFRESH_ALL only selected nodes are drawn
void VN_refreshSystem(__VN_Grafport *view, VN_GrafList *list, int flags);

// Shows what the mouse buttons do. The texts aren't copied: pass literals only
void VN_statusDisplayMouse(const char *left, const char *middle, const char *right);
int VN_mouseInterrupt(); // 1: a mouse or tablet button or Escape was pressed; drops waiting input

enum VN_CursorShape : int32_t { VN_CURSOR_NORMAL, VN_CURSOR_BUSY = 5 };
void VN_cursorChange(int shape);
void VN_stopActivity(); // the normal cursor again, after VN_showActivity (core/system/progress.h)
