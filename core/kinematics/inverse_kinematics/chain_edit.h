#pragma once

struct VN_Vector;
struct __VN_Model;

// Joints moved by hand: the chain stays connected, its bones change their lengths.

// The model (a joint or an effector) goes to a place in the world: its father's bone gets that length, and with aim
// turns there. keep: the model turns with it, else it keeps its rotation in the world
void vn_skeMoveJointBranch(__VN_Model *model, const VN_Vector &target, bool aim, bool keep);

// By a way in the world, which becomes the target. branch: with all below it, else the next joint stays where it is
void vn_skeJointBranchTranslate(__VN_Model *model, VN_Vector *way, bool aim, bool branch);

// Of all bones; 0 for anything but a chain's root
float vn_skeChainLength(const __VN_Model *root);
