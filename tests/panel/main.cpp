#include <gtest/gtest.h>
#include <poll.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

#include "tests/accepted.h"

// Exists only if the core is built with the leak sanitizer.
extern "C" [[gnu::weak]] void __lsan_do_leak_check();

// Memory that the toolkit keeps until the process ends. What windows leak is measured by the tests.
extern "C" const char *__lsan_default_suppressions()
{
    return "leak:libXm\nleak:libXt\nleak:libX11\nleak:libfontconfig\nleak:libXft\n";
}

// Starts an X server for these tests, which ends with this process.
static pid_t startDisplay()
{
    int pipes[2];
    if (pipe(pipes) != 0)
        return 0;
    const pid_t server = fork();
    if (server == 0) {
        prctl(PR_SET_PDEATHSIG, SIGTERM);
        const std::string number = std::to_string(pipes[1]);
        freopen("/dev/null", "w", stderr);
        execlp("Xvfb", "Xvfb", "-displayfd", number.c_str(), "-screen", "0", "1600x1200x24", "-nolisten",
               "tcp", nullptr);
        _exit(127);
    }
    close(pipes[1]);

    std::string display = ":";
    for (char c; read(pipes[0], &c, 1) == 1 && c != '\n';)
        display += c;
    close(pipes[0]);
    setenv("DISPLAY", display.c_str(), 1);

    return server;
}

// The tool ends the process in an exit handler, which would hide the result of the tests. So leaks are looked for here
// and the process ends at once.
int main(int count, char **arguments)
{
    testing::InitGoogleTest(&count, arguments);
    const pid_t server = startDisplay();
    compareWithAccepted();
    const int result = RUN_ALL_TESTS();
    kill(server, SIGTERM);
    waitpid(server, nullptr, 0);
    if (__lsan_do_leak_check)
        __lsan_do_leak_check();
    std::fflush(nullptr);
    std::quick_exit(result);
}
