#pragma once

struct __VN_Model;
struct VN_Event;

// Links of simulated bodies to controls, such as gravity and wind, and to obstacles

// Adds the icon of a vn_DynamicControl
enum vn_DynamicControl : int { VN_ADD_GRAVITY, VN_ADD_FORCE, VN_ADD_WIND, VN_ADD_FAN, VN_ADD_NAIL };
void vn_doGetDynamicConstraint(int control);

// Links the picked control or obstacle to the selected bodies. linkKind: VN_DYNCONS_OBSTACLE, or any other
// VN_DynaConsType for controls, whose icons tell their kind. obstacleKind: VN_ObstacleKind
void vn_doDynamicControlLink(VN_Event *event, int linkKind, int obstacleKind);

// Show or remove the links of the selected body to obstacles, or to controls if `obstacles` is 0. Show returns their
// number
int vn_doDynamicControlShow(int obstacles);
void vn_doDynamicControlRelax(int obstacles);

// Removes the simulation of a body that becomes an envelope. The model must have chnVars. Returns 0 if the user cancels
int vn_dynamicEnvelopPrepare(__VN_Model *model);
