#pragma once

#include <memory>

class vn_Exposure;

// Pictures of what moves while the shutter is open, be it the camera.

// Whether the render under way may have such pictures
bool vn_isShutterOpen();

// Before VN_update: what changes in a picture whose shutter opens at `time`, in seconds, and stays open. Null when nothing moves
// far enough
std::unique_ptr<vn_Exposure> vn_exposePicture(float time);
