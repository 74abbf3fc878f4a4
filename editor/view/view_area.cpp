// Computes the part of a view that the scene is drawn in: the frame without title bar and rulers.

#include <algorithm>
#include <cmath>

#include "core/matter/camera.h"
#include "core/model/view.h"
#include "draw/interface_colours.h"
#include "editor/view/view.h"

// A perspective view shows the whole picture with the aspect ratio of the rendered one.
static VN_Irect fittedToPicture(const VN_Irect &frame, float aspect)
{
    const float width = float(frame.xmax - frame.xmin - 2);
    const float height = float(frame.ymax - frame.ymin - VN_titleHeight - 1);
    const float x = float(frame.xmin + frame.xmax) / 2;
    const float y = float(frame.ymin + frame.ymax - VN_titleHeight + 1) / 2;

    if (width < height * aspect) {
        const float half = width / (2 * aspect);
        return {frame.xmin + 1, frame.xmax - 1, int(y - half), int(y + half)};
    }
    const float half = height / 2 * aspect;
    return {int(x - half), int(x + half), frame.ymin + 1, frame.ymax - VN_titleHeight};
}

// Returns where the drawing area begins beside a ruler. A dope sheet always leaves this room, for the names of its
// rows.
static int startBeside(const VN_Ruler *ruler, int viewType, int low, int high)
{
    const bool hasRoom = viewType == VN_VIEW_DOPESHEET || (ruler && ruler->active);
    if (viewType == VN_VIEW_SCHEMATIC || !hasRoom)
        return low + 1;
    return std::min(low + (ruler ? ruler->size : 0), high + 1);
}

void VN_getWindowViewport(__VN_Grafport *view)
{
    const VN_Camera *camera = view->camera;
    const VN_Irect &frame = view->frame;
    if (!camera)
        return;
    if (camera->viewType == VN_VIEW_PERSPECTIVE && camera->aspect > 0) {
        view->viewport = view->viewportCopy = fittedToPicture(frame, camera->aspect);
        return;
    }

    view->viewport = {startBeside(view->vertRuler, camera->viewType, frame.xmin, frame.xmax), frame.xmax - 1,
                      startBeside(view->horizRuler, camera->viewType, frame.ymin, frame.ymax),
                      frame.ymax - VN_titleHeight};
}

// ---- World coordinates at the edges of orthographic views ----

// Callers divide by the limits, so they can't be 0.
static float bounded(float value)
{
    constexpr float least = 0x1p-126f, greatest = 0x1.fffffep126f;
    return std::copysign(std::clamp(std::fabs(value), least, greatest), value);
}

static void limits(float centre, float extent, VN_Vector *ends)
{
    ends->x = bounded(centre - extent / 2);
    ends->y = bounded(centre + extent / 2);
}

// When the camera control turns the view, the interest stays in the middle, but not the position.
static const VN_Vector &centreOf(const VN_Camera &camera)
{
    return camera.viewType <= VN_VIEW_RIGHT ? camera.interest : camera.position;
}

void VN_windowLimitsHoriz(__VN_Grafport *view, VN_Vector *ends)
{
    const VN_Camera &camera = *view->camera;
    const float width = camera.fov * camera.aspect;
    switch (camera.viewType) {
    case VN_VIEW_FRONT:
    case VN_VIEW_TOP:
    case VN_VIEW_FCURVES:
    case VN_VIEW_SCHEMATIC:
    case VN_VIEW_DOPESHEET:
        return limits(centreOf(camera).x, width, ends);
    case VN_VIEW_RIGHT: // z increases to the left
        return limits(centreOf(camera).z, -width, ends);
    }
}

void VN_windowLimitsVert(__VN_Grafport *view, VN_Vector *ends)
{
    const VN_Camera &camera = *view->camera;
    switch (camera.viewType) {
    case VN_VIEW_FRONT:
    case VN_VIEW_RIGHT:
    case VN_VIEW_FCURVES:
    case VN_VIEW_SCHEMATIC:
    case VN_VIEW_DOPESHEET:
        return limits(centreOf(camera).y, camera.fov, ends);
    case VN_VIEW_TOP: // z increases downwards
        return limits(centreOf(camera).z, -camera.fov, ends);
    }
}
