#pragma once

#include <functional>
#include <stdint.h>

struct VN_Camera;
class vn_RenderScene;

// Renders the frames of VN_ren, which the caller has filled in. Pictures go to files and, if the render window is open,
// to the screen. Messages go to VN_renMessage, or without a screen to standard error. Returns false if the render was
// stopped before the last frame was complete
bool VN_image(const VN_Camera *camera, const vn_RenderScene &scene);

// Set by a host: called on the render's thread with the finished part of the current picture, 0 to 1. = null
extern void (*VN_pictureProgress)(float fraction);

// Set by a host: called with the lines of the picture from the top down, where line 0 is the lowest. If it returns
// true, the line isn't written into the picture's file. = null
extern std::function<bool(int line, int width, const uint8_t *const (&channels)[4])> VN_pictureLine;
