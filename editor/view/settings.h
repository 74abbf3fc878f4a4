#pragma once

struct __VN_Grafport;

// Dialogs for the display settings of a view. They return 1 if something changed.

void vn_dialogLayout(__VN_Grafport *view); // grid, rulers, snapping, clipping planes
int VN_dialogDepthcue(__VN_Grafport *view);
int vn_dialogGhostFrame(__VN_Grafport *view);

void VN_ghostSetDefault(__VN_Grafport *view);
void vn_ghostRelease(__VN_Grafport *view); // call when the view stops showing ghosts: frees their frames
