#pragma once

#include <string>
#include <vector>

#include "editor/ui/dialog/parts.h"

// Sizes that follow the screen: check boxes and radio buttons are 2 x radius + 1 pixels high
struct vn_DialogSizes {
    int boxRadius, dotRadius;
};
vn_DialogSizes vn_dialogSizes();

// While it lives, drawing goes where an item or a dialog is shown, in screen coordinates and in the font of dialogs, whatever was drawn
// before and wherever. An item that belongs to no open dialog is drawn in the current window, as this stands.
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

// in the font that is used now; what is too long loses its end
std::string vn_fittedText(std::string text, int room);
int vn_itemTextColour(const VN_Scroll *item);

// under what is neither on nor off, so that it stays readable
void vn_dialogStipple(int x1, int y1, int x2, int y2);
void vn_dialogTriangle(int x1, int y1, int x2, int y2, int x3, int y3);

// in the planes that are drawn now; the active text edit shows its cursor
void vn_itemDraw(VN_Scroll *item, int active);
void vn_textEditDraw(VN_Scroll *item, int active);
void vn_dialogPopupDraw(const VN_Scroll *item,
                        const std::string &title); // its button, in place of what was chosen last

void vn_dialogMoveBy(__VN_Dialog *dialog, int dx, int dy); // with its items; draws nothing
std::vector<__VN_Dialog *> vn_dialogsShown();        // in the order in which they were opened
