#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <utility>

#include "platform/gl/call.h"
#include "platform/gl/raster.h"

// Lines have one pixel for each step along their longer axis, including both ends. Both directions give the same
// pixels.
namespace gl
{

static int64_t floorDivide(int64_t a, int64_t b)
{
    return a / b - (a % b != 0 && (a < 0) != (b < 0));
}

static int64_t ceilDivide(int64_t a, int64_t b)
{
    return -floorDivide(-a, b);
}

namespace
{

// The steps of a line. `major` is the longer axis. The other coordinate is rounded half up regardless of the line's
// direction, so that both directions give the same pixels.
struct Course {
    int length, major, minor; // pixels along the longer axis, and the starting point
    int direction, slope;     // -1 or 1 along the longer axis; the change of `minor` over the whole length
    bool steep;

    Course(const Spot &from, const Spot &to)
        : Course(from, to, std::abs(to.row() - from.row()) > std::abs(to.column() - from.column()))
    {
    }
    Course(const Spot &from, const Spot &to, bool upwards) : steep(upwards)
    {
        const int dx = to.column() - from.column(), dy = to.row() - from.row();
        length = steep ? std::abs(dy) : std::abs(dx);
        major = steep ? from.row() : from.column();
        minor = steep ? from.column() : from.row();
        direction = (steep ? dy : dx) < 0 ? -1 : 1;
        slope = steep ? dx : dy;
    }

    int64_t rounded(int64_t step) const { return 2 * step * slope + length; } // in 1 / (2 * length) pixel

    bool liesIn(const Box &box, int shift) const
    {
        const int start = minor + shift, farMajor = major + direction * length, farMinor = start + slope;
        return steep ? box.holds(start, major) && box.holds(farMinor, farMajor)
                     : box.holds(major, start) && box.holds(farMajor, farMinor);
    }

    // Reduces the range of steps to those inside a box, for a line that is moved sideways by `shift`.
    void clip(const Box &box, int shift, int64_t &first, int64_t &last) const
    {
        if (liesIn(box, shift))
            return;
        const int low = steep ? box.bottom : box.left, high = steep ? box.top : box.right;
        first = std::max<int64_t>(first, direction > 0 ? low - major : major - high);
        last = std::min<int64_t>(last, direction > 0 ? high - major : major - low);

        const int64_t n = 2 * std::max(length, 1);
        const int64_t below = n * ((steep ? box.left : box.bottom) - minor - shift) - length;
        const int64_t above = n * ((steep ? box.right : box.top) - minor - shift + 1) - length;
        if (slope > 0) {
            first = std::max(first, ceilDivide(below, 2 * slope));
            last = std::min(last, ceilDivide(above, 2 * slope) - 1);
        } else if (slope < 0) {
            first = std::max(first, floorDivide(-above, -2 * slope) + 1);
            last = std::min(last, floorDivide(-below, -2 * slope));
        } else if (below > 0 || above <= 0) {
            last = first - 1;
        }
    }
};

// Walks along the pixels of a line
class Pen
{
  public:
    Pen(const Course &line, int shift, int64_t first) : course(line), n(2 * std::max(line.length, 1))
    {
        const int64_t start = first ? floorDivide(line.rounded(first), n) : 0;
        rest = line.rounded(first) - start * n;
        major = line.major + line.direction * static_cast<int>(first);
        minor = line.minor + shift + static_cast<int>(start);
    }
    int x() const { return course.steep ? minor : major; }
    int y() const { return course.steep ? major : minor; }
    void step()
    {
        major += course.direction;
        rest += 2 * course.slope;
        if (rest >= n) {
            rest -= n;
            minor++;
        } else if (rest < 0) {
            rest += n;
            minor--;
        }
    }

