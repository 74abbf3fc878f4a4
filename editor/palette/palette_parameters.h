#pragma once

#include "core/picture/reduce_colours.h"

struct vn_PaletteParameters {
    int colours, bits;
    vn_GroupColour kind;
};

// Asks the user how a palette is to be made. isFixed: only the kind can be changed. False: cancelled
bool vn_askPaletteParameters(vn_PaletteParameters *chosen, bool isFixed);

// A palette for a picture takes the place of the one that is edited, or of its selected entries: asks how. False: nothing
// has changed
bool vn_makePalette(vn_PaletteWork &work, const VN_PictureRGBA &picture, bool usesAlpha);
