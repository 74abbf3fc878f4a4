#pragma once

// Custom effects call these to show what they have changed while they run, for example at each step of a drag. After an
// effect, the scene is drawn anyway. The arguments mean nothing, except `full` 0

void VN_refreshAll(int unused);
void VN_refreshView(int full, int unused); // full 0 does nothing
void VN_refreshSelected(int unused);
void VN_refreshSelectedBothBuffers(int unused);
void VN_refreshFcurve(int unused);
void VN_backSelected(int unused, int unused2); // UNSELECTS everything, then draws
