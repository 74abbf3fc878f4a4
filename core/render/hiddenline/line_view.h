#pragma once

#include "core/matter/camera.h"

struct __VN_Grafport;

// How a drawing looks at the scene
struct vn_LineView {
    __VN_Grafport *view; // null without a screen
    VN_Camera camera;    // a copy, for vn_softsetcam
    VN_Vector half;      // the drawing reaches from -x to x and from -y to y; the longer one is 1

    vn_LineView(__VN_Grafport *from, const VN_Camera &seenBy);
};
