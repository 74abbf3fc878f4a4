#pragma once

void VN_colorGetMap(); // fills VN_colorGet from the colour map

// Copies the whole colour map into slot 0 (the workstation's colours) or 1 (the program's own)
void VN_colorMapStore(int slot);
void VN_colorMapRestore(int slot);
int VN_colorMapSave(const char *path); // 1: written
int VN_colorMapLoad(const char *path); // 1: loaded; 0: the colour map stays as it is
