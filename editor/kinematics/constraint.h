#pragma once

struct __VN_Model;
struct VN_Event;

// ---- The constraint menu, which Motion and Actor have

enum VN_ConstraintEntry : int {
    VN_CONSTRAINT_SHOW_DIRECTIONS = 5,
    VN_CONSTRAINT_POSITION_LIMIT,
    VN_CONSTRAINT_ROTATION_LIMIT,
    VN_CONSTRAINT_RELAX = 16,
    VN_CONSTRAINT_RELAX_SYMMETRY = 19,
    VN_CONSTRAINT_SYMMETRY_SETUP
};
int VN_constraintMenu(VN_Event *event, int *relation); // 1: *relation set, a pick follows

// Runs an entry, and brings the module into that of its modes in which the rest is picked. False: the entry needs nothing more
struct vn_ConstraintModes {
    int constrain, twoPoints, threePoints, relax;
};
bool vn_chooseConstraint(VN_Event *event, int *relation, const vn_ConstraintModes &modes,
                         void (*setMode)(int));

void VN_relaxConstraintByMouse(VN_Event *event);

void VN_symmetrySet(
    VN_Event *event); // the selected model mirrors the one that the user picks, which may be itself
void VN_dialogSymmetrySetup(__VN_Model *model); // null: first selected one
