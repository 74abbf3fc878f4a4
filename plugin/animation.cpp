// Maps the scene's animation to the host's time line.

#include <algorithm>
#include <cmath>
#include <tuple>

#include "plugin/lumacast.h"

static int toFrame(double value)
{
    return static_cast<int>(std::clamp(value, -1e9, 1e9));
}

bool Lumacast::isStretched() const
{
    return _animStretchRecordOffset != 0 || _animStretchRecordScale != 1;
}

// Rounds frames that are almost whole: the scale is stored with few decimals.
static double withWholeFrames(double frame)
{
    constexpr double rounding = 1e-3;
    return std::abs(frame - std::round(frame)) < rounding ? std::round(frame) : frame;
}

// Scales frames between start and end about the pivot and moves them. Frames outside keep their distance to the range.
double Lumacast::shownFrame(double frameOfScene) const
{
    const double scale = _animStretchRecordScale > 0 ? _animStretchRecordScale : 1, pivot = _animStretchPivot,
                 inRange = std::clamp<double>(frameOfScene, _animStretchStart,
                                              std::max(_animStretchEnd, _animStretchStart));
    return withWholeFrames(pivot + (inRange - pivot) * scale + _animStretchRecordOffset + frameOfScene -
                           inRange);
}

double Lumacast::sceneFrame(double frame) const
{
    const double scale = _animStretchRecordScale > 0 ? _animStretchRecordScale : 1, pivot = _animStretchPivot,
                 start = _animStretchStart, end = std::max(_animStretchEnd, _animStretchStart);
    double frameOfScene = pivot + (frame - _animStretchRecordOffset - pivot) / scale;
    if (frameOfScene < start)
        frameOfScene = start + frame - shownFrame(start);
    else if (frameOfScene > end)
        frameOfScene = end + frame - shownFrame(end);
    return withWholeFrames(frameOfScene);
}

float Lumacast::sceneShutter(int frame, float frames) const
{
    return static_cast<float>(sceneFrame(frame + double{frames}) - sceneFrame(frame));
}

std::pair<int, int> Lumacast::stretchedRange() const
{
    return {toFrame(shownFrame(_fullStart)), toFrame(shownFrame(_fullEnd + 1.0)) - 1};
}

void Lumacast::StretchAnimation()
{
    if (!isStretched()) {
        _fullStart = _frameStart;
        _fullEnd = _frameEnd;
    }
    _animStretchRecordOffset += _animStretchOffset;
    _animStretchRecordScale *= _animStretchScale;

    std::tie(_frameStart, _frameEnd) = stretchedRange();
    updateDuration();
}

void Lumacast::ResetAnimation()
{
    // Stretched frame numbers are rounded, so the original range is restored if the user hasn't changed the stretched
    // one.
    if (isStretched() && stretchedRange() == std::pair(_frameStart, _frameEnd)) {
        _frameStart = _fullStart;
        _frameEnd = _fullEnd;
    } else if (isStretched()) {
        const double start = sceneFrame(_frameStart), end = sceneFrame(_frameEnd + 1.0);
        _frameStart = toFrame(std::floor(start));
        _frameEnd = toFrame(std::ceil(end)) - 1;
    }

    _animStretchOffset = _animStretchRecordOffset = 0;
    _animStretchScale = _animStretchRecordScale = 1;
    updateDuration();
}

void Lumacast::suspendStretch()
{
    const int offset = _animStretchOffset;
    const float scale = _animStretchScale;
    ResetAnimation();
    _animStretchOffset = offset;
    _animStretchScale = scale;
}

void Lumacast::applyStretch()
{
    suspendStretch();
    if (_animStretchActive)
        StretchAnimation();
}
