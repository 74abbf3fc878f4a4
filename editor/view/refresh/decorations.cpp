// Draws the grid, field guide, orientation axes and rulers of views. They have planes of their own, so that they can be
// drawn without the scene.

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "core/matter/camera.h"
#include "core/model/graflist/colour.h"
#include "core/model/view.h"
#include "core/system/hardware.h"
#include "core/system/tokens.h"
#include "core/system/vector_operators.h"
#include "draw/colours.h"
#include "draw/graphic_start.h"
#include "draw/grid_plane.h"
#include "draw/interface_colours.h"
#include "draw/planes.h"
#include "draw/view_projection.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/view/refresh.h"
#include "editor/view/rulers.h"
#include "editor/view/view.h"

namespace
{
constexpr float cellsBesideOrigin = 20;
constexpr double toTenthsOfDegrees = 572.9577951; // from radians

// Draws lines in the grid's colour and planes until the end of the block
class GridLines
{
  public:
    GridLines() : mask(gl::getwritemask())
    {
        gl::writemask(VN_gridWM);
        gl::color(VN_gridDark);
    }
    ~GridLines() { gl::writemask(mask); }
    GridLines(const GridLines &) = delete;

  private:
    int mask;
};
} // namespace

static bool isShown(const __VN_Grafport *view)
{
    return view->active && view->visible && view->grid && view->displayType == VN_DISPLAY_WIRE;
}

// ---- Grid ----

namespace
{
struct Steps {
    float start, end, step;

    // Lines closer than four pixels would fill the view with grey, and far away steps are lost to rounding.
    bool canBeSeen(int pixels) const
    {
        return step > 0 && (end - start) / step < float(pixels / 4) && end + step != end;
    }
    int count() const { return int((end - start) / step) + 1; }
    float operator[](int i) const { return start + float(i) * step; }
};
} // namespace

static Steps inView(float middle, float size, float step)
{
    const float low = middle - size / 2;
    return {step > 0 ? std::floor(low / step) * step : low, low + size, step};
}

static Steps aroundOrigin(float cells, float step)
{
    return {-cells * step, cells * step, step};
}

void vn_drawGrid(__VN_Grafport *view)
{
    VN_Camera &camera = *view->camera;
    if (!isShown(view) || !view->grid->showGrid || camera.viewType == VN_VIEW_SCHEMATIC ||
        camera.viewType == VN_VIEW_SPREADSHEET)
        return;

    VN_GridPlane plane = vn_gridPlane(camera);
    const float uStep = view->grid->spacing[plane.u], vStep = view->grid->spacing[plane.v];
    Steps u = aroundOrigin(cellsBesideOrigin, uStep), v = aroundOrigin(cellsBesideOrigin, vStep);
    if (camera.viewType != VN_VIEW_PERSPECTIVE) {
        // The camera control turns the view around this depth. At another depth, the grid would leave the view.
        const bool alongAxis = camera.viewType <= VN_VIEW_RIGHT;
        VN_Vector seen = camera.interest;
        VN_getVisiblePlane(&camera, &seen);
        plane.height = (&seen.x)[plane.across];

        // A view turned by the camera control shows more of one axis than its width or height.
        const float width = camera.fov * camera.aspect, cells = std::trunc(width / 2 + 0.5f) + 1;
        const bool turned = alongAxis && view->ctrlCam && view->ctrlCam->angle != 0;
        const bool isTop = camera.viewType == VN_VIEW_TOP;
        u = turned && !isTop ? aroundOrigin(cells, uStep)
                             : inView((&camera.position.x)[plane.u], width, uStep);
        v = turned && isTop ? aroundOrigin(cells, vStep)
                            : inView((&camera.position.x)[plane.v], camera.fov, vStep);
    }

    const GridLines lines;
    const VN_Irect &area = view->viewport;
    if (u.canBeSeen(area.xmax - area.xmin) && v.canBeSeen(area.ymax - area.ymin)) {
        gl::setlinestyle(VN_STYLE_DOTTED);
        for (int i = 0; i < u.count(); ++i)
            plane.line(u[i], v.start, u[i], v.end);
        for (int i = 0; i < v.count(); ++i)
            plane.line(u.start, v[i], u.end, v[i]);
        gl::setlinestyle(VN_STYLE_SOLID);
    }
    plane.line(/*u1=*/0, v.start, /*u2=*/0, v.end);
    plane.line(u.start, /*v1=*/0, u.end, /*v2=*/0);
}

// ---- Field guide ----

// Returns the margin of the area that televisions surely show, for titles or for action. variable: environment variable
// with the area's width in percent
static float safeInset(const char *variable, float usual)
{
    const char *text = getenv(variable);
    const float percent = text ? vn_textToFloat(text) : usual;
    return (100 - (percent >= 1 && percent <= 100 ? percent : usual)) / 200;
}

