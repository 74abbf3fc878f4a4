#pragma once

// Effects ask under these names that the scene is drawn again. None needs its arguments, but full 0 and ghostSelected 0

void VN_refreshAll(int ghostSelected);     // all nodes; 0: ghost views don't show selected ones
void VN_refreshView(int full, int unused); // with grid and axes; full 0 does nothing
void VN_refreshSelected(int ghostSelected);
void VN_refreshSelectedBothBuffers(int ghostSelected);
void VN_refreshFcurve(int unused);             // views of f-curves
void VN_backSelected(int unused, int unused2); // unselects everything, too
