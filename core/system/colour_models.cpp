// Converts between colour models. Each component is between 0 and 1. The hue is a part of the circle that begins with
// red; greys have hue 0.

#include <math.h>

#include <algorithm>

#include "core/system/colour_models.h"
#include "core/system/vector.h"

// How much of a component, from 0 to 1, the pure colour of this hue has. offset: 1/3 for red, 0 for green, -1/3 for
// blue
static float share(float hue, float offset)
{
    // Subtracting the floor wraps the sum into one turn, measured in sixths. The share rises in
    // the first sixth, stays 1 for two, falls in the fourth and is 0 in the rest. Red at hue 0.5
    // has position 5, and 4 - 5 = -1 is clamped to 0.
    const float position = (hue + offset - floorf(hue + offset)) * 6;
    return std::clamp(position < 3 ? position : 4 - position, 0.0f, 1.0f);
}

static VN_RGBA mixed(float hue, float least, float most)
{
    const auto component = [=](float offset) { return least + (most - least) * share(hue, offset); };
    return {component(1 / 3.0f), component(0), component(-1 / 3.0f), 0};
}

static VN_RGBA toRgb(const VN_RGBA &colour, int model)
{
    if (model == VN_COLOUR_HSV)
        return mixed(colour.red, colour.blue * (1 - colour.green), colour.blue);
    if (model == VN_COLOUR_HLS) {
        // The reach is limited so that no component leaves 0 to 1: lightness 0.75 with saturation
        // 1 gives 0.25, so the components span 0.5 to 1.
        const float lightness = colour.green, reach = colour.blue * std::min(lightness, 1 - lightness);
        return mixed(colour.red, lightness - reach, lightness + reach);
    }
    return colour;
}

static float hueOf(const VN_RGBA &rgb, float least, float most)
{
    const float range = most - least;
    // Greys end here, or the divisions below would divide by 0.
    if (range <= 0)
        return 0;
    // The largest component gives the base of 0, 2 or 4 sixths, and the other two shift it by at
    // most one sixth. Magenta gives (0 - 1) / 1 = -1, which wraps to 5 sixths.
    const float sixths = rgb.red == most     ? (rgb.green - rgb.blue) / range
                         : rgb.green == most ? 2 + (rgb.blue - rgb.red) / range
                                             : 4 + (rgb.red - rgb.green) / range;
    return (sixths < 0 ? sixths + 6 : sixths) / 6;
}

static VN_RGBA fromRgb(const VN_RGBA &rgb, int model)
{
    if (model == VN_COLOUR_RGB)
        return rgb;
    const float least = std::min({rgb.red, rgb.green, rgb.blue}),
                most = std::max({rgb.red, rgb.green, rgb.blue});
    const float range = most - least, hue = hueOf(rgb, least, most);
    if (model == VN_COLOUR_HSV)
        return {hue, most > 0 ? range / most : 0, most, 0};
    // `room` is the widest range possible at this lightness. It is 0 for black and white, which
    // get saturation 0.
    const float lightness = (most + least) / 2, room = 2 * std::min(lightness, 1 - lightness);
    return {hue, lightness, room > 0 ? range / room : 0, 0};
}

void VN_colorConvert(VN_RGBA colour, int fromModel, VN_RGBA *out, int toModel)
{
    if (fromModel < VN_COLOUR_RGB || fromModel > VN_COLOUR_HSV || toModel < VN_COLOUR_RGB ||
        toModel > VN_COLOUR_HSV)
        return;
    // RGB is the step between the other two models. Equal models skip it, so a grey keeps its hue.
    const VN_RGBA converted = fromModel == toModel ? colour : fromRgb(toRgb(colour, fromModel), toModel);
    out->red = converted.red;
    out->green = converted.green;
    out->blue = converted.blue;
}
