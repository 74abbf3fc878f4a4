#pragma once

struct __VN_Model;
struct VN_Event;

// What acts on simulated bodies: controls, as gravity and wind, and obstacles

void vn_doGetDynamicConstraint(int entry); // a new control: 0 gravity, 1 force, 2 wind, 3 fan, 4 nail

// The one that is picked acts on the selected bodies. linkKind: VN_DynaConsType; obstacleKind: 0 sphere, -1 plane, 1 box
void vn_doDynamicControlLink(VN_Event *event, int linkKind, int obstacleKind);

// Of the selected body, controls or obstacles: shows them, and answers how many there are; cuts them
int vn_doDynamicControlShow(int obstacles);
void vn_doDynamicControlRelax(int obstacles);

// A body becomes an envelope, whose simulation goes. 0 cancelled; needs chnVars
int vn_dynamicEnvelopPrepare(__VN_Model *model);
