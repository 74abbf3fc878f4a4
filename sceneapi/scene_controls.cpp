// Copies playback and render settings between a scene's slot and the core

#include "core/database/playctrl.h"
#include "core/matter/render/rencontrol.h"
#include "core/system/errors.h"
#include "core/system/temporary_value.h"
#include "sceneapi/scene_table.h"

// Carries frame and render settings between a scene's slot and the core's globals, one whole
// record at a time. Getting and setting look up the slot by the scene's handle, and give a message
// if there is none. The swap functions lend the core the frames of another scene while the current
// scene stays current: the core's frames are parked in the current scene's slot, and come back
// from there. Each swap in therefore needs a swap out with the same scene.
void qln_playCtrlInit(QLN_PlayControl *control)
{
    *control = {.start = 1, .end = 100, .step = 1, .current = 1, .pause = 0, .rate = 30};
}

// The values stand in the order of the fields of QLN_PlayControl. A change of that order has to be
// made here too, since swapped integers would still compile.
QLN_PlayControl qln_playCtrlOfCore()
{
    return {VN_frameStart, VN_frameEnd, VN_frameStep, VN_frameCurrent, VN_framePause, VN_frameRate};
}

static void setFrameGlobals(const QLN_PlayControl &control)
{
    VN_frameStart = control.start;
    VN_frameEnd = control.end;
    VN_frameStep = control.step;
    VN_frameCurrent = control.current;
    VN_framePause = control.pause;
    VN_frameRate = control.rate;
}

void qln_playCtrlGetCurrent(const QLN_Scene *scene)
{
    // There is no status to return, so without a slot the caller gets no sign but the message, and
    // nothing is copied.
    if (QLN_PlayControl *slot = qln_sceneGetPlayCtrl(scene))
        *slot = qln_playCtrlOfCore();
    else
        VN_error(VN_ERR_ERROR, "Error in getting scene's playCtrl.");
}

void qln_playCtrlSetCurrent(const QLN_Scene *scene)
{
    if (const QLN_PlayControl *slot = qln_sceneGetPlayCtrl(scene))
        setFrameGlobals(*slot);
    else
        VN_error(VN_ERR_ERROR, "Error in getting scene's playCtrl.");
}

// Both records name the same texts afterwards. The core frees them, since its record is the one in use.
void qln_renCtrlGetCurrent(const QLN_Scene *scene)
{
    if (VN_RenControl *slot = qln_sceneGetRenCtrl(scene))
        *slot = VN_defaultControl;
    else
        VN_error(VN_ERR_ERROR, "Error in getting scene's renCtrl.");
}

void qln_renCtrlSetCurrent(const QLN_Scene *scene)
{
    // Overwrites the core's record without freeing its texts. The scene that leaves must have its
    // record in its slot by then, or nothing names those texts any more.
    if (const VN_RenControl *slot = qln_sceneGetRenCtrl(scene))
        VN_defaultControl = *slot;
    else
        VN_error(VN_ERR_ERROR, "Error in setting scene's renCtrl.");
}

// --- the playback of another scene for a while; the pause between frames stays that of the current one

static QLN_PlayControl *slotOfCurrentScene()
{
    // The handle is a local copy, but the slot found through it lies in the scene table and
    // outlives this call.
    const QLN_Scene current = qln_sceneOfCore();
    return qln_sceneGetPlayCtrl(&current);
}

int qln_playCtrlSwapIn(const QLN_Scene *scene)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_playCtrlSwapIn():scn:");
    // The current scene's frames are in the core already, and its slot may be older than they are.
    if (scene->dictIndex == qln_sceneOfCore().dictIndex)
        return 0;

    QLN_PlayControl *currentSlot = slotOfCurrentScene();
    if (!currentSlot)
        return VN_error(VN_ERR_ERROR, "Error in getting base playCtrl address.");

    const int pause = currentSlot->pause;
    *currentSlot = qln_playCtrlOfCore();
    currentSlot->pause = pause;
    // Replaces the core's frames, so they must have been parked before.
    qln_playCtrlSetCurrent(scene);

    return 0;
}

int qln_playCtrlSwapOut(const QLN_Scene *scene)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_playCtrlSwapOut():scn:");
    if (scene->dictIndex == qln_sceneOfCore().dictIndex)
        return 0;

    QLN_PlayControl *currentSlot = slotOfCurrentScene();
    if (!currentSlot)
        return VN_error(VN_ERR_ERROR, "Error in getting base playCtrl address.");

    // Changes made during the swap are kept. If the current scene was at frame 40 and the other
    // one moved from 1 to 12, the other slot gets 12 here, and the core is then set back to 40.
    qln_playCtrlGetCurrent(scene);
    const TemporaryValue pause(VN_framePause);
    setFrameGlobals(*currentSlot);
    return 0;
}
