#pragma once

#include "core/games/reduce_colours.h"

struct vn_PaletteParameters {
    int colours, bits;
    vn_GroupColour kind;
};

// Asks the user how a palette is to be made. isFixed: only the kind can be changed. False: cancelled
bool vn_askPaletteParameters(vn_PaletteParameters *chosen, bool isFixed);
