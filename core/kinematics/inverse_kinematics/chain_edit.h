#pragma once

#include <stdint.h>

enum VN_IKCnsType : int32_t;
struct VN_Vector;
struct __VN_Model;

// Adds a joint like VN_chainAddJoint, which refuses bones below 0.2 units. Here the caller sets that limit.
__VN_Model *vn_chainAddBone(__VN_Model *model, bool is3D, bool byPosition, VN_Vector v, float length,
                            VN_IKCnsType constraint, float shortest);

// Moving joints by hand. The chain stays connected, so its bones change their lengths.

// Moves a joint or an effector to a place in the world, by changing the length of its parent's bone. aim: also turns
// the parent towards that place. turnsAlong: the model turns with its parent, else it keeps its rotation in the world
void vn_skeMoveJointBranch(__VN_Model *model, const VN_Vector &target, bool aim = true,
                           bool turnsAlong = false);

// Moves it by `offset` in the world, and replaces *offset by the new position. isBranch: moves everything below, else
// the next joint keeps its place
void vn_skeJointBranchTranslate(__VN_Model *model, VN_Vector *offset, bool aim = true, bool isBranch = false);

// The sum of all bone lengths; 0 if the model isn't the root of a chain
float vn_skeChainLength(const __VN_Model *root);
