#pragma once

#include "platform/gl/state.h"

namespace gl
{

std::map<int, Font> fixedFonts(); // 0 and 1 interface, 2 logo, 12 small

} // namespace gl
