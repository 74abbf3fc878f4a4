// Draws dope sheets: names on the left, keys on the right.

#include "editor/dopesheet/draw.h"

#include <algorithm>
#include <map>
#include <math.h>

#include "core/anim/dopesheet.h"
#include "core/anim/dopesheet_rows.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/kinematics/constraint.h"
#include "core/matter/camera.h"
#include "core/model/graflist/colour.h"
#include "core/system/hardware.h"
#include "draw/colours.h"
#include "draw/graphic_start.h"
#include "draw/interface_colours.h"
#include "draw/planes.h"
#include "draw/view_projection.h"
#include "editor/dopesheet.h"
#include "editor/dopesheet/each_curve.h"
#include "editor/dopesheet/keys.h"
#include "editor/view/draw_list.h"
#include "editor/view/refresh.h"
#include "editor/view/rulers.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// ---- Coordinates

vn_DopeArea::vn_DopeArea(__VN_Grafport *view) : pixels(view->viewport)
{
    // In both ranges x is the lower limit and y the upper one, so `frames.x` is the left edge of
    // the view and `heights.y` its top.
    VN_windowLimitsHoriz(view, &frames);
    VN_windowLimitsVert(view, &heights);
}

// Interpolates linearly between the edges: with pixels 100 to 300 showing 0 to 50, pixel 150 gives
// 12.5. Treating the width as at least 1 avoids a division by zero in a view without extent.
static float valueAt(int pixel, int from, int to, const VN_Vector &visible)
{
    return visible.x + (visible.y - visible.x) * float(pixel - from) / float(std::max(to - from, 1));
}

// The inverse of `valueAt`. An empty visible range puts the value at `from` rather than dividing
// by zero. The clamp keeps values far outside the view within what an int can hold, so distant
// rows can end up with equal top and bottom pixels.
static int pixelOf(float value, int from, int to, const VN_Vector &visible)
{
    const float fraction = visible.y > visible.x ? (value - visible.x) / (visible.y - visible.x) : 0;
    return int(std::clamp(float(from) + fraction * float(to - from), -30000.0f, 30000.0f));
}

// A frame n covers the range from n up to n + 1, so the value is rounded down. A plain cast would
// turn -0.5 into frame 0 instead of -1.
int vn_DopeArea::frameAt(int x) const
{
    return int(floorf(valueAt(x, pixels.xmin, pixels.xmax, frames)));
}
float vn_DopeArea::heightAt(int y) const
{
    return valueAt(y, pixels.ymin, pixels.ymax, heights);
}
int vn_DopeArea::pixelOfFrame(float frame) const
{
    return pixelOf(frame, pixels.xmin, pixels.xmax, frames);
}
int vn_DopeArea::pixelOfHeight(float height) const
{
    return pixelOf(height, pixels.ymin, pixels.ymax, heights);
}

// Fits the rows into the view by setting its camera. Without `force` it leaves a view alone that
// already shows some of the zone's row, and otherwise keeps the horizontal range as long as that
// overlaps the frames of the scene.
void VN_dopeSheetFrame(__VN_Grafport *view, int force)
{
    if (vn_dopeRows.empty())
        return;

    const vn_DopeArea area(view);
    if (!force && VN_dopeSh.zoneShown && float(vn_dopeZoneRow.top) <= area.heights.y &&
        float(vn_dopeZoneRow.bottom) >= area.heights.x)
        return;

    const auto start = float(VN_frameStart), end = float(VN_frameEnd);
    const bool otherFrames = force || end <= area.frames.x || area.frames.y <= start;
    constexpr int LEAST = -30; // otherwise few rows would be very high
    // Rows extend downwards to negative heights, so the factor is negative to give a positive
    // margin. A lowest row at -100 gives a margin of 5, and the view reaches from -105 to 5.
    const float bottom = float(std::min(vn_dopeRows.back().bottom, LEAST)), margin = -0.05f * bottom;
    VN_Vector min = {otherFrames ? start - 1 : area.frames.x, bottom - margin, 0};
    // For frames 1 to 101 this is 5, so the view reaches from 0 to 106.
    const float beyond = 1 + 0.04f * (end - start); // so that a box can hold the last frame
    VN_Vector max = {otherFrames ? end + beyond : area.frames.y, margin, 0};
    VN_setCamView(view->camera, &min, &max, /*stretches=*/1);

    // The shape of the view may have changed since it was last drawn.
    const VN_Irect &pixels = view->viewport;
    const auto width = float(std::max(pixels.xmax - pixels.xmin + 1, 1)),
               height = float(std::max(pixels.ymax - pixels.ymin + 1, 1));
    // Set after the camera has its new limits. The scale relates frames per pixel to height units
    // per pixel: 100 frames by 50 units in 400 by 200 pixels gives an aspect of 2 and a scale of
    // 1.
    view->camera->aspect = (max.x - min.x) / (max.y - min.y);
    view->camera->aspectScale = view->camera->aspect * height / width;
}

