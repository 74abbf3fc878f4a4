/*
 * Decides where the pixels of a primitive go and writes them under the window's pattern, stencil
 * and depth tests, blending and logic operation. target() copies the window's state into a Target
 * and allocates the planes it needs; span() and fill() then draw through it, straight into the
 * window's buffers. A written pixel covers a square of stored pixels, and span() widens colours
 * and depths before store() tests and writes them. While picking, drawing sets a flag instead.
 * fill() clips to the target's box, but callers of span() must have done so already.
 */
#include "platform/gl/raster.h"

#include <algorithm>
#include <cmath>

namespace gl
{

// ---- Where pixels go ----

template <class T>
static T *allocated(std::vector<T> &buffer, size_t size, T value)
{
    // The content survives while the size stays the same. A new size refills the whole buffer and
    // may move it, so earlier pointers into it end here.
    if (buffer.size() != size)
        buffer.assign(size, value);
    return buffer.data();
}

static Box grained(const Box &box, int grain)
{
    // Both edges belong to the box, so the far ones go through the first pixel beyond: with grain
    // 2, columns 2 to 3 become 4 to 7.
    return {box.left * grain, (box.right + 1) * grain - 1, box.bottom * grain, (box.top + 1) * grain - 1};
}

Target inStoredPixels(Target target)
{
    // Box and rowStart have to be scaled before grain becomes 1. patternGrain stays, so the
    // pattern keeps its size on the window.
    target.box = grained(target.box, target.grain);
    target.rowStart *= target.grain;
    target.grain = 1;
    return target;
}

ClipFrame fineFrame(const Window &window)
{
    ClipFrame frame = frameOf(window);
    frame.viewport = grained(frame.viewport, window.grain());
    return frame;
}

Target target(Window &window, Use use)
{
    Target t;
    t.grain = t.patternGrain = window.grain();
    if (thread().extent)
        return t;
    Picking &picking = thread().picking;
    if (picking.buffer) {
        // Clearing must not count as a hit, so its target has neither buffers nor a flag.
        if (use == CLEARS)
            return t;
        t.hit = &picking.hit;
        t.box = picking.region ? common(window.viewport, picking.box) : window.viewport;
        t.rowStart = t.box.left;
        return t;
    }
    if (!screen().isPainted)
        return t;

    t.box = common(window.bounds(), window.clip);
    if (use != CLEARS && use != TEXT)
        t.box = common(t.box, window.viewport);
    if (t.box.empty())
        return t;
    // With a viewport from column 10 and a clip box from column 50, rowStart is 10 while the box
    // starts at 50, so sums along a row don't depend on clipping.
    t.rowStart = common(window.bounds(), window.viewport).left;

    Planes &planes = window.current();
    const size_t size = window.pixelCount();
    // Without double buffering, the front plane is drawn whatever window.buffers says. Planes in
    // use are packed from pixels[0] on, so the back plane alone also lands there.
    if (!planes.isDouble || window.buffers & FRNTBUFFER)
        t.pixels[t.buffers++] = allocated(planes.front, size, 0u);
    if (planes.isDouble && window.buffers & BCKBUFFER)
        t.pixels[t.buffers++] = allocated(planes.back, size, 0u);

    t.stride = window.width * t.grain;
    t.rgb = window.rgbDrawn();
    t.mask = t.rgb ? window.mask() : window.mask() & INDEX_BITS[window.drawn];
    t.logic = window.logic;
    if (use == CLEARS)
        return t;

    t.blendSource = window.blendSource;
    t.blendDestination = window.blendDestination;
    t.blendColour = window.blendColour;
    if (window.drawn == NORMAL && window.zTest) {
        // New depths start at the far end, so that the first pixel drawn at a place passes the
        // test.
        t.depth = allocated(window.depth, size, FARTHEST);
        t.depthAlways = window.zFunction == PASS_ALWAYS;
        if (use == FILLS && window.sink != 0 && !t.depthAlways)
            t.sunk = allocated(window.sunk, size, SinkingPolygon{});
    }
    if (window.drawn == NORMAL && window.stencil.on) {
        t.stencilled = allocated(window.stencilled, size, uint8_t{0});
        t.stencil = window.stencil;
    }
    if (use == FILLS && window.pattern) {
        const auto pattern = screen().patterns.find(window.pattern);
        // A pattern number that isn't defined leaves the shape solid.
        t.patterned = pattern != screen().patterns.end();
        if (t.patterned)
            t.pattern = pattern->second;
    }
    return t;
}

// ---- How pixels are written ----

static constexpr int CHUNK = 256;

// Multiplies two numbers of 0..255 that stand for 0..1.
static uint32_t multiplied(uint32_t a, uint32_t b)
{
    // Multiplying by 257 / 65536 comes close to dividing by 255, and 32768 rounds. 255 * 255 gives
    // 255 again, and 128 * 255 gives 128.
    return (a * b * 257 + 32768) >> 16;
}

// `shift` picks the component of the constant blend colour; alpha is the top byte of the source.
// Functions not listed count as a factor of one.
static uint32_t blendFactor(const Target &t, int function, uint32_t source, int shift)
{
    const uint32_t alpha = source >> 24, blend = t.blendColour >> shift & 0xff;
    switch (function) {
    case BF_ZERO:
        return 0;
    case BF_SA:
        return alpha;
    case BF_MSA:
        return 255 - alpha;
    case BF_C:
        return blend;
    case BF_MC:
        return 255 - blend;
    default:
        return 255;
    }
}

static uint32_t blended(const Target &t, uint32_t source, uint32_t there)
{
    uint32_t out = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        const uint32_t sum =
            multiplied(source >> shift & 0xff, blendFactor(t, t.blendSource, source, shift)) +
            multiplied(there >> shift & 0xff, blendFactor(t, t.blendDestination, source, shift));
        // Without the limit, a sum such as 200 + 100 would carry into the next component.
        out |= std::min(sum, 255u) << shift;
    }
    return out;
}

