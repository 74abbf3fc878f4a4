#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "core/matter/camera.h"
#include "core/model/graflist/gprops.h"
#include "core/system/matrix.h"
#include "draw/gl_layer.h"
#include "draw/grid_plane.h"
#include "draw/scene_parts.h"
#include "platform/gl/gl.h"

// The scene's grid, and the three axes in the corner of the picture.

namespace
{
struct Range {
    float start, end;
};
} // namespace

// Whether the user has turned a front, top or right view so that it no longer looks along its axis.
static bool isTurned(const VN_Camera &camera, int axis)
{
    constexpr float rounding = 0.01f; // tolerance for the rounding of moved cameras
    return camera.viewType >= VN_VIEW_FRONT && camera.viewType <= VN_VIEW_RIGHT &&
           std::fabs((&camera.position.x)[axis] - (&camera.interest.x)[axis]) > rounding;
}

// The visible range of an axis, which starts at a line of the grid. Perspective views get twenty steps to each side;
// turned views get more than their size
static Range visibleRange(const VN_Camera &camera, int axis, float size, float step)
{
    if (camera.mode == VN_CAMERA_PERSPECTIVE)
        return {-20 * step, 20 * step};
    if (isTurned(camera, axis)) {
        const float reach = (std::trunc(camera.fov * camera.aspect / 2 + 0.5f) + 1) * step;
        return {-reach, reach};
    }
    const float middle = (&camera.position.x)[axis];
    const float low = middle - size / 2;
    return {std::floor(low / step) * step, low + size};
}

// The number of grid lines in a range; 0 if there would be so many that the grid would look like a grey surface
static int linesIn(const Range &range, float step)
{
    static constexpr float MOST = 100;
    const float cells = (range.end - range.start) / step;
    return cells < MOST ? int(cells + 0.001f) + 1 : 0;
}

void vn_drawSceneGrid(const VN_GraphicProps &props)
{
    const VN_Camera *camera = props.camera;
    const float uStep = props.gridStepU, vStep = props.gridStepV;
    if (!camera || !(uStep > 0) || !(vStep > 0) || !std::isfinite(uStep + vStep))
        return;

    const VN_GridPlane plane = vn_gridPlane(*camera);
    const Range u = visibleRange(*camera, plane.u, camera->fov * camera->aspect, uStep),
                v = visibleRange(*camera, plane.v, camera->fov, vStep);
    static constexpr float black[4] = {0, 0, 0, 1};
    VN_glLighting(0);
    VN_glColor4fv(black);
    VN_glLineStipple(/*unused=*/1, 0x8888, /*on=*/1);
    for (int i = 0; i < linesIn(u, uStep); ++i)
        plane.line(u.start + float(i) * uStep, v.start, u.start + float(i) * uStep, v.end);
    for (int i = 0; i < linesIn(v, vStep); ++i)
        plane.line(u.start, v.start + float(i) * vStep, u.end, v.start + float(i) * vStep);
    VN_glLineStipple(/*unused=*/1, 0x8888, /*on=*/0);
    plane.line(/*u1=*/0, v.start, /*u2=*/0, v.end);
    plane.line(u.start, /*v1=*/0, u.end, /*v2=*/0);
    VN_glLighting(1);
}

void vn_drawSceneAxes(const VN_GraphicProps &props)
{
    if (!props.camera)
        return;

    static const bool oneColour = getenv("VN_SHADE_MONO_AXES") != nullptr;
    static const struct {
        VN_Vector tip;
        const char *name;
        float colour[4];
    } axes[] = {
        {{1, 0, 0}, "X", {1, 0, 0, 1}}, {{0, 1, 0}, "Y", {0, 1, 0, 1}}, {{0, 0, 1}, "Z", {0, 0, 1, 1}}};
    static constexpr float black[4] = {0, 0, 0, 1};

    // The axes are turned as the scene is, in a small square viewport
    float matrix[4][4], view[4][4], before[4][4];
    VN_camMat(props.camera, matrix);
    std::fill_n(matrix[3], 3, 0.0f);
    VN_matrixOrthoNormalInverse(matrix, view);
    const int depth = VN_glGetZbuffers(), mode = gl::getmmode();
    VN_glGetCurrentMatrix(before);
    VN_zbuffers(0);
    VN_glLighting(0);
    VN_pushViewport();
    gl::viewport(0, 80, 0, 80);
    gl::mmode(gl::MSINGLE); // keeps the scene's projection
    gl::pushmatrix();
    gl::ortho(-1.5f, 1.5f, -1.5f, 1.5f, -2, 2);
    gl::multmatrix(view);
    for (const auto &[tip, name, colour] : axes) {
        static constexpr VN_Vector origin = {0, 0, 0};
        VN_glColor4fv(oneColour ? black : colour);
        gl::bgnline();
        gl::v3f(&origin.x);
        gl::v3f(&tip.x);
        gl::endline();
        gl::cmov(tip.x, tip.y, tip.z);
        gl::charstr(name);
    }
    gl::popmatrix();
    gl::mmode(mode);
    gl::loadmatrix(before);
    VN_popViewport();
    VN_glLighting(1);
    VN_zbuffers(depth);
}
