/*
 * Picks the planes and buffers that drawing goes to, swaps and copies front and back, clears, sets
 * the depth and stencil tests, and adds up pictures. Calls that change how later drawing is done
 * hold a RestyledWindow, and those that work on pixels a FlushedWindow. The depth, stencil and
 * accumulation buffers are sized on first use here, so an empty one means that it wasn't needed
 * yet. The rows from differLow to differHigh, one range for normal and overlay planes, are those
 * that swapping reports and samebuffers() copies.
 */
#include <algorithm>

#include "platform/gl/call.h"
#include "platform/gl/input.h"
#include "platform/gl/raster.h"
#include "platform/irix/clock.h"

// Draw modes and buffers, clearing and tests.
namespace gl
{

void drawmode(int planes)
{
    if (recorded<drawmode>(__func__, planes))
        return;
    const RestyledWindow window;
    if (!window)
        return;
    if (planes != NORMALDRAW && planes != OVERDRAW && planes != PUPDRAW)
        return wrongUse("unknown draw mode");
    window->drawn = planes == NORMALDRAW ? NORMAL : planes == OVERDRAW ? OVERLAY : POPUP;
}

int getdrawmode()
{
    logCall(__func__);
    const LockedWindow window;
    // Indexed by PlaneKind, so the order must be that of NORMAL, OVERLAY and POPUP.
    const int modes[] = {NORMALDRAW, OVERDRAW, PUPDRAW};
    return window ? modes[window->drawn] : 0;
}

static void chooseBuffer(int buffer, bool on)
{
    if (const RestyledWindow window; window)
        window->buffers = on ? window->buffers | buffer : window->buffers & ~buffer;
}

void frontbuffer(int on)
{
    if (!recorded<frontbuffer>(__func__, on))
        chooseBuffer(FRNTBUFFER, on);
}

void backbuffer(int on)
{
    if (!recorded<backbuffer>(__func__, on))
        chooseBuffer(BCKBUFFER, on);
}

int getbuffer()
{
    logCall(__func__);
    const LockedWindow window;
    return window ? window->buffers : 0;
}

// A buffer that was never drawn into is empty, and can be swapped all the same.
static void swap(int planes)
{
    const FlushedWindow window(TELLS_CHANGES);
    if (!window)
        return;
    // planes is a set of bits, so one call can swap both kinds; planes with a single buffer are
    // passed over.
    if (planes & NORMALDRAW && window->planes[NORMAL].isDouble)
        std::swap(window->planes[NORMAL].front, window->planes[NORMAL].back);
    if (planes & OVERDRAW && window->planes[OVERLAY].isDouble)
        std::swap(window->planes[OVERLAY].front, window->planes[OVERLAY].back);
    noteChangedRows(*window, window->differLow, std::min(window->differHigh, window->height - 1));
    showScreen();
}

void swapbuffers()
{
    if (!recorded<swapbuffers>(__func__))
        swap(NORMALDRAW);
}

void mswapbuffers(int planes)
{
    if (!recorded<mswapbuffers>(__func__, planes))
        swap(planes);
}

void samebuffers()
{
    logCall(__func__);
    const FlushedWindow window(TELLS_CHANGES); // the visible picture doesn't change
    if (!window)
        return;
    const int low = window->differLow, high = std::min(window->differHigh, window->height - 1);
    for (const PlaneKind kind : {NORMAL, OVERLAY}) {
        Planes &planes = window->planes[kind];
        if (!planes.isDouble || low > high)
            continue;
        // The normal planes store detail by detail pixels for each window pixel, the overlay just
        // one. With detail 2, window rows 3 to 5 are stored rows 6 to 11.
        const int grain = kind == NORMAL ? window->detail : 1, width = window->width * grain;
        // Must come before the copy: a back buffer that was never drawn into has no storage yet.
        // If the front is empty, the back is emptied too.
        planes.back.resize(planes.front.size());
        if (!planes.front.empty())
            parallelForRows(low * grain, (high + 1) * grain - 1, width, [&](ptrdiff_t from, ptrdiff_t end) {
                std::copy_n(planes.front.data() + from * width, (end - from) * width,
                            planes.back.data() + from * width);
            });
    }
    // Low above high marks an empty range, so a second call copies nothing until rows differ
    // again.
    window->differLow = INT_MAX;
    window->differHigh = -1;
}

void gflush()
{
    logCall(__func__);
    const LockedWindow window;
    showScreen();
}

void finish()
{
    logCall(__func__);
    catchUp();
    const LockedWindow window;
    showScreen();
}

void gsync()
{
    logCall(__func__);
    {
        // The inner block gives up the lock before the pause, so that other threads aren't held up
        // for a frame.
        const LockedWindow window;
        showScreen();
        if (!displayConnected())
            return;
    }
    // Waits for the next multiple of 1/60 second: at 10.005 s, 600 whole frames end at 10.0, so
    // 0.005 is taken from 0.0167 and the pause is about 0.0117 s.
    const double frame = 1.0 / 60, now = irix::now();
    irix::pause(frame - (now - frame * static_cast<double>(static_cast<int64_t>(now / frame))));
}

// ---- Clearing ----

// Fills the depth, stencil or accumulation buffer of a window within the clip box
template <class T>
static void fillStored(const Window &window, std::vector<T> &buffer, T value)
{
    const Box box = common(window.bounds(), window.clip);
    const int detail = window.detail;
    if (box.empty())
        return;
    // The box counts window pixels, the buffer stored ones. With width 100, detail 2 and left 10,
    // stored row 6 is filled from (600 + 10) * 2 = 1220, which is 6 rows of 200 plus 20.
    parallelForRows(box.bottom * detail, (box.top + 1) * detail - 1, box.width() * detail,
                    [&](int from, int end) {
                        for (ptrdiff_t y = from; y < end; y++)
                            std::fill_n(buffer.begin() + (y * window.width + box.left) * detail,
                                        box.width() * detail, value);
                    });
}

static void clearDepth(Window &window, int z)
{
    if (thread().picking.buffer || window.drawn != NORMAL)
        return;
    // Filled over the whole window first, as the fill below reaches only the clip box and the rest
    // needs a valid depth.
    if (window.depth.empty())
        window.depth.assign(window.pixelCount(), FARTHEST);
    fillStored(window, window.depth, std::clamp(z, 0, +Z_FAR) * FINE_Z);
}

void clear()
{
    if (recorded<gl::clear>(__func__))
        return;
    if (const FlushedWindow window; window)
        fill(target(*window, CLEARS), window->bounds(), window->colour(), 0);
}

void czclear(uint32_t colour, int z)
{
    if (recorded<czclear>(__func__, colour, z))
        return;
    const FlushedWindow window;
    if (!window)
        return;
    fill(target(*window, CLEARS), window->bounds(), colour, 0);
    // In the overlay or pop-up planes only the colour is filled, as clearDepth() returns early.
    clearDepth(*window, z);
}

void zclear()
{
    if (recorded<zclear>(__func__))
        return;
    if (const FlushedWindow window; window)
        clearDepth(*window, Z_FAR);
}

void sclear(int value)
{
    if (recorded<sclear>(__func__, value))
        return;
    const FlushedWindow window;
    if (!window || thread().picking.buffer || window->drawn != NORMAL)
        return;
    if (window->stencilled.empty())
        window->stencilled.assign(window->pixelCount(), 0);
    fillStored(*window, window->stencilled, static_cast<uint8_t>(value));
}

// ---- Tests ----

void zbuffer(int on)
{
    if (recorded<zbuffer>(__func__, on))
        return;
    if (const RestyledWindow window; window)
        window->zTest = on;
}

int getzbuffer()
{
    logCall(__func__);
    const LockedWindow window;
    return window && window->zTest;
}

void zfunction(int function)
{
    if (recorded<zfunction>(__func__, function))
        return;
    if (function != PASS_LESS_OR_EQUAL && function != PASS_ALWAYS)
        return wrongUse("unknown depth test");
    if (const RestyledWindow window; window)
        window->zFunction = function;
}

void lsetdepth(int zNear, int zFar)
{
    if (recorded<lsetdepth>(__func__, zNear, zFar))
        return;
    const RestyledWindow window;
    if (!window)
        return;
    // Each is clamped on its own; a near value above the far one is kept.
    window->zNear = std::clamp(zNear, 0, +Z_FAR);
    window->zFar = std::clamp(zFar, 0, +Z_FAR);
}

void stencil(int on, int ref, int function, int mask, int fail, int zFail, int pass)
{
    if (recorded<stencil>(__func__, on, ref, function, mask, fail, zFail, pass))
        return;
    // The function is checked only when switching on, so a call that switches the test off may
    // pass anything.
    if (on && function != PASS_EQUAL && function != PASS_ALWAYS)
        return wrongUse("unknown stencil test");
    if (const RestyledWindow window; window)
        window->stencil = {on != 0, ref, function, mask, fail, zFail, pass};
}

// ---- Accumulation ----

void acbuf(int operation, float value)
{
    if (recorded<acbuf>(__func__, operation, value))
        return;
    const FlushedWindow window;
    if (!window || thread().picking.buffer || window->drawn != NORMAL)
        return;
    if (operation < SUM_CLEAR || operation > SUM_RETURN)
        return wrongUse("unknown accumulation");

    std::vector<float> &sums = window->accumulated;
    if (sums.empty())
        sums.assign(window->pixelCount() * 4, 0);

    const Target to = inStoredPixels(target(*window, CLEARS));
    std::vector<uint32_t> row(static_cast<size_t>(to.stride));
    for (int y = to.box.bottom; y <= to.box.top && to.buffers; y++) {
        // One index serves the pixels and, times four, the sums, so to.stride must match the row
        // length behind pixelCount().
        const size_t at = static_cast<size_t>(y) * to.stride + to.box.left;
        const uint32_t *from = to.pixels[to.buffers - 1] + at; // the back buffer if both buffers are drawn
        for (int x = 0; x < to.box.width(); x++) {
            float *sum = &sums[(at + x) * 4];
            float returned[4];
            for (int i = 0; i < 4; i++) {
                // Takes byte i of the pixel. Adding and loading scale the pixels, while returning
                // scales the sums and leaves them stored. Adding pixels of 100 and 200 with value
                // 0.5 sums to 50 + 100 = 150, which a return with value 1 hands back.
                const float scaled = static_cast<float>(from[x] >> i * 8 & 0xff) * value;
                if (operation == SUM_RETURN)
                    returned[i] = sum[i] * value;
                else
                    sum[i] = operation == SUM_CLEAR ? 0 : operation == SUM_ADD ? sum[i] + scaled : scaled;
            }
            if (operation == SUM_RETURN)
                row[x] = pack(returned);
        }
        if (operation == SUM_RETURN)
            span(to, to.box.left, y, to.box.width(), row.data(), /*step=*/1, nullptr, /*zStep=*/0);
    }
}

} // namespace gl
