#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct vn_fastPlayFrame {
    int32_t dirty; // = 1
    int32_t nbCoords;
    int16_t *points;  // owned, x, y pairs for v2s
    int32_t lastLine; // lines less one
    int16_t *lines;   // owned, segments of each line
};

// The part of a view's camera on which the places of lines depend
struct vn_PlayCamera {
    VN_Vector position, interest;
    float roll, fov, near, far, zoom, pan[2];
};

// Recorded frames of a view
struct VN_FastPlay {
    int32_t on; // the option
    int32_t count, first, last;
    vn_fastPlayFrame *frames; // owned, null until the first recording
    uint32_t edits;           // private: vn_nbEdits() at the last check
    vn_PlayCamera camera;     // private: the view's camera at the last check
};
