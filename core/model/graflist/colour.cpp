/*
 * Sets the colour indexes and write masks of objects from one table, which has a column for 12
 * planes and one for 8. A static initializer does this at program start, and vn_objectColoursInit
 * may run again once the planes are known. The mapping functions calculate with these variables,
 * so their results follow the last initialization.
 */
#include "core/model/graflist/colour.h"
#include "core/system/hardware.h"

int32_t VN_color1, VN_color2, VN_color3, VN_color4, VN_color5, VN_color6, VN_color7, VN_color8, VN_color9,
    VN_color10, VN_color11, VN_color12, VN_colorFirst, VN_colorLast, VN_colorNB;
int32_t VN_fcurveColor1, VN_fcurveColor2, VN_fcurveColor3;
int32_t VN_windowViewport;
int32_t VN_unselectWM, VN_objectWM, VN_select1WM, VN_select2WM, VN_select3WM, VN_select4WM, VN_select5WM,
    VN_select6WM, VN_select7WM, VN_selectStep;

static const struct {
    int32_t *colour, on12Planes, on8Planes;
} colours[] = {
    {&VN_windowViewport, 21, 1}, {&VN_color1, 42, 0},        {&VN_color2, 43, 0},
    {&VN_color3, 44, 0},         {&VN_color4, 45, 0},        {&VN_color5, 46, 0},
    {&VN_color6, 47, 0},         {&VN_color7, 48, 0},        {&VN_color8, 49, 0},
    {&VN_color9, 50, 0},         {&VN_color10, 51, 0},       {&VN_color11, 52, 0},
    {&VN_color12, 53, 0},        {&VN_colorFirst, 42, 0},    {&VN_colorLast, 53, 0},
    {&VN_colorNB, 12, 1},        {&VN_fcurveColor1, 54, 0},  {&VN_fcurveColor2, 55, 0},
    {&VN_fcurveColor3, 56, 0},   {&VN_unselectWM, 0x3F, 1},  {&VN_objectWM, 0x1FF, 0xF},
    {&VN_select1WM, 0x40, 2},    {&VN_select2WM, 0x80, 4},   {&VN_select3WM, 0xC0, 6},
    {&VN_select4WM, 0x100, 8},   {&VN_select5WM, 0x140, 10}, {&VN_select6WM, 0x180, 12},
    {&VN_select7WM, 0x1C0, 14},  {&VN_selectStep, 0x40, 2},
};

// With 8 planes there is only room for one colour of each palette.
static bool hasFewColours()
{
    return VN_bitPlanes == 8;
}

void vn_objectColoursInit()
{
    for (const auto &c : colours)
        *c.colour = hasFewColours() ? c.on8Planes : c.on12Planes;
}

[[maybe_unused]] static const bool areColoursSet = (vn_objectColoursInit(), true);

int VN_mapIndexToWireColour(int index, int palette)
{
    // Colour 3 of palette 7 becomes 42 + 3 + 448 = 493 with 12 planes. With 8 planes the index is
    // dropped, and palette 7 gives 14.
    return int16_t(hasFewColours() ? VN_color1 + 2 * palette : VN_color1 + index + 64 * palette);
}

int VN_mapWireToIndexColour(int colour, int givesIndex)
{
    if (hasFewColours())
        return givesIndex || colour < 2 ? 0 : colour / 2;
    // Takes 493 apart again: its low six bits are 45, which gives index 3, and bits 6 to 8 give
    // palette 7.
    return int16_t(givesIndex ? (colour & VN_unselectWM) - VN_color1 : (colour & VN_select7WM) >> 6);
}

static int ifInRange(int value, int low, int high, int other)
{
    return value >= low && value <= high ? value : other;
}

int vn_mapLineColour(int colour)
{
    if (!hasFewColours())
        return int16_t(ifInRange(colour & VN_unselectWM, VN_color1, VN_fcurveColor3, VN_color1) |
                       ifInRange(colour & VN_select7WM, VN_select1WM, VN_select7WM, VN_select7WM));

    // Numbers up to 15 are kept, except that 15 becomes 14. Larger ones are shifted: 480 gives 480
    // + 0 + 14 - 490 = 4, and a result outside 2 to 14 becomes 14.
    if (colour <= VN_select7WM + 1)
        return colour == 15 ? VN_select7WM : colour;
    // The file counts in 12 planes, where VN_color1 + VN_select7WM is 490.
    return ifInRange(int16_t(colour + VN_color1 + VN_select7WM - 490), VN_select1WM, VN_select7WM,
                     VN_select7WM);
}
