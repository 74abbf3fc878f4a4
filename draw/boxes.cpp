/*
 * Sorts the corners and adds one: 5 and 2 become 2 and 6.
 */
#include "draw/boxes.h"

#include <algorithm>

#include "platform/gl/gl.h"

void VN_sboxfi(int x1, int y1, int x2, int y2)
{
    gl::sboxfi(std::min(x1, x2), std::min(y1, y2), std::max(x1, x2) + 1, std::max(y1, y2) + 1);
}
