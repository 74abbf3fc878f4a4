// The scene's animation on the host's time line.

#include <algorithm>
#include <cmath>

#include "core/anim/element_anim.h"
#include "plugin/lumacast.h"
#include "sceneapi/settings.h"

static int toFrame(double value)
{
    return static_cast<int>(std::clamp(value, -1e9, 1e9));
}

bool Lumacast::isStretched() const
{
    return _animStretchRecordOffset != 0 || _animStretchRecordScale != 1;
}

// Keys between the two frames are scaled about the pivot and moved; those outside keep their distance to them.
void Lumacast::moveKeys(double start, double end, double offset, double scale)
{
    // The scene of another tool may be current.
    float rate = 0;
    if (!_sceneLoaded || QLN_sceneSetCurrent(&_scene) != 0 ||
        QLN_sceneGetPlayCtrlFrameRate(&_scene, &rate) != 0 || rate <= 0)
        return;

    vn_sequenceOffsetAndScale(1, toFrame(std::floor(start)), _animStretchPivot, toFrame(std::ceil(end)),
                              static_cast<float>(offset / rate), static_cast<float>(scale));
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
    moveKeys(_animStretchStart, _animStretchEnd, _animStretchOffset, _animStretchScale);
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

    // The inverse acts between the places to which the ends of the range went.
    const double pivot = _animStretchPivot;
    const double start = pivot + (_animStretchStart - pivot) * scale + offset;
    const double end = pivot + (_animStretchEnd - pivot) * scale + offset;
    moveKeys(start, end, -offset / scale, 1 / scale);

    _animStretchOffset = _animStretchRecordOffset = 0;
    _animStretchScale = _animStretchRecordScale = 1;
    updateDuration();
}
