#pragma once

struct __VN_Model;
struct VN_Event;

// Links of simulated bodies to controls, such as gravity and wind, and to obstacles

void vn_doGetDynamicConstraint(int entry); // adds a control: 0 gravity, 1 force, 2 wind, 3 fan, 4 nail

// Links the picked control or obstacle to the selected bodies. linkKind: VN_DynaConsType; obstacleKind: 0 sphere, -1
// plane, 1 box
void vn_doDynamicControlLink(VN_Event *event, int linkKind, int obstacleKind);

// Show or remove the links of the selected body to obstacles, or to controls if `obstacles` is 0. Show returns their
// number
int vn_doDynamicControlShow(int obstacles);
void vn_doDynamicControlRelax(int obstacles);

// Removes the simulation of a body that becomes an envelope. The model must have chnVars. Returns 0 if the user cancels
int vn_dynamicEnvelopPrepare(__VN_Model *model);
