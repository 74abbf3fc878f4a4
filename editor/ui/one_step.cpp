#include "editor/ui/one_step.h"

#include "core/editor_calls.h"
#include "core/model/history.h"
#include "core/system/long_work.h"
#include "core/system/status.h"

void vn_asOneStep(const std::string &name, const std::function<void()> &act)
{
    const int begun = vn_historyBeginCommand(name.c_str());
    try {
        act();
    } catch (const vn_GivenUp &) { // work may be left from its depths
    }
    if (!begun)
        return;
    if (!vn_wasGivenUp())
        return vn_historyEndCommand();
    const bool isBack = vn_historyTakeBackCommand();
    vn_refreshAll(); // whatever it had drawn until then
    VN_displayStatusMessage(isBack ? "Given up: all is as it was." : "Given up: some of it is done.");
}
