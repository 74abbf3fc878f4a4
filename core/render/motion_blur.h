#pragma once

#include <functional>

// Pictures of what moves while the shutter is open, be it the camera.

// Whether the render under way may have such pictures
bool vn_isShutterOpen();

// In place of VN_update: takes all samples of a frame whose shutter opens at `time`, in seconds. The result puts the picture out
// as VN_sample does, and is empty when nothing moves far enough: then the frame is one like any other
std::function<void()> vn_exposePicture(float time);
