#pragma once

#include "core/picture/png.h"
#include "platform/gl/gl_test.h"

// What image(win) gives as a PNG; 0 for the whole screen
inline bool writePicture(int win, const char *path)
{
    const gl::Image seen = gl::image(win);
    return writePng(path, seen.width, seen.height, seen.pixels.data());
}
