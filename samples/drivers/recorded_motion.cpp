// The program of an input device that plays a recorded motion instead of a real one: a handle is turned once in two
// seconds and pulled up on the way. Its description is in recorded_motion.drv.

#include <cmath>
#include <iterator>

#include "core/channel/driver_program.h"

struct Moment {
    float time, turn, height; // seconds, degrees, units
};
static constexpr Moment recording[] = {
    {0, 0, 0}, {0.5f, 60, 0.5f}, {1, 180, 2}, {1.5f, 300, 0.5f}, {2, 360, 0}};

static Moment momentAt(float time)
{
    time = std::fmod(time, 2.0f);
    const Moment *next = std::begin(recording) + 1;
    while (next->time < time)
        ++next;
    const Moment &before = next[-1];
    const float fraction = (time - before.time) / (next->time - before.time);
    return {time, std::lerp(before.turn, next->turn, fraction),
            std::lerp(before.height, next->height, fraction)};
}

int main()
{
    ChannelDriver driver(VN_CHN_KEEP);
    while (driver.next()) {
        const Moment moment = momentAt(driver.time());
        driver.put(0, moment.turn);
        driver.put(1, moment.height);
    }
}
