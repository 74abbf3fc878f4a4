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
int vn_jointIsFirst(const __VN_Model *model);                   // of its chain: it stays at the root
void vn_jointMoveTo(__VN_Model *joint, const VN_Vector &place); // in the world, as if it was dragged there
__VN_Model *vn_dialogJointSelected(); // the user chooses one of them; null: cancelled

int VN_skeJointScale(__VN_Model *model, const VN_Vector *factors,
                     int absolute); // 0: no chain element, nothing done
