#pragma once

struct __VN_Model;
struct VN_Event;

// Commands on constraints

void vn_constrainBy(int relation); // constrains the selected objects to what the user picks next
void vn_constraintClick(VN_Event *event);
void vn_limitPosition();    // asks for the limits, and the user can pick a reference
void vn_toggleDirections(); // shows or hides the lines of direction constraints

void vn_relaxConstraints(); // of the selected objects; if one has several, the user picks the one to remove
void VN_relaxConstraintByMouse(VN_Event *event); // removes the constraints to the picked object

// Makes the selected model mirror the picked one, which can be the same model
void VN_symmetrySet(VN_Event *event);
void VN_dialogSymmetrySetup(__VN_Model *model); // null: the first selected model
void vn_relaxSymmetry();
