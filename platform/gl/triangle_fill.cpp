#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "platform/gl/raster.h"

// Fills triangles. A pixel belongs to a triangle if its centre lies inside. A centre on an edge belongs to the triangle
// on its right, or above a level edge. So adjacent triangles neither overlap nor leave gaps.
//
// Many triangles are filled together: the window is divided into bands, which the processors share.
namespace gl
{

namespace
{

// Finds the columns where an edge crosses the centres of rows. Each row is computed from the one below by additions.
class Edge
{
  public:
    Edge() = default;
    Edge(const Corner &low, const Corner &high, int row)
    {
        const int32_t dx = high.x - low.x, dy = high.y - low.y;
        if (dy <= 0)
            return;
        const int64_t along = int64_t{row} * 256 + 128 - low.y;
        const int64_t numerator = int64_t{low.x - 128} * dy + along * dx;
        size = int64_t{256} * dy;

        // The quotient of doubles is wrong by at most one; the remainder corrects it.
        column = static_cast<int>(static_cast<double>(numerator) / static_cast<double>(size));
        shortfall = column * size - numerator;
        while (shortfall < 0) {
            shortfall += size;
            column++;
        }
        while (shortfall >= size) {
            shortfall -= size;
            column--;
        }
        step = dx >= 0 ? dx / dy : -((dy - 1 - dx) / dy);
        remainder = 256 * (dx - int64_t{step} * dy);
    }

    void stepUp()
    {
        column += step;
        shortfall -= remainder;
        if (shortfall < 0) {
            shortfall += size;
            column++;
        }
    }

    int column = 0; // the first column whose centre is on the edge or to the right of it

  private:
    int step = 0;
    int64_t shortfall = 0, remainder = 0, size = 1;
};

template <class Value>
struct Plane {
    Value at, dx, dy; // value at the lowest corner, and its change for one pixel

    Value value(double x, double y) const
    {
        using Number = std::conditional_t<std::is_same_v<Value, double>, double, float>;
        return at + dx * static_cast<Number>(x) + dy * static_cast<Number>(y);
    }
};

class Filler
{
  public:
    Filler(const PendingDraws &all, const Run &run, const Triangle &triangle)
        : waiting(all), run(run), triangle(triangle), to(all.targets[static_cast<size_t>(triangle.target)]),
          a(all.corner(run, triangle.corners[0])), b(all.corner(run, triangle.corners[1])),
          c(all.corner(run, triangle.corners[2]))
    {
        const double x1 = (b.x - a.x) / 256.0, y1 = (b.y - a.y) / 256.0;
        const double x2 = (c.x - a.x) / 256.0, y2 = (c.y - a.y) / 256.0;
        area = x1 * y2 - x2 * y1;
        if (area == 0)
            return;

        const double inverseArea = 1 / area;
        const double dzx = ((b.z - a.z) * y2 - (c.z - a.z) * y1) * inverseArea;
        const double dzy = ((c.z - a.z) * x1 - (b.z - a.z) * x2) * inverseArea;
        depth = {a.z, dzx, dzy};
        slope = std::fabs(dzx) + std::fabs(dzy);
        behind = static_cast<int32_t>(std::clamp(to.displace * (slope + 2 * FINE_Z), 0.0, double(FARTHEST)));

        shares = Float4{float(y2 * inverseArea), float(y1 * inverseArea), float(x1 * inverseArea),
                        float(x2 * inverseArea)};
        simple = to.testsOnlyDepth();
    }

