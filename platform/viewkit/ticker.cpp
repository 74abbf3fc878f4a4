/*
 * Runs an action repeatedly from the toolkit's event loop, by a timer descriptor that fires once
 * and is started again after each action.
 */
#include "platform/viewkit/ticker.h"

#include <stdint.h>
#include <sys/timerfd.h>
#include <unistd.h>

#include "platform/viewkit/widgets.h"

Ticker::Ticker(XtAppContext context, int pause, std::function<void()> action)
    : pause(pause), clock(timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC | TFD_NONBLOCK)),
      action(std::move(action))
{
    const auto tick = [](XtPointer own, int *, XtInputId *) {
        Ticker &ticker = *static_cast<Ticker *>(own);
        uint64_t times;
        if (read(ticker.clock, &times, sizeof times) != sizeof times)
            return;
        // Exceptions end in attempt, so the clock is started again even after a failure.
        vk::attempt(ticker.action);
        ticker.wait(); // only after the action, or slow actions would leave no time for events
    };
    input = XtAppAddInput(context, clock, reinterpret_cast<XtPointer>(XtInputReadMask), tick, this);
    wait();
}

Ticker::~Ticker()
{
    XtRemoveInput(input);
    close(clock);
}

void Ticker::wait()
{
    // A pause of 1500 gives 1 s and 500000000 ns. The empty interval makes the clock fire once; a
    // pause of 0 would stop it.
    const itimerspec next = {{}, {pause / 1000, pause % 1000 * 1000000L}};
    timerfd_settime(clock, 0, &next, nullptr);
}
