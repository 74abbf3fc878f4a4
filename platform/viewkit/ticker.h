#pragma once

#include <X11/Intrinsic.h>

#include <functional>

// Does something again and again while events are handled, with a pause each time. A timer of the toolkit doesn't serve
// for what has to go on as long as a window is open: widgets remove timers that have ended, and with them a new one
// that has got the same place.
class Ticker
{
  public:
    Ticker(XtAppContext context, int pause, std::function<void()> action); // in milliseconds
    Ticker(const Ticker &) = delete;
    Ticker &operator=(const Ticker &) = delete;
    ~Ticker();

  private:
    void wait(); // for the next time

    const int pause, clock;
    const std::function<void()> action;
    XtInputId input;
};
