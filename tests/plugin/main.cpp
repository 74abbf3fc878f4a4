#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

#include "tests/accepted.h"

// Exists only if the core is built with the leak sanitizer.
extern "C" [[gnu::weak]] void __lsan_do_leak_check();

// The tool ends the process in an exit handler, before the sanitizer would look for leaks. So they are looked for here.
int main(int count, char **arguments)
{
    testing::InitGoogleTest(&count, arguments);
    compareWithAccepted();
    const int result = RUN_ALL_TESTS();
    if (__lsan_do_leak_check)
        __lsan_do_leak_check();
    std::fflush(nullptr);
    std::quick_exit(result);
}
