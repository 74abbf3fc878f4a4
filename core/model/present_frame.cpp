#include "core/model/present_frame.h"

#include <utility>

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/model/current_scene.h"

vn_PresentFrame::vn_PresentFrame() : frame(VN_frameCurrent)
{
    const float now = VN_frameToSec(frame);
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || vn_savedState(dict).evaluatedAt.value_or(now) != now)
        return;
    values.emplace();
    onArrival = vn_savedState(dict).valuesOnArrival;
}

vn_PresentFrame::~vn_PresentFrame()
{
    VN_frameCurrent = frame;
    if (values) {
        values->evaluate();
        vn_savedState(vn_currentDict()).valuesOnArrival = std::move(onArrival);
    } else {
        VN_sceneFrameUpdate(frame);
    }
}
