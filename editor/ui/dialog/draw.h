#pragma once

#include <string>
#include <vector>

struct __VN_Dialog;
struct VN_Scroll;

// Drawing dialogs and what lies in them. Rectangles hold all their corners.

// While it lives, drawing goes where an item or a dialog is shown, in screen coordinates and in the font of dialogs, whatever
// was drawn before and wherever. An item that belongs to no open dialog is drawn in the current window, as this stands.
class vn_DialogDrawing
{
  public:
    explicit vn_DialogDrawing(const VN_Scroll *item);
    explicit vn_DialogDrawing(const __VN_Dialog *dialog);
    vn_DialogDrawing(const vn_DialogDrawing &) = delete;
    ~vn_DialogDrawing();

  private:
    const __VN_Dialog *outer;
    bool isElsewhere = false; // the window was changed
    int window, rgbmode, place = 0, planes = 0, face = 0;
};

// ---- Shapes, with a vn_DialogDrawing

// VN_dialogDark or another of its kind: an index, or in RGB mode the colour behind it
void vn_dialogColour(int colour);
void vn_dialogBox(int colour, int x1, int y1, int x2, int y2); // filled
void vn_dialogTriangle(int x1, int y1, int x2, int y2, int x3, int y3);
void vn_dialogStipple(int x1, int y1, int x2, int y2); // under what is neither on nor off, so that it stays readable
std::string vn_fittedText(std::string text, int room); // in the font that is used now; what is too long loses its end

// ---- Items, where they are shown

int vn_itemTextColour(const VN_Scroll *item);
void vn_itemDraw(VN_Scroll *item, int active); // the active text edit shows its cursor
void vn_textEditDraw(VN_Scroll *item, int active);
void VN_scrollPosDraw(VN_Scroll *item, int which, int pressed); // arrows of a text field: 0 both, 1 left, 2 right
void vn_scrollTextViewFrameDraw(VN_Scroll *item, int inDialog); // frame, rows and scroll bar of a list
void vn_scrollTextViewRowDraw(VN_Scroll *item, int entry, int inDialog); // one row that is in view, as it is marked now
void vn_dialogPopupDraw(const VN_Scroll *item, const std::string &title); // its button, in place of what was chosen last

// Sizes that follow the screen: check boxes and radio buttons are 2 x radius + 1 pixels high
struct vn_DialogSizes {
    int boxRadius, dotRadius;
};
vn_DialogSizes vn_dialogSizes();

// ---- Dialogs

std::vector<__VN_Dialog *> vn_dialogsShown();              // in the order in which they were opened
__VN_Dialog *vn_dialogAt(int x, int y);                    // the one that is seen there, or null
void vn_dialogMoveBy(__VN_Dialog *dialog, int dx, int dy); // with its items; draws nothing
void vn_dialogDefaultButtonMark(__VN_Dialog *dialog);      // the round frame inside the default button
