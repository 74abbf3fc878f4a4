#pragma once

// States what a function relies on: VN_CHECK(index < list->nbElems). In the sanitized build a condition that doesn't
// hold ends the process and prints where. In the release the condition is compiled, but never evaluated.
//
// Only for what other code of the system guarantees. Mistakes of users, files and hosts get a message (errors.h).

#ifdef LUMACAST_CHECKS

#include <stdio.h>
#include <stdlib.h>

extern "C" [[gnu::weak]] void __sanitizer_print_stack_trace();

inline void vn_checkFailed [[noreturn]] (const char *file, int line, const char *what)
{
    fprintf(stderr, "%s:%d: doesn't hold: %s\n", file, line, what);
    if (__sanitizer_print_stack_trace)
        __sanitizer_print_stack_trace();
    abort();
}

#define VN_CHECK(...) ((__VA_ARGS__) ? void() : vn_checkFailed(__FILE__, __LINE__, #__VA_ARGS__))

#else

#define VN_CHECK(...) void(sizeof(bool(__VA_ARGS__)))

#endif
