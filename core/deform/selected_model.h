#pragma once

struct __VN_GrafNode;
struct __VN_Model;

// The one model that the commands of deformers work on. Null: there is none, or several may be selected, which the user
// is told; purpose: "To remove a lattice,"
__VN_GrafNode *vn_nodeToDeform(const char *purpose);
__VN_Model *vn_modelToDeform(const char *purpose);

// Into the undo history, before they change: its deformers, and for a freezing also the shapes that take their form, with
// branch 1 those of all below it too
void vn_saveDeformers();
void vn_saveFrozen(int branch);
