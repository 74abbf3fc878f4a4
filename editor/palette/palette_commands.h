#pragma once

#include "core/picture/palette.h"

// Commands of the palette editor on groups of entries: on the selected ones or, without a selection, on all. Locked
// entries never change. Each command is one undo step. follows: where entries move, the pixels of the picture keep
// their colours; otherwise they keep their numbers. The functions return whether something changed; if not, the user
// has been told why.

enum vn_PaletteOrder { VN_BY_RGB, VN_BY_HLS, VN_BY_HSV };

// Return the selected entries that a command may change. If they are all locked, the user has been told.
std::vector<int> vn_changeableEntries(const vn_Palette &palette); // of all entries, if none is selected
std::vector<int> vn_changeableSelection(const vn_Palette &palette);

bool vn_paletteCopy(const vn_Palette &palette, vn_Palette *clipboard); // copies the selected entries
bool vn_paletteCut(vn_PaletteWork &work, vn_Palette *clipboard, bool follows);
// Next to the foreground, or over the selected entries
bool vn_palettePaste(vn_PaletteWork &work, const vn_Palette &source, bool isBefore = false,
                     bool follows = false);
bool vn_paletteToggleLocks(vn_PaletteWork &work);
bool vn_paletteReverse(vn_PaletteWork &work, bool follows);
bool vn_paletteSort(vn_PaletteWork &work, vn_PaletteOrder order, bool follows);
bool vn_paletteHold(vn_Palette &palette);                // remembers the selected entries for a swap
void vn_paletteRelease(vn_Palette &palette);             // selects the remembered entries again
bool vn_paletteSwap(vn_PaletteWork &work, bool follows); // swaps remembered and selected entries
bool vn_paletteGradate(vn_PaletteWork &work, const vn_Channels &first, const vn_Channels &last);
bool vn_paletteMerge(vn_PaletteWork &work); // makes pixels of equal colours use the same entry
bool vn_paletteRemoveUnused(vn_PaletteWork &work);
bool vn_paletteResize(vn_PaletteWork &work, int size);
