#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

// The tool ends the process in an exit handler of its own, which would hide what the tests found.
int main(int count, char **arguments)
{
    testing::InitGoogleTest(&count, arguments);
    const int result = RUN_ALL_TESTS();
#ifdef __SANITIZE_ADDRESS__
    __lsan_do_leak_check();
#endif
    std::fflush(nullptr);
    std::quick_exit(result);
}
