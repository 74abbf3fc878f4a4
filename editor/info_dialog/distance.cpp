// Measures the distance between two points that the user picks.

#include <math.h>
#include <stdio.h>

#include <optional>

#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/matrix.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "draw/colours.h"
#include "draw/planes.h"
#include "draw/view_projection.h"
#include "editor/info_dialog.h"
#include "editor/model/point_edit/picked_point.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// Lets the user pick two points in the views and shows the distance between them in the status
// line. VN_distanceInfo() reads the events and hands a press in a view to pick(), which follows
// the pointer, finds a position by vertex, centre or free point, and redraws the marks and the
// line. Both work on one array of two points: known says how many are settled, and the point under
// the pointer is written at that index. Positions are in the world, so points of different models
// can be compared.
static std::optional<VN_Vector> positionOf(const __VN_GrafNode &node)
{
    if (const __VN_Model *model = vn_modelOf(&node))
        return VN_Vector{model->gmat[3][0], model->gmat[3][1], model->gmat[3][2]};
    const VN_Vector *position = vn_placeOfNode(node.data, node.type);
    return position ? std::optional(*position) : std::nullopt;
}

// Tries the nearest projected centre first and falls back on VN_gLSelect(), which is the only way
// in a schematic view. The position is written only on success.
static bool centreUnder(__VN_Grafport *view, int x, int y, VN_Vector *position)
{
    __VN_GrafNode *node = nullptr;
    float matrix[4][4];
    if (view->camera->viewType != VN_VIEW_SCHEMATIC)
        VN_getNearestCenterProjection(view, &node, matrix, x, y);
    if (!node)
        node = VN_gLSelect(view);
    const std::optional<VN_Vector> centre = node ? positionOf(*node) : std::nullopt;
    if (centre)
        *position = *centre;
    return centre.has_value();
}

// Gets the nearest vertex on the screen, at any distance from the pointer.
static bool vertexUnder(__VN_Grafport *view, int x, int y, VN_Vector *position)
{
    enum { FARTHEST = 2147483645, USUAL = 50 };
    __VN_GrafNode *node = nullptr;
    float matrix[4][4];
    // The hit size is a setting outside this function, so it is widened for this one search and
    // set back before any return.
    VN_setHitSize(FARTHEST);
    const int number = VN_getNearestPointProjection(view, &node, VN_POINTS_OF_SHOWN, /*selectedOnly=*/0,
                                                    /*checkFitting=*/1, matrix, x, y);
    VN_setHitSize(USUAL);
    vn_PickedPoint picked;
    // Without a usable vertex, the centre of a node is taken instead.
    if (!vn_pickedPoint(node, number, &picked))
        return centreUnder(view, x, y, position);
    *position = vn_pickedPosition(picked);
    // The vertex is in the model's own space, and gmat takes it to the world, where the line is
    // drawn and measured.
    VN_vectorMultiplyMatrix(position, picked.model->gmat, position, 1);
    return true;
}

// ---- Drawing

static void drawMark(const VN_Camera &camera, const VN_Vector &position)
{
    // Scales the mark with the distance to the camera, so that it looks about equally large near
    // and far. At a distance of 20 each arm reaches 0.2 to either side. In an orthographic view
    // distance has no effect on size, so fov is used.
    const float size = camera.mode == VN_CAMERA_ORTHOGRAPHIC ? 0.01f * camera.fov
                                                             : 0.01f * length(position - camera.position);
    for (float VN_Vector::*axis : {&VN_Vector::x, &VN_Vector::y, &VN_Vector::z}) {
        VN_Vector from = position, to = position;
        from.*axis -= size;
        to.*axis += size;
        gl::bgnline();
        gl::v3f(&from.x);
        gl::v3f(&to.x);
        gl::endline();
    }
}

// Refreshes the views before drawing, so the former line goes away. A count of 0 therefore just
// removes it, and a count of 1 leaves a single mark.
static void drawLine(const VN_Vector *points, int count)
{
    vn_refreshContents();
    vn_refreshChanged(); // otherwise the next comparison would draw over the line
    vn_refreshNow();
    for (__VN_Grafport *view = nullptr; VN_windowGetNextActive(&view);) {
        if (!vn_showsScene(view))
            continue;
        VN_windowSet(VN_DRAWING_BOTH);
        VN_setGrafport(view);
        {
            // This block ends before VN_unsetGrafport(), so the object is destroyed while the view
            // is still set.
            const vn_KeepPlanes former;
            vn_drawIntoPlanes(VN_select7WM);
            VN_winColour(VN_select4WM);
            for (int i = 0; i < count; ++i)
                drawMark(*view->camera, points[i]);
            gl::bgnline();
            for (int i = 0; i < count; ++i)
                gl::v3f(&points[i].x);
            gl::endline();
        }
        VN_unsetGrafport();
        VN_windowUnset();
    }
}

// ---- The mode

// Follows the pointer until the button is released. known: number of points that were picked before. Returns false if
// nothing is there.
static bool pick(const VN_Event &press, VN_Vector *points, int known)
{
    auto *view = static_cast<__VN_Grafport *>(press.data);
    const bool isFree = press.code == gl::MIDDLEMOUSE;
    bool found = false;
    int x = press.x, y = press.y;
    // The button is read before the pointer, so the position is sampled once more after the
    // release. The first pass uses the coordinates of the press, so even a very short click gives
    // a point.
    for (bool first = true, down = true; down; first = false) {
        const int lastX = x, lastY = y;
        down = vn_buttonHeld();
        if (!first) {
            x = gl::getvaluator(VN_coordx);
            y = gl::getvaluator(VN_coordy);
            if (x == lastX && y == lastY) {
                gl::gsync();
                continue;
            }
        }
        VN_Vector position = view->camera->interest;
        found = isFree           ? VN_screenToWorld(view, x, y, &position) == 0
                : vn_shiftHeld() ? centreUnder(view, x, y, &position)
                                 : vertexUnder(view, x, y, &position);
        // A miss takes the moving point off the screen but keeps the settled one. The last sample
        // decides the result, so releasing over nothing returns false.
        if (!found) {
            drawLine(points, known);
            continue;
        }
        points[known] = position;
        drawLine(points, known + 1);
        char text[80] = "";
        // For the first point the text stays empty, which replaces a distance shown earlier.
        if (known)
            snprintf(text, sizeof text, "The distance is: %f", double(length(points[1] - points[0])));
        VN_displayStatus(text);
    }
    return found;
}

// Returns 0 if there is no event, if the event is not for a view, or on the right button. Returns
// 1 after the second point, after a pick that found nothing, or for a view that can't be used.
int VN_distanceInfo(VN_Event **event)
{
    VN_Vector points[2];
    int known = 0;
    for (;;) {
        const VN_Event *press = *event;
        if (!press)
            return 0;
        if (press->type != VN_EVENT_NONE) {
            const auto *view =
                press->type == VN_EVENT_VIEW ? static_cast<__VN_Grafport *>(press->data) : nullptr;
            if (!view) {
                VN_gotcha = 1; // the module handles this event
                return 0;
            }
            if (press->code == gl::RIGHTMOUSE)
                return 0;
            const bool isSchematic = view->camera->viewType == VN_VIEW_SCHEMATIC;
            if (!(vn_showsScene(view) || isSchematic) || (isSchematic && press->code == gl::MIDDLEMOUSE))
                return 1;
            // The count goes up only if pick() succeeded: the first point makes it 1 and the loop
            // waits for another press, the second makes it 2 and ends the mode.
            if (!pick(*press, points, known) || ++known == 2)
                return 1;
        }
        *event = VN_getEvent();
    }
}
