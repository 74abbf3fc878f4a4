#pragma once

#include <stdint.h>
#include <string>

#include "core/system/vector.h"

struct VN_Picture;

// Plays line files in a separate window, "showlin".

// SIZED: the window manager places the window; PLACED: at x and y; CENTRED: in the middle, reduced to fit the screen
enum vn_LineWindowFit : int32_t { VN_LINES_SIZED, VN_LINES_PLACED, VN_LINES_CENTRED };

struct line_options {
    std::string pictures; // name for saving the shown frames as pictures; empty: they aren't saved
    float background[3] = {1, 1, 1}, line[3] = {0, 0, 0};
    float alpha = -1;                     // of lines in saved pictures; below 0: no alpha
    float fps = 30;                       // for timed playback
    int32_t start = 1, end = 1, step = 1; // start and end 0: a single file without a number
    int32_t width = 1022, x = 0, y = 0;   // of the window
    vn_LineWindowFit fit = VN_LINES_CENTRED;
    bool isSmooth = false;
    bool isLoop = true; // until the user ends it
    // Plays at `fps` and skips frames if needed; false: plays all frames as fast as possible
    bool isTimed = true;
    bool hasBorder = false;
    bool hasTitle = false; // in the window's title bar; false: on the status line
};

// Returns the window, which the caller has to close. -1: refused; the user has been told why.
int VN_linShow(const char *name, const line_options &options);

struct VN_Pixel32 {
    uint8_t red, green, blue, alpha;
};

// Copies a part of the current window, corners included, into a new picture. Alpha is 0 where the colour equals that of
// `key`, and key.alpha elsewhere. source: as for gl::readsource
void windowStoreInPicture(VN_Picture *picture, const VN_Rect &area, VN_Pixel32 key, bool withAlpha,
                          int source);

// The position of timed playback, relative to where it was last started
struct vn_PlaybackPosition {
    int count = 1, base = 0;
    int direction = 0; // 1 forward, -1 back, 0 paused

    // Returns the index of the frame after so many seconds. speed: files a second
    int after(double seconds, double speed) const;
};
