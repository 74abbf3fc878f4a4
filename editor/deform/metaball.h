#pragma once

struct __VN_GrafNode;
struct __VN_Grafport;

// Commands on systems of metaballs

void VN_metaSystemGrouping(); // dialog: arranges the balls in groups, and sets which groups don't blend
void VN_doPickShape();        // gives the active system the shape of another one, which the user picks

// Returns the node of the ball under the pointer, for the node of a system; `node` itself if no ball is there
__VN_GrafNode *VN_metaSelectSphere(__VN_Grafport *view, __VN_GrafNode *node);