    void fillRows(int from, int end)
    {
        const int middle = std::clamp(firstRow(b.y), from, end);
        const bool isLongEdgeLeft = area > 0; // the middle corner lies to the right of the long edge
        if (area == 0 || from >= end)
            return;

        Edge longEdge(a, c, from);
        // Beyond its end, an almost level edge would give columns that overflow.
        Edge shortEdge = middle > from ? Edge(a, b, from) : Edge();
        for (int y = from; y < end; y++) {
            if (y == middle)
                shortEdge = Edge(b, c, y);
            const int start = std::max(isLongEdgeLeft ? longEdge.column : shortEdge.column, to.rowStart);
            const int right =
                std::min((isLongEdgeLeft ? shortEdge.column : longEdge.column) - 1, to.box.right);
            // The sums start at the same column with and without a clip box, so that both give the same colours.
            const int left = std::max(to.box.left - start, 0);
            for (int x = start + left / PART * PART; x <= right; x += PART)
                to.sunk ? shade<true>(x, y, std::max(to.box.left - x, 0), std::min(right - x + 1, PART))
                        : shade<false>(x, y, std::max(to.box.left - x, 0), std::min(right - x + 1, PART));
            longEdge.stepUp();
            shortEdge.stepUp();
        }
    }

  private:
    static constexpr int PART = 128;
    static constexpr double STEP_GROWTH = 0x1p-21; // for each unit of distance

    // The depth of one step by which a surface sinks. It is slightly more than the rounding errors of corner positions
    // and distances
    double stepAt(int32_t z) const
    {
        return slope / 128 + 2 + STEP_GROWTH * (to.isPerspective ? FARTHEST - z : z);
    }

    // Waits until a pixel is shaded, since half of a scene's triangles lie behind others.
    void findColours()
    {
        const CornerLook &first = waiting.look(run, triangle.corners[0]),
                         &second = waiting.look(run, triangle.corners[1]),
                         &third = waiting.look(run, triangle.corners[2]);
        const auto slope = [this, &first, &second, &third](Float4 CornerLook::*member) {
            const Float4 from = first.*member, up = second.*member - from, across = third.*member - from;
            return Plane<Float4>{from, up * shares[0] - across * shares[1],
                                 across * shares[2] - up * shares[3]};
        };
        isOneColour = !to.rgb || (std::memcmp(&first.colour, &second.colour, sizeof first.colour) == 0 &&
                                  std::memcmp(&first.colour, &third.colour, sizeof first.colour) == 0);
        if (!isOneColour)
            colours = slope(&CornerLook::colour);
        if (to.texture || to.fog)
            inverses = slope(&CornerLook::inverse);
        flat = to.rgb ? pack(first.colour) : triangle.index;
        hasColours = true;
    }

