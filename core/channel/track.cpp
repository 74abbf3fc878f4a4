/*
 * Interpolates the samples of a channel and reads the file of values that a driver kept. The
 * reader goes through the file line by line, turns each block into one KeptChannel and splits its
 * samples into passes. It then sorts each pass by time, the order that the search in valueAt
 * depends on.
 */
#include "core/channel/track.h"

#include <errno.h>
#include <stdio.h>
#include <string.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "core/channel/channel.h"
#include "core/channel/chn_comm.h"
#include "core/system/plain_numbers.h"
#include "core/system/read_file.h"

float ChannelTrack::valueAt(float time)
{
    while (next < sortedSamples.size() && sortedSamples[next].time <= time)
        ++next;
    // Before the first sample and after the last one the end value holds. Between them, samples of
    // 10 at 1 s and 20 at 3 s give 10 + 10 * 0.5 / 2 = 12.5 at 1.5 s.
    if (next == 0 || next == sortedSamples.size())
        return sortedSamples[next == 0 ? 0 : next - 1].value;
    const ChannelSample &before = sortedSamples[next - 1], &after = sortedSamples[next];
    return before.value + (after.value - before.value) * (time - before.time) / (after.time - before.time);
}

// The first line has the number of blocks. Each block begins with "DOF 3 200": its channel and the number of lines that
// follow, each "VALUE TIME" with the time in the scene.
bool vn_chnReadKept(const std::string &path, std::vector<_vn_ChnDof> *dofs, std::vector<KeptChannel> *kept)
{
    const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead(path.c_str()), fclose);
    if (!file) {
        fprintf(stderr, "%s: %s\n", path.c_str(), strerror(errno));
        return false;
    }

    const PlainNumbers plain;
    char line[256];
    int number = 0;
    const auto refuse = [&](const char *expected) {
        fprintf(stderr, "%s (line %d): Error -- expecting %s\n", path.c_str(), number, expected);
        return false;
    };
    const auto nextLine = [&] {
        ++number;
        return fgets(line, sizeof line, file.get()) != nullptr;
    };

    int blocks;
    if (!nextLine() || sscanf(line, "%d", &blocks) != 1)
        return refuse("number of channels");
    for (int i = 0; i < blocks; ++i) {
        int dof, count;
        if (!nextLine() || sscanf(line, "DOF %d %d", &dof, &count) != 2 || dof < 0 ||
            dof >= int(dofs->size()))
            return refuse("channel");
        // The entry points into *dofs, which must not be resized while *kept is in use.
        KeptChannel &channel = kept->emplace_back(KeptChannel{&(*dofs)[size_t(dof)], {}});
        for (int j = 0; j < count; ++j) {
            ChannelSample sample;
            if (!nextLine() || sscanf(line, "%f %f", &sample.value, &sample.time) != 2)
                return refuse("value and time");
            // A line with the marker in both places starts a new pass and counts as one of the
            // block's lines. Samples before the first marker and values that are not finite are
            // dropped.
            if (sample.value == vn_chnPassBegins && sample.time == vn_chnPassBegins)
                channel.passes.emplace_back();
            else if (!channel.passes.empty() && std::isfinite(sample.value) && std::isfinite(sample.time))
                channel.passes.back().push_back(sample);
        }
        // Samples with equal times keep their order in the file.
        for (std::vector<ChannelSample> &pass : channel.passes)
            std::ranges::stable_sort(pass, {}, &ChannelSample::time);
    }
    return true;
}
