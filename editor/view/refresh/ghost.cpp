// Draws the frames around the current one below it, in colours that fade with their distance.

#include <algorithm>
#include <cmath>
#include <optional>

#include "core/anim/element_anim.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/known_values.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/present_frame.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/temporary_value.h"
#include "draw/view_projection.h"
#include "editor/view/camera_control.h"
#include "editor/view/draw_list.h"
#include "editor/view/fastplay.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

namespace
{
// Lets the scene be evaluated at other frames, to which the user hasn't gone, until the end of the block
struct OtherFrames {
    const vn_PassingTime passing{float(VN_frameCurrent) / VN_frameRate};
    const vn_BackToPresentFrame present;
};

// Frames that weren't shown before are evaluated and recorded first.
struct GhostPainter {
    __VN_Grafport *view;
    std::optional<OtherFrames> others = {};

    static bool inRange(int frame) { return frame >= VN_frameStart && frame <= VN_frameEnd; }

    void draw(int frame, const float colour[3], int darker = 0)
    {
        if (!inRange(frame))
            return;
        record(frame);
        gl::winset(view->glWindow);
        const auto channel = [=](float value) { return short(std::clamp(int(value) - darker, 0, 255)); };
        gl::RGBcolor(channel(colour[0]), channel(colour[1]), channel(colour[2]));
        vn_fastPlayDraw(view, frame);
    }

    void record(int frame)
    {
        if (vn_fastPlayHas(view, frame))
            return;
        if (!others)
            others.emplace();
        VN_sceneUpdate(float(frame) / VN_frameRate);
        vn_fastPlayRec(view, frame);
    }

    void drawNeighbours(int present);
    void drawKeys(int present, bool forward, int count, const float colour[3]);
    void drawPresent(int present, bool ghostSelected);
};
} // namespace

void GhostPainter::drawNeighbours(int present)
{
    const VN_Ghost &ghost = view->ghost;
    const int before = std::clamp(ghost.ghBefore, 0, std::max(present - VN_frameStart, 0)),
              after = std::clamp(ghost.ghAfter, 0, std::max(VN_frameEnd - present, 0));
    const auto fading = [](int count) { return int(255 / (int64_t{std::max(count, 0)} + 1)); };
    for (int i = before; i > 0; --i)
        draw(present - i, ghost.ghBeforeColour, fading(ghost.ghBefore) * i);
    for (int i = 1; i <= after; ++i)
        draw(present + i, ghost.ghAfterColour, fading(ghost.ghAfter) * (i - 1));

    for (int i = 0; i < std::min(ghost.ghStaticCount, 20); ++i) {
        const auto &[colour, frame] = ghost.ghStatic[i];
        const float bytes[3] = {colour[0] * 255, colour[1] * 255, colour[2] * 255};
        draw(frame, bytes);
    }
}

// Returns the nearest key of any object after or before a frame.
static std::optional<int> nextKey(int frame, bool forward)
{
    const int none = forward ? INT32_MAX : INT32_MIN + 2;
    int nearest = none;
    const TemporaryValue from(VN_frameCurrent, frame);
    VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node : vn_nodes(list)) {
        int chapter, index;
        if (__VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, &index))
            VN_edNextKeyElemAnim(vn_currentDict(), elem, chapter, index, forward, /*wrap=*/0, /*dope=*/0,
                                 &nearest);
    }
    const bool isNew = forward ? nearest > frame : nearest < frame;
    return nearest != none && isNew ? std::optional(nearest) : std::nullopt;
}

void GhostPainter::drawKeys(int present, bool forward, int count, const float colour[3])
{
    std::optional<int> key = present;
    for (int i = 0; i < count; ++i) {
        key = nextKey(*key, forward);
        if (!key || !inRange(*key))
            return;
        draw(*key, colour);
    }
}

// The current frame is replayed like the ghosts, so that its lines cover theirs exactly where nothing moves. It may show
// values without a key, which aren't in its own ghost, so its recording is only used once.
void GhostPainter::drawPresent(int present, bool ghostSelected)
{
    others.reset();
    if (!VN_playBackRun)
        VN_fastSetDirty(view, present, /*allFrames=*/0);
    else if (!vn_fastPlayHas(view, present)) // other views may have replayed this frame
        VN_sceneUpdate(float(present) / VN_frameRate);
    vn_fastPlayRec(view, present);
    gl::winset(view->glWindow);
    gl::cpack(0xfffafafa); // nearly white
    vn_fastPlayDraw(view, present);
    if (VN_playBackRun)
        return;

    VN_fastSetDirty(view, present, /*allFrames=*/0);
    VN_setGrafport(view);
    VN_drawGraflist(view, /*drawUnselected=*/1, /*unused=*/0, /*drawSelected=*/1, ghostSelected);
    VN_unsetGrafport();
}

void vn_refreshGhost(__VN_Grafport *view, int flags)
{
    if (view->glWindow == -1)
        return;

    gl::winset(view->glWindow);
    if (flags & VN_REFRESH_CLEAR) {
        short red, green, blue; // the background of the views
        gl::getmcolor(VN_windowViewport, &red, &green, &blue);
        gl::RGBcolor(red, green, blue);
        gl::clear();
    }

    const VN_Ghost &ghost = view->ghost;
    const int present = VN_frameCurrent;
    GhostPainter painter = {view};
    painter.drawNeighbours(present);
    painter.drawKeys(present, /*forward=*/false, ghost.ghAllKeys ? INT32_MAX : ghost.ghKeysBefore,
                     ghost.ghKeysBeforeColour);
    painter.drawKeys(present, /*forward=*/true, ghost.ghAllKeys ? INT32_MAX : ghost.ghKeysAfter,
                     ghost.ghKeysAfterColour);
    painter.drawPresent(present, flags & VN_REFRESH_GHOSTED);

    if (view->ctrlCam && view->ctrlCam->shown)
        VN_camHandDrawCtrl(view);
    gl::winset(view->glWindow);
    if (flags & VN_REFRESH_SWAP)
        gl::swapbuffers();
    gl::winset(VN_sysid);
}
