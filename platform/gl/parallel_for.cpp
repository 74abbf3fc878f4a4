#include <algorithm>
#include <atomic>

#include "platform/gl/raster.h"
#include "platform/irix/thread_team.h"

namespace gl
{

void parallelFor(size_t count, const std::function<void(size_t)> &work)
{
    std::atomic<size_t> next = 0;
    const auto workOnNext = [&] {
        for (size_t i = next++; i < count; i = next++)
            work(i);
    };
    std::shared_ptr<irix::ThreadTeam> &team = screen().team;
    // An existing team would use all cores even if the caller now limits itself to one.
    if (count < 2 || screen().windows.empty() || irix::coresToUse() < 2)
        return workOnNext();
    if (!team || !team->isHere())
        team = irix::ThreadTeam::create();
    if (!team->run(workOnNext))
        workOnNext();
}

void parallelForRows(int first, int last, int width, const std::function<void(int, int)> &work)
{
    constexpr int PART = 1 << 16; // pixels in each part
    const int rows = std::max(PART / std::max(width, 1), 1), count = (last - first) / rows + 1;
    if (count < 4)
        return work(first, last + 1);
    parallelFor(static_cast<size_t>(count), [&](size_t i) {
        const int from = first + static_cast<int>(i) * rows;
        work(from, std::min(from + rows, last + 1));
    });
}

} // namespace gl
