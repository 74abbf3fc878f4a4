#include "core/model/present_frame.h"

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/model/current_scene.h"
#include "core/model/history/step.h"

vn_PresentFrame::vn_PresentFrame() : frame(VN_frameCurrent)
{
    const float now = VN_frameToSec(frame);
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || vn_savedState(dict).evaluatedAt.value_or(now) != now)
        return;
    values.emplace();
    if (const history::HandValues *former = history::handValuesBeforeCommand())
        values->startFrom(*former);
}

vn_PresentFrame::~vn_PresentFrame()
{
    VN_frameCurrent = frame;
    values ? values->evaluate() : VN_sceneFrameUpdate(frame);
}