// ---- Names

// Writes a text, and cuts off its end if there is no room.
static void write(std::string text, int x, int y, int room)
{
    // The test for an empty text also ends the loop when `room` is negative.
    while (!text.empty() && gl::strwidth(text.c_str()) > room)
        text.pop_back();
    gl::cmov2i(x, y);
    gl::charstr(text.c_str());
}

static std::string nameOf(const vn_DopeItem &item)
{
    return item.kind == vn_DopeKind::SCENE
               ? "scene"
               : vn_dopeName(item.chapter, item.elem) + (item.isBranch ? "  (B)" : "");
}

// The row of a whole object gets no name of its own, as the object's name is written above its
// first row. A row without a curve stands for its whole relation.
static std::string nameOf(const vn_DopeRow &row)
{
    if (row.relation < 0)
        return "";
    const vn_DopeRelation &relation = vn_itemOf(row).relations[size_t(row.relation)];
    if (row.curve < 0)
        return vn_dopeName(relation);
    const vn_DopeCurve &curve = relation.curves[size_t(row.curve)];
    return vn_dopeName(curve.chapter, curve.elem);
}

// Rows that don't belong to an object are shown as on, without asking for their state. A mixed
// state is the colour for on with a halftone over it; the pattern is reset before the outline is
// drawn.
static void drawSwitch(const vn_DopeRow &row, const VN_Irect &box)
{
    const vn_DopeState state =
        vn_itemOf(row).kind == vn_DopeKind::OBJECT ? vn_dopeState(row) : vn_DopeState::ON;
    gl::color(state == vn_DopeState::OFF ? VN_dopeDialog2 : VN_dopeDialog1);
    gl::sboxfi(box.xmin, box.ymin, box.xmax, box.ymax);
    gl::color(VN_viewRuler);
    if (state == vn_DopeState::MIXED) {
        gl::setpattern(VN_PATTERN_HALFTONE);
        gl::sboxfi(box.xmin, box.ymin, box.xmax, box.ymax);
        gl::setpattern(0);
    }
    gl::sboxi(box.xmin, box.ymin, box.xmax, box.ymax);
}

void VN_dopeSheetAllItemDraw(__VN_Grafport *view)
{
    if (!VN_rulerVertDopeSetView(view))
        return;

    const vn_DopeArea area(view);
    const int left = view->frame.xmin + 2, right = view->frame.xmin + view->vertRuler->size - 3;
    const int letters = gl::getheight();
    // The item of the previous row, so that an object's name is written once, above its first row.
    // This relies on the rows of an item following one another, and is updated for rows out of
    // view too.
    int item = -1;
    for (const vn_DopeRow &row : vn_dopeRows) {
        const int bottom = area.pixelOfHeight(float(row.bottom)), top = area.pixelOfHeight(float(row.top));
        if (top > area.pixels.ymin && bottom < area.pixels.ymax && top > bottom) {
            gl::color(VN_viewRuler);
            gl::sboxi(left, bottom, right, top);
            drawSwitch(row, {right - vn_dopeStateWidth + 2, right, bottom, top});
            gl::color(VN_viewRuler);
            if (top - bottom >= letters)
                write(nameOf(row), left + 4, (top + bottom - letters) / 2 + gl::getdescender() + 1,
                      right - vn_dopeStateWidth - left - 4);
        }
        if (row.item != item && top < area.pixels.ymax)
            write(nameOf(vn_itemOf(row)), left + 4, top + 3, right - left - 4);
        item = row.item;
    }
    gl::popmatrix();
    gl::popviewport();
}

// ---- Keys

static void line(float x1, float y1, float x2, float y2)
{
    const float from[] = {x1, y1}, to[] = {x2, y2};
    gl::bgnline();
    gl::v2f(from);
    gl::v2f(to);
    gl::endline();
}

