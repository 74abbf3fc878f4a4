#pragma once

struct __VN_LclMap;

// The 2D texture of the selected model that commands work on

// The one before it or behind it becomes current. transform 1 shows its numbers in the panel
void vn_txtPreviousCurrent(int transform);
void vn_txtNextCurrent(int transform);

// Tells which one it is on the status line; verbose 1: also that there is none
void VN_currentCurrentMap(int transform, int verbose);

void vn_txtAlignOnPolygons(); // it looks along the normals of the selected polygons

// Its numbers in the panel
void VN_displayTxtScal(__VN_LclMap *texture);
void VN_displayTxtRot(__VN_LclMap *texture);
void VN_displayTxtTrans(__VN_LclMap *texture);
