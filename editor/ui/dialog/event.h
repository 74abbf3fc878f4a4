#pragma once

#include <stdint.h>
#include <vector>

struct __VN_Dialog;
struct __VN_Textnode;
struct VN_Event;
struct VN_Scroll;
struct VN_TextEdit;

// Shared by the files that handle the events of dialogs, and by other event loops. Positions are on the screen.

// ---- While a button is held

// Like vn_buttonHeld, but waits for the display's next frame first: for loops that draw
bool vn_stillHeld(int button = 0);
bool vn_shiftHeld();
void vn_waitToRepeat(); // between repeated steps: the left button repeats slowest, the right one fastest
void vn_logRelease();   // logs where the press ended
extern int32_t vn_dialogMoved; // 1: the last event of a dialog was a drag

// ---- Called by the event reader

// Returns `event`. For a press, x and y are read from the GL queue
VN_Event *vn_dialogFilterEvent(__VN_Dialog *dialog, VN_Event *event, int device, int value);
// Handles a typed character, or a key when it is released. 1: the dialog was confirmed, or Escape was pressed
int vn_dialogHandleKeyDown(__VN_Dialog *dialog, int device, int value, VN_Event *event);

// Handle a press and a release on the items of a dialog, at event->x and y. Colour sliders pass them on to their own
// dialog.
void vn_dialogPress(__VN_Dialog *dialog, VN_Event *event, int device);
void vn_dialogRelease(__VN_Dialog *dialog, VN_Event *event);
void vn_dialogForgetPress(); // forgets a button that waits for its release; called when dialog mode begins

// ---- Presses that last until the button is released

void vn_dialogDrag(__VN_Dialog *dialog, int x, int y);                       // by its title, from x and y
void vn_textEditPress(VN_Scroll *item, int button, int x, int y);            // sets the cursor or selects
void vn_tuningArrowsTrack(__VN_Dialog *dialog, int item, int button, int y); // steps the number
// Sets event->value to the chosen entry and event->code to the item, or -1 and 0
void vn_dialogPopupItem(__VN_Dialog *dialog, int item, VN_Event *event);

// With inDialog 0, the list is not in a dialog
int vn_scrollHandleTextView(VN_Scroll *item, int inDialog, int x, int y); // the row; -1: below the list
void vn_handleSliderView(VN_Scroll *item, int x, int y, int inDialog);    // handles a press on the scroll bar
void vn_listScroll(VN_Scroll *item, int rows);                            // scrolls by the mouse wheel
void vn_texViewSet(VN_Scroll *item, __VN_Textnode *entries, int count, int topRow, int redraw = 0,
                   int inDialog = 0);

// ---- Typing

std::vector<int> vn_dialogReadingOrder(const __VN_Dialog *dialog); // visible items, from 1, in reading order
int vn_textedAcceptChar(int character, const VN_Scroll *item);     // 1: the field accepts the character
// Return confirms in the last text, and goes to the next text in all others
bool vn_dialogReturnConfirms(const __VN_Dialog *dialog);
// Returns whether the text was typed into and isn't committed yet, so that its slider doesn't follow
bool vn_isBeingTyped(const VN_Scroll *item);
void vn_dialogForgetTypedItem();                       // call when the next event begins
void vn_dialogForgetTyping(const __VN_Dialog *dialog); // call when the dialog closes: it may be shown again

// Number fields accept sums such as 2+3. vn_dialogCommit calculates the active field
void vn_dialogCommit(__VN_Dialog *dialog);
void vn_calculateTextEdit(__VN_Dialog *dialog, VN_Scroll *item);
bool vn_textedIsFinite(const VN_TextEdit *edit); // whether the typed number is finite; always true for texts

// Returns the result as a new text; null: fields of this type don't calculate. format may be null
char *vn_textedPerformCalc(const char *text, int fieldType, const char *format);

// Return the operator at `position`, which points into `text`, and the numbers on both sides
int vn_textedExtractI(const char *text, const char *position, int *left, int *right);
int vn_textedExtractF(const char *text, const char *position, float *left, float *right);
int vn_doCalcI(int left, int right, int oper); // '+', '-', '*', '/'; a divisor 0 counts as 1
float vn_doCalcF(float left, float right, int oper);

// ---- Colour sliders, which are in a dialog of their own

void vn_colSlidersInit(VN_Scroll *item); // makes this dialog once
void vn_colSlidersHandle(__VN_Dialog *dialog, VN_Event *event, int item, int isPress); // at event->x and y
int vn_refreshLightArea(__VN_Dialog *subDialog);                                       // paints the swatch

// ---- Calls the dialog's change hook, by which editors of animated objects update what they show beside the items

void vn_dialogChangeHook(__VN_Dialog *dialog);
