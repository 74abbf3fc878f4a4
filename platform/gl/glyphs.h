#pragma once

#include "platform/gl/state.h"

namespace gl
{

std::map<int, Font> builtInFonts(); // the built-in fonts (gl.h)

} // namespace gl
