// Files keep the wire colour of an element as two numbers, index and palette, whatever the display's colour map.

#include "core/graphic/colour.h"
#include "core/system/hardware.h"

int32_t VN_color1 = 42, VN_color2 = 43, VN_color3 = 44, VN_color4 = 45, VN_color5 = 46, VN_color6 = 47,
        VN_color7 = 48, VN_color8 = 49, VN_color9 = 50, VN_color10 = 51, VN_color11 = 52, VN_color12 = 53,
        VN_colorFirst = 42, VN_colorLast = 53, VN_colorNB = 12;
int32_t VN_fcurveColor1 = 54, VN_fcurveColor2 = 55, VN_fcurveColor3 = 56;
int32_t VN_systemWM = 0x3F, VN_unselectWM = 0x3F, VN_wholeSystemWM = 0x3FF, VN_fullSystemWM = 0xFFFFFF,
        VN_objectWM = 0x1FF, VN_gridWM = 0x200, VN_menu1WM = 0x400, VN_menu2WM = 0x800, VN_menu3WM = 0xC00,
        VN_shadowMask = 2, VN_overplane = 0x40;
// Each step of 0x40 selects another palette, from 0x40 for palette 1 to 0x1C0 for palette 7. The
// low six bits stay free for the colour within the palette.
int32_t VN_select1WM = 0x40, VN_select2WM = 0x80, VN_select3WM = 0xC0, VN_select4WM = 0x100,
        VN_select5WM = 0x140, VN_select6WM = 0x180, VN_select7WM = 0x1C0, VN_selectStep = 0x40;

// On 8 planes there is no room for more than one colour of each palette.
static bool hasFewColours()
{
    return VN_bitPlanes == 8;
}

// With more than 8 planes, index 3 of palette 2 becomes 42 + 3 + 128 = 173. On 8 planes the index
// is dropped and palette 2 gives 42 + 4 = 46.
int VN_mapIndexToWireColour(int index, int palette)
{
    return int16_t(hasFewColours() ? VN_color1 + 2 * palette : VN_color1 + index + 64 * palette);
}

int VN_mapWireToIndexColour(int colour, int part)
{
    if (hasFewColours())
        return part || colour < 2 ? 0 : colour / 2;
    // A nonzero part asks for the index, 0 for the palette: 173 gives 45 - 42 = 3 and 128 >> 6 =
    // 2.
    return int16_t(part ? (colour & VN_unselectWM) - VN_color1 : (colour & VN_select7WM) >> 6);
}

static int orElse(int value, int low, int high, int other)
{
    return value >= low && value <= high ? value : other;
}

int vn_mapLineColour(int colour)
{
    // The two halves are corrected separately. Colour 5 has neither a valid index nor a palette,
    // so it becomes 42 | 448 = 490.
    if (!hasFewColours())
        return int16_t(orElse(colour & VN_unselectWM, VN_color1, VN_fcurveColor3, VN_color1) |
                       orElse(colour & VN_select7WM, VN_select1WM, VN_select7WM, VN_select7WM));

    // Up to 449, colours pass unchanged, except that 15 becomes 448.
    if (colour <= VN_select7WM + 1)
        return colour == 15 ? VN_select7WM : colour;
    return orElse(int16_t(colour + VN_color1 + VN_select7WM - 490), VN_select1WM, VN_select7WM, VN_select7WM);
}
