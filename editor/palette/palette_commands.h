#pragma once

#include "core/picture/palette.h"

// What the palette editor does to whole groups of entries: the selected ones, or without a selection all of them, but none that is
// locked. Each is one step to undo. follows: the pixels of the picture keep their colours where entries move, in place of
// their numbers. They answer whether they did something; else the user is told why.

enum vn_PaletteOrder { VN_BY_RGB, VN_BY_HLS, VN_BY_HSV };

// The entries that a command may change; none: the user was told why
std::vector<int> vn_changeableEntries(const vn_Palette &palette, bool needsSelection);

bool vn_paletteCopy(const vn_Palette &palette, vn_Palette *clipboard); // the selected entries
bool vn_paletteCut(vn_PaletteWork &work, vn_Palette *clipboard, bool follows);
bool vn_palettePaste(vn_PaletteWork &work, const vn_Palette &source, bool isBefore,
                     bool follows); // beside the foreground, or over the selected entries
bool vn_paletteToggleLocks(vn_PaletteWork &work);
bool vn_paletteReverse(vn_PaletteWork &work, bool follows);
bool vn_paletteSort(vn_PaletteWork &work, vn_PaletteOrder order, bool follows);
bool vn_paletteHold(vn_Palette &palette);                // the selected entries, for a swap
void vn_paletteRelease(vn_Palette &palette);             // selects them again
bool vn_paletteSwap(vn_PaletteWork &work, bool follows); // the held ones with the selected ones
bool vn_paletteGradate(vn_PaletteWork &work, const vn_Channels &first, const vn_Channels &last);
bool vn_paletteMerge(vn_PaletteWork &work); // pixels of equal colours get the same entry
bool vn_paletteRemoveUnused(vn_PaletteWork &work);
bool vn_paletteResize(vn_PaletteWork &work, int size);
