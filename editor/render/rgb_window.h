#pragma once

struct __VN_Dialog;
struct VN_RenControl;

// The window in which pictures are rendered

int VN_rgbwindow(); // opens it and returns its GL id
// Closes it and shows the main window. dialog: null outside of dialogs
void VN_menuwindow(__VN_Dialog *dialog);
void VN_resetRGBWin(); // clears it and draws a red frame around the picture's area

// Draws the area of the picture or the outline of its sub-region. Colours are 0 to 255.
void vn_drawPictureArea(const VN_RenControl &control, int red, int green, int blue);

void vn_closePicturesWindow(int window); // of a player; redraws the main window with its overlays
void VN_resetBackbuffer();               // redraws the main window: call it, swap buffers, and call it again
