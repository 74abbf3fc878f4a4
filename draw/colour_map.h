#pragma once

void VN_colorGetMap(); // fills VN_colorGet from the colour map

// Stores the whole colour map in a slot, or restores it from there: the colours that the workstation had before the
// program started, and the program's own
enum : int { VN_DESKTOP_COLOURS, VN_PROGRAM_COLOURS };
void VN_colorMapStore(int slot);
void VN_colorMapRestore(int slot);

int VN_colorMapSave(const char *path); // 1: written
int VN_colorMapLoad(const char *path); // 1: loaded; 0: the colour map stays as it is
