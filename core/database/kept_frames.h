#pragma once

#include "core/database/playctrl.h"

// Puts the frames of the scene at work back as they were
class vn_KeptFrames
{
  public:
    vn_KeptFrames() = default;
    ~vn_KeptFrames()
    {
        VN_frameStart = start;
        VN_frameEnd = end;
        VN_frameCurrent = current;
        VN_frameStep = step;
        VN_framePause = pause;
        VN_stepAdaptive = isAdaptive;
        VN_frameRate = rate;
    }
    vn_KeptFrames(const vn_KeptFrames &) = delete;
    vn_KeptFrames &operator=(const vn_KeptFrames &) = delete;

  private:
    const int32_t start = VN_frameStart, end = VN_frameEnd, current = VN_frameCurrent, step = VN_frameStep,
                  pause = VN_framePause, isAdaptive = VN_stepAdaptive;
    const float rate = VN_frameRate;
};
