// A take is played again: its values go through the connections, frame by frame, and what the objects do becomes keys.

#include <unistd.h>

#include <algorithm>

#include "core/anim/fcurve.h"
#include "core/channel/chn_take.h"
#include "core/channel/live_connections.h"
#include "core/channel/setup.h"
#include "core/database/playctrl.h"
#include "core/system/errors.h"
#include "core/ui/status.h"

// A driver that gave nothing has no file.
static std::vector<VN_ChnTakeData> readTake(const _vn_Chns &setup, const std::string &path)
{
    // The list has one entry for each driver, in the order of setup.drivers, so callers can match
    // takes[i] with drivers[i]. A driver without a file keeps an empty entry. An incomplete file
    // only gives a warning, and the rows read from it are still used.
    std::vector<VN_ChnTakeData> takes(setup.drivers.size());
    for (size_t i = 0; i < takes.size(); ++i) {
        const std::string file = path + "/" + vn_chnTakeFile(setup.drivers[i].name, int(i));
        if (access(file.c_str(), F_OK) == 0 && vn_chnReadTake(file, &takes[i]) && !takes[i].complete)
            vn_printMessage(VN_SEVERITY_WARNING, "Incomplete take file for %s",
                            setup.drivers[i].name.c_str());
    }
    return takes;
}

bool vn_chnTakeRange(const _vn_Chns &setup, const std::string &path, float *from, float *to)
{
    // Until a take with rows is found, *from and *to stay unwritten, so callers may read them only
    // after true. Just the first and last row of each take are looked at, which relies on rows in
    // order of time.
    bool found = false;
    for (const VN_ChnTakeData &take : readTake(setup, path)) {
        if (take.rows.empty())
            continue;
        *from = found ? std::min(*from, take.rows.front().time) : take.rows.front().time;
        *to = found ? std::max(*to, take.rows.back().time) : take.rows.back().time;
        found = true;
    }
    return found;
}

namespace
{
// The values of one channel, between which it goes straight
class Track
{
  public:
    Track(const VN_ChnTakeData &take, int dof)
    {
        for (const VN_ChnTakeRow &row : take.rows)
            if (row.dof == dof)
                rows.push_back(row);
    }

    bool isEmpty() const { return rows.empty(); }

    // Times only grow.
    float at(float time)
    {
        // The position is kept between calls, so playing walks through the rows once. It stops at
        // the first row later than `time`, hence the divisor below is above zero.
        while (next < rows.size() && rows[next].time <= time)
            ++next;
        // Outside its rows a track holds its first or last value. Without rows this would read
        // past the end, so vn_chnPlayTake drops empty tracks.
        if (next == 0 || next == rows.size())
            return rows[next == 0 ? 0 : next - 1].value;
        const VN_ChnTakeRow &before = rows[next - 1], &after = rows[next];
        return before.value +
               (after.value - before.value) * (time - before.time) / (after.time - before.time);
    }

  private:
    std::vector<VN_ChnTakeRow> rows;
    size_t next = 0;
};
} // namespace

bool vn_chnPlayTake(_vn_Chns &setup, const std::string &path, float from, float to)
{
    float first, last;
    if (!vn_chnTakeRange(setup, path, &first, &last)) {
        vn_printMessage(VN_SEVERITY_ERROR, "There is no take of these drivers in %s", path.c_str());
        return false;
    }
    from = std::max(from, first);
    to = std::min(to, last);

    // The pointers lead into setup.drivers, whose lists must not be resized while the take plays.
    std::vector<std::pair<_vn_ChnDof *, Track>> tracks;
    const std::vector<VN_ChnTakeData> takes = readTake(setup, path);
    for (size_t i = 0; i < takes.size(); ++i)
        for (size_t j = 0; j < setup.drivers[i].dofs.size(); ++j)
            if (Track track(takes[i], int(j)); !track.isEmpty())
                tracks.emplace_back(&setup.drivers[i].dofs[j], std::move(track));

    LiveConnections connections(setup);
    if (!connections.start())
        return false;
    const int frame = VN_frameCurrent;
    const float start = VN_frameToSec(frame);
    // Each time is derived from i instead of being summed up, so rounding errors do not grow. With
    // 25 frames per second, 2 to 3 seconds gives i = 0 to 25, both ends included.
    for (int i = 0; from + float(i) / VN_frameRate <= to; ++i) {
        const float since = float(i) / VN_frameRate;
        for (auto &[dof, track] : tracks) {
            // The value is looked up at the time within the take, but the keys are recorded from
            // the current frame on.
            dof->value = track.at(from + since);
            dof->time = since;
            dof->fresh = true;
        }
        connections.evaluate(start + since);
        connections.record(start + since, start);
    }
    connections.keep();
    VN_frameCurrent = frame;
    return true;
}
