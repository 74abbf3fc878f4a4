/*
 * Reports which named shapes touch a region. gselect() and pick() set up the thread's picking
 * state, drawing sets its `hit` flag, and a change of names or the end of picking turns that flag
 * into a record in the caller's buffer. A record is the number of names followed by the names, and
 * it has to be written before the names change. A null buffer means that nothing is being picked.
 */
#include <algorithm>

#include "platform/gl/call.h"
#include "platform/gl/input.h"
#include "platform/gl/raster.h"

// Picking: shapes are filled as usual, but the first pixel inside the region counts as a hit and no pixel is written.
namespace gl
{

// pixels: width and height of the region round the pointer; 0: the whole window
static void beginPicking(short *buffer, int size, int pixels)
{
    const FlushedWindow window(TELLS_CHANGES);
    Picking &picking = thread().picking;
    picking.buffer = buffer;
    picking.size = size;
    picking.used = picking.records = 0;
    picking.overflow = picking.hit = false;
    picking.region = pixels > 0;
    if (!window || !picking.region)
        return;

    int left, bottom, x, y;
    screenPosition(*window, left, bottom);
    pointerPosition(x, y);
    // Puts the region round the pointer in the window's own coordinates: a pointer at 105, a
    // window from 5 and 10 pixels give 105 - 5 - 5 = 95, so the box is 95..104.
    x -= left + pixels / 2;
    y -= bottom + pixels / 2;
    picking.box = {x, x + pixels - 1, y, y + pixels - 1};
}

// Records a hit under the present names.
static void recordHit(Picking &picking)
{
    if (!picking.buffer || !picking.hit)
        return;
    // Cleared even if the record doesn't fit, so that one hit is counted once.
    picking.hit = false;
    const int words = static_cast<int>(picking.names.size()) + 1;
    // Once a record didn't fit, no later one is stored, not even a shorter one. The names 3 and 7
    // take three words: 2, 3, 7.
    if (picking.overflow || words > picking.size - picking.used) {
        picking.overflow = true;
        return;
    }
    short *record = picking.buffer + picking.used;
    *record = static_cast<short>(picking.names.size());
    std::copy(picking.names.begin(), picking.names.end(), record + 1);
    picking.used += words;
    picking.records++;
}

static int endPicking()
{
    const FlushedWindow window(TELLS_CHANGES);
    Picking &picking = thread().picking;
    if (!picking.buffer) {
        wrongUse("the end of a picking that was not begun");
        return 0;
    }
    // The last shape has no change of names after it, so its hit is recorded here.
    recordHit(picking);
    picking.buffer = nullptr;
    return picking.overflow ? -1 : picking.records;
}

void gselect(short *buffer, int size)
{
    logCall(__func__, size);
    beginPicking(buffer, size, /*pixels=*/0);
}

int endselect(short *)
{
    logCall(__func__);
    return endPicking();
}

void pick(short *buffer, int size, int pixels)
{
    logCall(__func__, size);
    beginPicking(buffer, size, pixels);
}

int endpick(short *)
{
    logCall(__func__);
    return endPicking();
}

// ---- Names ----

// If a name changes inside a line, the part drawn so far belongs to the former names.
template <class Change>
static void changeNames(const Change &change)
{
    const LockedWindow window;
    Thread &own = thread();
    // Drawing may itself set `hit`, so it comes before recordHit(), and both come before the
    // change.
    if (window && own.picking.buffer && (own.shape.kind == LINE || own.shape.kind == CLOSED_LINE))
        drawOpenLine(*window, own.shape);
    recordHit(own.picking);
    change(own.picking.names);
}

void initnames()
{
    if (!recorded<initnames>(__func__))
        changeNames([](std::vector<short> &names) { names.clear(); });
}

void loadname(short name)
{
    if (recorded<loadname>(__func__, name))
        return;
    changeNames([name](std::vector<short> &names) {
        // On an empty stack the name is pushed, as back() needs an element.
        if (names.empty())
            names.push_back(name);
        names.back() = name;
    });
}

void pushname(short name)
{
    if (recorded<pushname>(__func__, name))
        return;
    changeNames([name](std::vector<short> &names) {
        // Also keeps the count within the short that begins a record.
        if (names.size() < 1000)
            names.push_back(name);
        else
            wrongUse("names are pushed and never popped");
    });
}

void popname()
{
    if (recorded<popname>(__func__))
        return;
    changeNames([](std::vector<short> &names) {
        if (names.empty())
            wrongUse("popname without a pushname");
        else
            names.pop_back();
    });
}

} // namespace gl
