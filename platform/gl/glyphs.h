#pragma once

#include "platform/gl/state.h"

namespace gl
{

std::map<int, Font> fixedFonts(); // 0 and 1 interface, 2 logo, 12 small

// The character of Latin-1 for a letter with a mark, one of `'^~:o, like "a" with ":"; 0: there is none
int markedLetter(int letter, char mark);

} // namespace gl
