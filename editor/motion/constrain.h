#pragma once

struct __VN_GrafNode;
struct VN_Event;

// Constraints between the selected objects and those that the user picks. relation: VN_RelationType

bool vn_refusesConstraint(int relation); // nothing selected can have it, and the user knows why
void vn_tellConstrained(int relation);   // names the selected ones: of a chain it may be the root

void VN_motionSelectConstraint(VN_Event *event, int relation); // the picked one becomes the reference

// The constraint that was just set makes an object depend on itself: it is taken back, and the user knows why
bool vn_refusesNewCycle(__VN_GrafNode *node, __VN_GrafNode *reference, int relation);

// The user picks two or three models; the caller's mode always ends after it.
void VN_motionSelect2PntsConstr(VN_Event *event, int unused);
void VN_motionSelect3PntsConstr(VN_Event *event, int unused);

int VN_motionRelaxConstraint(); // 1: there are several on one item, let the user pick
