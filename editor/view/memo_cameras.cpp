// Four stored cameras for each view, as small buttons in its title bar

#include "editor/view/memo_cameras.h"

#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/view/gadgets.h"
#include "platform/gl/gl.h"

// Keeps four stored cameras for a view and handles their buttons. Drawing works out where each
// button lies and whether it fits, and stores that in the memo; the hit test relies on these
// values, so the buttons must have been drawn since the frame last changed. A hit flashes the
// button, waits for the release, and then recalls, stores or deletes according to the mouse
// button.
enum { NB_MEMOS = 4 };

// Empties all four memos, so stored cameras are lost. A slot without a camera is treated as kind
// 0.
void VN_memoCamInit(VN_VantWindow *slot)
{
    const int kind = slot->camera ? slot->camera->viewType : 0;
    for (int i = 0; i < NB_MEMOS; ++i) {
        VN_Memocam &memo = slot->memoCams[i] = {};
        memo.visible = 1;
        memo.near = kind == VN_VIEW_PERSPECTIVE ? 0.1f : -32768;
        memo.far = 32768;
    }
}

void VN_memoCamDraw(__VN_Grafport *view, int x, int, int rightMargin)
{
    if (!view->memoCams)
        return;

    const int bottom = view->frame.ymax - VN_titleHeight + 4, top = bottom + VN_memoHeight;
    gl::color(view->active ? VN_windowText : VN_windowTextHilite);
    int left = x + VN_memoLeftOffset;
    for (int i = 0; i < NB_MEMOS; ++i) {
        VN_Memocam &memo = view->memoCams[i];
        const int right = left + VN_memoWidth;
        // Once a button doesn't fit, left no longer advances, so all later ones fail the same test
        // and are hidden too.
        memo.visible = left > view->frame.xmin && right < view->frame.xmax - rightMargin;
        if (!memo.visible)
            continue;
        memo.left = left;
        memo.right = right;
        gl::sboxi(left, bottom, right, top);
        // A filled middle marks a memo that holds a camera.
        if (memo.used)
            VN_sboxfi(left + 2, bottom + 2, right - 2, top - 2);
        left = right + VN_memoSpacing;
    }
}

static void flash(const __VN_Grafport *view, const VN_Memocam &memo)
{
    const InMainWindow current;
    const int bottom = view->frame.ymax - VN_titleHeight + 4;
    gl::frontbuffer(1);
    gl::color(VN_controlTextHilite);
    gl::sboxi(memo.left, bottom, memo.right, bottom + VN_memoHeight);
    // Sends the drawing out before the wait, so that the highlight shows while the button is held.
    gl::gflush();
    vn_waitForRelease();
    gl::frontbuffer(0);
}

// Tests only x, so the caller must know that the pointer is at the height of the buttons. Returns
// 1 even if the click has no effect, such as a left click on an empty memo.
int VN_memoCamHandle(__VN_Grafport *view, int button, int x)
{
    // Rounded up so that the gaps between buttons have no dead pixels. With a spacing of 5 the
    // reach is 3, and where two buttons overlap the left one wins.
    const int reach = (VN_memoSpacing + 1) / 2;
    for (int i = 0; view->memoCams && i < NB_MEMOS; ++i) {
        VN_Memocam &memo = view->memoCams[i];
        if (!memo.visible || x < memo.left - reach || x > memo.right + reach)
            continue;
        flash(view, memo);
        vn_memoCamSet(&memo, view, button);
        return 1;
    }
    return 0;
}

static void store(VN_Memocam *memo, const VN_Camera &camera, float angle)
{
    memo->used = 1;
    memo->position = camera.position;
    memo->interest = camera.interest;
    memo->roll = camera.rotation.z;
    memo->fov = camera.fov;
    memo->near = camera.nearPlane;
    memo->far = camera.farPlane;
    memo->angle = angle;
}

// Of the rotation only z is written back; x and y stay as they are.
static void recall(const VN_Memocam &memo, VN_Camera *camera)
{
    vn_historyNameStep("Recall Camera");
    camera->position = memo.position;
    camera->interest = memo.interest;
    camera->rotation.z = memo.roll;
    camera->fov = memo.fov;
    camera->nearPlane = memo.near;
    camera->farPlane = memo.far;
}

void vn_memoCamSet(VN_Memocam *memo, __VN_Grafport *view, int button)
{
    // Shared by all memos and views: the next click on any button clears the warning.
    static bool warned = false;
    if (warned)
        VN_statusDisplayMessage("", VN_SEVERITY_STATUS);
    warned = false;

    if (button == gl::LEFTMOUSE && memo->used) {
        recall(*memo, view->camera);
        if (view->ctrlCam)
            view->ctrlCam->angle = memo->angle;
    } else if (button == gl::MIDDLEMOUSE && memo->used) {
        // A used memo is never overwritten; it has to be deleted with the right button first.
        warned = true;
        VN_statusDisplayMessage("Not allowed : delete it first.", VN_SEVERITY_WARNING);
    } else if (button == gl::MIDDLEMOUSE) {
        // A view without ctrlCam stores the angle 0.
        store(memo, *view->camera, view->ctrlCam ? view->ctrlCam->angle : 0);
    } else if (button == gl::RIGHTMOUSE) {
        // Only the flag is cleared; the old values stay until the next store.
        memo->used = 0;
    }
}