  private:
    const Course &course;
    const int64_t n;
    int64_t rest;
    int major, minor;
};

} // namespace

bool cutLine(Vertex &a, Vertex &b)
{
    float from = 0, until = 1;
    for (int plane = 0; plane < CUTS; plane++) {
        const float da = cutDistance(a.at, plane), db = cutDistance(b.at, plane);
        if (!(da >= 0) && !(db >= 0))
            return false;
        if (!(da >= 0))
            from = std::max(from, da / (da - db));
        if (!(db >= 0))
            until = std::min(until, da / (da - db));
    }
    if (!(from <= until))
        return false;
    const Vertex start = a;
    if (from > 0)
        a = between(start, b, from);
    if (until < 1)
        b = between(start, b, until);
    return true;
}

static void drawPlain(const Target &to, const Course &course, int shift, int64_t first, int64_t last,
                      uint32_t colour)
{
    Pen pen(course, shift, first);
    if (!course.steep && !course.slope) {
        const int count = static_cast<int>(last - first + 1);
        return span(to, course.direction > 0 ? pen.x() : pen.x() - count + 1, pen.y(), count, &colour,
                    /*step=*/0, nullptr, /*zStep=*/0);
    }
    for (int64_t i = first; i <= last; i++, pen.step()) {
        const size_t at = static_cast<size_t>(pen.y()) * to.stride + pen.x();
        for (int k = 0; k < to.buffers; k++)
            to.pixels[k][at] = (to.pixels[k][at] & ~to.mask) | (colour & to.mask);
    }
}

int lengthOf(const Spot &from, const Spot &end)
{
    return std::max(std::abs(end.column() - from.column()), std::abs(end.row() - from.row()));
}

bool isSteep(const Spot &from, const Spot &end)
{
    return std::abs(end.y - from.y) > std::abs(end.x - from.x);
}

bool isPoint(const Spot &from, const Spot &end)
{
    return end.x == from.x && end.y == from.y;
}

static bool isGap(uint16_t dashes, int64_t pixel)
{
    return !(dashes >> (pixel & 15) & 1);
}

// For threads that draw dense lines of one colour together. Most pixels have this colour already, and not writing them
// again keeps them in the caches of all processors.
static void setShared(uint32_t &shared, uint32_t kept, uint32_t added)
{
    const std::atomic_ref<uint32_t> pixel(shared);
    const uint32_t before = pixel.load(std::memory_order_relaxed), after = (before & kept) | added;
    if (before != after)
        pixel.store(after, std::memory_order_relaxed);
}

void drawSharedLine(const Target &to, const Segment &segment, uint32_t colour, uint16_t dashes)
{
    const auto &[from, end, phase, goesOn] = segment;
    const uint32_t kept = ~to.mask, added = colour & to.mask;
    const auto set = [&](int x, int y, int64_t step) {
        for (int k = 0; k < to.buffers && !isGap(dashes, phase + step); k++)
            setShared(to.pixels[k][static_cast<size_t>(y) * to.stride + x], kept, added);
    };
    // Most edges of a fine mesh have one or two pixels.
    if (const int length = lengthOf(from, end); length <= 1) {
        if (to.box.holds(from.column(), from.row()))
            set(from.column(), from.row(), 0);
        if (length && to.box.holds(end.column(), end.row()))
            set(end.column(), end.row(), 1);
        return;
    }

    const Course course(from, end);
    int64_t first = 0, last = course.length;
    course.clip(to.box, /*shift=*/0, first, last);
    if (first > last)
        return;
    Pen pen(course, /*shift=*/0, first);
    for (int64_t i = first; i <= last; i++, pen.step())
        set(pen.x(), pen.y(), i);
}

namespace
{

// Draws lines with the window's line style
class Stroke
{
  public:
    // rows: draw only these rows, in stored pixels, since other threads draw the others
    explicit Stroke(Window &w, const Box *rows = nullptr)
        : window(w), to(target(w, LINES)), frame(frameOf(w)), isPart(rows)
    {
        smooth = w.smoothLines && to.rgb;
        if (to.grain > 1 && (to.depth || smooth || w.fineLines)) { // lines of a scene use every stored pixel
            grain = to.grain;
            to = inStoredPixels(to);
            frame = fineFrame(w);
        }
        const auto style = screen().lineStyles.find(w.lineStyle);
        if (w.lineStyle && style != screen().lineStyles.end())
            dashes = style->second;
        if (rows)
            to.box = common(to.box, *rows);
    }
    ~Stroke()
    {
        if (!isPart)
            noteChangedRows(window, low, high);
    }
    Stroke(const Stroke &) = delete;
    Stroke &operator=(const Stroke &) = delete;

    // Leaves out end pixels that the adjacent segment also draws, since exclusive or would erase them.
    void segment(Vertex a, Vertex b, bool omitFirst, bool omitLast)
    {
        Spot from, end;
        const Point first = a.at, last = b.at;
        if (to.box.empty() || !cutLine(a, b) || !place(frame, a.at, from) || !place(frame, b.at, end))
            return;
        // Where a smooth line turns to its other axis, the adjacent segment can have left out the pixel at the corner. It
        // doesn't turn between two points at the same place.
        const bool steep = omitFirst && isPoint(from, end) ? window.steep : isSteep(from, end),
                   turns = std::exchange(window.steep, steep) != steep;
        if (!omitFirst)
            window.steepStart = steep;
        omitFirst = omitFirst && isSame(first, a.at) && !(smooth && turns);
        omitLast = omitLast && isSame(last, b.at) && !(smooth && window.steepStart != steep);

        const int margin = window.lineWidth + 1;
        low = std::min(low, std::min(from.row(), end.row()) / grain - margin);
        high = std::max(high, std::max(from.row(), end.row()) / grain + margin);
        phase = window.lineLength;
        window.lineLength += static_cast<unsigned>(draw(a, b, from, end, omitFirst, omitLast));
    }

