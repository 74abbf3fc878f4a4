// Files keep the wire colour of an element as two numbers, index and palette, whatever the display's colour map.

#include "core/model/graflist/colour.h"
#include "core/system/hardware.h"

// On 8 planes there is no room for more than one colour of each palette.
static bool hasFewColours()
{
    return VN_bitPlanes == 8;
}

int VN_mapIndexToWireColour(int index, int palette)
{
    return int16_t(hasFewColours() ? VN_color1 + 2 * palette : VN_color1 + index + 64 * palette);
}

int VN_mapWireToIndexColour(int colour, int part)
{
    if (hasFewColours())
        return part || colour < 2 ? 0 : colour / 2;
    return int16_t(part ? (colour & VN_unselectWM) - VN_color1 : (colour & VN_select7WM) >> 6);
}

static int orElse(int value, int low, int high, int other)
{
    return value >= low && value <= high ? value : other;
}

int vn_mapLineColour(int colour)
{
    if (!hasFewColours())
        return int16_t(orElse(colour & VN_unselectWM, VN_color1, VN_fcurveColor3, VN_color1) |
                       orElse(colour & VN_select7WM, VN_select1WM, VN_select7WM, VN_select7WM));

    if (colour <= VN_select7WM + 1)
        return colour == 15 ? VN_select7WM : colour;
    return orElse(int16_t(colour + VN_color1 + VN_select7WM - 490), VN_select1WM, VN_select7WM, VN_select7WM);
}
