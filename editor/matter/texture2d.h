#pragma once

struct __VN_LclMap;
struct VN_Event;

// the user picks a texture for the selection: VN_PickOperation of pick_command.h. 1 none was picked
int vn_texture2DDialAssociate(VN_Event *event, int operation);

// tells the current texture on the status line; transform 1 shows its numbers; verbose 1 warns when
// none
void VN_currentCurrentMap(int transform, int verbose);

void VN_displayTxtScal(__VN_LclMap *texture);                  // panel cells 0 to 2
void VN_displayTxtRot(__VN_LclMap *texture);                   // cells 3 to 5, degrees
void VN_displayTxtTrans(__VN_LclMap *texture);                 // cells 6 to 8

// The texture before or behind the current one becomes current. transform 1 shows its numbers in the panel
void vn_txtPreviousCurrent(int transform);
void vn_txtNextCurrent(int transform);

void vn_txtAlignOnPolygons(); // the current texture looks along the normals of the selected polygons