    void drawPlaced(const Segment &segment, const Vertex &colour)
    {
        phase = segment.phase;
        draw(colour, colour, segment.from, segment.end, segment.goesOn, /*omitLast=*/false);
    }

    const ClipFrame &clipFrame() const { return frame; }

  private:
    static bool isSame(const Point &a, const Point &b) { return std::memcmp(&a, &b, sizeof a) == 0; }

    // Returns the length in pixels
    int draw(const Vertex &a, const Vertex &b, const Spot &from, const Spot &end, bool omitFirst,
             bool omitLast)
    {
        // Smooth lines go along their own longer axis. The end pixels of a short line can lie along the other one, on
        // which a step of one pixel leads far beyond its ends.
        const bool isBlended = smooth && !to.hit;
        const Course course = isBlended ? Course(from, end, isSteep(from, end)) : Course(from, end);
        const int64_t begin = omitFirst && !to.hit, stop = course.length - (omitLast && !to.hit);
        if (isBlended) {
            drawSmooth(course, a, b, from, end, begin, stop);
        } else {
            const int width = std::max(window.lineWidth, 1) * grain;
            for (int k = 0; k < width; k++)
                drawThin(course, a, b, from, end, begin, stop, k - (width - 1) / 2);
        }
        return lengthOf(from, end);
    }

    bool isGapAt(int64_t step) const { return dashes != SOLID_LINE && isGap(dashes, (phase + step) / grain); }

    uint32_t colourAt(const Vertex &a, const Vertex &b, float fraction, int z) const
    {
        if (!to.rgb)
            return b.index;
        if (window.depthCue) {
            const int *cue = window.cue; // as given to lRGBrange; the first colour belongs to zFar
            const float range = static_cast<float>(cue[7] - cue[6]);
            const float away = range ? std::clamp((z / FINE_Z - cue[6]) / range, 0.0f, 1.0f) : 0;
            float colour[4] = {0, 0, 0, 255};
            for (int i = 0; i < 3; i++)
                colour[i] = cue[3 + i] + (cue[i] - cue[3 + i]) * away;
            return pack(colour);
        }
        float colour[4];
        for (int i = 0; i < 4; i++)
            colour[i] = a.colour[i] + (b.colour[i] - a.colour[i]) * fraction;
        return pack(colour);
    }

    void drawThin(const Course &course, const Vertex &a, const Vertex &b, const Spot &from, const Spot &end,
                  int64_t first, int64_t last, int shift)
    {
        course.clip(to.box, shift, first, last);
        if (first > last)
            return;
        if (to.hit) {
            *to.hit = true;
            return;
        }

        const bool isOneColour =
            !to.rgb || (!window.depthCue && std::memcmp(a.colour, b.colour, sizeof a.colour) == 0);
        uint32_t colour = colourAt(a, b, /*fraction=*/1, 0);
        if (isOneColour && dashes == SOLID_LINE && to.plain() && to.grain == 1)
            return drawPlain(to, course, shift, first, last, colour);

        const int steps = std::max(course.length, 1);
        const bool isSimple = to.testsOnlyDepth() && to.grain == 1; // usual in shaded views
        Pen pen(course, shift, first);
        for (int64_t i = first; i <= last; i++, pen.step()) {
            if (isGapAt(i))
                continue;
            const int32_t z = static_cast<int32_t>(from.z + (end.z - from.z) * i / steps);
            if (!isOneColour)
                colour = colourAt(a, b, static_cast<float>(i) / steps, z);
            if (!isSimple) {
                span(to, pen.x(), pen.y(), 1, &colour, /*step=*/0, &z, /*zStep=*/0);
                continue;
            }
            const size_t at = static_cast<size_t>(pen.y()) * to.stride + pen.x();
            if (z <= to.depth[at]) {
                to.depth[at] = z;
                to.pixels[0][at] = colour;
            }
        }
    }

    // Each pixel across the line is weighted by how much of it the line covers.
    void drawSmooth(const Course &course, const Vertex &a, const Vertex &b, const Spot &from, const Spot &end,
                    int64_t first, int64_t last)
    {
        const double majorFrom = (course.steep ? from.y : from.x) / 256.0;
        const double minorFrom = (course.steep ? from.x : from.y) / 256.0;
        const double run = (course.steep ? end.y - from.y : end.x - from.x) / 256.0;
        const double rise = (course.steep ? end.x - from.x : end.y - from.y) / 256.0;
        const double half = std::max(window.lineWidth, 1) * grain / 2.0;
        const int steps = std::max(course.length, 1);

        for (int64_t i = first; i <= last; i++) {
            if (isGapAt(i))
                continue;
            const int major = course.major + course.direction * static_cast<int>(i);
            const double middle = minorFrom + (run ? (major + 0.5 - majorFrom) * rise / run : 0);
            const int32_t z = static_cast<int32_t>(from.z + (end.z - from.z) * i / steps);
            const uint32_t colour = colourAt(a, b, static_cast<float>(i) / steps, z);

            for (int minor = static_cast<int>(std::floor(middle - half)); minor < middle + half; minor++) {
                const int x = course.steep ? minor : major, y = course.steep ? major : minor;
                if (!to.box.holds(x, y))
                    continue;
                const double covered =
                    std::min(minor + 1.0, middle + half) - std::max<double>(minor, middle - half);
                const uint32_t alpha = static_cast<uint32_t>((colour >> 24) * std::min(covered, 1.0) + 0.5);
                const uint32_t pixel = (colour & 0xffffff) | alpha << 24;
                if (alpha)
                    span(to, x, y, 1, &pixel, /*step=*/0, &z, /*zStep=*/0);
            }
        }
    }

