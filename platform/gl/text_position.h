#pragma once

namespace gl
{

// The position of the next letter after cmov, in pixels of the window. Returns false if text isn't visible there
bool textPosition(int *x, int *y);

} // namespace gl
