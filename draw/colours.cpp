#include "draw/colours.h"

#include <algorithm>

#include "core/model/graflist/colour.h"
#include "core/model/graflist/gprops.h"
#include "core/model/view.h"
#include "core/system/hardware.h"
#include "draw/interface_colours.h"
#include "platform/gl/gl.h"

const VN_DepthCue *vn_drawingDepthCue = nullptr;

// The overlay planes have one colour for selected objects and one for all others.
static int overlayColour(int index)
{
    constexpr int marked = 3;
    if (VN_bitPlanes == 8)
        return index >= VN_select1WM && index <= VN_select7WM && index % VN_selectStep == 0 ? marked : 0;
    return index < VN_viewField4 ? 0 : marked;
}

static const int16_t *colourOfPlanes(int index)
{
    // The planes 6 to 8 say how a line is selected (colour.h). Other lines have the colour that the user gave them.
    if (const int selection = index >> 6 & 7)
        return VN_selectCol[selection - 1];
    return VN_colorGet[std::min(((index & VN_unselectWM) - VN_color1) & 15, 11)];
}

static void setDepthCuedColour(const int16_t *colour)
{
    if (!vn_drawingDepthCue)
        return;

    static constexpr int16_t cyan[3] = {0, 255, 255};
    if (colour == VN_colorGet[0])
        colour = cyan;
    const VN_DepthCue &cue = *vn_drawingDepthCue;
    gl::lRGBrange(cue.dcRed, cue.dcGreen, cue.dcBlue, colour[0], colour[1], colour[2], cue.dcNear, cue.dcFar);
}

static constexpr int NO_COLOUR = 8, FIRST_INDEX = 9; // classes of VN_changePointColor

void VN_winColour(int index)
{
    index &= 0xFFFF;
    switch (VN_currentDisplayType) {
    case VN_DISPLAY_WIRE:
        return gl::color(index);
    case VN_DISPLAY_ROTO_W:
    case VN_DISPLAY_ROTO_SH:
        return gl::color(overlayColour(index));
    case VN_DISPLAY_GHOST: {
        const int16_t *colour = colourOfPlanes(index);
        return gl::RGBcolor(colour[0], colour[1], colour[2]);
    }
    case VN_DISPLAY_DEPTH:
        return setDepthCuedColour(colourOfPlanes(index));
    default: // over a shaded scene
        VN_changePointColor(FIRST_INDEX + index, /*force=*/1);
    }
}

// ---- The colour of a point by its class

static int lastPointColour = NO_COLOUR;
static const int16_t (*pointPalette)[3] = nullptr;

void vn_pointColoursStart(const VN_GpropsGbl *shared)
{
    pointPalette = shared ? shared->palette : nullptr;
    VN_changePointColor(NO_COLOUR, /*force=*/1);
}

static void setPaletteColour(int index)
{
    static constexpr int SELECTED = 0x80, PALETTE_COLOURS = 497;
    float colour[4] = {0.5f, 0.5f, 0.5f, 1.0f};

    // The colours behind the last one belong to the pop-up planes. Indexes beyond the palette have no colour.
    const int16_t *entry = nullptr;
    if (index == SELECTED)
        entry = VN_selectCol[1];
    else if (index >= 0 && index < PALETTE_COLOURS && pointPalette)
        entry = pointPalette[index];
    if (entry && pointPalette)
        for (int i = 0; i < 3; ++i)
            colour[i] = float(entry[i] / 255.0);

    gl::c4f(colour);
}

int VN_changePointColor(int code, int force)
{
    if (code == lastPointColour && !force)
        return 0;

    static const int32_t *const classes[8] = {&VN_select1WM, &VN_select2WM, &VN_select3WM, nullptr,
                                              &VN_select5WM, &VN_select6WM, &VN_select4WM, &VN_select6WM};
    static constexpr int BLACK = 3;
    static constexpr float black[4] = {0.0f, 0.0f, 0.0f, 1.0f};

    if (code == BLACK)
        gl::c4f(black);
    else if (code >= FIRST_INDEX)
        setPaletteColour(code - FIRST_INDEX);
    else if (code >= 0 && code < NO_COLOUR)
        setPaletteColour(*classes[code]);

    lastPointColour = code;
    return 1;
}
