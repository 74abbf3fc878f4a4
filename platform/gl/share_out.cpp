/*
 * Calls a function once for each number below a count, on a team of threads that draw numbers from
 * a shared counter.
 */
#include <algorithm>
#include <atomic>

#include "platform/gl/raster.h"
#include "platform/irix/thread_team.h"

namespace gl
{

void shareOut(size_t count, const std::function<void(size_t)> &work)
{
    std::atomic<size_t> next = 0;
    const auto take = [&] {
        for (size_t i = next++; i < count; i = next++)
            work(i);
    };
    std::shared_ptr<irix::ThreadTeam> &team = screen().team;
    if (count < 2 || screen().windows.empty())
        return take();
    if (!team || !team->isHere())
        team = irix::ThreadTeam::create();
    // If the team doesn't run, the caller does the work alone.
    if (!team->run(take))
        take();
}

} // namespace gl
