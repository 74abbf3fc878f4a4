#pragma once

struct VN_Event;

// What the menus of the Matter module do with the looks of the selected models.

void vn_mtrCopyMaterialPick(VN_Event *event); // they get copies of the picked model's material
void vn_txtCopyFromSource(); // the user picks a model whose textures they get, in place of theirs
void vn_txtAddFromSource();  // or beside theirs, each edited first

void vn_mtrPreviewSetupDialog(); // settings of previews
