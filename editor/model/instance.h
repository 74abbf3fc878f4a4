#pragma once

struct __VN_Model;

// Instances into real models: `all` 1 also those inside the master, until none is left
void VN_modelExpandInstance(__VN_Model *instance, int all);
void VN_expandInstance(int all); // menu command, for the selected ones

void edSwapMaster(__VN_Model *former, __VN_Model *master); // all its instances show another model
void VN_swapMaster();                                      // menu command
