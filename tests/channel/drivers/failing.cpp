// The program of a device that begins well, and fails after ten steps: failing_driver HOW

#include <signal.h>

#include <string>

#include "core/channel/driver_program.h"

// Over the values of all channels, as a wrong index would do
static void scribble()
{
    const std::vector<char> noise(20000, '\377');
    const int arena = open(getenv("VN_CHNL_ARENA_NAME"), O_WRONLY | O_CLOEXEC);
    if (pwrite(arena, noise.data(), noise.size(), 604) < 0)
        perror("failing_driver");
    close(arena);
}

int main(int, char **arguments)
{
    const std::string how = arguments[1];
    ChannelDriver driver;
    for (int step = 0; driver.next(); ++step) {
        driver.put(0, float(step));
        if (how == "scribbles" && step >= 5)
            scribble();
        if (step == 10)
            raise(how == "stops" ? SIGSTOP : SIGKILL);
    }
}
