// Which scene the core works on, and how that changes

#include "core/anim/dopesheet.h"
#include "core/channel/channel.h"
#include "core/database/elemdict.h"
#include "core/database/settings.h"
#include "core/database/setupfile.h"
#include "core/database/spreadsheet.h"
#include "core/kinematics/particle.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/view.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/thread.h"
#include "sceneapi/camera.h"
#include "sceneapi/scene_table.h"
#include "sceneapi/types.h"

// The scene whose state the core's globals hold
static QLN_Scene sceneInCore = {-1, -1, -1, {}};

// Each thread has its own record of the scene that it works on. When calls move to another thread, that thread's record
// may name an earlier scene or none.
static void updateThreadsScene()
{
    // Before the scene table exists there is no default scene to fall back on, so the thread's
    // record stays as it is.
    if (!qln_sceneTable)
        return;
    // A negative dictIndex, as in the initial value, means that no scene has been brought in yet;
    // the default scene then counts as the one in the core.
    if (sceneInCore.dictIndex < 0)
        sceneInCore = qln_sceneTable->defaultScene;

    const bool same =
        VN_procData->dictIndex == sceneInCore.dictIndex && VN_procData->grafIndex == sceneInCore.grafIndex;
    // Equal indices aren't enough: a thread whose record has no camera still has to go through
    // qln_cameraSetCurrent below.
    if (same && VN_procData->camera)
        return;

    VN_procData->dictIndex = sceneInCore.dictIndex;
    VN_procData->grafIndex = sceneInCore.grafIndex;
    qln_cameraSetCurrent(&sceneInCore);
}

// VN_scngl points into the array VN_grafLists, so the index is found by comparing addresses. The
// result is -1 if it points at none of the lists.
static int indexOfCurveList()
{
    for (int i = 0; i < VN_nbGrafLists; ++i)
        if (&VN_grafLists[i] == VN_scngl)
            return i;
    return -1;
}

QLN_Scene qln_sceneOfCore()
{
    updateThreadsScene();
    return {VN_procData->dictIndex, VN_procData->grafIndex, indexOfCurveList(), VN_cid};
}

// Reading has a side effect that switchTo relies on: besides filling *scene, the call copies the
// core's channel setup, manipulator settings, preferences and particle status into the table slot
// of that scene.
int QLN_sceneGetCurrent(QLN_Scene *scene)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneGetCurrent():scn:");

    *scene = qln_sceneOfCore();
    qln_playCtrlGetCurrent(scene);
    qln_renCtrlGetCurrent(scene);
    // The slots are indexed by dictIndex, so they are written only for a scene that has render
    // controls. switchTo accepts a scene by the same test.
    if (qln_sceneGetRenCtrl(scene)) {
        qln_sceneTable->channelSetups[scene->dictIndex] = VN_chnGetChannelSetup();
        qln_sceneTable->manipSettings[scene->dictIndex] = VN_glbManip;
        qln_sceneTable->preferences[scene->dictIndex] = VN_scenePreferencesGet();
        qln_sceneTable->particles[scene->dictIndex] = vn_particleStatus;
    }
    return 0;
}

// ---- Switching

static void bringIntoCore(const QLN_Scene *scene)
{
    // Set before the rest, because updateThreadsScene copies from it: a thread with an older
    // record takes over this scene at its next call.
    sceneInCore = *scene;
    VN_procData->dictIndex = scene->dictIndex;
    VN_procData->grafIndex = scene->grafIndex;
    VN_scngl = &VN_grafLists[scene->fcvGrafIndex];
    VN_cid = scene->chapIds;

    VN_cusStatMotionPointersUpdate();
    qln_playCtrlSetCurrent(scene);
    qln_renCtrlSetCurrent(scene);
    qln_cameraSetCurrent(scene);
    // From here on the slots are read that QLN_sceneGetCurrent filled when this scene was last
    // left. A setting added to one of the two functions must be added to the other.
    VN_chnSetChannelSetup(qln_sceneTable->channelSetups[scene->dictIndex]);
    VN_scenePreferencesSet(qln_sceneTable->preferences[scene->dictIndex]);
    vn_particleStatus = qln_sceneTable->particles[scene->dictIndex];
    VN_glbManip = qln_sceneTable->manipSettings[scene->dictIndex];
}

static void showInView(__VN_Grafport *view, const QLN_Scene *scene)
{
    // A view without a camera counts as type 0.
    const int kind = view->camera ? view->camera->viewType : 0;
    // Curve views follow the scene's curve list, other views its model list.
    view->grafList = kind == VN_VIEW_FCURVES ? scene->fcvGrafIndex : scene->grafIndex;
    // The dope sheet holds data built for the former scene, so it is freed and requested anew.
    if (kind == VN_VIEW_DOPESHEET && view->visible) {
        VN_dopeSheetFree();
        vn_dopeRequest(VN_DOPE_ALL_NEW);
    }
    if (view->sprdSetup)
        view->sprdSetup->dirty = 1; // its query runs before the view is drawn
}

// First saves the core's state into the slot of the former scene. Otherwise the slot would keep texts that the core has
// freed by then.
static int switchTo(const QLN_Scene *scene, QLN_Scene *former)
{
    if (!qln_sceneGetRenCtrl(scene))
        return VN_error(QLN_ERR_SCENE, "QLN_sceneSetCurrent(): Invalid Scene referenced");

    if (const int status = QLN_sceneGetCurrent(former))
        return status;
    bringIntoCore(scene);

    return 0;
}

// The curve list and the chapters aren't compared: scenes that differ in these alone count as the
// same, and no switch takes place.
static bool isCurrent(const QLN_Scene *scene)
{
    updateThreadsScene();
    return scene->dictIndex == VN_procData->dictIndex && scene->grafIndex == VN_procData->grafIndex;
}

int QLN_sceneSetCurrent(const QLN_Scene *scene)
{
    // A null scene or one without render controls skips this shortcut and goes on to switchTo,
    // which reports the error.
    if (scene && qln_sceneGetRenCtrl(scene) && isCurrent(scene))
        return 0;

    QLN_Scene former;
    if (const int status = switchTo(scene, &former))
        return status;

    // The walk over the windows starts from null. The standalone renderer skips it.
    for (__VN_Grafport *view = nullptr; !VN_standaloneRenderer && VN_windowGetNext(&view);)
        showInView(view, scene);
    return 0;
}

int QLN_sceneReset()
{
    return QLN_sceneSetCurrent(qln_sceneTable ? &qln_sceneTable->defaultScene : nullptr);
}

// Meant for a short visit to another scene: unlike QLN_sceneSetCurrent it leaves the views alone.
// *swapped becomes 1 only if a switch took place and `saved` received the former scene, so it
// tells whether there is something to go back to.
int QLN_sceneSwap(const QLN_Scene *scene, QLN_Scene *saved, int *swapped)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "new_scn");
    if (!swapped)
        return VN_error(VN_ERR_BAD_ARGUMENT, "swapped");

    if (saved)
        *swapped = 0;
    if (isCurrent(scene)) {
        *swapped = 0;
        return 0;
    }

    QLN_Scene former;
    if (const int status = switchTo(scene, &former))
        return status;

    *swapped = saved != nullptr;
    if (saved)
        *saved = former;
    return 0;
}
