#pragma once

#include <array>
#include <string>
#include <vector>

struct __VN_Dialog;
struct VN_Scroll;

// Drawing dialogs and their items. Rectangles include all their corners.

// Draws the items of open dialogs that show something else than when they were drawn. The program calls this before it
// waits for the user, while the user holds a button, and for each frame of a playback
void vn_dialogsShowChanges();

// While it lives, drawing goes to the window of an item or dialog, in screen coordinates and with the font of dialogs,
// whatever was being drawn before. If the item belongs to no open dialog, the current window and its state are used.
// Items of the dialog that have changed are drawn first, so that they don't cover what is drawn now.
class vn_DialogDrawing
{
  public:
    explicit vn_DialogDrawing(const VN_Scroll *item);
    explicit vn_DialogDrawing(const __VN_Dialog *dialog);
    vn_DialogDrawing(const vn_DialogDrawing &) = delete;
    ~vn_DialogDrawing();

  private:
    const __VN_Dialog *formerDialog;
    bool isElsewhere = false; // another window was made current
    int window, rgbmode, drawnWindow = 0, planes = 0, face = 0;
};

// ---- Shapes; they need a vn_DialogDrawing

// Sets VN_dialogDark or another colour of dialogs: by index, or in RGB mode by its red, green and blue
void vn_dialogColour(int colour);
void vn_dialogFill(int colour, int x1, int y1, int x2, int y2); // filled
void vn_dialogTriangle(int x1, int y1, int x2, int y2, int x3, int y3);
void vn_dialogStipple(int x1, int y1, int x2, int y2); // for items neither on nor off; text stays readable
std::string vn_fittedText(std::string text, int room); // cuts the end off if needed; uses the present font

// ---- Items; these find the right window themselves

__VN_Dialog *vn_dialogOfItem(const VN_Scroll *item); // the open dialog that contains it, or null
int vn_itemTextColour(const VN_Scroll *item);
void vn_itemDraw(VN_Scroll *item, bool active); // active: a text edit shows its cursor
void vn_textEditDraw(VN_Scroll *item, bool active);
void vn_scrollTextViewFrameDraw(VN_Scroll *item, int inDialog); // frame, rows and scroll bar of a list
void vn_scrollTextViewRowDraw(VN_Scroll *item, int entry, bool inDialog);    // a visible row with its marks
enum VN_DrawnArrows : int { VN_ARROWS_BOTH, VN_ARROW_LEFT, VN_ARROW_RIGHT }; // for VN_scrollPosDraw()
std::string vn_dialogPopupLabel(const VN_Scroll *item);                      // the last choice
void vn_dialogPopupDraw(const VN_Scroll *item, const std::string &title); // with title, not the last choice
void vn_dialogRedraw(const __VN_Dialog *dialog, VN_Scroll *item);         // only if the dialog is open

// All that the user sees of an item, except for the rows of a list: the functions that change them also draw them
struct vn_ItemLooks {
    std::string text;
    std::array<double, 9> numbers;
    bool operator==(const vn_ItemLooks &) const = default;
};
vn_ItemLooks vn_itemLooks(const __VN_Dialog *dialog, int item, bool isActive);

// Sizes that depend on the screen. Check boxes and radio buttons are 2 * radius + 1 pixels high
struct vn_DialogSizes {
    int boxRadius, dotRadius;
};
vn_DialogSizes vn_dialogSizes();

// ---- Dialogs

std::vector<__VN_Dialog *> vn_dialogsShown();              // in the order of opening
__VN_Dialog *vn_dialogAt(int x, int y);                    // the topmost dialog there, or null
void vn_dialogMoveBy(__VN_Dialog *dialog, int dx, int dy); // also moves the items; draws nothing
void vn_dialogDefaultButtonMark(__VN_Dialog *dialog);      // draws a round frame inside the default button
