// The rulers beside a view, with ticks at round world coordinates

#include "editor/view/rulers.h"

#include <stdio.h>

#include <algorithm>
#include <cmath>

#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/status.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/dopesheet.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// Draws strips with ticks and numbers along the left and bottom edges of a view's frame, next to
// its drawing area. VN_rulerDraw checks that the strip fits and hands it to the function for its
// type. The horizontal and vertical ones ask the view for the world coordinates at both ends of
// the drawing area, build a Scale from them, and draw a tick and perhaps a label at each call it
// makes. VN_rulerVertDopeSetView instead paints an empty strip and leaves its coordinates set up
// for the caller to draw in.
VN_Ruler vn_rulerDefault(int type)
{
    const bool isHorizontal = type == VN_RULER_HORIZONTAL;
    VN_Ruler ruler = {};
    ruler.type = type;
    // The height of a horizontal strip, but the width of a vertical one, which needs more because
    // its labels are written across it.
    ruler.size = isHorizontal ? 30 : 60;
    ruler.low = -5;
    ruler.high = 5;
    ruler.minTicks = isHorizontal ? 5 : 10;
    return ruler;
}

void vn_rulerTransfer(const VN_Ruler *from, VN_Ruler *to)
{
    *to = *from;
}

void VN_rulerSetActive(VN_Ruler *ruler, int active)
{
    if (!ruler)
        return;
    ruler->active = active;
    if (ruler->view)
        VN_getWindowViewport(ruler->view);
}

// ---- Ticks ----

// Returns the distance of the ticks, cut to one digit so that labels are short. 0: nothing can be drawn
static float stepOf(float range, int intervals)
{
    const float wanted = std::fabs(range / float(std::max(intervals, 1)));
    if (!std::isfinite(wanted))
        return 0;
    // Finds the power of ten for the first digit, from 0.0001 to 10000. A range of 137 in 5
    // intervals wants 27.4: digit becomes 10 and the step 20, so rounding gives more intervals
    // than asked for, not fewer. A wanted distance of 0.00005 gives 0.
    float digit = 0.0001f;
    while (digit < 10000 && wanted >= digit * 10)
        digit *= 10;
    // The small addition keeps a quotient such as 1.99999 from being cut to 1.
    return std::floor(wanted / digit + 1e-4f) * digit;
}

// centredIn: the text is centred at x, but stays in this frame
static void writeLabel(float value, float step, int x, int y, const VN_Irect *centredIn = nullptr)
{
    // Enough decimals for a one-digit step: 0.05 gets two, 2 gets one, 20 gets none.
    const int decimals = step < 0.001f ? 4 : step < 0.01f ? 3 : step < 0.1f ? 2 : step < 10 ? 1 : 0;
    char text[32];
    // A value within half a step of zero is printed as plain 0, so rounding can't produce "-0.0".
    snprintf(text, sizeof text, "%.*f", decimals, double(std::fabs(value) < step / 2 ? 0 : value));
    if (centredIn) {
        const int width = gl::strwidth(text);
        // The left limit is applied last and wins if the text is wider than the frame. With x 100,
        // a width of 30 and xmax 110, the text starts at 80 instead of 85.
        x = std::max(std::min(x - width / 2, centredIn->xmax - width), centredIn->xmin + 1);
    }
    gl::cmov2i(x, y);
    gl::charstr(text);
}

namespace
{
// The scale along one side of the drawing area
struct Scale {
    float low, high, step; // in world units; low may be the greater one
    int start, end;        // pixels

    // Linear from low at start to high at end, also when low is the greater one, as both
    // differences then change sign. With limits -5 to 5 on pixels 60 to 560, the value 2 is at
    // 410. Equal limits would divide by zero, but their step is 0 and eachTick returns first.
    int pixelOf(float value) const { return start + int(float(end - start) * (value - low) / (high - low)); }

    // Calls tick(value, pixel, labelled) for each whole and half step in view. Only whole steps have labels.
    template <class Tick>
    void eachTick(const Tick &tick) const
    {
        const float from = std::min(low, high), to = std::max(low, high), half = step / 2;
        // Numbers of the first and last half step in view. The tolerance keeps a tick that lies
        // exactly on an edge in spite of rounding. A step of 0 gives infinity or NaN here, which
        // the next test catches before the conversion to int.
        const float first = std::ceil(from / half - 1e-4f), last = std::floor(to / half + 1e-4f);
        if (!(step > 0) || last - first > 1000) // too many ticks to tell apart
            return;
        for (int i = 0; i <= int(last - first); ++i) {
            // Each position is computed from its number, so errors don't add up along the ruler.
            // Even numbers are whole steps, negative ones included.
            const float number = first + float(i);
            tick(number * half, pixelOf(number * half), std::fmod(number, 2.0f) == 0);
        }
    }
};
} // namespace

static void drawStrip(const VN_Irect &strip)
{
    gl::color(VN_viewRulerBack);
    VN_sboxfi(strip.xmin, strip.ymin, strip.xmax, strip.ymax);
    gl::color(VN_viewRuler);
    gl::sboxi(strip.xmin, strip.ymin, strip.xmax, strip.ymax);
}

