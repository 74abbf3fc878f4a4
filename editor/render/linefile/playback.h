#pragma once

#include <stdint.h>
#include <string>

#include "core/system/vector.h"

struct VN_Picture;

// Line files shown in a window of their own, "showlin"

enum vn_LineWindowPlace : int32_t { VN_LINES_SIZED, VN_LINES_PLACED, VN_LINES_CENTRED };

struct line_options {
    std::string pictures; // shown frames are saved under this name; empty: they aren't
    float background[3] = {1, 1, 1}, line[3] = {0, 0, 0};
    float alpha = -1;                     // of lines in saved pictures; below 0: no alpha
    float fps = 30;                       // of timed playback
    int32_t start = 1, end = 1, step = 1; // both 0: one file without a number
    int32_t width = 1022, x = 0, y = 0;   // of the window
    vn_LineWindowPlace place = VN_LINES_CENTRED;
    bool isSmooth = false;
    bool isLoop = true; // until the user ends it
    bool isTimed =
        true; // plays at its speed, leaving out what it has no time for; else all frames, as fast as it can
    bool hasBorder = false;
    bool hasTitle = false; // on the window, else on the status line
};

// The window, which stays open for the caller to close; -1 refused, and told why
int VN_linShow(const char *name, const line_options &options);

struct VN_Pixel32 {
    uint8_t red, green, blue, alpha;
};

// Reads a part of the current window into the picture's record, corners included. Alpha is 0 where the colour is the
// key's, else the key's alpha. source: as for gl::readsource
void windowStoreInPicture(VN_Picture *picture, const VN_Rect &area, VN_Pixel32 key, bool withAlpha,
                          int source);

// Where timed playback is: it goes on by itself from the place where it was started last
struct vn_PlaybackPlace {
    int count = 1, base = 0;
    int direction = 0; // 1, -1 back, 0 paused

    // The frame, from 0, after so many seconds at so many files a second
    int after(double seconds, double speed) const;
};
