#pragma once

#include <functional>
#include <stdint.h>

struct VN_Camera;
class vn_RenderScene;

// Renders the frames of VN_ren, which its caller has filled. Pictures go to files and, when the render window is open,
// to the screen; what went wrong stands in VN_renMessage, or without a screen on standard error. False: it was stopped
// before the last frame was whole
bool VN_image(const VN_Camera *camera, const vn_RenderScene &scene);

// A host's: hears how much of the picture under way is made, 0 to 1, on the thread that renders. = null
extern void (*VN_pictureProgress)(float part);

// A host's: is given the lines of the picture, from the top down, and from 0 on below. True: it has taken the line, which then
// isn't written into the picture's file. = null
extern std::function<bool(int line, int width, const uint8_t *const (&channels)[4])> VN_pictureLine;
