/*
 * Keeps a position between 0 and total - visible, draws it as a slider, and follows a press on the
 * bar until the buttons are up. Every change of the position goes through moveTo(), which clamps
 * it, redraws the bar and calls the owner back if asked. Drawing and presses share one measure,
 * the distance along the bar from its start, so most code needn't know whether the bar is
 * vertical. During a press, pressedPart tells the steps what to repeat and the drawing which arrow
 * to invert.
 */
#include "editor/ui/scrollbar.h"

#include <unistd.h>

#include <algorithm>

#include "core/model/graflist/colour.h"
#include "core/model/view.h"
#include "core/system/alloc.h"
#include "core/system/event.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

using namespace gl;

// Both arrows are at the far end of the bar: first the arrow towards the start, then the one towards the end. The rest
// is the trough.
static constexpr int THICKNESS = 20, ARROWS = 39, LEAST_SLIDER = 5, BEYOND = 5;

namespace
{
// The order matters: moveByPressedPart() uses these values as an index. NONE is 0, which a new bar
// has from VN_calloc.
enum Part { NONE, TO_START, TO_END, SLIDER, BEFORE_SLIDER, BEHIND_SLIDER };
}

static int ticks(int milliseconds)
{
    // At 100 ticks per second, 250 ms become 25 ticks. Fractions are dropped and negative times
    // become 0.
    return int(sysconf(_SC_CLK_TCK) * std::max(milliseconds, 0) / 1000);
}

__VN_Scrollbar *VN_scrollbarCreate(__VN_Grafport *view, int x, int y, int length, int vertical, int total,
                                   int visible, int position, int page, int left, int middle, int right,
                                   void *userData, VN_ScrollbarFunc callback)
{
    auto *bar = static_cast<__VN_Scrollbar *>(VN_calloc(1, sizeof(__VN_Scrollbar)));
    if (!bar)
        return nullptr;
    bar->grafport = view;
    bar->x = x;
    bar->y = y;
    bar->length = length;
    bar->vertical = vertical;
    VN_scrollbarSetDelays(bar, /*first=*/250, /*repeat=*/50);
    bar->userData = userData;
    bar->callback = callback;
    VN_scrollbarSetIncrements(bar, left, middle, right);
    // This comes last because a position other than 0 draws the bar, which needs its place and
    // length. The owner isn't called back during the creation.
    VN_scrollbarSetUnits(bar, total, visible, position, page, /*notify=*/0);
    return bar;
}

void VN_scrollbarSetIncrements(__VN_Scrollbar *bar, int left, int middle, int right)
{
    bar->stepLeft = uint32_t(std::max(left, 0));
    bar->stepMiddle = uint32_t(std::max(middle, 0));
    bar->stepRight = uint32_t(std::max(right, 0));
}

void VN_scrollbarSetDelays(__VN_Scrollbar *bar, int first, int repeat)
{
    bar->firstDelay = ticks(first);
    bar->repeatDelay = ticks(repeat);
}

void VN_scrollbarSetUserData(__VN_Scrollbar *bar, void *userData)
{
    bar->userData = userData;
}

void VN_scrollbarSetCallback(__VN_Scrollbar *bar, VN_ScrollbarFunc callback)
{
    bar->callback = callback;
}

int VN_scrollbarIsVertical(__VN_Scrollbar *bar)
{
    return bar->vertical;
}

// ---- Position

static void moveTo(__VN_Scrollbar *bar, int64_t position, bool notify)
{
    // With total 100 and visible 30, a wanted position of 90 becomes 70. The subtraction can't
    // wrap, because VN_scrollbarSetUnits keeps visible within total.
    const uint32_t wanted = uint32_t(std::clamp<int64_t>(position, 0, bar->total - bar->visible));
    if (wanted == bar->position)
        return;
    // The new position is stored first, so that the drawing and the callback both find it in the
    // bar.
    bar->position = wanted;
    VN_scrollbarDraw(bar, /*front=*/1);
    if (notify && bar->callback)
        bar->callback(bar, bar->userData, int(wanted));
}

static void moveBy(__VN_Scrollbar *bar, int64_t units, bool notify)
{
    // The sum has 64 bits, so position 2 moved by -5 gives -3, which moveTo() raises to 0, instead
    // of a huge unsigned number.
    moveTo(bar, bar->position + units, notify);
}

void VN_scrollbarSetSlider(__VN_Scrollbar *bar, int position, int notify)
{
    moveTo(bar, position, notify);
}

