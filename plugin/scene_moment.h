#pragma once

#include <cmath>

#include "core/database/shown_moment.h"

// Shows the scene at this frame, which can be fractional, until the end of the block.
class SceneMoment
{
  public:
    explicit SceneMoment(double moment) : frame(static_cast<int>(std::floor(moment)))
    {
        VN_framePart = static_cast<float>(moment - frame);
    }
    SceneMoment(const SceneMoment &) = delete;
    SceneMoment &operator=(const SceneMoment &) = delete;
    ~SceneMoment() { VN_framePart = 0; }

    const int frame;
};