    Window &window;
    Target to;
    ClipFrame frame;
    const bool isPart;
    int grain = 1;                     // pixels of `to` along the side of a window pixel
    int low = INT_MAX, high = INT_MIN; // the changed rows
    uint16_t dashes = SOLID_LINE;
    unsigned phase = 0; // length of the line before the present segment, in pixels
    bool smooth = false;
};

} // namespace

ClipFrame strokeFrame(Window &window)
{
    return Stroke(window).clipFrame();
}

void strokeRows(Window &window, const Box &rows, const Vertex &colour,
                const std::function<bool(Segment &)> &next)
{
    Stroke stroke(window, &rows);
    for (Segment segment; next(segment);)
        stroke.drawPlaced(segment, colour);
}

void drawOpenLine(Window &window, Shape &shape)
{
    const std::vector<Vertex> &v = shape.vertices;
    if (v.size() < 2 || shape.drawn + 1 >= v.size())
        return;
    drawWaiting(window);
    if (!shape.drawn)
        window.lineLength = 0;

    Stroke stroke(window);
    for (; shape.drawn + 1 < v.size(); shape.drawn++) {
        const bool closing = shape.kind == CLOSED_LINE && shape.drawn + 2 == v.size() && v.size() > 2 &&
                             std::memcmp(&v.back().at, &v.front().at, sizeof v.front().at) == 0;
        stroke.segment(v[shape.drawn], v[shape.drawn + 1], shape.drawn > 0, closing);
    }
}

// Ends a closed line at its first vertex, unless it has only two vertices.
void finishLine(Window &window, Shape &shape)
{
    if (shape.kind == CLOSED_LINE && shape.vertices.size() > 2)
        shape.vertices.push_back(shape.vertices.front());
    drawOpenLine(window, shape);
}

void drawLine(Window &window, const std::vector<Vertex> &vertices, bool closed)
{
    Shape shape;
    shape.kind = closed ? CLOSED_LINE : LINE;
    shape.vertices = vertices;
    finishLine(window, shape);
}

void continueLine(Window &window, const Vertex &from, const Vertex &to, bool first)
{
    if (first)
        window.lineLength = 0;
    Stroke(window).segment(from, to, !first, /*omitLast=*/false);
}

// ---- Styles of lines ----

void deflinestyle(int number, int bits)
{
    logCall(__func__, number, bits);
    const auto lock = lockScreen();
    if (number)
        screen().lineStyles[number] = static_cast<uint16_t>(bits);
}

void setlinestyle(int number)
{
    if (recorded<setlinestyle>(__func__, number))
        return;
    if (const LockedWindow window; window)
        window->lineStyle = number;
}

int getlstyle()
{
    logCall(__func__);
    const LockedWindow window;
    return window ? window->lineStyle : 0;
}

void linewidth(int pixels)
{
    if (recorded<linewidth>(__func__, pixels))
        return;
    if (const LockedWindow window; window)
        window->lineWidth = std::clamp(pixels, 1, 255);
}

int getlwidth()
{
    logCall(__func__);
    const LockedWindow window;
    return window ? window->lineWidth : 0;
}

void linesmooth(int mode)
{
    if (recorded<linesmooth>(__func__, mode))
        return;
    if (const LockedWindow window; window)
        window->smoothLines = mode != SML_OFF;
}

void depthcue(int on)
{
    if (recorded<depthcue>(__func__, on))
        return;
    if (const LockedWindow window; window)
        window->depthCue = on;
}

void lRGBrange(int r1, int g1, int b1, int r2, int g2, int b2, int zNear, int zFar)
{
    if (recorded<lRGBrange>(__func__, r1, g1, b1, r2, g2, b2, zNear, zFar))
        return;
    const int range[] = {r1, g1, b1, r2, g2, b2, zNear, zFar};
    if (const LockedWindow window; window)
        std::copy_n(range, 8, window->cue);
}

} // namespace gl
