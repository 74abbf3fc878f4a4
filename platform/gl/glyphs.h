#pragma once

#include "platform/gl/state.h"

namespace gl
{

std::map<int, Font> fixedFonts(); // the built-in fonts (gl.h)

} // namespace gl
