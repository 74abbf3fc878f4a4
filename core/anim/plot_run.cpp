#include "core/anim/plot_run.h"

#include <math.h>

#include <algorithm>

#include "core/anim/always_evaluated.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/editor_calls.h"
#include "core/kinematics/constraint.h"
#include "core/system/process.h"
#include "core/system/told.h"
#include "platform/gl/devices.h"

VN_PlotRun::VN_PlotRun(VN_PlotMode mode, const char *title) : formerFrame(VN_frameCurrent)
{
    VN_glbAnim.plotMode = mode;
    VN_sceneUpdateTopolist();
    VN_dialogInProgressOpen(title);
    if (!VN_standaloneRenderer)
        vn_statusWork(mode == VN_PLOT_NONE ? "Escape gives it up, and nothing changes."
                                           : "Escape ends it, and keeps what there is until then.");
    if (VN_ElemDict *dict = vn_currentDict())
        VN_sceneConstraintInit(&dict->updList);
}

VN_PlotRun::~VN_PlotRun()
{
    VN_dialogInProgressClose();
    VN_frameCurrent = formerFrame;
    VN_glbAnim.plotMode = VN_PLOT_NONE;
    VN_fastSetDirty(nullptr, -1, 1);
    const vn_AlwaysEvaluated evaluated;
    VN_sceneFrameUpdate(formerFrame);
}

bool VN_PlotRun::evaluate(float frame, float first, float last)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || vn_wasPressed(gl::ESCKEY))
        return false;

    if (VN_glbAnim.imageLock)
        frame = truncf(frame);
    VN_frameCurrent = int(frame);
    VN_updListUpdate(&dict->updList, frame / VN_frameRate);
    VN_dialogInProgressSet("", last > first ? 100.0f * (frame - first) / (last - first) : 100.0f);
    return true;
}

vn_FilmFrames vn_filmFrames()
{
    float first = VN_frameToSec(VN_frameStart), last = VN_frameToSec(VN_frameEnd);
    const VN_ElemList &curves = vn_chapterOfKind(vn_currentDict(), VN_CHAP_ANIMATION);
    for (const __VN_Elem *elem : vn_liveElements(curves)) {
        // On the highest level stand the animations of hierarchies.
        const auto *curve = elem->hierLevel > 0 ? static_cast<const fcurve *>(elem->data) : nullptr;
        if (!curve || curve->nbKeys == 0)
            continue;
        first = std::min(first, curve->keys[0].time);
        last = std::max(last, curve->keys[curve->nbKeys - 1].time);
    }
    constexpr float rounding = 0.001f;
    return {int(floorf(first * VN_frameRate + rounding)), int(ceilf(last * VN_frameRate - rounding))};
}
