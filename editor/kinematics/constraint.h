#pragma once

struct __VN_Model;
struct VN_Event;

// Constraints by the user

void vn_constrainBy(int relation); // the selected objects, to what the user picks
void vn_constraintClick(VN_Event *event);
void vn_limitPosition();    // asks how far, and where it is not from the world's origin, from what
void vn_toggleDirections(); // whether they are shown

void vn_relaxConstraints(); // of the selected objects; where one has several, the user picks
void VN_relaxConstraintByMouse(VN_Event *event); // the selected objects let go of the picked one

// The selected model mirrors the one that the user picks, which may be itself
void VN_symmetrySet(VN_Event *event);
void VN_dialogSymmetrySetup(__VN_Model *model); // null: first selected one
void vn_relaxSymmetry();
