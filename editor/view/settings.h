#pragma once

struct __VN_Grafport;

// Dialogs for how a view shows its scene. 1 changed

void vn_dialogLayout(__VN_Grafport *view); // grid, rulers, snapping, clipping planes
int VN_dialogDepthcue(__VN_Grafport *view);
int vn_dialogGhostFrame(__VN_Grafport *view);

void VN_ghostSetDefault(__VN_Grafport *view);
void vn_ghostRelease(__VN_Grafport *view); // the view shows no ghosts any more: frees their frames
