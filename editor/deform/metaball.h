#pragma once

struct __VN_GrafNode;
struct __VN_Grafport;

// Systems of metaballs

void VN_metaSystemGrouping(); // dialog: the balls in groups, and which of these don't blend
void VN_doPickShape();        // the active one takes the shape of another, which the user picks

// Of a system's node: that of the ball under the pointer; node itself where there is none
__VN_GrafNode *VN_metaSelectSphere(__VN_Grafport *view, __VN_GrafNode *node);
