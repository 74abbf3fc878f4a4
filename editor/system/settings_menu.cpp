/*
 * Flips a yes/no setting through its address, then brings up to date what depends on it. The
 * address itself tells which setting it is: the scaling method takes a path of its own, the
 * handedness touches the models of the current list, and the busy cursor resets the cursor.
 * Editing the animation preferences marks the keyed nodes again once the dialog call returns.
 */
#include "core/anim/element_anim.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/present_frame.h"
#include "core/model/transform.h"
#include "core/system/long_work.h"
#include "core/system/status.h"
#include "core/system/thread.h"
#include "editor/system/settings_dialogs.h"
#include "editor/ui/status.h"

// Updates all models, as switching between left-handed and right-handed coordinates reverses their surfaces.
static void touchModels()
{
    const int list = VN_procData->grafIndex;
    if (list < 0 || list >= static_cast<int>(VN_grafLists.size()))
        return;
    for (__VN_GrafNode *node : vn_nodes(&VN_grafLists[list]))
        if (__VN_Model *model = vn_modelOf(node))
            VN_modelTouchGeometry(model);
}

static void toggleScalingMethod()
{
    {
        const vn_BackToPresentFrame present; // constrained models follow those that the other method moves
        VN_glbManip.scalingMethod = !VN_glbManip.scalingMethod;
        VN_updateScalingMethod();
    }
    // The inner block ends before this call, so `present` is already destroyed when the history
    // forgets its changes.
    vn_historyForgetChanges();
}

void vn_togglePreference(int32_t *setting)
{
    if (setting == &VN_glbManip.scalingMethod)
        return toggleScalingMethod();

    *setting = !*setting;
    if (setting == &VN_rightHand) {
        touchModels();
    } else if (setting == &VN_busyCursor) {
        VN_cursorChange(VN_CURSOR_NORMAL);
    }
}

void vn_editAnimationPreferences()
{
    VN_dialogAnimationPref();
    // The cast keeps the fraction: frame 45 at a rate of 30 gives 1.5.
    vn_markKeyedNodes(static_cast<float>(VN_frameCurrent) / VN_frameRate);
}