    // Shades the pixels from x + first to x + count - 1
    template <bool sinks>
    void shade(int x, int y, int first, int count)
    {
        // Members are copied: the compiler would read them again after each pixel that is written.
        const double dx = x + 0.5 - a.x / 256.0, dy = y + 0.5 - a.y / 256.0;
        const double z0 = to.depth ? depth.value(dx, dy) : 0, zdx = depth.dx;
        const auto zAt = [=](int i) {
            return static_cast<int32_t>(std::clamp(z0 + zdx * i, 0.0, double(FARTHEST)));
        };
        const size_t at = static_cast<size_t>(y) * to.stride + x;
        int32_t *const storedDepths = to.depth ? to.depth + at : nullptr;
        SinkingPolygon *const others = sinks ? to.sunk + at : nullptr;
        const float step = sinks ? static_cast<float>(stepAt(zAt(first))) : 0;
        const uint16_t sink = static_cast<uint16_t>(to.sink * 64), surface = to.surface;
        const bool isPerspective = to.isPerspective;

        // A surface sinks from z to z + steps * stepAt(z), so that lines on it stay in front of it.
        const double steps = sinks ? to.sink : 0, sunk = steps * stepAt(0), sunkAndDisplaced = sunk + behind;
        const double scale = 1 + steps * (to.isPerspective ? -STEP_GROWTH : STEP_GROWTH);
        const auto deeper = [=](int32_t z, double by) {
            return static_cast<int32_t>(std::min(z * scale + by, double(FARTHEST)));
        };

        // Of coinciding surfaces, the one that sinks least is visible; if they sink alike, the later one. Otherwise the
        // nearer surface is visible. Coinciding surfaces are equally steep, so the smaller step of the two is the
        // tolerance: a surface seen edge-on has a large depth range in each pixel, which must not count for others.
        const auto isSeen = [=](int i, int32_t z) {
            if (!sinks)
                return deeper(z, sunkAndDisplaced) <= storedDepths[i];
            if (storedDepths[i] == FARTHEST)
                return true;
            const SinkingPolygon &other = others[i];
            if (other.depthAfter != storedDepths[i]) // something else was drawn since
                return deeper(z, sunk) <= storedDepths[i];
            if (other.surface == surface)
                return z <= other.depth;
            // In perspective, steps are so fine that rounding moves models far from the origin by several of them. So
            // the tolerance grows with the difference between the steps by which the two surfaces sink.
            const float allowed = isPerspective ? std::max(std::abs(other.sink - sink) / 64.0f, 1.0f) : 1.0f;
            const float tolerance = allowed * std::min(step, other.step);
            return z - other.depth <= (other.sink < sink ? -tolerance : tolerance);
        };
        const auto noteSurface = [=](int i, int32_t z, int32_t depthAfter) {
            // Field by field: the processor would wait for a record that is put together in memory first.
            SinkingPolygon &own = others[i];
            own.depthAfter = depthAfter;
            own.depth = z;
            own.step = step;
            own.sink = sink;
            own.surface = surface;
        };
        if (simple) {
            uint32_t *const pixels = to.pixels[0] + at;
            while (first < count && !isSeen(first, zAt(first)))
                first++;
            if (first >= count)
                return;

            if (!hasColours)
                findColours();
            const Colours colour(*this, dx, dy);
            for (int i = first; i < count; i++) {
                const int32_t z = zAt(i);
                if (isSeen(i, z)) {
                    storedDepths[i] = deeper(z, sunkAndDisplaced);
                    if (sinks)
                        noteSurface(i, z, storedDepths[i]);
                    pixels[i] = colour.at(i);
                }
            }
            return;
        }

        if (!hasColours)
            findColours();
        const Colours colour(*this, dx, dy);
        int32_t z[PART];
        uint32_t row[PART];
        for (int i = first; i < count; i++) {
            z[i] = to.depth ? deeper(zAt(i), sunkAndDisplaced) : 0;
            if (sinks && isSeen(i, zAt(i))) {
                z[i] = std::min(z[i], storedDepths[i]); // or the usual depth test would reject it
                noteSurface(i, zAt(i), z[i]);
            } else if (sinks) {
                z[i] = FARTHEST + 1; // the depth test rejects this value
            }
            row[i] = colour.at(i);
        }
        if (first < count)
            span(to, x + first, y, count - first, row + first, /*step=*/1, z + first, /*zStep=*/1);
    }

    // The colours along a row.
    class Colours
    {
      public:
        Colours(const Filler &filler, double dx, double dy)
            : f(filler), flat(f.flat), isOneColour(f.isOneColour), plain(!f.to.texture && !f.to.fog)
        {
            if (!isOneColour) {
                colour = f.colours.value(dx, dy);
                change = f.colours.dx;
            }
            if (!plain)
                inverse = f.inverses.value(dx, dy);
        }

        uint32_t at(int i) const
        {
            uint32_t word = isOneColour ? flat : pack(colour + change * float(i));
            if (plain)
                return word;
            const Float4 there = inverse + f.inverses.dx * float(i);
            const float w = 1 / there[2];
            if (f.to.texture)
                word = f.textured(word, there[0] * w, there[1] * w);
            return f.to.fog ? f.fogged(word, there[3] * w) : word;
        }

      private:
        const Filler &f;
        const uint32_t flat;
        const bool isOneColour, plain;
        Float4 colour = {}, change = {}, inverse = {};
    };

