/*
 * Evaluates the current frame again and keeps the values set there without a key; if the last
 * evaluation was at another frame, it falls back to a plain VN_sceneFrameUpdate.
 */
#include "core/model/present_frame.h"

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/model/current_scene.h"
#include "core/model/history/step.h"

// None: the scene was never evaluated
static std::optional<float> evaluatedAt()
{
    return vn_currentDict() ? vn_savedState(vn_currentDict()).evaluatedAt : std::nullopt;
}

vn_BackToPresentFrame::vn_BackToPresentFrame() : frame(VN_frameCurrent)
{
    const float now = VN_frameToSec(frame);
    // A scene that was never evaluated counts as being at this frame, unlike in
    // vn_evaluatePresentFrame, where none differs from it.
    if (vn_currentDict() && evaluatedAt().value_or(now) == now)
        values.emplace();
}

vn_BackToPresentFrame::~vn_BackToPresentFrame()
{
    VN_frameCurrent = frame;
    values ? values->evaluate() : VN_sceneFrameUpdate(frame);
}

void vn_evaluatePresentFrame()
{
    if (evaluatedAt() != VN_frameToSec(VN_frameCurrent))
        return VN_sceneFrameUpdate(VN_frameCurrent);
    history::HandValues present;
    if (const history::HandValues *former = history::handValuesBeforeCommand())
        present.keepOnly(*former);
    present.evaluate();
}

void vn_evaluateLoaded(bool isAdded)
{
    // Has to be read before the reset below clears the time.
    const bool isPresent = isAdded && evaluatedAt() == VN_frameToSec(VN_frameCurrent);
    vn_savedState(vn_currentDict()).evaluatedAt.reset();
    if (const history::HandValues *former = isPresent ? history::handValuesBeforeCommand() : nullptr)
        former->evaluate();
    else
        VN_sceneFrameUpdate(VN_frameCurrent);
}
