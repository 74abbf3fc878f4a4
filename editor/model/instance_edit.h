#pragma once

struct __VN_GrafNode;
struct __VN_Model;

// Commands for the selected instances, and what they do to one

// They become real models: `all` 1 also those inside the master, until none is left.
void VN_expandInstance(int all);
__VN_GrafNode *VN_modelExpandInstance(__VN_Model *instance, int all); // null: it has no master

void VN_swapMaster(); // all instances of the master show another model, which the user picks
void edSwapMaster(__VN_Model *former, __VN_Model *master);
