// Fast playback: the frames of a view are recorded as lines when they are first shown, and replayed afterwards.

#include "core/model/view/fastplay.h"
#include "editor/view/fastplay.h"

#include <stdlib.h>

#include <string.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/matter/camera.h"
#include "core/model/edits.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/view.h"
#include "core/render/hiddenline/soft_pipeline.h"
#include "core/system/event.h"
#include "draw/interface_colours.h"
#include "draw/planes.h"
#include "draw/view_projection.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"
#include "platform/gl/point_arrays.h"

// Records the lines that a view's scene shows in a frame as integer coordinates, and redraws these
// instead of the scene. vn_fastPlayRec runs the software pipeline with callbacks that fill
// `recording`, then copies the result into the view's list of frames, from which vn_fastPlayDraw
// replays it. Before a recording is relied on, dropOutdated compares the stored camera and edit
// count with the present ones, and fitRange adapts the list to the scene's range. A frame marked
// dirty has to be recorded again. Nothing is recorded while VN_fastPlayBackActive is 0.
int32_t VN_fastPlayBackActive = 0;

static bool wantsFrames(const __VN_Grafport &view)
{
    return view.fastPlay.on || view.ghost.ghActive;
}

// An empty frame must be marked dirty, or its missing lines would pass for a recording.
static void release(vn_fastPlayFrame &frame)
{
    free(frame.points);
    free(frame.lines);
    frame = {};
    frame.dirty = 1;
}

// Null if there is no list or the frame is outside its range. The pointer goes stale when fitRange
// replaces the list.
static vn_fastPlayFrame *frameOf(const VN_FastPlay &cache, int frame)
{
    return cache.frames && frame >= cache.first && frame <= cache.last ? &cache.frames[frame - cache.first]
                                                                       : nullptr;
}

