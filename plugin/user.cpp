#include "plugin/user.h"

#include "core/render/driver.h"
#include "core/system/user.h"
#include "platform/hostkit/tool.h"

// A tenth of the progress is for the work before the picture is rendered.
RenderUser::RenderUser() : former(vn_setUser(this))
{
    DK_Tool::pushProgress("Lumacast");
    DK_Tool::updateProgress(0.1f);
    VN_pictureProgress = [](float fraction) { DK_Tool::updateProgress(0.1f + 0.9f * fraction); };
}

RenderUser::~RenderUser()
{
    VN_pictureProgress = nullptr;
    DK_Tool::popProgress();
    vn_setUser(former);
}

// Asking takes longer than much of the work between two calls, so there is a pause between questions.
bool RenderUser::wantsToStop(std::initializer_list<int>)
{
    using Clock = std::chrono::steady_clock;
    constexpr auto pause = std::chrono::milliseconds(50);
    if (!DK_Tool::isUnwanted || Clock::now() - asked < pause)
        return false;
    asked = Clock::now();
    return DK_Tool::isUnwanted();
}
