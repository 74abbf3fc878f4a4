#pragma once

// The clock for pauses, flashes and the wait for the display. Tests replace it by their own, so that nothing really
// sleeps.
namespace irix
{

struct Clock {
    double (*now)();               // seconds since some fixed moment; never goes back
    void (*pause)(double seconds); // may return early
};

double now();
void pause(double seconds);

Clock setClock(Clock clock); // returns the former clock, to be restored later

} // namespace irix
