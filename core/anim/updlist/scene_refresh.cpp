// Evaluates the scene and draws it again after a change or at another frame.

#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/editor_calls.h"
#include "core/model/view.h"
#include "core/system/process.h"

static void refreshAll(int nodes)
{
    const float time = float(VN_frameCurrent) / VN_frameRate;
    if (VN_standaloneRenderer)
        return VN_sceneUpdate(time);

    // Also if views show recorded frames, since playing leaves the scene at another frame
    VN_sceneUpdate(time);
    vn_showEvaluated(nodes);
}

void VN_sceneRefresh()
{
    refreshAll(VN_REFRESH_ALL);
}

void VN_sceneRefreshSelection()
{
    refreshAll(VN_updateSelection ? 0 : VN_REFRESH_ALL);
}
