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

// What of a view's camera decides how its lines lie
struct vn_PlayCamera {
    VN_Vector position, interest;
    float roll, fov, near, far, zoom, pan[2];
};

// in a view
struct VN_FastPlay {
    int32_t on; // the option
    int32_t count, first, last;
    vn_fastPlayFrame *frames; // owned, null until the first recording
    uint32_t changes;         // private: of the scene, when it was looked at last
    vn_PlayCamera camera;     // private: where it was looked at from
};
