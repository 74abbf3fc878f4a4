// A painterly effect that processes the picture in strips. Its first control can make it fail in several ways.

#include "sceneapi/painterly_effect.h"

enum Behaviour { INVERTS, CRASHES, LOOKS_OUTSIDE, NEVER_ENDS, GIVES_UP };

// Requests the next area: two columns wide, one row after the other.
static void takeNext(QLN_PaintBlock *block)
{
    QLN_PaintRect next = block->outRect;
    next.left = next.right;
    if (next.left >= block->imageWidth) {
        next.left = 0;
        next.bottom = ++next.top + 1;
    }
    next.right = next.left + 2 < block->imageWidth ? next.left + 2 : block->imageWidth;
    block->inRect = block->outRect = next.top < block->imageHeight ? next : QLN_PaintRect{};
}

extern "C" void main_entry(int16_t selector, QLN_PaintBlock *block, void **data, int16_t *result)
{
    static int calls;
    const int behaviour = (*block->controls)->values[0];
    if (selector == QLN_PAINT_START)
        *data = &calls;
    if (*data != &calls)
        *result = 1;
    if (selector == QLN_PAINT_PREPARE) {
        block->outRect = {0, 0, 1, 0};
        takeNext(block);
        if (behaviour == LOOKS_OUTSIDE)
            ++block->inRect.right, block->inRect.bottom = 1000;
    }
    if (selector != QLN_PAINT_PROCESS)
        return;
    if (behaviour == CRASHES)
        *static_cast<volatile int *>(nullptr) = 1;
    if (behaviour == GIVES_UP)
        *result = 7;
    for (volatile bool goesOn = behaviour == NEVER_ENDS; goesOn;) {
    }
    const int width = block->outRect.right - block->outRect.left;
    for (int i = 0; i < 3 * width; ++i)
        block->out[i] = uint8_t(255 - block->in[i]);
    takeNext(block);
}