    // Mixes the four bytes of two words, two at a time; weight: 0..256.
    static uint32_t mix(uint32_t a, uint32_t b, uint32_t weight)
    {
        const uint32_t even = ((a & 0xff00ff) * (256 - weight) + (b & 0xff00ff) * weight) >> 8 & 0xff00ff;
        const uint32_t odd = (a >> 8 & 0xff00ff) * (256 - weight) + (b >> 8 & 0xff00ff) * weight;
        return even | (odd & 0xff00ff00);
    }

    static int wrapped(int at, int size, int wrap)
    {
        const bool isMirrored = wrap == TX_MIRROR_EVEN || wrap == TX_MIRROR_ODD;
        if (at >= 0 && at < size && !isMirrored)
            return at;
        if (wrap == TX_CLAMP)
            return at < 0 ? 0 : size - 1;
        int from = at % size;
        from += from < 0 ? size : 0;
        const bool isOdd = (at - from) / size & 1;
        return isMirrored && isOdd == (wrap == TX_MIRROR_ODD) ? size - 1 - from : from;
    }

    // Rounds down; the plain conversion rounds towards 0.
    static int floorOf(float value)
    {
        const int truncated = int(value);
        return truncated - (static_cast<float>(truncated) > value);
    }

    static constexpr float ROUNDING = 1e-3f; // tolerance at the end of a texture

    static bool isBeyond(float at, float end) { return end != 0 && (at < -ROUNDING || at > end + ROUNDING); }

    static float inRound(float at, float round)
    {
        const bool isInFirst = at >= -ROUNDING && at < round - ROUNDING; // the usual case
        return isInFirst || round <= 0 ? at : at - round * std::floor((at + ROUNDING) / round);
    }

    // Keeps the next texel from being taken from the opposite end of the texture: the sides of a box lie exactly at its
    // end.
    static float clampedToEnd(float at, float end, int size)
    {
        return end != 0 ? std::clamp(at, 0.0f, (end * static_cast<float>(size) - 1) * 256) : at;
    }

    uint32_t textured(uint32_t colour, float s, float t) const
    {
        const Texture &texture = *to.texture;
        s = inRound(s, to.texturePeriod[0]);
        t = inRound(t, to.texturePeriod[1]);
        if (isBeyond(s, texture.end[0]) || isBeyond(t, texture.end[1]))
            return colour;
        const float half = texture.bilinear ? 128 : 0;
        const float u = clampedToEnd(s * texture.width * 256 - half, texture.end[0], texture.width),
                    v = clampedToEnd(t * texture.height * 256 - half, texture.end[1], texture.height);
        constexpr float LIMIT = 1 << 30;
        if (!(u > -LIMIT && u < LIMIT && v > -LIMIT && v < LIMIT))
            return colour;

        const int column = floorOf(u), row = floorOf(v);
        const int x0 = wrapped(column >> 8, texture.width, texture.wrap[0]);
        const int y0 = wrapped(row >> 8, texture.height, texture.wrap[1]);
        const uint32_t *low = texture.pixels.data() + static_cast<size_t>(y0) * texture.width;
        uint32_t texel = low[x0];
        if (texture.bilinear) {
            const int x1 = wrapped((column >> 8) + 1, texture.width, texture.wrap[0]);
            const int y1 = wrapped((row >> 8) + 1, texture.height, texture.wrap[1]);
            const uint32_t *high = texture.pixels.data() + static_cast<size_t>(y1) * texture.width;
            const uint32_t across = column & 255, up = row & 255;
            texel = mix(mix(low[x0], low[x1], across), mix(high[x0], high[x1], across), up);
        }
        if (colour == ~0u && !to.decal)
            return texel;
        return to.decal ? decal(colour, texel) : modulated(colour, texel);
    }

    static uint32_t times(uint32_t a, uint32_t b) { return (a * b * 257 + 32768) >> 16; }

