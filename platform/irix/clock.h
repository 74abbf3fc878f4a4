#pragma once

// The time by which the system paces itself: pauses, flashes and the wait for the display. Tests put a clock
// of their own in its place, so that nothing sleeps.
namespace irix
{

struct Clock {
    double (*now)();               // seconds since any moment, never backwards
    void (*pause)(double seconds); // may return early
};

double now();
void pause(double seconds);

Clock setClock(Clock clock); // the former clock: put it back

} // namespace irix
