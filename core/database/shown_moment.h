#pragma once

#include "core/database/playctrl.h"

// How much later than the current frame the scene is shown: slow motion is rendered between its frames, too, and motion
// goes on while a shutter is open.
// Who sets it puts 0 back.
extern float VN_framePart; // = 0

inline float vn_shownFrame()
{
    return float(VN_frameCurrent) + VN_framePart;
}

// In seconds, for a render that goes through frames
inline float vn_shownTime(int frame)
{
    return (float(frame) + VN_framePart) / VN_frameRate;
}

// While one lives, the scene is shown half a frame later in the second field (1), also to formulas.
class vn_FieldMoment
{
  public:
    explicit vn_FieldMoment(int field) : part(VN_framePart) { VN_framePart += 0.5f * float(field); }
    ~vn_FieldMoment() { VN_framePart = part; }
    vn_FieldMoment(const vn_FieldMoment &) = delete;
    vn_FieldMoment &operator=(const vn_FieldMoment &) = delete;

  private:
    const float part;
};
