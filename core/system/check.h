#pragma once

// What a function relies on, said where it does: VN_CHECK(index < list->nbElems). In the sanitized build a condition
// that doesn't hold ends the process, with its place and the way there. In the release it is compiled, but never run.
//
// For what the rest of the system promises. What a user, a file or a host may do wrong gets a message (errors.h).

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
