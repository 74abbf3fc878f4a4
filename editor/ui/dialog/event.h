#pragma once

#include <stdint.h>
#include <vector>

struct __VN_Dialog;
struct __VN_Textnode;
struct VN_Event;
struct VN_Scroll;
struct VN_TextEdit;

// What the files share that handle the events of dialogs, and others with loops of their own. Positions are on the screen.

// ---- While a button is held

bool vn_stillHeld(int button = 0);
bool vn_shiftHeld();
void vn_repeatPause(); // between the steps of what repeats: the left button is the slowest, the right one the fastest
void vn_endPress();    // notes for the log where it ended
extern int32_t vn_dialogMoved; // the last event of a dialog was a drag

// ---- From the event reader

// Returns event; reads a press's x and y from the GL queue
VN_Event *vn_dialogFilterEvent(__VN_Dialog *dialog, VN_Event *event, int device, int value);
int vn_dialogHandleKeyDown(__VN_Dialog *dialog, int device, int value, VN_Event *event); // 1 Return or Escape accepted

// A press and a release on the items of a dialog, at event->x, y. Colour sliders hand theirs to a dialog of their own.
void vn_dialogPress(__VN_Dialog *dialog, VN_Event *event, int device);
void vn_dialogRelease(__VN_Dialog *dialog, VN_Event *event);
void vn_dialogForgetPress(); // no button waits for its release: dialog mode begins

// ---- The presses that last: each returns when the button is released

void vn_dialogDrag(__VN_Dialog *dialog, int x, int y);                           // by its title, from there
void vn_textEditPress(VN_Scroll *item, int button, int x, int y);                // places the cursor or selects
void vn_tuningArrowsTrack(__VN_Dialog *dialog, int item, int button, int y);     // steps the number that they belong to
void vn_dialogPopupItem(__VN_Dialog *dialog, int item, VN_Event *event);         // value becomes the entry, or -1 and code 0

// inDialog 0: a list outside dialogs
int vn_scrollHandleTextView(VN_Scroll *item, int inDialog, int x, int y); // the row, -1 beyond the list
void vn_handleSliderView(VN_Scroll *item, int x, int y, int inDialog);    // its scroll bar
void vn_listTurn(VN_Scroll *item, int rows);                              // by the mouse wheel: the list scrolls
void vn_texViewSet(VN_Scroll *item, __VN_Textnode *entries, int count, int topRow, int redraw, int inDialog);

// ---- Typing

std::vector<int> vn_dialogReadingOrder(const __VN_Dialog *dialog); // its items that can be seen, from 1, as they are read
int vn_textedAcceptChar(int character, const VN_Scroll *item);     // 1: may be typed there
bool vn_dialogReturnConfirms(
    const __VN_Dialog *dialog); // it does so in the last text, and leads on from the others
void vn_dialogForgetTyped();                                       // another event begins
void vn_dialogForgetTyping(const __VN_Dialog *dialog);             // it closes, and its record may be shown again

// Numbers can be typed as sums. The first one works out the active text edit
void vn_dialogCommit(__VN_Dialog *dialog);
void vn_calculateTextEdit(__VN_Dialog *dialog, VN_Scroll *item);
bool vn_textedIsFinite(const VN_TextEdit *edit); // what is typed there; texts are, too
char *vn_textedPerformCalc(const char *text, int fieldType, const char *format); // new text, null: no sum; format may be null

// The operator at position, a pointer into text, and the numbers beside it
int vn_textedExtractI(const char *text, const char *position, int *left, int *right);
int vn_textedExtractF(const char *text, const char *position, float *left, float *right);
int vn_doCalcI(int left, int right, int oper); // '+', '-', '*', '/'; a divisor 0 counts as 1
float vn_doCalcF(float left, float right, int oper);

// ---- Colour sliders, which lie in a dialog of their own

void vn_colSlidersInit(VN_Scroll *item); // makes it, once
void vn_colSlidersHandle(__VN_Dialog *dialog, VN_Event *event, int item, int isPress); // or a release, at event->x, y
int vn_refreshLightArea(__VN_Dialog *subDialog);                                       // a VN_DialogFunc: paints the swatch

// ---- Editors of animated things bring up to date what stands beside the items

void vn_dialogChangeHook(__VN_Dialog *dialog);
