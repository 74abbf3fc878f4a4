#pragma once

struct __VN_Model;
struct VN_Event;

int VN_constraintMenu(VN_Event *event, int *relation); // 1: *relation set, a pick follows
void VN_relaxConstraintByMouse(VN_Event *event);

void VN_symmetrySet(
    VN_Event *event); // the selected model mirrors the one that the user picks, which may be itself
void VN_dialogSymmetrySetup(__VN_Model *model); // null: first selected one
