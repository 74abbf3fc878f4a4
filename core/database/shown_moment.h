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
