#include "core/pending/pending.h"

// The generated refusals lie in a section of their own, and the linker knows its bounds. There is none when all is built.
extern const char refusalsBegin[] __asm__("__start_pending") __attribute__((weak, visibility("hidden")));
extern const char refusalsEnd[] __asm__("__stop_pending") __attribute__((weak, visibility("hidden")));

int vn_isPending(const void *function)
{
    return function >= refusalsBegin && function < refusalsEnd;
}
