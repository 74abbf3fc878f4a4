#pragma once

namespace gl
{

// Devices of the queue: the wheel of the mouse, one notch. Their value is 1, and no release follows.
enum : int { WHEELUP = 110, WHEELDOWN = 111 };

} // namespace gl
