#pragma once

namespace gl
{

// Where cmov has put the next letter, in pixels of the window. False: it isn't seen there
bool textplace(int *x, int *y);

} // namespace gl
