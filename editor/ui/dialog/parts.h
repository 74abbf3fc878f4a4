#pragma once

struct __VN_Dialog;
struct VN_Scroll;

// What the drawing of dialogs and the handling of their events ask of each other. Rectangles hold all their corners.

// ---- Drawing, for events and accessors. All draw where the current window and draw mode are ----

void vn_dialogColour(
    int colour); // VN_dialogDark or another of its kind: an index, or in RGB mode the colour behind it
void vn_dialogBox(int colour, int x1, int y1, int x2, int y2); // filled

void vn_scrollTextViewFrameDraw(VN_Scroll *item, int inDialog); // frame, rows and scroll bar
void vn_scrollTextViewRowDraw(VN_Scroll *item, int entry,
                              int inDialog); // one row that is in view, as it is marked now
void VN_scrollPosDraw(VN_Scroll *item, int which,
                      int pressed); // arrows of a text field: 0 both, 1 left, 2 right

// ---- Events and accessors, for drawing ----

void vn_dialogForgetPress();                          // no button waits for its release: dialog mode begins
void vn_dialogDefaultButtonMark(__VN_Dialog *dialog); // the round frame inside the default button