// The number of the operation is its truth table: bit 0 for source and target, bit 1 for source only, bit 2 for target
// only, bit 3 for neither.
static uint32_t combined(int operation, uint32_t source, uint32_t there)
{
    // Operation 3 sets the first two terms and yields the source unchanged; operation 6 yields
    // source xor target.
    return (operation & 1 ? source & there : 0) | (operation & 2 ? source & ~there : 0) |
           (operation & 4 ? ~source & there : 0) | (operation & 8 ? ~source & ~there : 0);
}

static void writePlain(uint32_t *pixels, int count, const uint32_t *colours, int step, uint32_t mask)
{
    // Copying relies on `step` being 0 or 1. With a partial mask, the bits outside it are kept
    // from the old pixel.
    if (mask == ~0u && !step)
        std::fill_n(pixels, count, *colours);
    else if (mask == ~0u)
        std::copy_n(colours, count, pixels);
    else
        for (int i = 0; i < count; i++)
            pixels[i] = (pixels[i] & ~mask) | (colours[i * step] & mask);
}

static void writeLive(const Target &t, uint32_t *pixels, int count, const uint32_t *colours, int step,
                      const uint8_t *live)
{
    // Blending takes precedence: the logic operation is ignored while it is on. The mask applies
    // last in either case.
    const bool blends = t.blends();
    for (int i = 0; i < count; i++) {
        if (!live[i])
            continue;
        uint32_t colour = colours[i * step];
        if (blends)
            colour = blended(t, colour, pixels[i]);
        else if (t.logic != LOGIC_SOURCE)
            colour = combined(t.logic, colour, pixels[i]);
        pixels[i] = (pixels[i] & ~t.mask) | (colour & t.mask);
    }
}

static void changeStencil(uint8_t &value, int operation, int ref)
{
    if (operation == STENCIL_REPLACE)
        value = static_cast<uint8_t>(ref);
}

// Applies pattern, stencil and depth test in this order, and clears `live` for pixels that fail one.
static void test(const Target &t, int x, int y, int count, const int32_t *z, int zStep, uint8_t *live)
{
    const size_t at = static_cast<size_t>(y) * t.stride + x;
    for (int i = 0; i < count; i++) {
        // Rows and columns repeat after 16 pattern pixels, and the leftmost one is the highest
        // bit: with patternGrain 1, x = 17 reads bit 14.
        if (t.patterned &&
            !(t.pattern[y / t.patternGrain & 15] >> (15 - ((x + i) / t.patternGrain & 15)) & 1)) {
            live[i] = 0;
            continue;
        }

        uint8_t *stencilled = t.stencilled ? t.stencilled + at + i : nullptr;
        const StencilTest &rule = t.stencil;
        // Only PASS_EQUAL can fail here, and only bits in rule.mask are compared. A failing pixel
        // leaves its depth untouched.
        if (stencilled && rule.function == PASS_EQUAL && ((*stencilled ^ rule.ref) & rule.mask)) {
            changeStencil(*stencilled, rule.fail, rule.ref);
            live[i] = 0;
            continue;
        }

        if (t.depth) {
            int32_t &depth = t.depth[at + i];
            // Equal depths pass, so the later of two coinciding shapes shows. With depthAlways the
            // new depth is still stored.
            live[i] = t.depthAlways || z[i * zStep] <= depth;
            if (live[i])
                depth = z[i * zStep];
        }
        // Without a depth test, live[i] is still 1 here, so the pass operation applies.
        if (stencilled)
            changeStencil(*stencilled, live[i] ? rule.pass : rule.zFail, rule.ref);
    }
}

