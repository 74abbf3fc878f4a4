// The position of the sun by date, time of day and place

#include <math.h>
#include <time.h>

#include <algorithm>
#include <iterator>

#include "core/matter/light.h"
#include "core/system/alloc.h"
#include "core/system/text.h"

static constexpr float radians = 0.0174532925f;

void vn_initSunDefault(light *lig)
{
    if (!lig)
        return;
    if (!lig->sun) {
        lig->sun = static_cast<VN_SunData *>(VN_calloc(1, sizeof(VN_SunData)));
        if (!lig->sun)
            return;
    }

    VN_strSet(&lig->sun->location, "Location");
    lig->sun->latitude = lig->sun->longitude = 0;
    lig->sun->sunFlag = 1;

    tm noon = {};
    noon.tm_hour = 12;
    noon.tm_mday = 1;
    noon.tm_mon = 1;
    noon.tm_year = 93;
    noon.tm_isdst = -1;
    lig->sun->time = mktime(&noon);
}

// Degrees by which the sun is behind the clock on a day of the year, counted from 0; between the days of the table it
// is interpolated.
static float clockCorrection(int day)
{
    static constexpr struct {
        int day;
        float degrees;
    } table[] = {{0, 0.82f},    {30, 3.35f},   {59, 3.08f},  {89, 1.02f},  {119, -0.71f},
                 {149, -0.62f}, {179, 0.87f},  {209, 1.60f}, {239, 0.28f}, {269, -2.28f},
                 {299, -4.03f}, {329, -3.15f}, {359, 0.19f}, {366, 0.82f}};

    const auto *next = std::find_if(std::begin(table) + 1, std::end(table),
                                    [day](const auto &entry) { return entry.day > day; });
    if (next == std::end(table))
        return 0;

    // The days between both entries. The last one is reached a day early, on the last day of a leap year.
    const auto *last = next - 1;
    const int step = last->day == 30 ? 29 : last->day == 359 ? 6 : 30;
    const float fraction = float(day - last->day) / float(step);
    return fraction * next->degrees + (1 - fraction) * last->degrees;
}

void VN_lightSunGetPosition(light *lig, VN_Vector *position)
{
    *position = {1, 1, 1};
    if (!lig || !lig->sun)
        return;

    const time_t seconds = lig->sun->time;
    tm local;
    if (!localtime_r(&seconds, &local))
        return;

    // Clock time belongs to the middle of a time zone, which is 15 degrees wide
    const float longitude = float(lig->sun->longitude) / 60;
    const float middle = 15 * truncf(fabsf(longitude) / 15) + 7.5f;
    const float fromMiddle = longitude >= 0 ? longitude - middle : longitude + middle;
    const float hours = float(local.tm_hour) + float(local.tm_min) / 60 + float(local.tm_sec) / 3600;
    const float hourAngle = ((hours - 12) * 15 + fromMiddle - clockCorrection(local.tm_yday)) * radians;

    // The earth's axis is tilted by 23.4 degrees; spring begins on day 80
    float day = float(local.tm_yday);
    if (day < 80)
        day += 365.25f;
    const float declination = asinf(sinf(0.4084070f) * sinf((day - 80) * 2 * float(M_PI) / 365.25f));
    const float latitude = float(lig->sun->latitude) / 60 * radians;

    // With the sun overhead, rounding errors can give slightly more than 1
    const float height =
        sinf(declination) * sinf(latitude) + cosf(declination) * cosf(latitude) * cosf(hourAngle);
    const float altitude = asinf(std::clamp(height, -1.0f, 1.0f));
    const float azimuth =
        atan2f(-cosf(declination) * sinf(hourAngle),
               sinf(declination) * cosf(latitude) - cosf(declination) * cosf(hourAngle) * sinf(latitude));

    constexpr float distance = 20;
    position->x = sinf(azimuth) * distance * cosf(altitude);
    position->y = sinf(altitude) * distance;
    position->z = cosf(azimuth) * -distance * cosf(altitude);
}
