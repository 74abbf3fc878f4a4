#pragma once

struct VN_Event;

// What the menus of the Matter module do with the looks of the selected models.

void vn_mtrCopyMaterialPick(VN_Event *event); // they get copies of the picked model's material
void vn_txtCopyFromSource(); // the user picks a model whose textures they get, in place of theirs
void vn_txtAddFromSource();  // or beside theirs, each edited first

// The texture before or behind the current one becomes current. transform 1 shows its numbers in the panel
void vn_txtPreviousCurrent(int transform);
void vn_txtNextCurrent(int transform);

void vn_txtAlignOnPolygons(); // the current texture looks along the normals of the selected polygons

void vn_mtrPreviewSetupDialog(); // settings of previews
