// The program of a device that starts normally and fails after ten steps: failing_driver HOW
//
// "late" doesn't fail, but sends nothing in its first steps, "hushed" sends something only then, and "mute" never.
// "held" needs two seconds for its third step. "mirrors" doesn't fail either: it sends back what it gets in its second
// channel, and the number of the take in its third one.

#include <signal.h>

#include <string>

#include "core/channel/driver_program.h"

static void harm(const std::string &how)
{
    const int arena = open(getenv("VN_CHNL_ARENA_NAME"), O_WRONLY | O_CLOEXEC);
    const std::vector<char> noise(20000, '\377');
    if (how == "scribbles") // overwrites the values of all channels, as a wrong index could
        pwrite(arena, noise.data(), noise.size(), 604);
    else if (how == "wrecks") { // overwrites the semaphores, so that its own C library would end it
        pwrite(arena, noise.data(), 2 * sizeof(sem_t), sizeof(VN_ChnShmemBlock));
        raise(SIGSTOP);
    } else if (how == "cuts" && ftruncate(arena, 0) == 0)
        perror("failing_driver");
    close(arena);
}

// Devices name their own recordings by it.
static int32_t takeNumber()
{
    const int arena = open(getenv("VN_CHNL_ARENA_NAME"), O_RDONLY | O_CLOEXEC);
    int32_t number = -1;
    if (pread(arena, &number, sizeof number, offsetof(VN_ChnShmemBlock, takeNo)) < 0)
        perror("failing_driver");
    close(arena);
    return number;
}

int main(int, char **arguments)
{
    const std::string how = arguments[1];
    ChannelDriver driver;
    for (int step = 0; driver.next(); ++step) {
        if (how == "mirrors") {
            driver.put(0, driver.get(1));
            driver.put(2, float(takeNumber()));
            continue;
        }
        if (how != "mute" && how != (step < 5 ? "late" : "hushed"))
            driver.put(0, float(step));
        if (how == "held" && step == 2)
            sleep(2);
        if (how == "late" || how == "hushed" || how == "mute" || how == "held")
            continue;
        if (step >= 5)
            harm(how);
        if (step == 10)
            raise(how == "stops" ? SIGSTOP : SIGKILL);
    }
}