// Draws a line for each frame. If frames are narrow, draws one for every 5th, 10th, 50th and so on.
static void drawFrames(const vn_DopeArea &area, const vn_DopeRow &row)
{
    constexpr int NARROWEST = 8;
    int step = 1;
    // The factors 5 and 2 alternate, so the steps are 1, 5, 10, 50 and so on. With frames 1.5
    // pixels wide, step 5 covers 7 pixels, which is too narrow, and step 10 covers 15, which is
    // taken.
    for (int next = 5; area.pixelOfFrame(area.frames.x + float(step)) - area.pixels.xmin < NARROWEST;
         next = next == 5 ? 2 : 5) {
        // Ends the search when no step gets wide enough, as in a view without width, before the
        // step could overflow.
        if (step > 1000000)
            return;
        step *= next;
    }
    // The division drops the remainder towards zero, so one more step is taken off to begin left
    // of the visible edge. The 64-bit type keeps the sums from overflowing near the limits of int.
    const int64_t first = std::max(int64_t(VN_frameStart), int64_t(area.frames.x) / step * step - step);
    const int64_t last = std::min(int64_t(VN_frameEnd) + 1, int64_t(area.frames.y) + 1);
    // Lines fall on multiples of the step: from frame 3 with step 5, the first is at 5. They go up
    // to the frame after the last one, which is its right edge.
    for (int64_t frame = (first + step - 1) / step * step; frame <= last; frame += step)
        line(float(frame), float(row.bottom), float(frame), float(row.top));
}

static void drawSpan(float start, float end, const vn_DopeRow &row)
{
    VN_winColour(VN_dopeDialogFore);
    gl::setpattern(VN_PATTERN_CHECKED2);
    gl::rectf(start, float(row.bottom), end, float(row.top));
    gl::setpattern(0);
}

// Marks the frames in which a relation is switched off.
static void drawInactive(const vn_DopeRelation &relation, const vn_DopeCurve &curve, const vn_DopeRow &row)
{
    // A key's value holds until the next key, and the first key's also applies back to the start
    // of the scene. With values 0, 1, 0 at frames 10, 20, 30 in a scene from 1 to 50, the spans
    // are 1 to 20 and 30 to 51, with the end exclusive.
    vn_dopeEachRelation(vn_dopeElem(relation.chapter, relation.elem), curve, [&](const VN_ARelation *rel) {
        const fcurve *fcv = VN_edGetFcvFromRelation(rel);
        for (int i = 0; fcv && i < fcv->nbKeys; ++i)
            if (fcv->keys[i].value < 1)
                drawSpan(float(i > 0 ? VN_fkeyFrame(&fcv->keys[i]) : VN_frameStart),
                         float(i + 1 < fcv->nbKeys ? VN_fkeyFrame(&fcv->keys[i + 1]) : VN_frameEnd + 1), row);
    });
}

// A frame can combine keys of several kinds; a propagated key takes precedence over one of a
// structure.
static int colourOf(int marks)
{
    return marks & VN_KEY_PROPAGATED  ? VN_dopeDialog4
           : marks & VN_KEY_STRUCTURE ? VN_dopeDialog5
                                      : VN_dopeDialog3;
}

namespace
{
// What the keys on one frame have in common: `kinds` is the union of their marks, and
// `structureKey` the largest number among them, where a negative one means that there is none to
// show.
struct KeyMark {
    int kinds = 0, structureKey = -1;
};
} // namespace

// Collects the keys by frame, as many curves have keys on the same frames.
static std::map<int, KeyMark> keyMarks(const vn_DopeArea &area, const vn_DopeRow &row)
{
    std::map<int, KeyMark> marks;
    vn_dopeEachCurve(row, [&](const vn_DopeItem &, const vn_DopeRelation &, const vn_DopeCurve &curve) {
        const fcurve *fcv = vn_dopeFcurve(curve);
        for (int i = 0; fcv && i < fcv->nbKeys; ++i) {
            const int frame = VN_fkeyFrame(&fcv->keys[i]);
            // A key fills its whole frame, so it is kept while part of that frame is visible.
            if (float(frame) >= area.frames.y || float(frame + 1) <= area.frames.x)
                continue;
            KeyMark &mark = marks[frame];
            mark.kinds |= fcv->keys[i].keyType & VN_KEY_MARKS;
            mark.structureKey = std::max(mark.structureKey, int(fcv->keys[i].spare));
        }
    });
    return marks;
}

