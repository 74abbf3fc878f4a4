#pragma once

struct VN_Irect;
struct VN_RenControl;

// The full-screen window in which renders show their pictures.

// A picture takes one pixel of the display for each of its own. What is larger than the display is shown smaller, whole.
struct vn_ShownPicture {
    int width, height;         // on the screen
    int fineWidth, fineHeight; // in pixels of the display, of which the screen's may cover several
    int fullWidth, fullHeight; // of the picture
    bool isReduced() const { return fineWidth < fullWidth || fineHeight < fullHeight; }
};
vn_ShownPicture vn_shownPicture(int width, int height);
vn_ShownPicture vn_shownPicture(const VN_RenControl &control); // of the part that is rendered
void vn_tellIfReduced(const VN_RenControl &control); // on the status line, once the program's window is back

// Pixels of a part of the picture, whose lower left corner lies at x, y of the window: packed, from the bottom row up
struct vn_PicturePart {
    int left, low, width, height;
};

// ---- For a sequence

// Places the picture in the middle of the screen and opens the window, when the control's picture is to be seen
void VN_openRenderWindow(VN_RenControl *control);
void VN_closeRenderWindow(const VN_RenControl *control); // when the former opened it
void VN_resetRenderWinOpen();                            // forgets that

// screen rectangle of the picture, maxima one past the last pixel; sets `fborgx`, `fborgy`
void vn_getRndBox(VN_Irect *box);
void vn_drawRndBox(const VN_Irect *box); // its outline
