/*
 * Draws two scroll bars and turns presses on them into changes of the owner's view position. An
 * Axis gives the shared functions the values of one bar, and measure() derives the range and the
 * slider from them. vn_uiscrollPairModView has to run first, since it sets the lengths and visible
 * sizes that measure() needs. vn_uiscrollPairIn stores the kind of press in pressAction;
 * vn_uiscrollPairDo then applies it with the range measured at the press.
 */
#include "editor/ui/scroll_pair.h"

#include <stdlib.h>

#include <algorithm>

#include "core/system/alloc.h"
#include "draw/boxes.h"
#include "platform/gl/gl.h"

// Each bar has an arrow at both ends and a trough between them. The square where the bars meet is empty.
static constexpr int BAR = 20, TROUGH = 2 * BAR;

// UPRIGHT is added to the action if it concerns the vertical bar.
enum Action : uint32_t { NOTHING, ARROW_BACK, ARROW_FORWARD, PAGE_BACK, PAGE_FORWARD, DRAG, UPRIGHT = 0x10 };

namespace
{
// The values of the pair for one of its bars
struct Axis {
    bool isUpright;
    int32_t length, rectStart;
    // The references lead into the pair and to the owner's position, so writing through a const
    // Axis changes the real values. The other fields are copies from the time of axisOf().
    float boxMin, boxMax, visible, &pos, &min, &max, &range;
    int32_t &sliderLength, &sliderPos, &travel;
};
} // namespace

static Axis axisOf(VN_UiScrollPair *pair, bool isUpright)
{
    if (isUpright)
        return {
            true,         pair->height, pair->rect->ymin, pair->box->ymin, pair->box->ymax,  pair->visibleH,
            pair->pos->y, pair->minY,   pair->maxY,       pair->rangeY,    pair->sliderLenY, pair->sliderPosY,
            pair->travelY};
    return {false,        pair->width, pair->rect->xmin, pair->box->xmin, pair->box->xmax,  pair->visibleW,
            pair->pos->x, pair->minX,  pair->maxX,       pair->rangeX,    pair->sliderLenX, pair->sliderPosX,
            pair->travelX};
}

VN_UiScrollPair *vn_uiscrollPairMake(VN_Irect *rect, VN_Coord *size, VN_Box *box, VN_Coord *pos, float *step,
                                     VN_RGB background, VN_RGB foreground, VN_RGB fill)
{
    auto *pair = static_cast<VN_UiScrollPair *>(VN_calloc(1, sizeof(VN_UiScrollPair)));
    if (!pair)
        return nullptr;
    // Only the pointers are kept, so the values behind them have to outlive the pair.
    pair->rect = rect;
    pair->size = size;
    pair->box = box;
    pair->pos = pos;
    pair->step = step;
    pair->background = background;
    pair->foreground = foreground;
    pair->fill = fill;
    return pair;
}

void vn_uiscrollPairFree(VN_UiScrollPair *pair)
{
    free(pair);
}

void vn_uiscrollPairModView(VN_UiScrollPair *pair, VN_Coord *visible, VN_Irect *view)
{
    if (!pair)
        return;
    const VN_Irect &rect = *pair->rect;
    // The size covers the whole rectangle, so the share under the bar is taken off: size 100 over
    // 200 pixels leaves 100 - 100 * 20 / 200 = 90. A rectangle no larger than the bar leaves 0.
    const auto withoutBar = [](float size, int pixels) {
        return pixels > BAR ? size - size * BAR / float(pixels) : 0;
    };
    pair->width = rect.xmax - rect.xmin;
    pair->height = rect.ymax - rect.ymin;
    pair->visibleW = withoutBar(pair->size->x, pair->width);
    pair->visibleH = withoutBar(pair->size->y, pair->height);
    pair->viewRect = rect;
    pair->viewRect.xmin += BAR;
    pair->viewRect.ymin += BAR;

    visible->x = pair->visibleW;
    visible->y = pair->visibleH;
    *view = pair->viewRect;
}

// If the view is outside the content, the range includes both, so that the user can scroll back.
static void measure(const Axis &axis)
{
    // Content from 0 to 100 with 20 visible at position -10 gives min -10, max 100 and range 90,
    // so the position may go from -10 to 80.
    axis.min = std::min(axis.boxMin, axis.pos);
    axis.max = std::max(axis.boxMax, axis.pos + axis.visible);
    axis.range = axis.max - axis.min - axis.visible;
    const int trough = axis.length - BAR - TROUGH;
    // If the function returns early, this 0 tells actionAt() and drawBar() that there is no
    // slider; sliderPos and travel keep their old values then.
    axis.sliderLength = 0;
    if (!(axis.range > 0) || trough < 1)
        return;
    // With length 200 the trough has 140 pixels. If 20 of 100 units are visible, the slider gets
    // 28 pixels and can travel 112; position 40 in a range of 80 puts it at 40 + 56 = 96. It has
    // at least 1 pixel, because 0 means no slider.
    axis.sliderLength = std::max(1, int(float(trough) * axis.visible / (axis.max - axis.min)));
    axis.travel = trough - axis.sliderLength;
    axis.sliderPos = TROUGH + int(float(axis.travel) * (axis.pos - axis.min) / axis.range);
}

static uint32_t actionAt(const Axis &axis, int along)
{
    // Each test relies on those before it. With length 200 and a slider of 28 pixels at 96, 40 to
    // 95 pages back, 96 to 123 drags and 124 to 179 pages forward.
    return !axis.sliderLength                           ? NOTHING
           : along < TROUGH                             ? ARROW_BACK
           : along < axis.sliderPos                     ? PAGE_BACK
           : along < axis.sliderPos + axis.sliderLength ? DRAG
           : along < axis.length - BAR                  ? PAGE_FORWARD
                                                        : ARROW_FORWARD;
}

