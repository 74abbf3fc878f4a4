#pragma once

#include "core/database/playctrl.h"

// The fraction of a frame that is added to the current frame when the scene is shown: slow motion renders moments
// between frames, and objects move while a shutter is open. Code that changes it sets it back to 0.
extern float VN_framePart; // = 0

inline float vn_shownFrame()
{
    return float(VN_frameCurrent) + VN_framePart;
}

// In seconds, for renders that step through frames
inline float vn_shownTime(int frame)
{
    return (float(frame) + VN_framePart) / VN_frameRate;
}

// While an object of this class exists, the scene is shown half a frame later if `field` is 1. This also affects
// expressions.
class vn_FieldMoment
{
  public:
    explicit vn_FieldMoment(int field) : saved(VN_framePart) { VN_framePart += 0.5f * float(field); }
    ~vn_FieldMoment() { VN_framePart = saved; }
    vn_FieldMoment(const vn_FieldMoment &) = delete;
    vn_FieldMoment &operator=(const vn_FieldMoment &) = delete;

  private:
    const float saved;
};
