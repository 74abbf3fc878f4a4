// Painting the current clip, which is the picture of a texture, through the model

#include <algorithm>
#include <cmath>

#include "editor/paint/history.h"
#include "editor/paint/model_view/parts.h"
#include "editor/paint/picture_view.h"
#include "editor/paint/tools.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

namespace
{
struct Brush {
    vn_PaintDab dab;
    bool isLine;  // paints without gaps along the path; otherwise single dabs, also while the pointer rests
    double pause; // seconds between dabs
};

// A position of the pointer, and what is below it
struct PointerHit {
    int x, y;
    vn_PaintHit hit;

    PointerHit(int column, int row) : x(column), y(row), hit(vn_polygonRayDetect(column, row)) {}
    bool isOnClip() const { return hit.texture && hit.texture == vn_paintSession->clip->texture; }
    int distance(const PointerHit &other) const
    {
        return std::max(std::abs(other.x - x), std::abs(other.y - y));
    }
};

class Stroke
{
  public:
    explicit Stroke(const Brush &used) : brush(used) {}

    void dab(const PointerHit &pointerHit)
    {
        if (pointerHit.isOnClip())
            dab(pointerHit.hit.x, pointerHit.hit.y);
    }

    // Neighbouring points on the screen can be far apart in the picture, so lines are only drawn where the picture is
    // continuous.
    void line(const PointerHit &from, const PointerHit &to)
    {
        constexpr int STRAIGHT = 6; // up to this many screen pixels, a line in the picture looks straight

        const int distance = from.distance(to);
        if (distance <= STRAIGHT && from.isOnClip() && to.isOnClip() && isOnePiece(from, to, distance))
            return drawLine(from.hit, to.hit);
        if (distance <= 1)
            return dab(to);
        const PointerHit between(from.x + (to.x - from.x) / 2, from.y + (to.y - from.y) / 2);
        line(from, between);
        line(between, to);
    }

    // Returns the area painted since the last call.
    vn_PaintArea takeArea() { return std::exchange(area, {}); }

  private:
    static bool isOnePiece(const PointerHit &from, const PointerHit &to, int distance)
    {
        const float jump = std::hypot(float(to.hit.x - from.hit.x), float(to.hit.y - from.hit.y));
        return jump <= 2 * float(distance) * std::max(from.hit.step, to.hit.step) + 2;
    }

    void drawLine(const vn_PaintHit &from, const vn_PaintHit &to)
    {
        // The pen covers each pixel once. Its dabs are close enough that the edge of the line shows no steps.
        const int spacing = brush.dab == vn_paintPenDab ? std::max(vn_paintSession->radius / 3, 1) : 1;
        int step = 0;
        vn_paintLineWalk(from.x, from.y, to.x, to.y, /*withFirst=*/false, [&](int x, int y) {
            if (++step % spacing == 0 || (x == to.x && y == to.y))
                dab(x, y);
        });
    }

    void dab(int x, int y)
    {
        if (!brush.dab(x, y))
            return;
        const vn_PaintArea touched = vn_PaintArea{x, y, x, y}.widened(vn_paintSession->radius);
        area = area.isEmpty() ? touched
                              : vn_PaintArea{std::min(area.x0, touched.x0), std::min(area.y0, touched.y0),
                                             std::max(area.x1, touched.x1), std::max(area.y1, touched.y1)};
    }

    const Brush &brush;
    vn_PaintArea area;
};
} // namespace

static const Brush *brushOf(vn_PaintTool tool)
{
    static constexpr Brush pen = {vn_paintPenDab, true, 0}, luminance = {vn_paintLuminanceDab, true, 0},
                           smear = {vn_paintSmearDab, true, 0}, spray = {vn_paintSprayDab, false, 0.04},
                           blur = {vn_paintBlurDab, false, 0.01};
    switch (tool) {
    case VN_PAINT_PEN:
        return &pen;
    case VN_PAINT_LUMINANCE:
        return &luminance;
    case VN_PAINT_SMEAR:
        return &smear;
    case VN_PAINT_SPRAY:
        return &spray;
    case VN_PAINT_BLUR:
        return &blur;
    default:
        return nullptr;
    }
}

// Draws the path of the stroke, if the model's picture is only updated at the end of the stroke.
static void drawTrace(const vn_PaintHit &from, const vn_PaintHit &to)
{
    constexpr uint32_t CYAN = 0xffffff00;

    if (!from || !to)
        return;
    const vn_InModelView current;
    gl::zbuffer(0);
    gl::frontbuffer(1);
    gl::linewidth(2);
    gl::cpack(CYAN);
    gl::bgnline();
    gl::v3f(&from.point.x);
    gl::v3f(&to.point.x);
    gl::endline();
    gl::linewidth(1);
    gl::frontbuffer(0);
    gl::zbuffer(1);
}

static void showModel()
{
    vn_paintClipTexture3D(*vn_paintSession->clip);
    vn_paintElemDraw();
}

void vn_paint3DStroke()
{
    vn_PaintSession &session = *vn_paintSession;
    const int button = vn_buttonHeld(VN_buttonMiddle) ? VN_buttonMiddle : VN_buttonLeft;
    const Brush *brush = brushOf(session.tool);
    if (!brush || !session.clip->texture || !session.clip->picture || vn_modelView.window < 0 ||
        !vn_paintCurColSet(button))
        return;

    vn_paintLuminanceWeights(/*darkens=*/button == VN_buttonMiddle);
    vn_paintStartSmear();
    vn_paintStartRemember(session.clip->history);
    Stroke stroke(*brush);
    PointerHit last(gl::getvaluator(VN_coordx), gl::getvaluator(VN_coordy));
    stroke.dab(last);
    do {
        const PointerHit now(gl::getvaluator(VN_coordx), gl::getvaluator(VN_coordy));
        if (!brush->isLine) {
            irix::pause(brush->pause);
            stroke.dab(now);
        } else if (now.distance(last) > 0) {
            stroke.line(last, now);
        }
        if (const vn_PaintArea area = stroke.takeArea(); !area.isEmpty()) {
            vn_paintViewRedrawRect(area);
            session.updatesModel ? showModel() : drawTrace(last.hit, now.hit);
        }
        last = now;
    } while (vn_stillHeld(button));
    vn_paintStopRemember(session.clip->history);
    vn_paintCurColSet(VN_buttonLeft);
    showModel();
}
