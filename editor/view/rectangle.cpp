// Lets the user drag a rectangle in a view, to select what is in it or to zoom.

#include <algorithm>
#include <tuple>

#include "core/matter/camera.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/status.h"
#include "draw/graphic_start.h"
#include "draw/interface_colours.h"
#include "draw/over_picture.h"
#include "editor/ui/event.h"
#include "editor/view/display_modes.h"
#include "editor/view/draw_over.h"
#include "editor/view/fastplay.h"
#include "editor/view/framing.h"
#include "editor/view/gadgets.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

namespace
{
// A position in screen pixels; the comparison lets the drag loop skip redrawing while the pointer
// rests.
struct Point {
    int x, y;
    bool operator==(const Point &) const = default;
};

// Sends drawing to the overlay planes of the view's window, in screen coordinates, until the end of the block
class AboveView
{
  public:
    explicit AboveView(__VN_Grafport *shown) : view(shown), window(gl::winget())
    {
        // Has to come first, since the origin, modes and matrices below belong to the current
        // window. The previous window was already noted by the initializer.
        gl::winset(view->glWindow != -1 ? view->glWindow : VN_sysid);
        int left, bottom;
        gl::getorigin(&left, &bottom);
        mode = gl::getmmode();
        gl::mmode(gl::MSINGLE);
        planes = gl::getdrawmode();
        setDepthCue(false);
        gl::pushviewport();
        gl::pushmatrix();
        gl::drawmode(gl::PUPDRAW);
        // The half pixels put whole coordinates at pixel centres. The viewport covers the entire
        // screen, shifted by the window's origin: in a window that starts at x = 200, screen
        // position 250 falls on window position 50.
        gl::ortho2(-0.5f, float(VN_xmaxscreen) + 0.5f, -0.5f, float(VN_ymaxscreen) + 0.5f);
        gl::viewport(-left, VN_xmaxscreen - left, -bottom, VN_ymaxscreen - bottom);
    }
    ~AboveView()
    {
        // The matrix is popped while the mode is still MSINGLE, as it was pushed in that mode.
        // Depth cueing is turned on again before the window changes, because it applies to the
        // view's window.
        gl::popviewport();
        gl::popmatrix();
        gl::drawmode(planes);
        if (mode != gl::MSINGLE)
            gl::mmode(mode);
        setDepthCue(true);
        gl::winset(window);
    }
    // A copy would pop the viewport and the matrix a second time.
    AboveView(const AboveView &) = delete;

  private:
    void setDepthCue(bool on) const
    {
        // Other display types are left alone, so the destructor doesn't turn on depth cueing that
        // they didn't have.
        if (view->displayType != VN_DISPLAY_DEPTH)
            return;
        gl::depthcue(on);
        gl::zbuffer(on);
        if (view->depthCue.dcAntialias)
            VN_displaySetHardAliasing(view, on);
    }

    __VN_Grafport *view;
    int window, mode, planes;
};
} // namespace

static Point within(const VN_Irect &area, int x, int y)
{
    // std::clamp needs an upper limit that isn't below the lower one. For an empty area the inner
    // max provides this, and the result is the lower edge.
    return {std::clamp(x, area.xmin, std::max(area.xmin, area.xmax)),
            std::clamp(y, area.ymin, std::max(area.ymin, area.ymax))};
}

// The cursor shows which corner of the rectangle moves.
static int cursorOf(Point fixed, Point moving)
{
    // On a tie the corner counts as left and as top. From (100, 100) to (150, 80) the cursor is
    // the bottom right one.
    const bool right = moving.x > fixed.x, up = moving.y >= fixed.y;
    return up ? (right ? VN_CURSOR_TOP_RIGHT : VN_CURSOR_TOP_LEFT)
              : (right ? VN_CURSOR_BOTTOM_RIGHT : VN_CURSOR_BOTTOM_LEFT);
}

// Blocks until the button is released, then returns sorted edges inside the viewport. A click
// without movement gives x1 equal to x2 and y1 equal to y2.
void VN_screenRectangleGet(__VN_Grafport *view, int *x1, int *x2, int *y1, int *y2)
{
    int x, y;
    vn_getPressPosition(view, &x, &y);
    // Starts from where the button was pressed, as the pointer may have moved on since.
    const Point fixed = within(view->viewport, x, y);
    Point moving = fixed;
    {
        const AboveView current(view);
        const auto outline = [&](int colour) {
            gl::color(colour);
            gl::recti(fixed.x, fixed.y, moving.x, moving.y);
        };
        while (vn_buttonHeld()) {
            VN_getMouse(&x, &y);
            const Point now = within(view->viewport, x, y);
            // Waits for the display's next retrace even if the pointer rests, which also keeps the
            // loop from spinning at full speed.
            gl::gsync();
            if (now == moving)
                continue;
            // Colour 0 is transparent in the overlay, so this removes the old outline without
            // redrawing the model. It has to happen before moving changes, since the outline is
            // drawn from it.
            outline(0);
            moving = now;
            gl::setcursor(cursorOf(fixed, moving), /*unused1=*/0, /*unused2=*/0);
            outline(VN_dialogLight);
        }
        outline(0);
        gl::setcursor(0, /*unused1=*/0, /*unused2=*/0);
    }

    // The braces make minmax return values rather than references to temporaries.
    std::tie(*x1, *x2) = std::minmax({fixed.x, moving.x});
    std::tie(*y1, *y2) = std::minmax({fixed.y, moving.y});
}

