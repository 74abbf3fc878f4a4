// Draws curves in their views: frames to the right, values upwards.

#include <algorithm>

#include "core/anim/fcurve.h"
#include "core/database/playctrl.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/view.h"
#include "core/model/view/pick.h"
#include "draw/colours.h"
#include "draw/graphic_start.h"
#include "draw/planes.h"
#include "editor/fcurve_editor.h"
#include "editor/view/pick.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

int32_t vn_slopeDraw = 1, vn_slopePick = 1;

static void vertex(double x, float y)
{
    // The values become floats only here, after the multiplication by the frame rate, so callers
    // can compute times in doubles.
    const float point[] = {float(x), y};
    gl::v2f(point);
}

// Samples at even distances and at every key, so that corners stay sharp. Times are doubles: a step of a narrow
// view would vanish in a float.
void VN_fcurveDraw(fcurve *fcv, __VN_Grafport *view)
{
    // The comparison with the rate is negated so that NaN is refused as well as zero and negative
    // rates; the lines below divide by it.
    if (!fcv || fcv->nbKeys <= 0 || !(VN_frameRate > 0))
        return;

    constexpr int SAMPLES = 200;
    constexpr double SHORTEST_STEP = 1e-6;
    const double rate = VN_frameRate;
    VN_Vector seen = {float(VN_frameStart), float(VN_frameEnd), 0}; // x and y: the first and last frame
    if (view)
        VN_windowLimitsHoriz(view, &seen);
    const double firstKey = fcv->keys[0].time, lastKey = fcv->keys[fcv->nbKeys - 1].time;
    // The range, in seconds, covers the scene's frames and all keys, cut to what the view shows.
    // At 25 frames per second, with the scene and the keys between frames 0 and 100 and the view
    // between 50 and 75, start is max(2, 0) = 2 and end is min(3, 4) = 3.
    const double start = std::max(seen.x / rate, std::min(VN_frameStart / rate, firstKey));
    const double end = std::min(seen.y / rate, std::max(VN_frameEnd / rate, lastKey));
    // The range is empty if the view lies wholly before or after the curve and the scene's frames.
    if (!(start <= end))
        return;

    // A range of one second gives steps of 0.005 seconds. The lower limit keeps the loop moving
    // forward when the range is tiny.
    const double step = std::max((end - start) / SAMPLES, SHORTEST_STEP);
    // The first key that the samples have not reached yet. It only moves forward, so the loop
    // stops at a key once at most.
    int next = VN_fcvKeyTimeGreaterThan(fcv, /*start=*/0, float(start));
    gl::bgnline();
    for (double time = start; time < end;) {
        vertex(time * rate, VN_fcurveValue(fcv, float(time), VN_READ_ANY_TIME));
        // A key that comes before the next sample takes its place, and the steps continue from
        // there. With a step of 0.005, a sample at 2.003 and a key at 2.006, the next samples are
        // at 2.006 and 2.011.
        if (next < fcv->nbKeys && fcv->keys[next].time < time + step)
            time = fcv->keys[next++].time;
        else
            time += step;
    }
    // The loop stops before the end, and its last step can jump past it, so the end gets its own
    // point.
    vertex(end * rate, VN_fcurveValue(fcv, float(end), VN_READ_ANY_TIME));
    gl::endline();
}

void VN_scannerDraw(__VN_Grafport *view)
{
    // Here x and y hold the two vertical limits of the view; both are used as heights of the
    // line's ends.
    VN_Vector seen = {};
    VN_windowLimitsVert(view, &seen);
    gl::bgnline();
    vertex(VN_frameCurrent, seen.x);
    vertex(VN_frameCurrent, seen.y);
    gl::endline();
}

// ---- Keys and their slope handles

namespace
{
// Points of a key in pixels, at the same places as for picking
struct KeyPoints {
    VN_PickPoint key, in, out;
    bool hasIn, hasOut;
};
} // namespace

static bool isCurved(const VN_Fcvkey &key)
{
    // This relies on the order of the interpolation constants: spline and all values above it
    // count as curved.
    return key.interp >= VN_INTERP_SPLINE;
}

// Returns whether the key has a slope handle on this side. Only curved segments have slopes to change.
bool vn_hasSlopeHandle(const fcurve *fcv, int key, bool out)
{
    // A segment takes its interpolation from the key at its left end. The right handle therefore
    // depends on the key itself and the left one on the key before; the first key has no left
    // handle. If key 0 is linear and key 1 is a spline, key 1 has only a right handle.
    return vn_slopeDraw && (out ? isCurved(fcv->keys[key]) : key > 0 && isCurved(fcv->keys[key - 1]));
}

// The points are in pixels, so this needs the projection that drawKeys() sets up.
static void line(const VN_PickPoint &from, const VN_PickPoint &to)
{
    gl::bgnline();
    vertex(from.x, float(from.y));
    vertex(to.x, float(to.y));
    gl::endline();
}

