// Which frames of fast playback must be recorded again

#include "core/graphic/fastplay.h"

#include <stdlib.h>

#include "core/database/playctrl.h"
#include "core/view/view.h"

// Keeps a table of recorded frames for a view and tells whether they can still be replayed. A
// table covers the frames first to last, and VN_fastGetDirty refits it when the scene's range has
// changed. Changes reach it through VN_fastSetDirty, which flags one frame or frees the recordings
// of whole views.
int32_t VN_fastPlayBackActive = 0;

static bool wantsFrames(const __VN_Grafport &view)
{
    return view.fastPlay.on || view.ghost.ghActive;
}

void VN_fastPlaySet(int on)
{
    __VN_Grafport *view = nullptr;
    while (!on && VN_windowGetNext(&view))
        if (wantsFrames(*view))
            return;
    VN_fastPlayBackActive = on;
}

static void release(vn_fastPlayFrame &frame)
{
    free(frame.points);
    free(frame.lines);
    frame = {};
    frame.dirty = 1;
}

static vn_fastPlayFrame *frameOf(const VN_FastPlay &cache, int frame)
{
    // With first 10 and last 20, frame 12 is at index 2. Frame 21 gives null, which
    // VN_fastGetDirty takes as dirty.
    return cache.frames && frame >= cache.first && frame <= cache.last ? &cache.frames[frame - cache.first]
                                                                       : nullptr;
}

// Frames in both ranges keep what was recorded.
static bool fitRange(VN_FastPlay &cache)
{
    // Counted in 64 bits, since the difference of two extreme frame numbers would overflow an int.
    const int64_t count = int64_t{VN_frameEnd} - VN_frameStart + 1;
    if (count < 1 || count > INT32_MAX)
        return false;
    // The new table comes before the old one is touched: without memory the cache stays as it was.
    auto *frames = static_cast<vn_fastPlayFrame *>(calloc(size_t(count), sizeof(vn_fastPlayFrame)));
    if (!frames)
        return false;

    for (int64_t i = 0; i < count; ++i) {
        frames[i].dirty = 1;
        if (vn_fastPlayFrame *former = frameOf(cache, int(VN_frameStart + i))) {
            // The arrays change owner here. The former record must be emptied, or the release
            // below would free what the new table now holds.
            frames[i] = *former;
            *former = {};
        }
    }
    for (int i = 0; cache.frames && i < cache.count; ++i)
        release(cache.frames[i]);
    free(cache.frames);

    cache.frames = frames;
    cache.count = int32_t(count);
    cache.first = VN_frameStart;
    cache.last = VN_frameEnd;
    return true;
}

int VN_fastGetDirty(__VN_Grafport *view, int frame, int allFrames)
{
    if (!VN_fastPlayBackActive)
        return 1;
    if (!view) {
        do
            if (!VN_windowGetNextActive(&view))
                return 1;
        while (!wantsFrames(*view));
    }
    if (!view->fastPlay.frames)
        return 1;

    VN_FastPlay &cache = view->fastPlay;
    if ((cache.first != VN_frameStart || cache.last != VN_frameEnd) && !fitRange(cache))
        return 1;
    if (allFrames) {
        for (int i = 0; i < cache.count; ++i)
            if (cache.frames[i].dirty)
                return 1;
        return 0;
    }

    const vn_fastPlayFrame *own = frameOf(cache, frame);
    if (!own || own->dirty)
        return 1;
    // The walk goes on from this view; one further view with fast playback that lacks the frame is
    // enough for 1.
    while (VN_windowGetNextActive(&view))
        if (view->fastPlay.on) {
            const vn_fastPlayFrame *other = frameOf(view->fastPlay, frame);
            if (!other || other->dirty)
                return 1;
        }
    return 0;
}

static void forget(VN_FastPlay &cache)
{
    for (int i = 0; cache.frames && i < cache.count; ++i)
        release(cache.frames[i]);
}

void VN_fastSetDirty(__VN_Grafport *view, int frame, int allFrames)
{
    if (view && !allFrames) {
        // Sets the flag and leaves the arrays; a frame outside the table needs no mark.
        if (vn_fastPlayFrame *record = frameOf(view->fastPlay, frame))
            record->dirty = 1;
        return;
    }

    if (view)
        return forget(view->fastPlay);
    while (VN_windowGetNextActive(&view))
        forget(view->fastPlay);
}

static void dispose(VN_FastPlay &cache)
{
    forget(cache);
    free(cache.frames);
    // first and last may stay, because frameOf looks at frames before it uses them.
    cache.frames = nullptr;
    cache.count = 0;
}

void VN_fastPlayDeleteAll(__VN_Grafport *view)
{
    if (view)
        return dispose(view->fastPlay);
    while (VN_windowGetNext(&view))
        dispose(view->fastPlay);
}
