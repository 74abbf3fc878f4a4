#pragma once

#include "core/picture/png.h"
#include "platform/gl/gl_test.h"

// Writes the content of a window to a PNG file. win 0: the whole screen
inline bool writePicture(int win, const char *path)
{
    const gl::Image seen = gl::image(win);
    return writePng(path, seen.width, seen.height, seen.pixels.data());
}