// Handles with different slopes on both sides have their own colours. The slopes of dashed handles follow from the
// neighbouring keys.
static void drawHandles(const VN_Fcvkey &key, const KeyPoints &points)
{
    const vn_KeepPlanes kept;
    const int style = gl::getlstyle();
    const bool isBroken = key.slopeFlags & VN_SLOPE_SIDES_DIFFER;
    // Dashed only if neither flag is set: a key whose sides differ gets solid handles even without
    // the flag for slopes set by the user.
    if (!isBroken && !(key.slopeFlags & VN_SLOPE_SET_BY_USER))
        gl::setlinestyle(VN_STYLE_DASHED);
    if (points.hasIn) {
        if (isBroken)
            vn_drawIntoPlanes(VN_select4WM);
        line(points.in, points.key);
    }
    if (points.hasOut) {
        if (isBroken)
            vn_drawIntoPlanes(VN_select1WM);
        line(points.key, points.out);
    }
    gl::setlinestyle(style);
}

static void drawSquare(const __VN_Grafport &view, const VN_PickPoint &centre, int half, bool filled)
{
    // Only the centre is tested, so a square at the border is still drawn when part of it lies
    // outside.
    const VN_Irect &area = view.viewport;
    if (centre.x < area.xmin || centre.x > area.xmax || centre.y < area.ymin || centre.y > area.ymax)
        return;
    (filled ? gl::rectf : gl::rect)(float(centre.x - half), float(centre.y - half), float(centre.x + half),
                                    float(centre.y + half));
}

// The order of the tests decides when several apply: a highlight hides the tag, and a tag hides
// the type. A locked key that is tagged is drawn as a tagged one.
static int planesOfKey(const VN_Fcvkey &key)
{
    if (key.keyType & VN_KEY_HIGHLIGHT)
        return VN_select3WM;
    if (key.tag)
        return VN_select2WM;
    switch (vn_fkeyType(key)) {
    case VN_KEY_LOCKED:
        return VN_select5WM;
    case VN_KEY_PATH:
        return VN_select4WM;
    case VN_KEY_RAW:
        return VN_select3WM;
    default:
        return VN_select1WM;
    }
}

static void drawMarks(const __VN_Grafport &view, const VN_Fcvkey &key, const KeyPoints &points)
{
    constexpr int LARGE = 4, SMALL = 2;
    const vn_KeepPlanes kept;
    const bool isLarge = key.tag || key.keyType & (VN_KEY_STRUCTURE | VN_KEY_HIGHLIGHT);
    vn_drawIntoPlanes(planesOfKey(key));
    drawSquare(view, points.key, isLarge ? LARGE : SMALL, /*filled=*/true);
    vn_drawIntoPlanes(VN_select1WM);
    if (points.hasIn)
        drawSquare(view, points.in, SMALL, vn_slopePick);
    if (points.hasOut)
        drawSquare(view, points.out, SMALL, vn_slopePick);
}

static void drawKeys(__VN_Grafport *view, const fcurve &fcv, __VN_GrafNode *node)
{
    // The projection must run first, as it fills the points that are counted next. Five keys need
    // 15 entries; with fewer, the loop below would read past them.
    if (!VN_grafnodeInitProjection(view, node, /*unused=*/0, /*selectedOnly=*/0, /*checkFitting=*/1) ||
        view->pickProjection->count < 3 * fcv.nbKeys)
        return;

    const VN_Irect &area = view->viewport;
    const VN_PickPoint *points = view->pickProjection->entries; // three for each key: itself and its handles
    gl::pushmatrix();
    // One unit becomes one pixel, and the margin of a half puts whole coordinates at pixel
    // centres. An area from 0 to 99 is mapped from -0.5 to 99.5, which is 100 units for 100
    // pixels.
    gl::ortho2(float(area.xmin) - 0.5f, float(area.xmax) + 0.5f, float(area.ymin) - 0.5f,
               float(area.ymax) + 0.5f);
    for (int i = 0; i < fcv.nbKeys; ++i, points += 3) {
        const KeyPoints keyPoints = {points[0], points[1], points[2],
                                     vn_hasSlopeHandle(&fcv, i, /*out=*/false),
                                     vn_hasSlopeHandle(&fcv, i, /*out=*/true)};
        drawHandles(fcv.keys[i], keyPoints);
        drawMarks(*view, fcv.keys[i], keyPoints);
    }
    // Brings back the projection in frames and values, which drawing the snapshot afterwards
    // depends on.
    gl::popmatrix();
}

static void drawSnapshot(__VN_Grafport *view, fcurve *snapshot)
{
    const vn_KeepPlanes kept;
    const int style = gl::getlstyle();
    gl::setlinestyle(VN_STYLE_DASHED);
    VN_winColour(VN_grafnodeDefColor());
    vn_drawIntoPlanes(VN_unselectWM);
    VN_fcurveDraw(snapshot, view);
    gl::setlinestyle(style);
}

void VN_fcurveFunc(__VN_Grafport *view, fcurve *fcv, VN_SelectState state)
{
    if (!view || !fcv || state == VN_SELECTED_NOT)
        return;

    // The curve's node in this view gives access to the projected points. Without one, the keys
    // are left out, but the snapshot is still drawn.
    if (__VN_GrafNode *node = VN_findGlData(vn_viewGrafList(view), fcv, VN_GRAF_FCURVE))
        drawKeys(view, *fcv, node);
    if (fcv->aux)
        drawSnapshot(view, fcv->aux);
}
