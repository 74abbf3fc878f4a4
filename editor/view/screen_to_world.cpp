/*
 * Finds the world point under a pixel at the depth of a point the caller already has.
 * VN_screenToWorld inverts the matrix from viewMatrix, turns the pixel into a ray from the near to
 * the far plane, and cuts it with the plane through the given point that faces the camera. The
 * point is thus both input and output: it must be set before the call, and keeps its value if 1 is
 * returned for failure.
 */
#include <algorithm>
#include <cmath>

#include "core/matter/camera.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "draw/view_projection.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// Converts pixels to points of the scene.

// Returns the matrix from the world to view coordinates from -1 to 1.
static void viewMatrix(__VN_Grafport *view, double matrix[4][4])
{
    const int window = gl::winget();
    if (view->glWindow > 0)
        gl::winset(view->glWindow);
    // The matrix is pushed in the old mode and popped after that mode is back, so that both act on
    // the same stack.
    const int mode = gl::getmmode();
    float single[4][4];
    gl::pushmatrix();
    // In this mode a single matrix holds the whole transformation, so one read gets all of it.
    gl::mmode(gl::MSINGLE);
    gl::loadmatrix(VN_identite);
    VN_setProjectionMatrix(view);
    gl::getmatrix(single);
    gl::mmode(mode);
    gl::popmatrix();
    gl::winset(window);
    std::copy_n(&single[0][0], 16, &matrix[0][0]);
}

// Returns the nearest multiple of the step. Halfway between two, it is the lower one.
static float snapped(float value, float step)
{
    // Also true for NaN. Without a usable step the value stays as it is.
    if (!(step > 0))
        return value;
    // With a step of 0.5, 1.3 leaves 0.3 and goes up to 1.5, while 1.25 leaves exactly half a step
    // and goes down to 1.
    const float rest = VN_myfmod(value, step);
    return value - (rest > 0.5f * step ? rest - step : rest);
}

static bool isFinite(const VN_Vector &point)
{
    return std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z);
}

int VN_screenToWorld(__VN_Grafport *view, int x, int y, VN_Vector *point, float, int)
{
    double toScreen[4][4], toWorld[4][4];
    viewMatrix(view, toScreen);
    if (!VN_matrixInverseDouble(toScreen, toWorld)) {
        VN_statusDisplayMessage("Cannot compute World Coordinates.\n", VN_SEVERITY_WARNING);
        return 1;
    }

    const VN_Irect &area = view->viewport;
    // From pixels to -1 to 1: in an area from 0 to 400, x 100 becomes -0.5.
    const double across = 2.0 * (x - area.xmin) / (area.xmax - area.xmin) - 1,
                 up = 2.0 * (y - area.ymin) / (area.ymax - area.ymin) - 1;
    // The same pixel on the near plane, -1, and on the far plane, 1.
    const double onPlanes[2][4] = {{across, up, -1, 1}, {across, up, 1, 1}};
    double ends[2][4];
    VN_hvectorMultiplyMatrixDouble(onPlanes, toWorld, ends, /*count=*/2);
    VN_Vector line[2];
    // The results are homogeneous; dividing by the fourth coordinate undoes the perspective.
    for (int i = 0; i < 2; ++i)
        line[i] = {float(ends[i][0] / ends[i][3]), float(ends[i][1] / ends[i][3]),
                   float(ends[i][2] / ends[i][3])};

    const VN_Camera &camera = *view->camera;
    const VN_Line ray = {line[0], line[1] - line[0]};
    const VN_Plane plane = {*point, camera.interest - camera.position};
    VN_Vector crossing = VN_linePlaneIntersection(&ray, &plane);
    // Not finite if, for example, the ray runs parallel to the plane.
    if (!isFinite(crossing)) {
        const bool tooFar = std::max({line[1].x, line[1].y, line[1].z}) > 1e32f;
        VN_statusDisplayMessage(tooFar ? "No world coordinates here: is the far plane too far?"
                                       : "Cannot compute World Coordinates\n",
                                VN_SEVERITY_WARNING);
        return 1;
    }

    // Snapping is done for each axis on its own, and not in perspective views.
    if (camera.mode == VN_CAMERA_ORTHOGRAPHIC && view->grid) {
        const VN_GridDef &grid = *view->grid;
        float *const axes[] = {&crossing.x, &crossing.y, &crossing.z};
        for (int axis = 0; axis < 3; ++axis)
            if (grid.snap[axis])
                *axes[axis] = snapped(*axes[axis], grid.snapStep[axis]);
    }
    *point = crossing;
    return 0;
}
