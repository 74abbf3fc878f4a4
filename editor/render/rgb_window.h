#pragma once

struct VN_RenControl;

// The window in which pictures are rendered. VN_menuwindow closes it

int VN_rgbwindow();    // opens it; its GL id
void VN_resetRGBWin(); // clears it, with a red frame where the picture comes

// The place of a control's picture, or the outline of its sub-region; colours 0 to 255
void vn_drawPictureFrame(const VN_RenControl &control, int red, int green, int blue);

void vn_closePicturesWindow(int window); // of a player; redraws the main window with its overlays
void VN_resetBackbuffer();               // redraws the main window: call, swap, call again
