// Samples a formula into the selected curves of the f-curve editor, with a key at each frame. The former keys stay as
// the snapshot of their curve.

#include <cmath>
#include <vector>

#include "core/anim/always_evaluated.h"
#include "core/anim/expression.h"
#include "core/anim/expression/expression_program.h"
#include "core/anim/expression/expression_tree.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/model/present_frame.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "editor/anim/expression.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

// The callback runs for the arguments of the formula, so the result stays false if there are none.
static bool readsElements(const VN_Expression *expression)
{
    bool reads = false;
    vn_expEachArgument(expression, [&](const VN_ExpArgNode *) { reads = true; });
    return reads;
}

// Gathers the new keys of all curves first and changes the curves only after the last frame. Thus
// Escape leaves them as they were, and operators that build on the present value read the former
// curve throughout.
static void sample(VN_Expression *expression, const std::vector<fcurve *> &curves)
{
    const bool evaluates = readsElements(expression);
    const int type = VN_expGetOper(expression->root), start = VN_frameStart, end = VN_frameEnd;
    VN_ExprRelData *data = vn_exprInitRelData(expression, /*noTarget=*/1);
    std::vector<std::vector<VN_Fcvkey>> keys(curves.size());
    VN_dialogInProgressOpen("Sampling values... Please wait");
    bool isStopped = false;
    for (int frame = start; frame <= end && !isStopped; ++frame) {
        const float time = VN_frameToSec(frame);
        const TemporaryValue currentFrame(VN_frameCurrent, frame);
        // Elements that the formula reads must have their state at this time. Other formulas do
        // without this costly update.
        if (evaluates)
            VN_sceneUpdateItems(time);
        float value = 0;
        VN_exprErrors error = VN_EXPRERR_NONE;
        // The formula gets both the frame counted from the start and the frame itself: with a
        // start of 10, frame 12 passes 2 and 12.
        VN_expressionEvaluate(expression, data, frame - start, frame, time, &value, &error);
        for (size_t i = 0; i < curves.size(); ++i) {
            // The formula is evaluated once per frame, but its operator may combine the value with
            // that of the curve, so each curve gets its own result.
            const float result =
                vn_exprAssigned(type, VN_fcurveValue(curves[i], time, VN_READ_ANY_TIME), value, &error);
            VN_Fcvkey key = {};
            VN_fkeyInitialize(&key);
            key.time = time;
            // Infinity or NaN, as from a division by zero, must not get into a key.
            key.value = std::isfinite(result) ? result : 0;
            key.interp = curves[i]->interp;
            keys[i].push_back(key);
        }
        if (const char *message = VN_exprGetErrorMsg(error); message && *message)
            displayStatusWarning(message);
        // With frames 1 to 4, frame 2 shows 50 percent, and the last one shows 100.
        VN_dialogInProgressSet(" ", 100 * float(frame - start + 1) / float(end - start + 1));
        isStopped = vn_wasPressed(gl::ESCKEY);
    }
    VN_dialogInProgressClose();
    VN_exprRelDataDispose(data);
    if (isStopped)
        return;

    vn_curvesWillChange(curves);
    for (size_t i = 0; i < curves.size(); ++i) {
        // The snapshot must come before vn_replaceKeys(), or it would hold the new keys instead of
        // the former ones.
        VN_fcvSnapshot(curves[i]);
        vn_replaceKeys(curves[i], keys[i]);
    }
}

void VN_expressOnFcurves()
{
    const std::vector<fcurve *> curves = vn_selectedCurves();
    if (curves.empty())
        return VN_displayStatusError("Select at least one fcurve to edit");
    VN_Expression *expression = nullptr;
    if (!VN_expressDialogBox(VN_EXPRDIALOG_SAMPLING, &expression) || !expression)
        return;
    // Both objects live until the function returns, so they span the sampling and the redrawing of
    // the curves.
    const vn_AlwaysEvaluated evaluated;
    const vn_BackToPresentFrame present;
    sample(expression, curves);
    vn_expDispose(expression);
    vn_showCurves();
}
