#pragma once

#include <vector>

#include "core/dialog/field.h"

struct VN_Event;

// What the files share that handle the events of dialogs. Positions are on the screen.

bool vn_stillHeld(int button = 0);
bool vn_shiftHeld();
void vn_endPress(); // notes for the log where it ended
void vn_repeatPause(); // between the steps of what repeats: the left button is the slowest, the right one the fastest

// A press and a release on the items of a dialog, at event->x, y. Colour sliders hand theirs to a dialog of their own.
void vn_dialogPress(__VN_Dialog *dialog, VN_Event *event, int device);
void vn_dialogRelease(__VN_Dialog *dialog, VN_Event *event);

// The presses that last: each returns when the button is released.
void vn_textEditPress(VN_Scroll *item, int button, int x, int y); // places the cursor or selects
void vn_dialogDrag(__VN_Dialog *dialog, int x, int y);            // by its title, from there
void vn_listTurn(VN_Scroll *item, int rows);                      // by the mouse wheel: the list scrolls
void vn_tuningArrowsTrack(__VN_Dialog *dialog, int item, int button,
                          int y); // steps the number that they belong to

// The user chooses from its menu: value becomes the entry, code the item, or -1 and 0
void vn_dialogPopupItem(__VN_Dialog *dialog, int item, VN_Event *event);

// Its items that can be seen, from 1, as they are read on the screen
std::vector<int> vn_dialogReadingOrder(const __VN_Dialog *dialog);

// The number that was typed into the active text edit is worked out.
void vn_dialogCommit(__VN_Dialog *dialog);

// The text that the user changed and left with the last event, by Return, Tab or a press elsewhere; 0: none. The event itself
// tells only Return. Who acts on what is typed handles this item before that of the event.
int vn_dialogTyped(const __VN_Dialog *dialog);

// VN_dialogGetEvent for a loop that acts on what is typed: it gets such a text first, and with the next call the item that the
// user has turned to
int vn_dialogGetItem(__VN_Dialog *dialog);
void vn_dialogForgetTyped(); // another event begins

// The window manager asked for the end of the program. A dialog gives way, and hands the wish on when it closes: to the one
// below it, at last to the module. Any other event puts an end to it.
extern bool vn_dialogQuits;

// Editors of animated things bring up to date what stands beside the items.
void vn_dialogChangeHook(__VN_Dialog *dialog);
