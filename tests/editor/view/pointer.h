#pragma once

#include <vector>

#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/view.h"
#include "core/system/thread.h"
#include "editor/ui/event.h"
#include "platform/gl/gl_test.h"

VN_Camera vn_pointerCamera();

// Simulates a user with a mouse in a view of the current scene. Only the nodes `under` and `alsoUnder` are drawn below
// the pointer, so picking finds them.
struct Pointer {
    static inline __VN_GrafNode *under = nullptr, *alsoUnder = nullptr;
    static inline std::vector<__VN_GrafNode *> sequence; // if set: the node for each value of the event

    VN_Camera camera = vn_pointerCamera();
    __VN_Grafport view = {};
    VN_Event event = {};

    Pointer()
    {
        unsetenv("DISPLAY");
        gl::resetAll();
        *VN_activeEvent = {}; // forgets presses of earlier tests
        gl::prefposition(0, 19, 0, 19);
        gl::winopen("pointer");
        gl::setvaluator(gl::MOUSEX, 10, 0, 19);
        gl::setvaluator(gl::MOUSEY, 10, 0, 19);
        view.camera = &camera;
        view.grafList = VN_procData->grafIndex;
        view.viewport = {0, 19, 0, 19};
        event.type = VN_EVENT_VIEW;
        event.code = gl::LEFTMOUSE;
        event.data = &view;
    }

    ~Pointer()
    {
        under = alsoUnder = nullptr;
        sequence.clear();
        gl::resetAll();
    }
};

// Returns the camera of a view that shows what is drawn below the pointer.
inline VN_Camera vn_pointerCamera()
{
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_FRONT;
    camera.position = {0, 0, 10};
    camera.nearPlane = 1;
    camera.farPlane = 100;
    camera.fov = 20;
    camera.aspectScale = 1;
    return camera;
}

// Replaces the drawing of the scene, in which all objects are at the origin. These tests are about what commands do
// with the clicked node.
[[gnu::used, gnu::visibility("default")]] inline void vn_drawGrafnode(__VN_Grafport *, __VN_GrafNode *node,
                                                                      __VN_GrafNode *, int)
{
    if (node == Pointer::alsoUnder ||
        node == (Pointer::sequence.empty() ? Pointer::under
                                           : Pointer::sequence.at(size_t(VN_activeEvent->value))))
        gl::rectf(-1000, -1000, 1000, 1000);
}
