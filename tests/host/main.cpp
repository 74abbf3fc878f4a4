#include <gtest/gtest.h>

#include <unistd.h>

#include <cstdio>
#include <cstdlib>

// Only a sanitized core brings it.
extern "C" [[gnu::weak]] void __lsan_do_leak_check();

// The tool ends the process in an exit handler of its own, before leaks would be looked for.
int main(int count, char **arguments)
{
    // Small blocks that the allocator keeps at hand count as used: without them, what a test leaves can be measured.
    if (!getenv("GLIBC_TUNABLES")) {
        setenv("GLIBC_TUNABLES", "glibc.malloc.tcache_count=0", 1);
        execv("/proc/self/exe", arguments);
    }

    testing::InitGoogleTest(&count, arguments);
    const int result = RUN_ALL_TESTS();
    if (__lsan_do_leak_check)
        __lsan_do_leak_check();
    std::fflush(nullptr);
    std::quick_exit(result);
}