void vn_drawField(__VN_Grafport *view)
{
    const VN_Camera *camera = view->camera;
    if (camera->mode == VN_CAMERA_ORTHOGRAPHIC || camera->viewType != VN_VIEW_PERSPECTIVE ||
        view->displayType != VN_DISPLAY_WIRE || !view->grid || !view->grid->showField)
        return;

    const GridLines lines;
    const VN_Irect &area = view->viewport;
    const float width = float(area.xmax - area.xmin + 1), height = float(area.ymax - area.ymin + 1);
    gl::pushmatrix();
    gl::ortho2(float(area.xmin) - 0.5f, float(area.xmax) + 0.5f, float(area.ymin) - 0.5f,
               float(area.ymax) + 0.5f);
    for (const float inset : {0.015f, safeInset("VN_SAFETITLE", 80), safeInset("VN_SAFEACTION", 90)})
        gl::sboxi(int(float(area.xmin) + inset * width), int(float(area.ymin) + inset * height),
                  int(float(area.xmax) - inset * width), int(float(area.ymax) - inset * height));
    gl::popmatrix();
}

// ---- Axes ----

static void drawArrow(int axis, const char *name)
{
    float tip[3] = {}, barbs[4][3];
    tip[axis] = 1;
    gl::cmov(tip[0], tip[1], tip[2]);
    gl::charstr(name);

    for (int i = 0; i < 4; ++i) {
        std::fill_n(barbs[i], 3, 0.0f);
        barbs[i][axis] = 0.8f;
        barbs[i][(axis + 1 + i / 2) % 3] = i % 2 ? -0.1f : 0.1f;
    }
    static constexpr float origin[3] = {};
    gl::bgnline();
    for (const float *point :
         std::initializer_list<const float *>{origin, tip, barbs[0], tip, barbs[1], barbs[2], tip, barbs[3]})
        gl::v3f(point);
    gl::endline();
}

void vn_drawAxis(__VN_Grafport *view)
{
    const VN_Camera *camera = view->camera;
    const VN_Irect &area = view->viewport;
    if (!isShown(view) || !view->grid->showAxis || camera->viewType == VN_VIEW_FCURVES ||
        camera->viewType == VN_VIEW_SCHEMATIC || camera->viewType == VN_VIEW_SPREADSHEET ||
        area.ymax - area.ymin <= 60)
        return;

    const GridLines lines;
    const int font = gl::getfont(); // that of whatever was drawn last
    gl::font(VN_appf);
    gl::setlinestyle(VN_STYLE_SOLID);
    gl::pushviewport();
    gl::pushmatrix();

    // Draw the world's axes in the lower left corner, as the view's camera sees them.
    gl::viewport(area.xmin - 10, area.xmin + 90, area.ymin - 10, area.ymin + 90);
    VN_Vector from = camera->position - camera->interest;
    VN_vectorNormalize(&from);
    gl::perspective(/*fovy=*/450, /*aspect=*/1, 0.01f, 10);
    gl::lookat(5 * from.x, 5 * from.y, 5 * from.z, /*ax=*/0, /*ay=*/0, /*az=*/0,
               int(camera->rotation.z * toTenthsOfDegrees));
    drawArrow(/*axis=*/0, "X");
    drawArrow(/*axis=*/1, "Y");
    drawArrow(/*axis=*/2, "Z");

    gl::popmatrix();
    gl::popviewport();
    gl::font(font);
}

// ---- Rulers ----

void vn_drawViewRulers(__VN_Grafport *view)
{
    const VN_Camera *camera = view->camera;
    const bool isDopeSheet = camera->viewType == VN_VIEW_DOPESHEET;
    if (camera->mode != VN_CAMERA_ORTHOGRAPHIC || camera->viewType == VN_VIEW_SCHEMATIC ||
        (!isDopeSheet && !(view->grid && view->grid->showRulers)))
        return;

    // Rulers are outside the view's drawing area, so they are drawn in screen coordinates.
    const int mask = gl::getwritemask();
    gl::pushviewport();
    gl::viewport(0, VN_xmaxscreen, 0, VN_ymaxscreen);
    gl::pushmatrix();
    gl::ortho2(-0.5f, float(VN_xmaxscreen) + 0.5f, -0.5f, float(VN_ymaxscreen) + 0.5f);
    gl::writemask(VN_wholeSystemWM);
    for (VN_Ruler *ruler : {view->horizRuler, view->vertRuler})
        if (ruler)
            VN_rulerDraw(ruler);
    gl::popmatrix();
    gl::popviewport();
    gl::writemask(mask);
}

// ---- All of them ----

void vn_clearDecorations()
{
    const vn_KeepPlanes former;
    vn_drawIntoPlanes(VN_gridWM);
    VN_winColour(VN_windowViewport);
    gl::clear();
}

void vn_refreshDecorations(__VN_Grafport *view)
{
    vn_clearDecorations();
    vn_drawGrid(view);
    vn_drawField(view);
    vn_drawViewRulers(view);
    vn_drawAxis(view);
}

static void redrawDecorations(__VN_Grafport *view, bool bothBuffers)
{
    if (view->displayType != VN_DISPLAY_WIRE)
        return vn_drawViewRulers(view); // all else is drawn with the scene

    VN_windowSet(bothBuffers ? VN_DRAWING_BOTH : VN_DRAWING_BACK);
    VN_setGrafport(view);
    vn_refreshDecorations(view);
    VN_unsetGrafport();
    VN_windowUnset();
}

void VN_drawGrid(__VN_Grafport *only, int bothBuffers)
{
    const InMainWindow current;
    if (only)
        redrawDecorations(only, bothBuffers);
    else
        for (__VN_Grafport *view = nullptr; VN_windowGetNextActive(&view);)
            redrawDecorations(view, bothBuffers);
}
