#pragma once

#include <string>
#include <utility>
#include <vector>

struct _vn_ChnDof;

struct ChannelSample {
    float time, value; // seconds; raw
};

// What a device gave on one channel, by time. Between two values it goes straight
class ChannelTrack
{
  public:
    explicit ChannelTrack(std::vector<ChannelSample> samples) : all(std::move(samples)) {}

    const std::vector<ChannelSample> &samples() const { return all; } // at least one
    float at(float time);                                             // times only grow

  private:
    std::vector<ChannelSample> all;
    size_t next = 0;
};

// What a driver kept of one channel: the samples of each time that the run recorded
struct KeptChannel {
    _vn_ChnDof *dof;
    std::vector<std::vector<ChannelSample>> passes;
};

// The file in which a driver hands it over. False: it is damaged, told on standard error; what came before the damage is
// in *kept
bool vn_chnReadKept(const std::string &path, std::vector<_vn_ChnDof> *dofs, std::vector<KeptChannel> *kept);
