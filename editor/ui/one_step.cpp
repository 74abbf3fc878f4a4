/*
 * Brackets a function in one undo step: the outermost call opens and closes the step, while nested
 * calls only run their part and pass memory failures outwards.
 */
#include "editor/ui/one_step.h"

#include <new>

#include "core/model/history.h"
#include "core/system/long_work.h"
#include "core/system/status.h"

void vn_asOneStep(const std::string &name, const std::function<void()> &act)
{
    const bool isOutermost = vn_historyBeginCommand(name.c_str());
    bool lacksMemory = false;
    try {
        act();
    } catch (const vn_WorkStopped &) { // thrown by long work when the user stops it
    } catch (const std::bad_alloc &) {
        if (!isOutermost)
            throw; // the enclosing step handles it
        lacksMemory = true;
    }
    if (!isOutermost)
        return;
    // The catch for a stop leaves no mark, so vn_wasStopped decides here, even when a nested call
    // has already swallowed the exception.
    if (!vn_wasStopped() && !lacksMemory)
        return vn_historyEndCommand();
    const bool isUndone = vn_historyTakeBackCommand();
    const std::string reason = lacksMemory ? "That needs more memory than there is" : "Given up";
    const std::string text = reason + (isUndone ? ": all is as it was." : ": some of it is done.");
    lacksMemory ? VN_displayStatusError(text.c_str()) : VN_displayStatusMessage(text.c_str());
}
