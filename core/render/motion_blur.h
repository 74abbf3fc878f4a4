#pragma once

#include <memory>

class vn_Exposure;

// Motion blur, for models as well as for the camera.

// Whether the current render may have motion blur
bool vn_hasMotionBlur();

// Samples what moves in a picture while its shutter is open, from `time` in seconds on; call it before VN_update. Null
// if nothing moves far enough
std::unique_ptr<vn_Exposure> vn_exposePicture(float time);
