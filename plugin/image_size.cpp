// The size of the tool's image

#include <algorithm>
#include <cmath>

#include "platform/irix/plain_floats.h"
#include "plugin/lumacast.h"
#include "sceneapi/settings.h"

static int scaled(int size, float scale)
{
    // Rounds half a pixel up.
    const double pixels = std::floor(static_cast<float>(size) * scale + 0.5);
    // A double outside the range of int has no defined conversion, so the value is limited first.
    // For example, 5 at scale 0.5 gives 2.5, and with 0.5 added it becomes 3.
    return static_cast<int>(std::clamp(pixels, -1e9, 1e9));
}

int Lumacast::getXres() const
{
    return scaled(_xres, _lastGlobalScale);
}

int Lumacast::getYres() const
{
    return scaled(_yres, _lastGlobalScale);
}

void Lumacast::setXres(int width)
{
    _xres = width;
    // Height over width, so 1920 by 1080 gives 0.5625. When both sizes are replaced, the ratio
    // first mixes the new width with the old height, until the call of setYres that follows
    // corrects it.
    _aspectRatio = static_cast<float>(_yres) / static_cast<float>(_xres);
}

void Lumacast::setYres(int height)
{
    _yres = height;
    _aspectRatio = static_cast<float>(_yres) / static_cast<float>(_xres);
}

void Lumacast::setVantCamera()
{
    _cameraType = SIZE_OF_SCENE;
    setXres(_vantXres);
    setYres(_vantYres);
}

void Lumacast::followContent()
{
    const irix::PlainFloats plain;
    if (!_sceneLoaded)
        return;
    // Both sizes are stored even while another kind of size is in use, so that setVantCamera finds
    // them when it is called later.
    QLN_sceneGetRenCtrlXRes(&_scene, &_vantXres);
    QLN_sceneGetRenCtrlYRes(&_scene, &_vantYres);
    if (_cameraType == SIZE_OF_SCENE)
        setVantCamera();
}

void Lumacast::setPellorCamera()
{
    _cameraType = SIZE_OF_HOST;
    const DK_IVector2 size = getCurrentCamera();
    _pellorXres = size.x;
    _pellorYres = size.y;
    setXres(_pellorXres);
    setYres(_pellorYres);
}

void Lumacast::setCustomCamera()
{
    _cameraType = SIZE_TYPED;
    setXres(_customXres);
    setYres(_customYres);
}

// Updates the size first, as the host's camera can have changed since the last frame.
DK_IRect2 Lumacast::defaultRect(float)
{
    const irix::PlainFloats plain;
    // Has to come before getXres and getYres below, which multiply by it.
    _lastGlobalScale = getGlobalScale();
    if (_cameraType == SIZE_OF_HOST)
        setPellorCamera();
    else if (_cameraType == SIZE_OF_SCENE)
        setVantCamera();
    else
        setCustomCamera();

    return {{0, 0}, {getXres(), getYres()}};
}
