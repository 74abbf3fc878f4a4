#include "core/model/present_frame.h"

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/model/current_scene.h"
#include "core/model/history/step.h"

static bool isEvaluatedNow()
{
    VN_ElemDict *dict = vn_currentDict();
    const float now = VN_frameToSec(VN_frameCurrent);
    return dict && vn_savedState(dict).evaluatedAt.value_or(now) == now;
}

vn_PresentFrame::vn_PresentFrame() : frame(VN_frameCurrent)
{
    if (isEvaluatedNow())
        values.emplace();
}

vn_PresentFrame::~vn_PresentFrame()
{
    VN_frameCurrent = frame;
    values ? values->evaluate() : VN_sceneFrameUpdate(frame);
}

void vn_evaluatePresentFrame()
{
    const history::HandValues *former = history::handValuesBeforeCommand();
    if (!former || !isEvaluatedNow())
        return VN_sceneFrameUpdate(VN_frameCurrent);
    history::HandValues present;
    present.keepOnly(*former);
    present.evaluate();
}
