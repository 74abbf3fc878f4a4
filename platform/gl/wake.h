#pragma once

namespace gl
{

void wakeAfter(double seconds); // a qread that waits so long answers WAKEUP, once

} // namespace gl
