/*
 * Keeps wire drawing inside the right colour planes, and saves and restores the drawing state of a
 * view. The choices depend on VN_currentDisplayType, which tells whether a window works with
 * colour indexes or with RGB.
 */
#include "draw/planes.h"

#include "core/model/graflist/colour.h"
#include "core/model/graflist/gprops.h"
#include "core/model/view.h"
#include "core/system/hardware.h"
#include "draw/colours.h"
#include "draw/scene_draw.h"
#include "platform/gl/gl.h"

int32_t VN_overplane = gl::OVERDRAW;

static bool hasColourIndexes(int displayType)
{
    return displayType == VN_DISPLAY_WIRE || displayType == VN_DISPLAY_ROTO_W ||
           displayType == VN_DISPLAY_ROTO_SH;
}

static bool isShaded(int displayType)
{
    return displayType == VN_DISPLAY_SHADE || displayType == VN_DISPLAY_MATTE;
}

// Over a picture there are only two planes: one for selected objects, one for all others. The numbers are the masks of
// a screen with 12 planes.
static int overlayPlanes(int mask)
{
    // With 12 planes, 0x1C0 gives 1, 0x3F gives 2, and 0x1FF, which touches both groups, gives 3.
    const bool hasFew = VN_bitPlanes == 8;
    const int selected = hasFew ? VN_select7WM : 0x1C0, unselected = hasFew ? VN_unselectWM : 0x3F;
    return (mask & selected ? 1 : 0) | (mask & unselected ? 2 : 0);
}

void vn_drawIntoPlanes(int mask)
{
    // Wire views take the mask as it is and views over pictures its two-plane form. Other RGB
    // views get all their bits opened, but shaded and matte views keep the mask they have.
    if (VN_currentDisplayType == VN_DISPLAY_WIRE)
        gl::writemask(mask);
    else if (hasColourIndexes(VN_currentDisplayType))
        gl::writemask(overlayPlanes(mask));
    else if (!isShaded(VN_currentDisplayType))
        gl::RGBwritemask(255, 255, 255);
}

void vn_setGlyphColour(int colour, int selection)
{
    if (isShaded(VN_currentDisplayType))
        VN_winColour(VN_elementIsSelected ? selection : colour);
    else
        VN_winColour(colour + selection);
}

vn_KeepPlanes::vn_KeepPlanes() : displayType(VN_currentDisplayType)
{
    if (hasColourIndexes(displayType)) {
        mask = gl::getwritemask();
        colour = gl::getcolor();
    } else {
        gl::gRGBmask(&rgbMask[0], &rgbMask[1], &rgbMask[2]);
        gl::gRGBcolor(&rgb[0], &rgb[1], &rgb[2]);
    }
}

vn_KeepPlanes::~vn_KeepPlanes()
{
    // Tests the saved type and not the current one, so that the values read by the constructor go
    // back through the matching calls.
    if (hasColourIndexes(displayType)) {
        gl::writemask(mask);
        gl::color(colour);
    } else {
        gl::RGBwritemask(rgbMask[0], rgbMask[1], rgbMask[2]);
        gl::RGBcolor(rgb[0], rgb[1], rgb[2]);
    }
}
