#pragma once

#include "core/matter/camera.h"

struct __VN_Grafport;

// The camera and the format of a line drawing
struct vn_LineView {
    __VN_Grafport *view; // null without a screen
    VN_Camera camera;    // a copy, for vn_softsetcam
    VN_Vector half;      // the drawing covers -x to x and -y to y; the larger of the two is 1

    vn_LineView(__VN_Grafport *from, const VN_Camera &seenBy);
};
