// The camera of the 3D view, which orbits the painted model

#include <cmath>
#include <numbers>

#include "core/database/elemdict.h"
#include "editor/paint/model_view/parts.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/keymode.h"
#include "platform/gl/gl.h"

// Lends the view's own camera to the scene's camera functions by wrapping it in a temporary
// element, whose data pointer leads straight to vn_modelView.camera. Opening and framing fit this
// camera to the painted element. While a button is held, vn_paintCameraManip turns pointer motion
// into orbit, dolly, pan or zoom steps and redraws after each one.
static __VN_Elem cameraElement()
{
    __VN_Elem elem = {};
    elem.data = &vn_modelView.camera;
    return elem;
}

static void fit()
{
    __VN_Elem camera = cameraElement();
    VN_camFit(vn_currentDict(), &camera, vn_paintSession->element, /*chapter=*/0, /*selectedOnly=*/0);
}

// Starts from the direction of the scene's camera.
void vn_initCamera()
{
    VN_Camera &camera = vn_modelView.camera;
    // The reset would lose the view's proportions, so they are carried over it.
    const float aspect = camera.aspect;
    VN_resetCamera(&camera, VN_CAMERA_PERSPECTIVE);
    camera.aspect = aspect;
    // Only position and interest are taken over. Without an active camera the values of the reset
    // stay, and fit() works from those.
    if (const __VN_Elem *active = VN_camGetActive(vn_currentDict())) {
        const VN_Camera *scenes = vn_cameraOf(active);
        camera.position = scenes->position;
        camera.interest = scenes->interest;
    }
    fit();
}

void vn_paintFrameModel()
{
    fit();
    vn_paintElemDraw();
}

static int heldButton()
{
    // If several buttons are down, the left one goes first, then the middle one. Zero means none
    // and ends the loop in followPointer().
    for (const int button : {gl::LEFTMOUSE, gl::MIDDLEMOUSE, gl::RIGHTMOUSE})
        if (gl::getbutton(button))
            return button;
    return 0;
}

// Moves the camera by a motion of the pointer in pixels.
static void move(int button, int x, int y)
{
    // A motion of 50 pixels gives 0.1: an orbit of 36 degrees sideways or 18 degrees upwards. The
    // middle button blocks the sideways part, the right one the upward part.
    constexpr float PI = std::numbers::pi_v<float>, WIDTH = 500;
    const float across = float(x) / WIDTH, up = float(y) / WIDTH;
    __VN_Elem camera = cameraElement();
    VN_ElemDict *dict = vn_currentDict();
    switch (vn_paintSession->heldMode) {
    case VN_KEYMODE_ORBIT:
        return VN_camOrbit(dict, &camera, button == gl::MIDDLEMOUSE ? 0 : 2 * PI * across,
                           button == gl::RIGHTMOUSE ? 0 : PI * up);
    case VN_KEYMODE_DOLLY: {
        // For 50 pixels to the right this gives a distance of 1, 5 or 20, depending on the button.
        const float speed = button == gl::LEFTMOUSE ? 10 : button == gl::MIDDLEMOUSE ? 50 : 200;
        return VN_camDolly(dict, &camera, speed * across);
    }
    case VN_KEYMODE_ZOOM:
        if (button == gl::LEFTMOUSE)
            VN_camPan(dict, &camera, across, up);
        return;
    default:
        return;
    }
}

static void followPointer()
{
    int x = gl::getvaluator(gl::MOUSEX), y = gl::getvaluator(gl::MOUSEY);
    while (const int button = heldButton()) {
        const int nowX = gl::getvaluator(gl::MOUSEX), nowY = gl::getvaluator(gl::MOUSEY);
        // Waits for the screen's refresh, which also keeps the loop from spinning while the
        // pointer rests.
        gl::gsync();
        // Zooming with the middle or right button goes on without motion for as long as the button
        // is held, so it is handled before the test for a resting pointer.
        const bool zooms = vn_paintSession->heldMode == VN_KEYMODE_ZOOM && button != gl::LEFTMOUSE;
        if (zooms) {
            __VN_Elem camera = cameraElement();
            VN_camZoom(vn_currentDict(), &camera, button == gl::MIDDLEMOUSE);
            vn_waitToRepeat();
        } else if (nowX == x && nowY == y) {
            continue;
        } else {
            move(button, nowX - x, nowY - y);
        }
        // Each step counts from the previous one, so a change of button or mode during the drag
        // causes no jump.
        x = nowX;
        y = nowY;
        vn_paintElemDraw();
    }
}

void vn_paintCameraManip()
{
    enum { WITHOUT_TEXTURES = 1, WITHOUT_SHADING }; // values of VN_GraphicProps::optimize
    VN_GraphicProps &look = vn_modelView.look;
    const VN_GraphicProps savedLook = look;
    if (look.optimize == WITHOUT_TEXTURES)
        look.texture.active = 0;
    else if (look.optimize == WITHOUT_SHADING)
        look.material.shade = 0;
    followPointer();
    look.texture = savedLook.texture;
    look.material = savedLook.material;
    // The last picture of the drag lacked textures or shading, so one more is drawn after the
    // settings are back.
    if (look.optimize)
        vn_paintElemDraw();
}
