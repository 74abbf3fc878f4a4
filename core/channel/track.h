#pragma once

#include <string>
#include <utility>
#include <vector>

struct _vn_ChnDof;

struct ChannelSample {
    float time, value; // seconds; raw
};

// The values that a device gave on one channel, in order of time, with linear interpolation between them
class ChannelTrack
{
  public:
    explicit ChannelTrack(std::vector<ChannelSample> samples) : sortedSamples(std::move(samples)) {}

    const std::vector<ChannelSample> &samples() const { return sortedSamples; } // at least one
    float valueAt(float time);                                                  // `time` must never decrease

  private:
    std::vector<ChannelSample> sortedSamples;
    size_t next = 0;
};

// The values that a driver kept of one channel: a list of samples for each recording of the run
struct KeptChannel {
    _vn_ChnDof *dof;
    std::vector<std::vector<ChannelSample>> passes;
};

// Reads the file of a driver's kept values. False: the file is damaged; prints why on standard error, and *kept has the
// values before the damage
bool vn_chnReadKept(const std::string &path, std::vector<_vn_ChnDof> *dofs, std::vector<KeptChannel> *kept);
