#pragma once

struct VN_Event;

// Copy materials and textures to the selected models, from a model that the user picks

void vn_mtrCopyMaterialPick(VN_Event *event); // a copy of its material
void vn_txtCopyFromSource();                  // its textures, which replace the present ones
void vn_txtAddFromSource();                   // its textures as well; the user edits each first
