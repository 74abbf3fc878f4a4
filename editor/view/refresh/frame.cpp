// Redraws the views after a change of the scene or of the frame.

#include "core/anim/always_evaluated.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/model/current_scene.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/thread.h"
#include "editor/ui/canvas.h"
#include "editor/view/fastplay.h"
#include "editor/view/postscript.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// Evaluates the scene again at the current frame before drawing, so that the views show the new
// values. VN_REFRESH_ALL is only added while VN_updateSelection is zero.
void VN_sceneRefreshSelection()
{
    VN_sceneFrameUpdate(VN_frameCurrent);
    vn_showEvaluated(VN_updateSelection ? 0 : VN_REFRESH_ALL);
}

// Draws from the main window and its normal planes, then gives the caller back the window and
// planes that it had selected.
void vn_showEvaluated(int nodes)
{
    const int window = gl::winget(), planes = gl::getdrawmode();
    gl::winset(VN_sysid);
    gl::drawmode(gl::NORMALDRAW);
    vn_refreshForStep(nodes | VN_REFRESH_GHOSTED | VN_REFRESH_DECOR);
    VN_refreshAllControls(); // the selected objects may have moved
    if (vn_psPrevFlag == 1)
        vn_postscriptDumpFrame(VN_frameCurrent);
    gl::winset(window);
    gl::drawmode(planes);
}

// The grid has to be redrawn when the scene's camera moves.
static void drawGridOfCamera(int frame)
{
    __VN_Grafport *view = nullptr;
    while (VN_windowGetNextVisible(&view))
        if (view->camera == VN_procData->camera) {
            // While recordings are played back, the grid is only redrawn if this view's own
            // recording of the frame is out of date.
            const bool isStale = view->fastPlay.on && VN_fastGetDirty(view, frame, /*allFrames=*/0);
            if (view->active && (!VN_fastPlayBackActive || isStale))
                VN_drawGrid(view, /*bothBuffers=*/0);
            // The search ends at the first visible view with this camera, even if its grid wasn't
            // drawn.
            return;
        }
}

void VN_sceneFrameRefreshLoop(int frame)
{
    VN_frameCurrent = frame;
    const float time = float(frame) / VN_frameRate;
    // The frame is already set here, but the standalone renderer only evaluates the scene and
    // draws no views.
    if (VN_standaloneRenderer)
        return VN_sceneUpdate(time);

    const int window = gl::winget();
    gl::winset(VN_sysid);
    if (!VN_fastPlayBackActive || VN_fastGetDirty(nullptr, frame, /*allFrames=*/0)) {
        VN_sceneUpdate(time);
        // This has to follow the update, which may move the camera.
        drawGridOfCamera(frame);
        vn_refreshSelectedFcurves();
    }
    const int nodes = (VN_updateSelection ? 0 : VN_REFRESH_ALL) | VN_REFRESH_GHOSTED | VN_REFRESH_OVERLAY;
    if (VN_fastPlayBackActive)
        VN_refreshSystem(nullptr, vn_currentGrafList(), VN_REFRESH_CLEAR | nodes);
    else
        vn_refreshForStep(nodes);
    vn_refreshNow();
    if (vn_psPrevFlag == 1)
        vn_postscriptDumpFrame(frame);
    gl::winset(window);
}

// Only the value 1 counts, and the first such argument in this order wins.
void VN_sceneStepFrame(int next, int previous, int first, int last)
{
    const int step = VN_frameStep ? VN_frameStep : 1;
    if (next == 1) {
        // With an end of 100 and a step of 5, frame 95 goes to 100, but 96 wraps to the start.
        VN_frameCurrent = VN_frameCurrent > VN_frameEnd - step ? VN_frameStart : VN_frameCurrent + step;
    } else if (previous == 1) {
        VN_frameCurrent = VN_frameCurrent < VN_frameStart + step ? VN_frameEnd : VN_frameCurrent - step;
    } else if (first == 1) {
        VN_frameCurrent = VN_frameStart;
    } else if (last == 1) {
        VN_frameCurrent = VN_frameEnd;
    } else {
        // Lives until the refresh has returned, so it covers the whole evaluation and drawing.
        const vn_AlwaysEvaluated evaluated;
        return VN_sceneRefreshSelection();
    }
    VN_sceneRefreshSelection();
}
