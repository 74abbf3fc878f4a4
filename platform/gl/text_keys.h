#pragma once

namespace gl
{

// Keys that only move the cursor in a text
enum : int { HOMEKEY = 162, ENDKEY = 164 };

} // namespace gl
