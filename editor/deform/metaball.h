#pragma once

struct __VN_GrafNode;
struct __VN_Grafport;

void VN_metaSystemGrouping();

// of a system's node: that of the ball under the pointer; node itself where there is none
__VN_GrafNode *VN_metaSelectSphere(__VN_Grafport *view, __VN_GrafNode *node);
void VN_doPickShape();
