#pragma once

struct __VN_Model;
struct VN_Event;

// Constraints by the user

int VN_constraintMenu(VN_Event *event, int *relation); // 1: *relation set, a pick follows
void VN_relaxConstraintByMouse(VN_Event *event);       // the selected objects let go of the picked one

// The selected model mirrors the one that the user picks, which may be itself
void VN_symmetrySet(VN_Event *event);
void VN_dialogSymmetrySetup(__VN_Model *model); // null: first selected one

// What a module does with an entry of that menu: it waits for the picks. endsMode 1: an entry that needs none ends the mode
// that was on
void vn_constrain(VN_Event *event, int endsMode);
void vn_constrainBy(int relation); // the selected objects, to what the user picks
void vn_constraintClick(VN_Event *event);
