#pragma once

#include <stdint.h>

// Wire views draw what is selected into colour planes of its own, so that a change of the selection leaves the rest of
// the picture alone. Views with RGB colours have no such planes.

// The draw mode of lines over pictures: the display may lack planes for them. VN_graphicInit chooses it
extern int32_t VN_overplane;

// From now on the current window draws only into the planes of this mask: VN_select7WM, VN_unselectWM, VN_objectWM
void vn_drawIntoPlanes(int mask);

// Colour of a glyph. In the planes of a selection it is the sum of both; without planes one of them, as
// VN_elementIsSelected tells
void vn_glyphColour(int colour, int selection);

// While one lives, write mask and colour may change
class vn_PlanesKept
{
  public:
    vn_PlanesKept();
    ~vn_PlanesKept();
    vn_PlanesKept(const vn_PlanesKept &) = delete;

  private:
    const int32_t displayType; // drawing into other views may change it
    int mask = 0, colour = 0;
    int16_t rgbMask[3] = {}, rgb[3] = {};
};