static void line(int x1, int y1, int x2, int y2)
{
    gl::move2i(x1, y1);
    gl::draw2i(x2, y2);
}

static bool hasRoom(const VN_Ruler &ruler, const VN_Irect &frame)
{
    // Only a strip that stands upright takes width from the frame; the height is tested for all
    // types.
    const bool fitsAcross = ruler.type == VN_RULER_HORIZONTAL || ruler.size < frame.xmax - frame.xmin;
    return ruler.size + VN_titleHeight < frame.ymax - frame.ymin && fitsAcross;
}

static int sizeOf(const VN_Ruler *ruler)
{
    return ruler && ruler->active ? ruler->size : 0;
}

static void drawHorizontal(const VN_Ruler &ruler, __VN_Grafport *view)
{
    const VN_Irect &frame = view->frame, &area = view->viewport;
    drawStrip({frame.xmin, frame.xmax, frame.ymin, frame.ymin + ruler.size - 1});

    VN_Vector ends = {};
    // The result is not a point: x and y hold the world coordinates at the two ends of the axis.
    VN_windowLimitsHoriz(view, &ends);
    const Scale scale = {ends.x, ends.y, stepOf(ends.y - ends.x, ruler.minTicks), area.xmin, area.xmax};
    scale.eachTick([&](float value, int x, bool labelled) {
        line(x, area.ymin - (labelled ? 10 : 5), x, area.ymin - 2);
        if (labelled)
            writeLabel(value, scale.step, x, frame.ymin + 5, &frame);
    });
}

static void drawVertical(const VN_Ruler &ruler, __VN_Grafport *view)
{
    const VN_Irect &frame = view->frame, &area = view->viewport;
    // Starts at the top pixel row of the horizontal strip, so that their borders coincide, or at
    // the frame's edge if that ruler is hidden or absent.
    const int bottom = frame.ymin + std::max(sizeOf(view->horizRuler) - 1, 0);
    drawStrip({frame.xmin, frame.xmin + ruler.size - 1, bottom, frame.ymax - VN_titleHeight + 1});

    VN_Vector ends = {};
    VN_windowLimitsVert(view, &ends);
    const Scale scale = {ends.x, ends.y, stepOf(ends.y - ends.x, ruler.minTicks), area.ymin, area.ymax};
    scale.eachTick([&](float value, int y, bool labelled) {
        line(area.xmin - (labelled ? 10 : 5), y, area.xmin - 2, y);
        // Near the ends the tick stays but its label is left out, as the text would run over the
        // edge.
        if (labelled && y > bottom + 5 && y < area.ymax - 5)
            writeLabel(value, scale.step, frame.xmin + 5, y - 3);
    });
}

void VN_rulerDraw(VN_Ruler *ruler)
{
    if (!ruler || !ruler->view || VN_sysid <= 0)
        return;
    // A new type must be added both to this range and to the branches below, where the last one
    // takes whatever is left.
    if (ruler->type < VN_RULER_HORIZONTAL || ruler->type > VN_RULER_DOPESHEET)
        return vn_printMessage(VN_SEVERITY_ERROR, "Error -- rulerDraw: unknown ruler type.");
    if (!hasRoom(*ruler, ruler->view->frame))
        return;

    const InMainWindow current;
    gl::font(VN_appf);
    if (ruler->type == VN_RULER_HORIZONTAL)
        drawHorizontal(*ruler, ruler->view);
    else if (ruler->type == VN_RULER_VERTICAL)
        drawVertical(*ruler, ruler->view);
    else
        VN_dopeSheetAllItemDraw(ruler->view);
}

int VN_rulerVertDopeSetView(__VN_Grafport *view)
{
    if (!view->vertRuler)
        return 0;

    const VN_Irect &frame = view->frame;
    const int bottom = view->horizRuler ? view->horizRuler->size - 1 : 0;
    const VN_Irect strip = {frame.xmin, frame.xmin + view->vertRuler->size - 1, frame.ymin + bottom,
                            frame.ymax - VN_titleHeight + 1};
    VN_Vector ends = {};
    VN_windowLimitsVert(view, &ends);
    drawStrip(strip);
    // Tested before anything is pushed, so that a caller who gets 0 has nothing to pop. The strip
    // is already painted by then.
    if (stepOf(ends.y - ends.x, view->vertRuler->minTicks) == 0)
        return 0;

    gl::pushviewport();
    gl::pushmatrix();
    // Half a pixel more on each side puts whole coordinates at pixel centres. The caller draws in
    // the same pixel coordinates as the strip's, not from 0.
    gl::ortho2(float(strip.xmin) - 0.5f, float(strip.xmax) + 0.5f, float(strip.ymin) - 0.5f,
               float(strip.ymax) + 0.5f);
    gl::viewport(strip.xmin, strip.xmax, strip.ymin, strip.ymax);
    return 1;
}