void VN_scrollbarSetUnits(__VN_Scrollbar *bar, int total, int visible, int position, int page, int notify)
{
    bar->total = uint32_t(std::max(total, 0));
    // Needs the new total, and moveTo() needs both. If the clamped position stays the same,
    // nothing is redrawn, even if the sizes have changed.
    bar->visible = std::min(uint32_t(std::max(visible, 0)), bar->total);
    bar->page = uint32_t(std::max(page, 0));
    moveTo(bar, position, notify);
}

void VN_scrollbarMoveUp(__VN_Scrollbar *bar, int units, int notify)
{
    moveBy(bar, -int64_t(units), notify);
}

void VN_scrollbarMoveLeft(__VN_Scrollbar *bar, int units, int notify)
{
    moveBy(bar, -int64_t(units), notify);
}

void VN_scrollbarMoveDown(__VN_Scrollbar *bar, int units, int notify)
{
    moveBy(bar, units, notify);
}

void VN_scrollbarMoveRight(__VN_Scrollbar *bar, int units, int notify)
{
    moveBy(bar, units, notify);
}

void VN_scrollbarPageUp(__VN_Scrollbar *bar, int notify)
{
    // The page is unsigned, so it is widened before the sign changes; otherwise the result would
    // wrap to a large positive number.
    moveBy(bar, -int64_t(bar->page), notify);
}

void VN_scrollbarPageLeft(__VN_Scrollbar *bar, int notify)
{
    moveBy(bar, -int64_t(bar->page), notify);
}

void VN_scrollbarPageDown(__VN_Scrollbar *bar, int notify)
{
    moveBy(bar, bar->page, notify);
}

void VN_scrollbarPageRight(__VN_Scrollbar *bar, int notify)
{
    moveBy(bar, bar->page, notify);
}

// ---- Along the bar, from its start: the left end, or the top

namespace
{
struct Extent {
    int start, length;
};
} // namespace

static Extent sliderOf(const __VN_Scrollbar *bar)
{
    // The arrows take 39 pixels, not 40, because they share one line: with length 239 they cover
    // 200 to 219 and 219 to 238, and the trough has 200 pixels.
    const int trough = bar->length - ARROWS;
    // Without units, or without room for a slider that can move, the slider fills the whole
    // trough.
    if (bar->total == 0 || trough <= LEAST_SLIDER)
        return {0, std::max(trough, 0)};
    // In a trough of 200 pixels, position 50 of 100 units with 25 visible gives start 101 and
    // length 50. At the last position, 75, the start would be 151, so it is limited to 150 to stay
    // in the trough.
    const int start = int(int64_t(bar->position) * trough / bar->total) + 1;
    const int length = std::max(int(int64_t(bar->visible) * trough / bar->total), LEAST_SLIDER);
    return {std::min(start, trough - length), length};
}

static int alongBar(const __VN_Scrollbar *bar, int x, int y)
{
    // y grows upwards but a vertical bar is measured downwards from its top: with the top at 300,
    // a pointer at 280 is 20 along.
    return bar->vertical ? bar->y - y : x - bar->x;
}

static Part partAt(const __VN_Scrollbar *bar, int along)
{
    // NONE is never returned: points before the bar count as BEFORE_SLIDER and points behind it as
    // TO_END, so the press has to be on the bar already.
    const Extent slider = sliderOf(bar);
    return along < slider.start                   ? BEFORE_SLIDER
           : along < slider.start + slider.length ? SLIDER
           : along < bar->length - ARROWS         ? BEHIND_SLIDER
           : along < bar->length - THICKNESS      ? TO_START
                                                  : TO_END;
}

// ---- Drawing

static void fillAlong(const __VN_Scrollbar *bar, int from, int to, int inset)
{
    if (bar->vertical)
        VN_sboxfi(bar->x + inset, bar->y - to, bar->x + THICKNESS - 1 - inset, bar->y - from);
    else
        VN_sboxfi(bar->x + from, bar->y - THICKNESS + 1 + inset, bar->x + to, bar->y - inset);
}

static void outlineAlong(const __VN_Scrollbar *bar, int from, int to)
{
    if (bar->vertical)
        sboxi(bar->x, bar->y - to, bar->x + THICKNESS - 1, bar->y - from);
    else
        sboxi(bar->x + from, bar->y - THICKNESS + 1, bar->x + to, bar->y);
}

