#pragma once

struct __VN_Model;
struct VN_Event;
struct VN_Vector;

// Chains are drawn joint by joint, and their joints moved.

int vn_jointInsertNull(VN_Event *event, int is3D);        // begins one; 1: a root was made
void vn_jointInsert(VN_Event *event, int mode, int is3D); // mode: vn_actorMode

// branch 0: the joint alone
void vn_jointBranchMove(VN_Event *event, int branch); // that is picked
void vn_dialogJointOrBranchMove(VN_Event *event, __VN_Model *model, int branch);
__VN_Model *vn_dialogJointSelected(); // the user chooses one of them; null: cancelled

int VN_skeJointScale(__VN_Model *model, const VN_Vector *factors, int absolute); // 0: no chain element, nothing done
