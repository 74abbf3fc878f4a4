#pragma once

#include <stdint.h>

struct VN_RenControl;

// Shows pictures on the screen while they are rendered. core/editor_calls.h declares more of these functions.

// A picture pixel takes one pixel of the display. A picture that is larger than the display is reduced to fit.
struct vn_ShownPicture {
    int width, height;         // in screen units
    int fineWidth, fineHeight; // in display pixels; a screen unit can have several
    int fullWidth, fullHeight; // of the original picture
    bool isReduced() const { return fineWidth < fullWidth || fineHeight < fullHeight; }
};
vn_ShownPicture vn_shownPicture(int width, int height);
vn_ShownPicture vn_shownPicture(const VN_RenControl &control); // for the part to render

// A part of a picture. vn_showPart draws it in the current window, where the whole picture has its lower left corner at
// x, y. pixels: packed, from the bottom row up
struct vn_PicturePart {
    int left, low, width, height;
};
void vn_showPart(const vn_ShownPicture &picture, int x, int y, const vn_PicturePart &part,
                 const uint32_t *pixels);

void vn_writeAbovePicture(const char *text, int top); // on grey, centred in the window
