// The scene's animation on the host's time line.

#include <algorithm>
#include <cmath>

#include "plugin/lumacast.h"

static int toFrame(double value)
{
    return static_cast<int>(std::clamp(value, -1e9, 1e9));
}

bool Lumacast::isStretched() const
{
    return _animStretchRecordOffset != 0 || _animStretchRecordScale != 1;
}

// Frames between start and end are scaled about the pivot and moved; those outside keep their distance to them.
double Lumacast::sceneFrame(double frame) const
{
    const double scale = _animStretchRecordScale > 0 ? _animStretchRecordScale : 1;
    const double pivot = _animStretchPivot, start = _animStretchStart,
                 end = std::max(_animStretchEnd, _animStretchStart);
    const auto shownAt = [&](double own) { return pivot + (own - pivot) * scale + _animStretchRecordOffset; };

    double own = pivot + (frame - _animStretchRecordOffset - pivot) / scale;
    if (own < start)
        own = start + frame - shownAt(start);
    else if (own > end)
        own = end + frame - shownAt(end);

    // The scale is a short number: what should be a whole frame is one.
    constexpr double rounding = 1e-3;
    return std::abs(own - std::round(own)) < rounding ? std::round(own) : own;
}

float Lumacast::sceneShutter(int frame, float frames) const
{
    return static_cast<float>(sceneFrame(frame + double{frames}) - sceneFrame(frame));
}

void Lumacast::scaleRange(double offset, double scale)
{
    const double start = _frameStart + offset;
    const double frames = (1.0 + _frameEnd - _frameStart) * scale;
    _frameStart = toFrame(start);
    _frameEnd = toFrame(start + frames) - 1;
}

void Lumacast::StretchAnimation()
{
    if (!isStretched()) {
        _fullStart = _frameStart;
        _fullEnd = _frameEnd;
    }
    _animStretchRecordOffset += _animStretchOffset;
    _animStretchRecordScale *= _animStretchScale;

    scaleRange(_animStretchOffset, _animStretchScale);
    updateDuration();
}

void Lumacast::ResetAnimation()
{
    const double offset = _animStretchRecordOffset;
    const double scale = _animStretchRecordScale != 0 ? _animStretchRecordScale : 1;

    // Scaled frame numbers were rounded; the way back would lose some.
    if (isStretched() && _fullStart <= _fullEnd) {
        _frameStart = _fullStart;
        _frameEnd = _fullEnd;
    } else {
        scaleRange(-offset, 1 / scale);
    }

    _animStretchOffset = _animStretchRecordOffset = 0;
    _animStretchScale = _animStretchRecordScale = 1;
    updateDuration();
}
