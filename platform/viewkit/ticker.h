#pragma once

#include <X11/Intrinsic.h>

#include <functional>

// Repeats an action, with a pause after each time, while events are handled. Timers of the toolkit aren't reliable for
// this: widgets remove their ended timers once more, and this can hit a new timer at the same address.
class Ticker
{
  public:
    Ticker(XtAppContext context, int pause, std::function<void()> action); // pause in milliseconds
    Ticker(const Ticker &) = delete;
    Ticker &operator=(const Ticker &) = delete;
    ~Ticker();

  private:
    void wait(); // starts the clock for the next time

    const int pause, clock;
    const std::function<void()> action;
    XtInputId input;
};