// In narrower frames an outline would leave hardly any of the key's colour. The numbers follow the
// same rule, both when drawn and when looked up by position.
static bool isOutlined(const vn_DopeArea &area)
{
    return area.pixelsOfFrame() > 3;
}

// Used by `drawKeys` and `vn_dopeStructureKeyAt`, which must agree for a click to find the number
// that is seen.
static constexpr float NUMBER_RISE = 0.1f; // above the row

// Repeats the layout of `drawKeys` to find the number at a pixel, or returns -1. Text is measured
// in the current font, which therefore has to be the one the numbers were drawn in. Where numbers
// overlap, the earliest frame of a row wins.
int vn_dopeStructureKeyAt(const vn_DopeArea &area, int x, int y)
{
    for (const vn_DopeRow &row : vn_dopeRows) {
        const int bottom = area.pixelOfHeight(float(row.top) + NUMBER_RISE);
        if (!isOutlined(area) || y < bottom || y > bottom + gl::getheight())
            continue;
        for (const auto &[frame, mark] : keyMarks(area, row)) {
            const int left = area.pixelOfFrame(float(frame));
            if (mark.structureKey >= 0 && x >= left &&
                x <= left + gl::strwidth(std::to_string(mark.structureKey).c_str()))
                return mark.structureKey;
        }
    }
    return -1;
}

static void drawKeys(const vn_DopeArea &area, const vn_DopeRow &row)
{
    // Inactive spans come first so that the keys are drawn over them.
    vn_dopeEachCurve(row, [&](const vn_DopeItem &, const vn_DopeRelation &relation,
                              const vn_DopeCurve &curve) { drawInactive(relation, curve, row); });
    const bool outlined = isOutlined(area);
    for (const auto &[frame, mark] : keyMarks(area, row)) {
        const float x = float(frame), bottom = float(row.bottom), top = float(row.top);
        VN_winColour(colourOf(mark.kinds));
        gl::rectf(x, bottom, x + 1, top);
        if (outlined) {
            VN_winColour(VN_dopeDialogFore);
            gl::rect(x, bottom, x + 1, top);
        }
        if (outlined && mark.structureKey >= 0) {
            gl::cmov2(x, top + NUMBER_RISE);
            gl::charstr(std::to_string(mark.structureKey).c_str());
        }
    }
}

std::vector<vn_DopeMark> vn_dopeHalfCycles(const vn_DopeRow &row)
{
    const vn_DopeItem &item = vn_itemOf(row);
    const __VN_Elem *elem = vn_dopeElem(item.chapter, item.elem);
    VN_RelSymmData *data = nullptr;
    // The chapter is tested before `vn_modelOf` is called, as elements of other chapters aren't
    // models.
    if (!elem || item.chapter != chapters::models ||
        !VN_symmetryGetElem(vn_modelOf(elem), /*index=*/nullptr, &data, VN_ONLY_PROPAGATING,
                            VN_GET_PARTNER) ||
        !data)
        return {};

    std::vector<vn_DopeMark> marks;
    // With `fStrt` 10, `hcLen` 5 and `fDurn` 2 the limit is 25, which gives marks in frames 10,
    // 15, 20 and 25 unless the scene ends earlier.
    const int64_t last =
        std::min(int64_t(VN_frameEnd) + 1, data->fStrt + int64_t(data->hcLen) * (data->fDurn + 1));
    // Marks stand in the middle of their frame. Their heights alternate between 1 and 0.5,
    // beginning with the high one, since the count is still even then.
    for (int64_t frame = data->fStrt; frame <= last; frame += data->hcLen)
        marks.push_back({float(frame) + 0.5f, marks.size() % 2 ? 0.5f : 1.0f});
    return marks;
}

static void drawHalfCycles(const vn_DopeRow &row)
{
    VN_winColour(VN_dopeDialogFore);
    const auto top = float(row.top);
    for (const auto &[frame, height] : vn_dopeHalfCycles(row))
        line(frame, top, frame, top + height);
}

static void drawCurrentFrame(const vn_DopeArea &area)
{
    vn_drawIntoPlanes(VN_select7WM);
    VN_winColour(VN_select2WM);
    line(float(VN_frameCurrent) + 0.5f, area.heights.x, float(VN_frameCurrent) + 0.5f, area.heights.y);
}