// Positions are in stored pixels
static void store(const Target &t, int x, int y, int count, const uint32_t *colours, int step,
                  const int32_t *z, int zStep)
{
    const size_t at = static_cast<size_t>(y) * t.stride + x;
    if (t.plain()) {
        for (int b = 0; b < t.buffers; b++)
            writePlain(t.pixels[b] + at, count, colours, step, t.mask);
        return;
    }

    uint8_t live[CHUNK];
    for (int first = 0; first < count; first += CHUNK) {
        const int length = std::min(count - first, CHUNK);
        std::fill_n(live, length, uint8_t{1});
        // Tests run once per piece, before any buffer is written, because they change depth and
        // stencil. A second run for the other buffer could give a different result.
        test(t, x + first, y, length, z + first * zStep, zStep, live);
        for (int b = 0; b < t.buffers; b++)
            writeLive(t, t.pixels[b] + at + first, length, colours + first * step, step, live);
    }
}

void span(const Target &t, int x, int y, int count, const uint32_t *colours, int step, const int32_t *z,
          int zStep)
{
    if (t.hit) {
        *t.hit = true;
        return;
    }
    if (t.grain == 1)
        return store(t, x, y, count, colours, step, z, zStep);

    // A piece must fit the arrays after widening: grain 3 allows 85 written pixels, which become
    // 255 stored ones.
    const int grain = t.grain, most = CHUNK / grain;
    uint32_t wideColours[CHUNK];
    int32_t wideZ[CHUNK];
    for (int first = 0; first < count; first += most) {
        const int length = std::min(count - first, most);
        // With step 0 nothing is widened, and the single colour is passed on as it is. The same
        // holds for depth.
        for (int i = 0; step && i < length; i++)
            std::fill_n(wideColours + i * grain, grain, colours[(first + i) * step]);
        for (int i = 0; zStep && i < length; i++)
            std::fill_n(wideZ + i * grain, grain, z[(first + i) * zStep]);
        for (int line = 0; line < grain; line++)
            store(t, (x + first) * grain, y * grain + line, length * grain, step ? wideColours : colours,
                  step ? 1 : 0, zStep ? wideZ : z, zStep ? 1 : 0);
    }
}

void fill(const Target &t, const Box &box, uint32_t colour, int z)
{
    const Box inside = common(box, t.box);
    if (inside.empty())
        return;
    // The flag is set only after clipping, so a box outside the picking region is no hit.
    if (t.hit) {
        *t.hit = true;
        return;
    }
    const int32_t depth = z;
    // Each call gets its own rows, so threads never write the same pixel. `end` is exclusive,
    // while inside.top is the last row itself.
    parallelForRows(inside.bottom, inside.top, inside.width(), [&](int from, int end) {
        for (int y = from; y < end; y++)
            span(t, inside.left, y, inside.width(), &colour, /*step=*/0, &depth, /*zStep=*/0);
    });
}

// ---- Places ----

Vertex between(const Vertex &a, const Vertex &b, float t)
{
    const auto mix = [t](float from, float to) { return from + (to - from) * t; };
    // Whatever isn't mixed below keeps the value of b. Positions are mixed before the division by
    // w, so t measures along the edge in clip space.
    Vertex out = b;
    out.at = {mix(a.at.x, b.at.x), mix(a.at.y, b.at.y), mix(a.at.z, b.at.z), mix(a.at.w, b.at.w)};
    for (int i = 0; i < 4; i++)
        out.colour[i] = mix(a.colour[i], b.colour[i]);
    for (int i = 0; i < 2; i++)
        out.texture[i] = mix(a.texture[i], b.texture[i]);
    out.fog = mix(a.fog, b.fog);
    return out;
}

} // namespace gl