// Adapts the cache to the scene's frame range. Frames that are in both ranges keep their recordings.
static bool fitRange(VN_FastPlay &cache)
{
    // Counted in 64 bits, as the difference of two extreme frame numbers could overflow an int.
    const int64_t count = int64_t{VN_frameEnd} - VN_frameStart + 1;
    if (count < 1 || count > INT32_MAX)
        return false;
    auto *frames = static_cast<vn_fastPlayFrame *>(calloc(size_t(count), sizeof(vn_fastPlayFrame)));
    if (!frames)
        return false;

    for (int64_t i = 0; i < count; ++i) {
        frames[i].dirty = 1;
        // The recording moves to the new list, and the old entry is cleared so that the loop below
        // doesn't free its arrays. From range 1 to 100 to range 51 to 150, frame 51 moves from
        // index 50 to index 0, and frames 101 to 150 start dirty.
        if (vn_fastPlayFrame *former = frameOf(cache, int(VN_frameStart + i))) {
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

// Empties the frames but keeps the list, so the range needn't be fitted again.
static void releaseFrames(VN_FastPlay &cache)
{
    for (int i = 0; cache.frames && i < cache.count; ++i)
        release(cache.frames[i]);
}

// ---- Outdated recordings

static vn_PlayCamera cameraOf(const __VN_Grafport &view)
{
    vn_PlayCamera seen = {};
    if (const VN_Camera *camera = view.camera)
        seen = {camera->position,  camera->interest, camera->rotation.z, camera->fov,
                camera->nearPlane, camera->farPlane, camera->zoom,       {camera->pan[0], camera->pan[1]}};
    return seen;
}

// Returns whether the camera is animated. It then differs from frame to frame, and the recordings stay valid.
static bool isAnimated(VN_Camera *camera)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem =
        dict ? VN_elemdictGetElemFromData(dict, chapters::cameras, camera, nullptr) : nullptr;
    // A camera that isn't found in the current dictionary counts as not animated.
    return elem && std::any_of(dict->updList.nodes, dict->updList.nodes + dict->updList.count,
                               [=](const VN_UpdNode &node) {
                                   return node.chapter == chapters::cameras && node.element == elem->index;
                               });
}

static void dropOutdated(__VN_Grafport &view)
{
    VN_FastPlay &cache = view.fastPlay;
    const vn_PlayCamera camera = cameraOf(view);
    // Any changed value counts, however small. The update list is searched only if there is a
    // difference.
    const bool isMoved = memcmp(&camera, &cache.camera, sizeof camera) != 0 && !isAnimated(view.camera);
    const uint32_t edits = vn_nbEdits();
    if (isMoved || cache.edits != edits)
        releaseFrames(cache);
    // Stored even if nothing was dropped, so that the next call compares with the present state. A
    // recording made after this call is thus valid for exactly these values.
    cache.camera = camera;
    cache.edits = edits;
}

void vn_fastPlayDropOutdated()
{
    for (__VN_Grafport *view = nullptr; VN_fastPlayBackActive && VN_windowGetNext(&view);)
        dropOutdated(*view);
}

void VN_fastPlaySet(int on)
{
    __VN_Grafport *view = nullptr;
    while (VN_windowGetNext(&view)) {
        // One view that still wants frames keeps fast playback on for all of them.
        if (!on && wantsFrames(*view))
            return;
        // While playback is off, vn_fastPlayDropOutdated does nothing, so changes made in the
        // meantime are caught here.
        dropOutdated(*view);
    }
    VN_fastPlayBackActive = on;
}

int VN_fastGetDirty(__VN_Grafport *view, int frame, int allFrames)
{
    if (!VN_fastPlayBackActive)
        return 1;
    if (!view) {
        // Without a view, the search starts at the first active one that wants frames. If there is
        // none, the answer is 1.
        do
            if (!VN_windowGetNextActive(&view))
                return 1;
        while (!wantsFrames(*view));
    }
    if (!view->fastPlay.frames)
        return 1;

    dropOutdated(*view);
    VN_FastPlay &cache = view->fastPlay;
    // With a changed range the list is fitted first; the new frames in it are dirty and are found
    // below.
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
    // Goes on with the active views after this one: the frame is clean only if those with fast
    // playback have it too. A view without a list, or with a range that lacks the frame, counts as
    // dirty.
    while (VN_windowGetNextActive(&view))
        if (view->fastPlay.on) {
            dropOutdated(*view);
            const vn_fastPlayFrame *other = frameOf(view->fastPlay, frame);
            if (!other || other->dirty)
                return 1;
        }
    return 0;
}

void VN_fastSetDirty(__VN_Grafport *view, int frame, int allFrames)
{
    // Marks a single frame only. Its arrays stay until it is recorded again or released. Without a
    // view, `frame` and `allFrames` have no effect and all frames of all views go.
    if (view && !allFrames) {
        if (vn_fastPlayFrame *record = frameOf(view->fastPlay, frame))
            record->dirty = 1;
        return;
    }

    if (view)
        return releaseFrames(view->fastPlay);
    while (VN_windowGetNext(&view)) // also hidden views, which may be shown again
        releaseFrames(view->fastPlay);
}

// Clearing `frames` is enough to make frameOf return null, although the old range stays in the
// cache.
static void dispose(VN_FastPlay &cache)
{
    releaseFrames(cache);
    free(cache.frames);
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

// ---- Recording: lines as the view's camera sees them, independent of the size of the view ----

static constexpr int16_t GRID = 32000; // coordinates run from 0 to this across a view

// Shared by the callbacks below, which have no parameter for their target, so only one recording
// can be under way. A line with n segments owns n + 1 consecutive points.
static struct {
    std::vector<int16_t> points, lines; // x and y of each point; number of segments of each line
} recording;

static void addPoint(float x, float y)
{
    // Rounds to the nearest grid unit, so 12.6 becomes 13. The values must fit into int16_t, which
    // holds for the 0 to GRID of the recording's viewport.
    for (const float value : {x, y})
        recording.points.push_back(int16_t(std::lround(value)));
}

static void beginLine(float x, float y)
{
    addPoint(x, y);
    recording.lines.push_back(0);
}

static void drawLine(float x, float y)
{
    if (recording.lines.empty())
        return;
    // The number of segments is an int16_t and would overflow after 32767. The new line begins at
    // the last point of the full one, so no gap appears.
    if (recording.lines.back() == INT16_MAX) { // full: continue with a new line
        const size_t last = recording.points.size() - 2;
        beginLine(recording.points[last], recording.points[last + 1]);
    }
    addPoint(x, y);
    ++recording.lines.back();
}

static int16_t *copyOf(const std::vector<int16_t> &values)
{
    // Reserves room for at least one value, so that null means a failure and not merely a frame
    // without lines.
    auto *copy = static_cast<int16_t *>(malloc(std::max<size_t>(values.size(), 1) * sizeof(int16_t)));
    if (copy)
        std::copy(values.begin(), values.end(), copy);
    return copy;
}

// More than a query: it creates or refits the list of frames and drops outdated recordings, which
// vn_fastPlayRec relies on before it looks up its frame.
bool vn_fastPlayHas(__VN_Grafport *view, int frame)
{
    VN_FastPlay &cache = view->fastPlay;
    if (!VN_fastPlayBackActive ||
        ((!cache.frames || cache.first != VN_frameStart || cache.last != VN_frameEnd) && !fitRange(cache)))
        return false;
    dropOutdated(*view);
    const vn_fastPlayFrame *record = frameOf(cache, frame);
    return record && !record->dirty;
}

void vn_fastPlayRec(__VN_Grafport *view, int frame)
{
    VN_GrafList *list = vn_viewGrafList(view);
    if (vn_fastPlayHas(view, frame) || !list)
        return;
    vn_fastPlayFrame *record = frameOf(view->fastPlay, frame);
    // Reached with playback off, without a list, or with a frame outside the scene's range; there
    // is nowhere to store the lines then.
    if (!VN_fastPlayBackActive || !record)
        return;

    recording = {};
    vn_softginit(nullptr, nullptr, beginLine, drawLine);
    vn_softsetcam(view, view->camera);
    // Projecting onto the fixed grid instead of the view's pixels lets a recording survive a
    // change of the view's size.
    vn_softviewport(0, GRID, 0, GRID);
    vn_softrefresh(list);
    vn_softgexit();

    // Frees the former arrays and leaves the frame dirty, so that it stays invalid if one of the
    // copies fails.
    release(*record);
    record->points = copyOf(recording.points);
    record->lines = copyOf(recording.lines);
    if (!record->points || !record->lines)
        return release(*record);
    record->nbCoords = int32_t(recording.points.size());
    // -1 for a frame without lines, so that the replay loop doesn't run at all.
    record->lastLine = int32_t(recording.lines.size()) - 1;
    record->dirty = 0;
}

// ---- Replay ----

// Over a picture, the lines of the scene are in the overlay planes.
static void clearOverlay()
{
    // The drawing mode persists, so it must return to the normal planes before anything else is
    // drawn.
    gl::drawmode(VN_overplane);
    gl::color(0);
    gl::clear();
    gl::drawmode(gl::NORMALDRAW);
}

// isWhole: also clears what stays the same between recorded frames
static void clearView(const __VN_Grafport *view, bool isWhole)
{
    switch (view->displayType) {
    case VN_DISPLAY_GHOST: // shows several frames on top of each other
        return;
    case VN_DISPLAY_WIRE:
        // Restricts the clearing to the planes of the objects, so the grid survives between
        // frames. The mask stays set for the lines that follow, and the caller must put the former
        // one back.
        gl::writemask(isWhole ? VN_objectWM | VN_gridWM : VN_objectWM);
        gl::color(VN_windowViewport);
        gl::clear();
        return;
    case VN_DISPLAY_ROTO_W:
    case VN_DISPLAY_ROTO_SH:
        if (isWhole)
            clearOverlay();
        [[fallthrough]];
    default:
        gl::cpack(0);
        gl::clear();
    }
}

static void drawRecord(const vn_fastPlayFrame &record)
{
    std::vector<std::array<float, 3>> points;
    std::vector<int32_t> indexes;
    const int16_t *point = record.points;
    for (int line = 0; line <= record.lastLine; ++line) { // a line has one point more than segments
        // Runs once more than there are segments, to take the first point too. Lines of 2 and 1
        // segments give the indexes 0 1 2 -1 3 4 -1, where -1 ends a line.
        for (int remaining = record.lines[line]; remaining >= 0; --remaining, point += 2) {
            indexes.push_back(int32_t(points.size()));
            points.push_back({float(point[0]), float(point[1]), 0});
        }
        indexes.push_back(-1);
    }
    if (!points.empty())
        gl::drawlines({points[0].data(), points.size(), sizeof points[0]}, indexes.data(), indexes.size());
}

// Expects a frame for which vn_fastPlayHas is true, since the dirty mark isn't looked at here.
void vn_fastPlayDraw(__VN_Grafport *view, int frame)
{
    const vn_fastPlayFrame *record = frameOf(view->fastPlay, frame);
    if (!record || !view->visible || !view->active)
        return;

    const VN_Irect &area = view->viewport;
    const bool isWire = view->displayType == VN_DISPLAY_WIRE;
    const int mask = isWire ? gl::getwritemask() : 0;
    gl::pushmatrix();
    gl::pushviewport();
    // Stretches the recording's grid over the viewport, whatever its present size.
    gl::ortho2(0, GRID, 0, GRID);
    // A wire view is drawn in the shared main window, at its place there. Other views have a
    // window of their own, where the area starts at 0.
    if (isWire)
        gl::viewport(area.xmin, area.xmax, area.ymin, area.ymax);
    else
        gl::viewport(0, area.xmax - area.xmin, 0, area.ymax - area.ymin);

    clearView(view, /*isWhole=*/false);
    if (isWire)
        gl::color(VN_color1);
    else if (view->displayType != VN_DISPLAY_GHOST)
        gl::cpack(0xfffafafa); // nearly white
    drawRecord(*record);

    gl::popviewport();
    gl::popmatrix();
    if (isWire)
        gl::writemask(mask);
}

void VN_fastPlayClearAllView()
{
    const int window = gl::winget();
    for (__VN_Grafport *view = nullptr; VN_fastPlayBackActive && VN_windowGetNextActive(&view);) {
        if (!view->fastPlay.on)
            continue;
        const bool isWire = view->displayType == VN_DISPLAY_WIRE;
        // The window must be selected before the view is set up and cleared, as the calls below
        // act on the current window.
        gl::winset(isWire ? VN_sysid : view->glWindow);
        VN_windowSet(VN_DRAWING_BOTH); // the buffers of the view's own window
        VN_setGrafport(view);
        gl::drawmode(gl::NORMALDRAW);
        // Clearing a wire view changes the write mask, so it is read first and put back before the
        // view is released.
        const int mask = gl::getwritemask();
        clearView(view, /*isWhole=*/true);
        if (isWire)
            gl::writemask(mask);
        VN_unsetGrafport();
        VN_windowUnset();
    }
    gl::winset(window);
}