int vn_uiscrollPairIn(VN_UiScrollPair *pair, int x, int y)
{
    if (!pair)
        return 0;
    pair->pressAction = NOTHING;
    const int right = x - pair->rect->xmin, up = y - pair->rect->ymin;
    const bool isUpright = right >= 0 && right <= BAR && up > BAR,
               isLevel = up >= 0 && up <= BAR && right > BAR;
    // The owner's values may have changed since the last drawing, and vn_uiscrollPairDo doesn't
    // measure again.
    for (const bool upright : {true, false})
        measure(axisOf(pair, upright));
    if (!isUpright && !isLevel)
        return 0;

    const Axis axis = axisOf(pair, isUpright);
    pair->dragStart = isUpright ? up : right;
    pair->dragStartPos = axis.pos;
    const uint32_t action = actionAt(axis, pair->dragStart);
    // UPRIGHT is left out if there is nothing to do, so that 0 remains the only value for no
    // action. The press still counts as being on the bar.
    pair->pressAction = action ? action | uint32_t(isUpright * UPRIGHT) : 0;
    return 1;
}

void vn_uiscrollPairDo(VN_UiScrollPair *pair, int x, int y)
{
    if (!pair || !pair->pressAction)
        return;
    const Axis axis = axisOf(pair, pair->pressAction & UPRIGHT);
    const uint32_t action = pair->pressAction & ~uint32_t(UPRIGHT);
    const int moved = (axis.isUpright ? y : x) - axis.rectStart - pair->dragStart;
    switch (action) {
    case ARROW_BACK:
        axis.pos -= *pair->step;
        break;
    case ARROW_FORWARD:
        axis.pos += *pair->step;
        break;
    case PAGE_BACK:
        axis.pos -= axis.visible;
        break;
    case PAGE_FORWARD:
        axis.pos += axis.visible;
        break;
    default:
        // With travel 112 and range 80, a pointer moved by 14 pixels scrolls by 10 units. Counting
        // from the position at the press keeps rounding errors from adding up.
        if (axis.travel > 0)
            axis.pos = pair->dragStartPos + axis.range * float(moved) / float(axis.travel);
    }
    axis.pos = std::clamp(axis.pos, axis.min, axis.min + axis.range);

    // A press on the trough scrolls by one page only, even if the button is held.
    if (action == PAGE_BACK || action == PAGE_FORWARD)
        pair->pressAction = NOTHING;
}

void vn_uiscrollPairScroll(VN_UiScrollPair *pair, int steps)
{
    if (!pair)
        return;
    const Axis axis = axisOf(pair, /*isUpright=*/true);
    measure(axis);
    axis.pos = std::clamp(axis.pos + float(steps) * *pair->step, axis.min, axis.min + axis.range);
}

// ---- Drawing

static void setColour(const VN_RGB &colour)
{
    const float values[] = {colour.red, colour.green, colour.blue};
    gl::c3f(values);
}

// Draws a box given along and across the bar
static void box(const Axis &axis, int from, int to, int inset, void (*draw)(int, int, int, int))
{
    if (axis.isUpright)
        draw(inset, from, BAR - 1 - inset, to);
    else
        draw(from, inset, to, BAR - 1 - inset);
}

static void drawBar(const VN_UiScrollPair *pair, const Axis &axis)
{
    const int end = axis.length - 1;
    setColour(pair->background);
    box(axis, /*from=*/0, end, /*inset=*/0, VN_sboxfi);
    if (axis.sliderLength) {
        setColour(pair->fill);
        box(axis, axis.sliderPos, axis.sliderPos + axis.sliderLength - 1, /*inset=*/1, VN_sboxfi);
    }

    setColour(pair->foreground);
    box(axis, /*from=*/0, end, /*inset=*/0, gl::sboxi);
    box(axis, BAR, TROUGH, /*inset=*/0, gl::sboxi);
    box(axis, end - BAR, end, /*inset=*/0, gl::sboxi);
    if (axis.sliderLength)
        box(axis, axis.sliderPos - 1, axis.sliderPos + axis.sliderLength, /*inset=*/0, gl::sboxi);
    // The tip of each arrow lies towards its end of the bar. With length 200, the first has its
    // tip at 25 and its base at 36, the last its tip at 194 and its base at 183.
    const int tips[][2] = {{BAR + 5, 11}, {end - 5, -11}};
    for (const auto &[tip, depth] : tips) {
        const int corners[][2] = {{tip, 10}, {tip + depth, 3}, {tip + depth, 16}};
        gl::bgnclosedline();
        for (const auto &[along, across] : corners) {
            const int point[] = {axis.isUpright ? across : along, axis.isUpright ? along : across};
            gl::v2i(point);
        }
        gl::endclosedline();
    }
}

void vn_uiscrollPairDraw(VN_UiScrollPair *pair)
{
    if (!pair)
        return;
    gl::pushviewport();
    gl::pushmatrix();
    gl::viewport(pair->rect->xmin, pair->rect->xmax - 1, pair->rect->ymin, pair->rect->ymax - 1);
    // The half pixel puts whole coordinates on pixel centres, with 0 at the lower left corner of
    // the rectangle.
    gl::ortho2(-0.5f, float(pair->width) - 0.5f, -0.5f, float(pair->height) - 0.5f);
    for (const bool isUpright : {true, false}) {
        const Axis axis = axisOf(pair, isUpright);
        measure(axis);
        drawBar(pair, axis);
    }
    gl::popmatrix();
    gl::popviewport();
}
