#pragma once

#include <stdint.h>

struct VN_Irect;
struct VN_RenControl;
struct vn_Message;
struct vn_Question;

// Shows pictures on the screen while they are rendered.

// For vn_User (core/system/user.h): the pictures of the built-in renderer, and of the external ray tracer
void vn_openPicture(int width, int height, const char *title);
void vn_showPicture(const VN_Irect &part, const uint32_t *pixels);
void vn_closePicture(bool waits);

// Texts over the picture
void vn_tellOverPicture(const vn_Message &message);
int vn_askDuringRender(const vn_Question &question); // in the status area if the picture isn't shown

void vn_waitForClick(); // lets the user look at a finished picture

// The window for pictures of VN_ren, in the middle of the screen
void VN_openRenderWindow(VN_RenControl *control);        // for a sequence. Sets `fborgx` and `fborgy`
void VN_closeRenderWindow(const VN_RenControl *control); // if VN_openRenderWindow has opened one

// A picture pixel takes one pixel of the display. A picture that is larger than the display is reduced to fit.
struct vn_ShownPicture {
    int width, height;         // in screen units
    int fineWidth, fineHeight; // in display pixels; a screen unit can have several
    int fullWidth, fullHeight; // of the original picture
    bool isReduced() const { return fineWidth < fullWidth || fineHeight < fullHeight; }
};
vn_ShownPicture vn_sizeOnDisplay(int width, int height);
vn_ShownPicture vn_sizeOnDisplay(const VN_RenControl &control); // for the part to render

// A part of a picture. vn_drawPicturePart draws it in the current window, where the whole picture has its lower left
// corner at x, y. pixels: packed, from the bottom row up
struct vn_PicturePart {
    int left, low, width, height;
};
void vn_drawPicturePart(const vn_ShownPicture &picture, int x, int y, const vn_PicturePart &part,
                        const uint32_t *pixels);

void vn_writeAbovePicture(const char *text, int top); // on grey, centred in the window
void vn_tellIfReduced(const vn_ShownPicture &picture); // once the program's window is back

// The pictures of the external ray tracer
void vn_openTracedPicture(int width, int height, const char *title);
bool vn_isTracedPictureOpen();
void vn_showTracedPart(const vn_PicturePart &part, const uint32_t *pixels);
void vn_closeTracedPicture(bool waits);
