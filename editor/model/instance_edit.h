#pragma once

struct __VN_GrafNode;
struct __VN_Model;

// Commands for the selected instances, and the functions that change a single one

// Turns the instances into real models. all 1: also the instances inside their masters, until none is left.
void VN_expandInstance(int all);
__VN_GrafNode *VN_modelExpandInstance(__VN_Model *instance, int all); // null: it has no master

void VN_swapMaster(); // all instances of the master get another master, which the user picks
void edSwapMaster(__VN_Model *former, __VN_Model *master);
