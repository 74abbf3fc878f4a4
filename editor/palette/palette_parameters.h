#pragma once

#include "core/picture/reduce_colours.h"

struct vn_PaletteParameters {
    int colours, bits;
    vn_GroupColour kind;
};

// Asks the user for the kind and size of a palette. isFixed: only the kind can be changed. Returns false if the user
// cancels.
bool vn_askPaletteParameters(vn_PaletteParameters *chosen, bool isFixed);

// Makes a palette for a picture, which replaces the edited palette or its selected entries. Asks the user for the
// parameters. Returns false if nothing has changed.
bool vn_makePalette(vn_PaletteWork &work, const VN_PictureRGBA &picture, bool usesAlpha);
