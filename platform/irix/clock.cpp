#include "platform/irix/clock.h"

#include <atomic>
#include <chrono>
#include <thread>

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

static std::atomic<Clock> current{Clock{steadyNow, sleep}};

double now()
{
    return current.load().now();
}

void pause(double seconds)
{
    current.load().pause(seconds);
}

Clock setClock(Clock clock)
{
    return current.exchange(clock);
}

} // namespace irix
