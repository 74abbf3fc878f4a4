#include <gtest/gtest.h>

#include <unistd.h>

#include <cstdio>
#include <cstdlib>

// Exists only if the core is sanitized.
extern "C" [[gnu::weak]] void __lsan_do_leak_check();

// The tool ends the process in its own exit handler, before the sanitizer would look for leaks. So leaks are checked
// here.
int main(int count, char **arguments)
{
    // Small freed blocks that the allocator caches count as used. Without the cache, tests can measure what is left.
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
