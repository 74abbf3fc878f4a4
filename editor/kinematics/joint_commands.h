#pragma once

struct __VN_Model;
struct VN_Event;
struct VN_Vector;

// Draw chains joint by joint, and move their joints

int vn_jointInsertNull(VN_Event *event, int is3D);        // starts a chain; 1: a root was made
void vn_jointInsert(VN_Event *event, int mode, int is3D); // mode: value of vn_actorMode

// branch 0: moves only the joint, not those after it
void vn_jointBranchMove(VN_Event *event, int branch); // the joint that the user picks
// Lets the user drag this joint, without a dialog
void vn_dialogJointOrBranchMove(VN_Event *event, __VN_Model *model, int branch);
bool vn_jointIsFirst(const __VN_Model *model);                     // of its chain; it stays at the root
void vn_jointMoveTo(__VN_Model *joint, const VN_Vector &position); // in the world, as by a drag
__VN_Model *vn_dialogJointSelected(); // the user chooses one of the selected joints; null: cancelled

// 0: the model isn't part of a chain, and nothing was done
int VN_skeJointScale(__VN_Model *model, const VN_Vector *factors, int absolute);
