#pragma once

#include "core/database/playctrl.h"

// A copy of the current scene's frame range and playback settings
struct vn_PlayTimes {
    float rate = VN_frameRate;
    int32_t current = VN_frameCurrent, first = VN_frameStart, last = VN_frameEnd, step = VN_frameStep,
            pause = VN_framePause, isAdaptive = VN_stepAdaptive;

    void apply() const
    {
        VN_frameRate = rate;
        VN_frameCurrent = current;
        VN_frameStart = first;
        VN_frameEnd = last;
        VN_frameStep = step;
        VN_framePause = pause;
        VN_stepAdaptive = isAdaptive;
    }
};

// Restores the frame range and the playback settings when it is destroyed
class vn_KeptFrames
{
  public:
    vn_KeptFrames() = default;
    ~vn_KeptFrames() { times.apply(); }
    vn_KeptFrames(const vn_KeptFrames &) = delete;
    vn_KeptFrames &operator=(const vn_KeptFrames &) = delete;

  private:
    const vn_PlayTimes times;
};
