// Plays a take: its values go through the connections frame by frame, and the movements of the objects become keys.

#include <unistd.h>

#include <algorithm>

#include "core/anim/fcurve.h"
#include "core/channel/chn_take.h"
#include "core/channel/track.h"
#include "core/database/playctrl.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "editor/devices/live_connections.h"
#include "editor/devices/take_load.h"

// Reads the files of all drivers. A driver that sent nothing has no file.
static std::vector<VN_ChnTakeData> readTake(const _vn_Chns &setup, const std::string &path)
{
    // An entry keeps the index of its driver. A driver without a file leaves an empty entry
    // instead of moving the later ones up, since vn_chnTakeToKeys pairs takes[i] with
    // setup.drivers[i].
    std::vector<VN_ChnTakeData> takes(setup.drivers.size());
    for (size_t i = 0; i < takes.size(); ++i) {
        const std::string file = path + "/" + vn_chnTakeFile(setup.drivers[i].name, int(i));
        // A missing file is passed over in silence. An incomplete one gives a warning, but the
        // rows that were read are still used.
        if (access(file.c_str(), F_OK) == 0 && vn_chnReadTake(file, &takes[i]) && !takes[i].complete)
            vn_printMessage(VN_SEVERITY_WARNING, "Incomplete take file for %s",
                            setup.drivers[i].name.c_str());
    }
    return takes;
}

static bool rangeOf(const std::vector<VN_ChnTakeData> &takes, float *from, float *to)
{
    // The first take with rows sets both limits and later ones widen them: rows from 0.5 to 3 and
    // from 0.2 to 2 give 0.2 to 3. This relies on rows in order of time. Without rows, *from and
    // *to stay unwritten.
    bool found = false;
    for (const VN_ChnTakeData &take : takes) {
        if (take.rows.empty())
            continue;
        *from = found ? std::min(*from, take.rows.front().time) : take.rows.front().time;
        *to = found ? std::max(*to, take.rows.back().time) : take.rows.back().time;
        found = true;
    }
    return found;
}

bool vn_chnTakeRange(const _vn_Chns &setup, const std::string &path, float *from, float *to)
{
    return rangeOf(readTake(setup, path), from, to);
}

static std::vector<ChannelSample> samplesOf(const VN_ChnTakeData &take, int dof)
{
    std::vector<ChannelSample> samples;
    for (const VN_ChnTakeRow &row : take.rows)
        if (row.dof == dof)
            samples.push_back({row.time, row.value});
    return samples;
}

bool vn_chnTakeToKeys(_vn_Chns &setup, const std::string &path, float from, float to)
{
    const std::vector<VN_ChnTakeData> takes = readTake(setup, path);
    float first, last;
    if (!rangeOf(takes, &first, &last)) {
        vn_printMessage(VN_SEVERITY_ERROR, "There is no take of these drivers in %s", path.c_str());
        return false;
    }
    // The wanted range is cut to the recorded one. If they don't overlap, from ends up above to
    // and the loop below makes no round.
    from = std::max(from, first);
    to = std::min(to, last);

    // The pointers lead into setup, so its drivers and dofs must not be added or removed until the
    // loop is over. A dof without samples gets no track and keeps its value.
    std::vector<std::pair<_vn_ChnDof *, ChannelTrack>> tracks;
    for (size_t i = 0; i < takes.size(); ++i)
        for (size_t j = 0; j < setup.drivers[i].dofs.size(); ++j)
            if (std::vector<ChannelSample> samples = samplesOf(takes[i], int(j)); !samples.empty())
                tracks.emplace_back(&setup.drivers[i].dofs[j], ChannelTrack(std::move(samples)));

    LiveConnections connections(setup);
    if (!connections.start())
        return false;
    const TemporaryValue frame(VN_frameCurrent);
    const float start = VN_frameToSec(VN_frameCurrent);
    // Times are computed from i, not summed up, so rounding errors don't grow. At 25 frames per
    // second, a range from 2 to 3 gives 26 rounds.
    for (int i = 0; from + float(i) / VN_frameRate <= to; ++i) {
        const float since = float(i) / VN_frameRate;
        for (auto &[dof, track] : tracks) {
            // Three clocks run here: the track is read at from + since, the dof counts from 0, and
            // the scene counts from the current frame. With from = 2 and start = 1, the value at
            // 2.5 in the take is recorded at 1.5.
            dof->value = track.valueAt(from + since);
            dof->time = since;
            dof->fresh = true;
        }
        connections.evaluate(start + since);
        connections.record(start + since, start);
    }
    connections.keep();
    return true;
}
