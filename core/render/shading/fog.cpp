// Fog in a horizontal layer, densest in the middle.

#include <math.h>

#include <algorithm>
#include <iterator>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/shading/shading.h"
#include "core/system/vector_operators.h"

// The cumulative normal distribution at k / 10 standard deviations
constexpr double normalDistribution[40] = {0.5,    0.5398, 0.5793, 0.6179, 0.6554, 0.6915, 0.7258, 0.758,
                                           0.7881, 0.8159, 0.8413, 0.8643, 0.8849, 0.9032, 0.9192, 0.9332,
                                           0.9452, 0.9554, 0.9641, 0.9713, 0.9772, 0.9821, 0.9861, 0.9893,
                                           0.9918, 0.9938, 0.9953, 0.9965, 0.9974, 0.9981, 0.9987, 0.999,
                                           0.9992, 0.9995, 0.9997, 0.9998, 0.9998, 0.9999, 0.9999, 1.0};

// Cumulative sums of the table's entries, and of 1 - entry
struct Sums {
    double below[40] = {}, above[40] = {};

    constexpr Sums()
    {
        double sum = 0;
        for (int k = 0; k < 40; ++k) {
            sum += normalDistribution[k];
            below[k] = sum;
            above[k] = k + 1 - sum;
        }
    }
};
static constexpr Sums sums;

// Interpolates between two entries, since steps would show as lines in the fog.
static double interpolate(const double (&values)[40], double position)
{
    const int k = std::min(int(position), 38);
    return values[k] + (position - k) * (values[k + 1] - values[k]);
}

// The mean density between two positions in the table, on the same side of the layer's middle or on both sides
static double meanDensity(double from, double to, bool sameSide)
{
    if (sameSide && from >= 1) {
        const auto [low, high] = std::minmax(from, to);
        return (interpolate(sums.above, high) - interpolate(sums.above, low) + 1 -
                interpolate(normalDistribution, low)) /
               (high - low + 1);
    }
    return (interpolate(sums.above, from) + interpolate(sums.below, to)) / (from + to + 2);
}

void vn_fog(const VN_Ray *ray, VN_Vector point, VN_RGBA *colour)
{
    const VN_Fog &fog = VN_ren.fog;
    const double base = fog.fobase, thickness = fog.fothick, top = base + thickness;
    if (!(thickness > 0))
        return;

    // Heights in the scene: `height` of the hit, `slope` for each unit back along the ray, `origin` of its origin
    const float(&m)[4][4] = VN_database.invView;
    VN_Dvector back = toDouble(ray->direction);
    if (const double size = length(back); size > 0.0001)
        back *= 1 / size;
    const double height =
        double(point.x) * m[0][1] + double(point.y) * m[1][1] + double(point.z) * m[2][1] + m[3][1];
    const double slope = -(back.x * m[0][1] + back.y * m[1][1] + back.z * m[2][1]);
    const double distance = ray->t, origin = height + slope * distance;
    if ((height > top && origin > top) || (height < base && origin < base))
        return;

    // Parts of the ray outside the layer don't count.
    double inside = std::min(distance, double(fog.fostop)) - fog.fostrt, end = height;
    if (height < base || height > top) {
        end = height < base ? base : top;
        inside -= (end - height) / slope;
    }
    if (origin < base || origin > top)
        inside -= distance - ((origin < base ? base : top) - height) / slope;
    if (!(inside >= 0))
        return;

    const double middle = base + thickness / 2,
                 step = (middle - base) / 30; // the layer ends at 3 standard deviations
    const auto positionOf = [&](double at) { return std::min(fabs(at - middle) / step, 39.0); };
    const bool sameSide = (end >= middle) == (origin >= middle);
    const double density =
        fog.fodens * meanDensity(positionOf(origin), positionOf(end), sameSide) * 2 * inside / 10;
    const auto f = float(std::clamp(density, 0.0, 1.0));
    colour->red = (1 - f) * colour->red + f * fog.fored;
    colour->green = (1 - f) * colour->green + f * fog.fogreen;
    colour->blue = (1 - f) * colour->blue + f * fog.foblue;
}
