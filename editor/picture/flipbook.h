#pragma once

#include <string>

#include "core/picture/picture_fields.h"

// Plays a sequence of pictures from memory in a separate window. The play box, the frame slider and the fields beside
// them control it. Keys 1 to 9 zoom; Escape, or all three mouse buttons at once, ends it.
struct vn_Flipbook {
    std::string name; // of the sequence
    int first = 1, last = 1, step = 1;
    float rate = 30; // pictures a second; a slow display skips some
    int zoomX = 1, zoomY = 1;
    vn_FrameFiles files = VN_FRAME_WHOLE;
};

bool vn_playFlipbook(const vn_Flipbook &book); // if false, it can't be played, and the user is told why
