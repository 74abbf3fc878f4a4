#pragma once

#include <stdint.h>

struct VN_RenControl;

// The pictures that renders show while they are made, beside what core/editor_calls.h declares

// A picture takes one pixel of the display for each of its own. What is larger than the display is shown smaller, whole.
struct vn_ShownPicture {
    int width, height;         // on the screen
    int fineWidth, fineHeight; // in pixels of the display, of which the screen's may cover several
    int fullWidth, fullHeight; // of the picture
    bool isReduced() const { return fineWidth < fullWidth || fineHeight < fullHeight; }
};
vn_ShownPicture vn_shownPicture(int width, int height);
vn_ShownPicture vn_shownPicture(const VN_RenControl &control); // of the part that is rendered

// Pixels of a part, whose lower left corner lies at x, y of the window: packed, from the bottom row up
struct vn_PicturePart {
    int left, low, width, height;
};
void vn_showPart(const vn_ShownPicture &picture, int x, int y, const vn_PicturePart &part,
                 const uint32_t *pixels);

void vn_writeAbovePicture(const char *text, int top); // on grey, in the middle of the window