    static uint32_t modulated(uint32_t a, uint32_t b)
    {
        return times(a & 0xff, b & 0xff) | times(a >> 8 & 0xff, b >> 8 & 0xff) << 8 |
               times(a >> 16 & 0xff, b >> 16 & 0xff) << 16 | times(a >> 24, b >> 24) << 24;
    }

    static uint32_t decal(uint32_t colour, uint32_t texel)
    {
        const uint32_t alpha = texel >> 24;
        return (mix(colour, texel, alpha + (alpha >> 7)) & 0xffffff) | (colour & 0xff000000);
    }

    uint32_t fogged(uint32_t colour, float clear) const
    {
        const uint32_t weight = uint32_t(std::min(std::max(0.0f, clear), 1.0f) * 256);
        return (mix(to.fogColour, colour, weight) & 0xffffff) | (colour & 0xff000000);
    }

    const PendingDraws &waiting;
    const Run &run;
    const Triangle &triangle;
    const Target &to;
    const Corner &a, &b, &c;
    double area;
    Plane<double> depth;
    double slope;   // change of the depth for one pixel
    int32_t behind; // how far the stored depth lies behind the real one
    Plane<Float4> colours, inverses;
    Float4 shares; // weights of the differences between corners, for one pixel to the right and one up
    bool isOneColour, simple, hasColours = false;
    uint32_t flat;
};

} // namespace

static constexpr int BAND = 32; // rows in a band

static void fillTogether(PendingDraws &waiting, int height)
{
    const size_t count = static_cast<size_t>(height + BAND - 1) / BAND;
    parallelFor(waiting.nbRuns, [&](size_t i) {
        const std::vector<Triangle> &triangles = waiting.runs[i].triangles;
        waiting.runs[i].bands.sort(static_cast<uint32_t>(triangles.size()), count, BAND, [&](uint32_t k) {
            return std::pair(triangles[k].from, triangles[k].end - 1);
        });
    });
    parallelFor(count, [&](size_t band) {
        const int bottom = static_cast<int>(band) * BAND;
        for (size_t i = 0; i < waiting.nbRuns; i++) {
            const Run &run = waiting.runs[i];
            for (const uint32_t number : run.bands[band]) {
                const Triangle &triangle = run.triangles[number];
                Filler(waiting, run, triangle)
                    .fillRows(std::max(triangle.from, bottom), std::min(triangle.end, bottom + BAND));
            }
        }
    });
}

static bool isWorthSharing(const PendingDraws &waiting)
{
    // For little work, starting threads would take longer. Triangles that are only picked may lie outside the window.
    constexpr int64_t ENOUGH = 1 << 14;
    int64_t work = 0;
    for (size_t i = 0; i < waiting.nbRuns; i++)
        for (const Triangle &triangle : waiting.runs[i].triangles)
            if ((work += triangle.end - triangle.from + 8) >= ENOUGH)
                return !waiting.targets.front().hit;
    return false;
}

void drawWaiting(Window &window)
{
    drawPointArrays(window);
    placeArrays(window);
    PendingDraws &waiting = *window.waiting;
    if (waiting.targets.empty())
        return;

    if (isWorthSharing(waiting))
        fillTogether(waiting, window.height * window.detail);
    else
        for (size_t i = 0; i < waiting.nbRuns; i++)
            for (const Triangle &triangle : waiting.runs[i].triangles)
                Filler(waiting, waiting.runs[i], triangle).fillRows(triangle.from, triangle.end);

    // Keeps most of the memory, since the next picture probably needs as much, even if a few small shapes are drawn
    // before.
    waiting.runs.resize(std::max(waiting.nbRuns, waiting.runs.size() * 15 / 16));
    for (Run &run : waiting.runs)
        run.clear();
    waiting.nbRuns = 1;
    waiting.shared.clear();
    waiting.sharedLooks.clear();
    waiting.codes.clear();
    waiting.targets.clear();
    window.stale = true;
    noteChangedRows(window, 0, window.height - 1);
}

} // namespace gl
