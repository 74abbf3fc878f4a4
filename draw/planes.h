#pragma once

#include <stdint.h>

// Wire views draw selected objects into colour planes of their own, so that a change of the selection doesn't touch the
// rest of the picture. Views with RGB colours have no such planes.

// The draw mode for lines over pictures. VN_graphicInit chooses it, since a display may have no overlay planes
extern int32_t VN_overplane;

// Restricts drawing in the current window to the planes of this mask: VN_select7WM, VN_unselectWM, VN_objectWM
void vn_drawIntoPlanes(int mask);

// Sets the colour of a glyph. In selection planes it is the sum of both colours; in views without planes it is one of
// them, by VN_elementIsSelected
void vn_setGlyphColour(int colour, int selection);

// Restores the write mask and the colour at the end of its life
class vn_KeepPlanes
{
  public:
    vn_KeepPlanes();
    ~vn_KeepPlanes();
    vn_KeepPlanes(const vn_KeepPlanes &) = delete;

  private:
    const int32_t displayType; // at the start, since drawing into other views may change it
    int mask = 0, colour = 0;
    int16_t rgbMask[3] = {}, rgb[3] = {};
};