// Draws a button of 20 pixels. Its arrow points to the end of the bar, or to the start if `direction` is -1
static void drawArrow(const __VN_Scrollbar *bar, int from, int direction, bool isPressed)
{
    const int to = from + THICKNESS - 1;
    if (isPressed) {
        color(VN_windowText);
        fillAlong(bar, from, to, /*inset=*/0);
    }
    color(VN_windowText);
    outlineAlong(bar, from, to);

    // The tip is 5 pixels from the edge it points to: a button from 219 to 238 with direction 1
    // has its tip at 233 and its base at 223.
    const int tip = direction > 0 ? to - 5 : from + 5, base = tip - direction * 10;
    const int corners[][2] = {{tip, 10}, {base, 5}, {base, 15}};
    color(isPressed ? VN_windowViewport : VN_windowText);
    bgnpolygon();
    for (const auto &[along, across] : corners) {
        const int down[] = {bar->x + across, bar->y - along}, right[] = {bar->x + along, bar->y - across};
        v2i(bar->vertical ? down : right);
    }
    endpolygon();
}

void VN_scrollbarDraw(__VN_Scrollbar *bar, int front)
{
    if (!hasMainWindow() || !bar->grafport || !bar->grafport->visible)
        return;
    const OnWholeScreen drawing;
    if (!front)
        frontbuffer(0);

    const int end = bar->length - 1;
    // The background goes first, as it would cover everything else.
    color(VN_windowViewport);
    fillAlong(bar, /*from=*/0, end, /*inset=*/0);
    color(VN_windowText);
    outlineAlong(bar, /*from=*/0, end);
    drawArrow(bar, end - 2 * THICKNESS + 2, /*direction=*/-1, bar->pressedPart == TO_START);
    drawArrow(bar, end - THICKNESS + 1, /*direction=*/1, bar->pressedPart == TO_END);

    const Extent slider = sliderOf(bar);
    color(VN_viewBack);
    fillAlong(bar, slider.start + 1, slider.start + slider.length - 1, /*inset=*/3);
}

void VN_scrollbarSetPos(__VN_Scrollbar *bar, int x, int y, int length)
{
    bar->x = x;
    bar->y = y;
    bar->length = length;
    VN_scrollbarDraw(bar, /*front=*/1);
}

// ---- A press, followed until all buttons are up

static uint32_t stepOf(const __VN_Scrollbar *bar, int button)
{
    // Any other button code gets the step of the left button.
    return button == RIGHTMOUSE ? bar->stepRight : button == MIDDLEMOUSE ? bar->stepMiddle : bar->stepLeft;
}

static void moveByPressedPart(__VN_Scrollbar *bar, int button)
{
    const int64_t step = stepOf(bar, button), page = bar->page;
    const int64_t units[] = {0, -step, step, 0, -page, page}; // indexed by Part
    moveBy(bar, units[bar->pressedPart], /*notify=*/true);
}

// Moves the slider with the pointer, which may leave the trough by a few pixels.
static void drag(__VN_Scrollbar *bar, int pressedAlong, uint32_t startPosition)
{
    const int trough = bar->length - ARROWS;
    if (trough <= 0)
        return;
    int x, y;
    VN_getMouse(&x, &y);
    // Only the pointer is limited here; moveTo() limits the position. With 100 units on a trough
    // of 200 pixels, 20 pixels move the start position by 10 units. Counting from the start of the
    // press brings the old position back when the pointer returns.
    const int along = std::clamp(alongBar(bar, x, y), -BEYOND, trough + BEYOND);
    moveTo(bar, startPosition + int64_t(along - pressedAlong) * bar->total / trough, /*notify=*/true);
}

void VN_scrollbarHandleEvent(__VN_Scrollbar *bar, VN_Event *event)
{
    const double tick = 1.0 / double(sysconf(_SC_CLK_TCK));
    const int pressedAlong = alongBar(bar, event->x, event->y);
    const uint32_t startPosition = bar->position;
    bar->pressedPart = partAt(bar, pressedAlong);
    // The first step comes at once, before any delay. For the slider it is 0 units.
    moveByPressedPart(bar, event->code);
    // moveTo() draws only if the position changes, so this shows the pressed arrow even at the end
    // of the range.
    VN_scrollbarDraw(bar, /*front=*/1);

    double nextStep = irix::now() + bar->firstDelay * tick;
    while (vn_buttonHeld()) {
        if (bar->pressedPart == SLIDER) {
            drag(bar, pressedAlong, startPosition);
        } else if (irix::now() >= nextStep) {
            // The part and the button stay those of the press, wherever the pointer has gone
            // since.
            moveByPressedPart(bar, event->code);
            nextStep = irix::now() + bar->repeatDelay * tick;
        }
        irix::pause(0.001);
    }
    // Has to be reset before the drawing, or the arrow would stay inverted.
    bar->pressedPart = NONE;
    VN_scrollbarDraw(bar, /*front=*/1);
}
