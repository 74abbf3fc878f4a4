// The frame slider: a bar below the views with a mark at the current frame, which the user can drag, and the frame's
// number at its right end.

#include <algorithm>
#include <array>
#include <string>

#include "core/anim/element_anim.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/model/view.h"
#include "core/system/hardware.h"
#include "core/system/log.h"
#include "core/system/temporary_value.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/anim/playback.h"
#include "editor/devices/tablet.h"
#include "editor/system/hardware.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/view/fastplay.h"
#include "editor/view/refresh.h"
#include "editor/view/scene_viewer.h"
#include "platform/gl/gl.h"

using namespace gl;

int32_t VN_statusLen = 940, VN_statusRight2 = 135;

namespace
{
struct Box {
    int x1, y1, x2, y2;
};

struct SliderLayout {
    Box back, outline, number;
    int markBase, markTop, markHalf;
    int start, length; // position of the mark at the first frame, and its distance from there at the last one
    int pointerOrigin;
};
} // namespace

// In pixels, for the normal and for the small font
static const SliderLayout layouts[] = {
    {{129, 52, 1151, 77}, {130, 53, 1149, 76}, {1088, 53, 1149, 76}, 54, 76, 10, 140, 940, 135},
    {{102, 42, 920, 59}, {104, 42, 919, 59}, {870, 42, 919, 59}, 45, 58, 7, 114, 750, 115}};
static SliderLayout layout = layouts[0];

void vn_fsliderInitPos()
{
    const int wider = vn_screenGrowth().x;
    layout = layouts[VN_screenRes == VN_SCREEN_SMALL];
    for (int *x : {&layout.back.x2, &layout.outline.x2, &layout.number.x1, &layout.number.x2, &layout.length})
        *x += wider;
    VN_statusLen = layout.length;
    VN_statusRight2 = layout.pointerOrigin;
}

// 0 if the scene has only one frame.
static double rangeLength()
{
    return double(VN_frameEnd) - double(VN_frameStart);
}

static int markOf(int frame)
{
    const double fraction = rangeLength() > 0 ? (double(frame) - VN_frameStart) / rangeLength() : 0;
    return layout.start + int(std::clamp(fraction, 0.0, 1.0) * layout.length);
}

// The inverse of markOf, so a press on a mark finds its frame.
static int frameAt(int x)
{
    const double fraction = std::clamp(double(x - layout.start) / layout.length, 0.0, 1.0);
    return rangeLength() > 0 ? int(VN_frameStart + fraction * rangeLength() + 0.5) : VN_frameStart;
}

static std::array<int, 3> shown; // frame and range

static std::array<int, 3> withRange(int frame)
{
    return {frame, VN_frameStart, VN_frameEnd};
}

void vn_fsliderUpdate()
{
    if (shown != withRange(VN_frameCurrent))
        VN_fsliderDraw(VN_frameCurrent);
}

void VN_fsliderDraw(int frame)
{
    if (!hasMainWindow())
        return;
    shown = withRange(frame);
    const OnWholeScreen window;
    const auto fill = [](const Box &box) { VN_sboxfi(box.x1, box.y1, box.x2, box.y2); };
    const auto outline = [](const Box &box) { sboxi(box.x1, box.y1, box.x2, box.y2); };

    color(VN_statusLight);
    fill(layout.back);
    color(VN_sliderColor);
    const int x = markOf(frame);
    const int corners[][2] = {
        {x - layout.markHalf, layout.markBase}, {x + layout.markHalf, layout.markBase}, {x, layout.markTop}};
    bgnpolygon();
    for (const auto &corner : corners)
        v2i(corner);
    endpolygon();

    // Drawn after the mark, which can reach below the number.
    color(VN_statusLight);
    fill(layout.number);
    color(VN_statusText);
    outline(layout.outline);
    outline(layout.number);
    const std::string number = std::to_string(frame);
    cmov2i((layout.number.x1 + layout.number.x2 - strwidth(number.c_str())) / 2 + 1,
           (layout.number.y1 + layout.number.y2) / 2 - 4);
    charstr(number.c_str());
}

// ---- Dragging ----

static bool showsScene()
{
    return VN_playBoxMode == 0;
}

static void showFrame(int frame)
{
    if (showsScene()) {
        VN_sceneFrameRefreshLoop(frame);
        VN_dialogUpdateFcv();
        return;
    }
    VN_frameCurrent = frame;
    vn_showFrameInstead ? vn_showFrameInstead(frame) : VN_viewerUpdateScene(frame);
}

// Shows a frame without evaluating the scene, which is slow for large scenes: only f-curves, dope sheets and key
// colours are updated. The right button drags in this way.
static void previewFrame(int frame)
{
    VN_frameCurrent = frame;
    if (showsScene() && VN_glbAnim.highlightKey) {
        vn_markKeyedNodes(float(frame) / VN_frameRate);
        vn_refreshFcurves();
        VN_refreshSystem(nullptr, nullptr, VN_REFRESH_CLEAR);
    } else if (showsScene()) {
        vn_refreshDopeSheets();
        vn_refreshFcurves();
    }
}

void VN_setTimeline(int x)
{
    if (VN_playBoxMode == -1 || !hasMainWindow())
        return;
    if (showsScene())
        VN_fastPlayClearAllView();
    {
        const TemporaryValue playing(VN_playBackRun, 1);
        // The position of the release counts too, so the loop runs once more after it.
        const bool isPreview = vn_isPressed(RIGHTMOUSE);
        int last = x;
        for (bool first = true, down = true; down; first = false) {
            down = vn_isPressed(LEFTMOUSE) || vn_isPressed(MIDDLEMOUSE) || vn_isPressed(RIGHTMOUSE);
            if (showsScene() && VN_tabletActive)
                VN_tabletGetButtonUpEvent();
            x = first ? x : getvaluator(VN_coordx);
            if (x == last && !first) {
                gsync();
                continue;
            }
            last = x;
            const int frame = frameAt(x);
            if (first || frame != VN_frameCurrent)
                isPreview ? previewFrame(frame) : showFrame(frame);
        }

        constexpr int releaseDevice = 4; // what the log expects for a released button
        VN_mouseLog(releaseDevice, 0, getvaluator(VN_coordx), getvaluator(VN_coordy));
    }
    if (showsScene()) {
        if (VN_fastPlayBackActive)
            VN_sceneUpdate(float(VN_frameCurrent) / VN_frameRate);
        VN_refreshAllControls();
    }
}