// The end of a box is exclusive: a box from 10 to 20 is labelled 10 and 19. One without frames is
// drawn as a line.
static void drawBox(const vn_DopeArea &area, const vn_DopeBox &box, bool movesKeys)
{
    const float start = float(box.start), end = float(box.end), middle = (box.bottom + box.top) / 2;
    vn_drawIntoPlanes(VN_select7WM);
    VN_winColour(movesKeys ? VN_select2WM : VN_select7WM);
    gl::linewidth(3);
    if (box.end > box.start)
        gl::rect(start, box.bottom, end, box.top);
    else
        line(start, box.bottom, start, box.top);
    gl::linewidth(1);

    // Four pixels, converted to frames: 200 frames across 800 pixels make it 1.
    const float tick =
        (area.frames.y - area.frames.x) * 4 / float(std::max(area.pixels.xmax - area.pixels.xmin, 1));
    for (const float x : {start, (start + end) / 2, end})
        line(x - tick, middle, x + tick, middle);

    const int font = gl::getfont();
    gl::font(VN_appf);
    const std::string first = std::to_string(box.start), last = std::to_string(box.end - 1);
    gl::cmov2(start, box.top + 0.2f);
    gl::charstr(first.c_str());
    const int room = area.pixelOfFrame(end) - area.pixelOfFrame(start);
    // The last frame is written only if it differs from the first and both numbers fit with a gap.
    // This also ensures that `room` is positive for the division below.
    if (box.end > box.start + 1 && room > gl::strwidth(first.c_str()) + gl::strwidth(last.c_str()) + 4) {
        // Aligns the number with the right edge by converting its width to frames: 50 pixels in a
        // box of 20 frames and 200 pixels move it 5 frames to the left.
        gl::cmov2(end - float(gl::strwidth(last.c_str())) * (end - start) / float(room), box.top + 0.2f);
        gl::charstr(last.c_str());
    }
    gl::font(font);
}

static vn_DopeBox zoneBox()
{
    return {VN_dopeSh.startFrame, VN_dopeSh.endFrame, float(vn_dopeZoneRow.bottom),
            float(vn_dopeZoneRow.top)};
}

void vn_dopeOverlayDraw(__VN_Grafport *view)
{
    const vn_KeepPlanes former;
    const vn_DopeArea area(view);
    drawCurrentFrame(area);
    if (VN_dopeSh.zoneShown)
        drawBox(area, zoneBox(), /*movesKeys=*/false);
}

// Draws `box` in place of the stored zone, which stays unchanged. The selection is cleared and
// redrawn without the keys, so the current frame has to be drawn again too.
void vn_dopeDragDraw(__VN_Grafport *view, const vn_DopeBox &box, bool movesKeys)
{
    vn_refreshNow();
    VN_windowSet(VN_DRAWING_BOTH);
    VN_setGrafport(view);
    {
        // The inner block ends the life of `former` while the view is still set; the calls after
        // it then undo the setup in reverse order.
        const vn_KeepPlanes former;
        const vn_DopeArea area(view);
        VN_clearSelect();
        drawCurrentFrame(area);
        drawBox(area, box, movesKeys);
    }
    VN_unsetGrafport();
    VN_windowUnset();
}

void vn_dopeSheetItemKeysDraw(__VN_Grafport *view)
{
    const vn_DopeArea area(view);
    {
        const vn_KeepPlanes former;
        vn_drawIntoPlanes(VN_unselectWM);
        int item = -1;
        for (const vn_DopeRow &row : vn_dopeRows) {
            // The extra unit above the row leaves room for the half cycle marks, which rise up to
            // 1 above it, and for the numbers of structure keys.
            if (float(row.bottom) > area.heights.y || float(row.top + 1) < area.heights.x)
                continue;
            VN_winColour(VN_dopeDialogBack);
            // One frame wider than the view on both sides, so that the vertical edges of the
            // outline stay out of sight.
            gl::rectf(area.frames.x - 1, float(row.bottom), area.frames.y + 1, float(row.top));
            VN_winColour(VN_dopeDialogFore);
            gl::rect(area.frames.x - 1, float(row.bottom), area.frames.y + 1, float(row.top));
            drawFrames(area, row);
            drawKeys(area, row);
            if (row.item != item)
                drawHalfCycles(row);
            item = row.item;
        }
    }
    // Comes after the block, so that `former` is gone before the overlay chooses its own planes.
    vn_dopeOverlayDraw(view);
}
