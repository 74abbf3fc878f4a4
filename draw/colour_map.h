#pragma once

void VN_colorGetMap(); // fills VN_colorGet from the colour map

// The whole colour map, kept aside in slot 0 (the workstation's) or 1 (our own)
void VN_colorMapStore(int slot);
void VN_colorMapRestore(int slot);
int VN_colorMapSave(const char *path); // 1 written
int VN_colorMapLoad(const char *path); // 1 loaded, 0 map unchanged
