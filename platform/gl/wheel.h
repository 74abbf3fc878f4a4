#pragma once

namespace gl
{

// Queue devices for one notch of the mouse wheel. The value is 1, and no release follows.
enum : int { WHEELUP = 110, WHEELDOWN = 111 };

} // namespace gl
