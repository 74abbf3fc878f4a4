#pragma once

struct VN_Event;

// The selected models get the looks of another one, which the user picks.

void vn_mtrCopyMaterialPick(VN_Event *event); // a copy of its material
void vn_txtCopyFromSource();                  // its textures, in place of theirs
void vn_txtAddFromSource();                   // or beside theirs, each edited first
