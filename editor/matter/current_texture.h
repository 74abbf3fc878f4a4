#pragma once

struct __VN_LclMap;

// Commands on the current 2D texture of the selected model

// Make the previous or the next texture current. transform 1: shows its numbers in the panel
void vn_txtPreviousCurrent(int transform);
void vn_txtNextCurrent(int transform);

// Shows the name of the texture on the status line; verbose 1: also a message if there is none
void VN_currentCurrentMap(int transform, int verbose);

void vn_txtAlignOnPolygons(); // turns its projection along the normals of the selected polygons

// Show its numbers in the panel
void VN_displayTxtScal(__VN_LclMap *texture);
void VN_displayTxtRot(__VN_LclMap *texture);
void VN_displayTxtTrans(__VN_LclMap *texture);
