#include <algorithm>
#include <cmath>

#include "core/database/elemdict.h"
#include "core/matter/camera.h"
#include "core/model/graflist/gprops.h"
#include "core/system/hardware.h"
#include "core/system/matrix.h"
#include "draw/gl_layer.h"
#include "draw/scene_draw.h"
#include "draw/scene_parts.h"
#include "platform/gl/gl.h"

// The projection of a scene's camera, and the passes in which a smoothed or a stereo picture is drawn.

namespace
{
struct Window {
    float left, right, bottom, top;

    void move(float dx, float dy)
    {
        left += dx;
        right += dx;
        bottom += dy;
        top += dy;
    }
};
} // namespace

// The part of the near plane that a camera sees; without perspective it has the same size at any distance
static Window windowOf(const VN_Camera &camera, bool orthographic)
{
    float height = camera.fov, width = height * camera.aspect, x = 0, y = 0;
    if (!orthographic && camera.projPlaneActive) {
        const float scale =
            camera.nearPlane / (camera.projPlaneDistance != 0 ? camera.projPlaneDistance : 1.0f);
        width = camera.projPlaneWidth * scale;
        height = camera.projPlaneHeight * scale;
        x = camera.projPlaneOffset[0] * scale;
        y = camera.projPlaneOffset[1] * scale;
    } else if (!orthographic && camera.pictureFit) {
        return {camera.window[0], camera.window[1], camera.window[2], camera.window[3]};
    } else if (!orthographic) {
        height = 2 * camera.nearPlane * std::tan(camera.fov / 2);
        width = height * camera.aspect;
    }
    return {x - width / 2, x + width / 2, y - height / 2, y + height / 2};
}

void vn_drawCameraVolume(VN_Camera *camera)
{
    const bool orthographic = camera->mode == VN_CAMERA_ORTHOGRAPHIC;
    const float nearPlane = camera->nearPlane, farPlane = camera->farPlane;
    if (!(farPlane - nearPlane > 1e-4f) || (!orthographic && !(nearPlane > 0)))
        return;

    const Window w = windowOf(*camera, orthographic);
    const float growth = orthographic ? 1 : farPlane / nearPlane;
    const VN_Vector corners[4] = {
        {w.left, w.bottom, 0}, {w.right, w.bottom, 0}, {w.right, w.top, 0}, {w.left, w.top, 0}};

    float matrix[4][4];
    VN_camMat(camera, matrix);
    gl::pushmatrix();
    gl::multmatrix(matrix);
    for (int i = 0; i < 4; ++i) {
        const VN_Vector &a = corners[i], &b = corners[(i + 1) % 4];
        gl::move(a.x, a.y, -nearPlane);
        gl::draw(b.x, b.y, -nearPlane);
        gl::draw(b.x * growth, b.y * growth, -farPlane);
        gl::draw(a.x * growth, a.y * growth, -farPlane);
    }
    gl::popmatrix();
}

// Values of VN_GraphicProps::stereo
enum StereoHalf : int { WHOLE_SCREEN, UPPER_HALF, LOWER_HALF };

// In stereo each eye has its half of the screen. The gap between the halves gives the display time to change over.
static float eyeShift(const VN_GraphicProps &props)
{
    constexpr int GAP = 40;
    const int half = (VN_ymaxscreen + 1 - GAP) / 2;
    if (props.stereo == UPPER_HALF)
        gl::viewport(0, VN_xmaxscreen, VN_ymaxscreen + 1 - half, VN_ymaxscreen);
    else if (props.stereo == LOWER_HALF)
        gl::viewport(0, VN_xmaxscreen, 0, half - 1);
    else
        return 0;
    return props.stereo == UPPER_HALF ? props.eyeSeparation / 2 : -props.eyeSeparation / 2;
}

static void project(VN_Camera *camera, VN_GraphicProps *props, bool orthographic, float dx, float dy)
{
    props->camera = camera;
    const float shift = eyeShift(*props);

    Window window = windowOf(*camera, orthographic);
    int16_t left, right, bottom, top;
    gl::getviewport(&left, &right, &bottom, &top);
    window.move(-dx * (window.right - window.left) / float(std::max(right - left, 1)),
                -dy * (window.top - window.bottom) / float(std::max(top - bottom, 1)));

    const float frustum[6] = {window.left, window.right,      window.bottom,
                              window.top,  camera->nearPlane, camera->farPlane};
    std::copy_n(frustum, 6, camera->frustum);
    (orthographic ? gl::ortho : gl::window)(frustum[0], frustum[1], frustum[2], frustum[3], frustum[4],
                                            frustum[5]);

    float matrix[4][4], view[4][4];
    VN_camMat(camera, matrix);
    VN_matrixOrthoNormalInverse(matrix, view);
    view[3][0] += shift;
    gl::loadmatrix(view);
}

void vn_cameraProject(VN_Camera *camera, VN_GraphicProps *props, float dx, float dy)
{
    const bool orthographic = camera->mode == VN_CAMERA_ORTHOGRAPHIC;
    vn_fitSymbols(*camera);
    project(camera, props, orthographic, orthographic ? 0 : dx, orthographic ? 0 : dy);
}

void VN_camPerspective(VN_Camera *camera, VN_GraphicProps *props)
{
    project(camera, props, /*orthographic=*/false, /*dx=*/0, /*dy=*/0);
}

int VN_sceneDrawAntialias(VN_ElemDict *dict, VN_Camera *camera, VN_GraphicProps *props)
{
    return VN_sceneDrawAntialias(dict, camera, props, /*onlyModels=*/nullptr);
}

// Each pass moves the scene by another part of a pixel. The n offsets lie on a lattice of n columns and n rows, with
// one offset in each column and each row. From column to column the row grows by `step`, which is chosen so that the
// offsets cover the pixel evenly.
int VN_sceneDrawAntialias(VN_ElemDict *dict, VN_Camera *camera, VN_GraphicProps *props,
                          const vn_ModelNodes *onlyModels)
{
    static const struct {
        int passes, step;
    } levels[] = {{1, 1}, {2, 1}, {3, 2}, {4, 3}, {8, 5}, {15, 8}, {24, 13}, {66, 41}};

    const __VN_Elem *active = camera ? nullptr : VN_camGetActive(dict);
    if (active)
        camera = vn_cameraOf(active);
    if (!camera)
        return VN_DRAW_NO_CAMERA;

    const auto [passes, step] = levels[props->antialias ? std::clamp(props->anti_lev, 0, 7) : 0];
    const bool stereo = props->stereo != 0;
    int answer = 0;
    for (int i = 0; i < passes; ++i) {
        if (i > 0)
            VN_glClear(props);
        const float dx = (float(i) + 0.5f) / float(passes) - 0.5f,
                    dy = (float(i * step % passes) + 0.5f) / float(passes) - 0.5f;
        VN_pushViewport();
        for (int eye = stereo ? UPPER_HALF : WHOLE_SCREEN;
             eye <= (stereo ? LOWER_HALF : WHOLE_SCREEN) && answer != VN_DRAW_STOPPED; ++eye) {
            props->stereo = eye;
            vn_cameraProject(camera, props, dx, dy);
            answer = VN_sceneDraw(dict, /*setCamera=*/0, props, onlyModels);
        }
        VN_popViewport();
        if (answer == VN_DRAW_STOPPED)
            return answer;
        if (passes > 1)
            (i == 0 ? VN_glAccumLoad : VN_glAccum)(/*value=*/1, passes);
    }
    if (passes > 1)
        VN_glAccumReturn(/*value=*/1, passes);
    return answer;
}
