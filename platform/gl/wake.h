#pragma once

namespace gl
{

void wakeAfter(double seconds); // a qread that waits this long returns WAKEUP, once

} // namespace gl