// ---- Zoom ----

static bool worldAt(__VN_Grafport *view, int x, int y, VN_Vector *point)
{
    *point = view->camera->interest;
    if (VN_screenToWorld(view, x, y, point) != 0)
        return false;

    // Infinite coordinates are brought back to finite ones as well.
    constexpr float farthest = 2.7222588e38f; // leaves room for later computations
    for (float *value : {&point->x, &point->y, &point->z})
        *value = std::clamp(*value, -farthest, farthest);
    return true;
}

// Moves an edge of the viewport away from the matching edge of the rectangle. For a view from 0 to
// 400 and a rectangle from 150 to 250, the factor is 4 and the edges become -600 and 1000. Showing
// these 1600 pixels in 400 puts the old view at 150 to 250. The limit keeps the conversion to int
// in range.
static int scaled(int edge, int from, float factor)
{
    constexpr float farthest = 1e9f;
    return int(std::clamp(float(edge - from) * factor + float(edge), -farthest, farthest));
}

// Returns whether the view has changed.
static bool zoomTo(__VN_Grafport *view, VN_Irect part, int button)
{
    VN_Camera *camera = view->camera;
    const int width = part.xmax - part.xmin, height = part.ymax - part.ymin;
    // Also protects the divisions by width and height below.
    if (width == 0 || height == 0)
        return false;
    if (!camera->pictureFit)
        VN_doSaveCamPos(view);

    const bool isPicture = vn_isOverPicture(*view);
    const bool isPerspective = camera->mode != VN_CAMERA_ORTHOGRAPHIC;
    // These views are cropped in screen coordinates and never reach the conversion to world
    // positions. An orthographic view over a picture needs its camera set afterwards.
    if (isPerspective || isPicture) {
        VN_dovCrop(view, part.xmin, part.xmax, part.ymin, part.ymax, button);
        if (!isPerspective)
            VN_dovSetCamOrtho(view);
        return true;
    }

    // Zoom out: what the view shows now will fill the rectangle.
    if (button == gl::RIGHTMOUSE) {
        const VN_Irect &area = view->viewport;
        const float across = float((area.xmax - area.xmin) / width),
                    up = float((area.ymax - area.ymin) / height);
        part = {scaled(area.xmin, part.xmin, across), scaled(area.xmax, part.xmax, across),
                scaled(area.ymin, part.ymin, up), scaled(area.ymax, part.ymax, up)};
    }
    VN_Vector low, high;
    // Both corners are computed before the camera is set, so a failure doesn't leave it with half
    // of the new frame.
    if (!worldAt(view, part.xmin, part.ymin, &low) || !worldAt(view, part.xmax, part.ymax, &high))
        return false;
    if (camera->viewType == VN_VIEW_FCURVES && button != gl::RIGHTMOUSE)
        VN_setCamView(camera, &low, &high, /*stretches=*/1);
    else
        VN_setCamOrthoView(camera, &low, &high, nullptr, /*allNodes=*/0);
    return true;
}

void VN_mdlrectzoom(VN_Event *event)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    const int button = event->code;
    // The range test relies on the GL numbering the mouse buttons upwards from RIGHTMOUSE to
    // LEFTMOUSE.
    if (!view || button < gl::RIGHTMOUSE || button > gl::LEFTMOUSE)
        return;

    VN_Irect part;
    VN_screenRectangleGet(view, &part.xmin, &part.xmax, &part.ymin, &part.ymax);
    // A plain click ends here too, because its rectangle has no width.
    if (!zoomTo(view, part, button))
        return VN_statusDisplayMessage("can't compute rectangle, use Zoom Camera", VN_SEVERITY_WARNING);

    VN_statusDisplayMessage("", VN_SEVERITY_STATUS);
    if (view->fastPlay.on)
        VN_fastSetDirty(view);
    VN_windowGadjet(view, VN_PART_NONE, /*frontBuffer=*/1);
}
