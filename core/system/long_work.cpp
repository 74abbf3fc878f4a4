/*
 * Lets nested pieces of long work share one request to stop. The outermost vn_LongWork clears the
 * old request, the checks in the loops ask the user at intervals, and the answer then holds until
 * that work ends.
 */
#include "core/system/long_work.h"

#include <string>
#include <utility>

#include "core/system/progress.h"
#include "core/system/user.h"
#include "platform/irix/clock.h"

// Counted per thread, so checks on a thread without its own vn_LongWork do nothing.
static thread_local int depth = 0, finishing = 0;
static double nextLook = 0;
static bool isGivenUp = false, wasGivenUp = false;

vn_LongWork::vn_LongWork(const char *what)
{
    if (depth++ == 0) {
        isGivenUp = false;
        nextLook = 0;
    }
    vn_statusWork((std::string(what) + "... Escape ends it.").c_str());
}

vn_LongWork::~vn_LongWork()
{
    --depth;
}

bool vn_isLongWork()
{
    return depth > 0;
}

vn_UnstoppableWork::vn_UnstoppableWork()
{
    ++finishing;
}

vn_UnstoppableWork::~vn_UnstoppableWork()
{
    --finishing;
}

bool vn_isWorkStopped()
{
    if (!depth || isGivenUp)
        return depth && isGivenUp;

    const double now = irix::now();
    if (now < nextLook)
        return false;
    nextLook = now + 0.1;
    vn_user().showActivity();
    isGivenUp = vn_user().wantsToStop();
    // Outlives the work, until vn_wasStopped() fetches and clears it.
    wasGivenUp |= isGivenUp;
    return isGivenUp;
}

bool vn_wasStopped()
{
    return std::exchange(wasGivenUp, false);
}

void vn_throwIfStopped()
{
    if (finishing == 0 && vn_isWorkStopped())
        throw vn_WorkStopped();
}
