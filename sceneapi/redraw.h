#pragma once

// Custom effects call these to have the scene drawn again. Their arguments mean nothing, except `full` 0 and
// `ghostSelected` 0

void VN_refreshAll(int ghostSelected); // all objects; 0: ghosted objects that are selected appear as boxes
void VN_refreshView(int full, int unused); // with grid and axes; full 0 does nothing
void VN_refreshSelected(int ghostSelected);
void VN_refreshSelectedBothBuffers(int ghostSelected);
void VN_refreshFcurve(int unused);             // all objects in the views of f-curves
void VN_backSelected(int unused, int unused2); // unselects everything and draws it again
