#include "platform/irix/clock.h"

#include <chrono>
#include <thread>
#include <utility>

namespace irix
{

static double steadyNow()
{
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

static void sleep(double seconds)
{
    if (seconds > 0)
        std::this_thread::sleep_for(std::chrono::duration<double>(seconds));
}

// Needs no lock: only tests change it, before they start any threads.
static Clock current = {steadyNow, sleep};

double now()
{
    return current.now();
}

void pause(double seconds)
{
    current.pause(seconds);
}

Clock setClock(Clock clock)
{
    return std::exchange(current, clock);
}

} // namespace irix
