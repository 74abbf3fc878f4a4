#pragma once

#include "core/dialog/on_screen.h" // VN_flashObject

class vn_ManyFollowers;
struct __VN_GrafNode;
struct VN_Event;

// Constraints between the selected objects and references that the user picks. relation: VN_RelationType

bool vn_refusesConstraint(int relation); // true if no selected object can have it; tells the user why
// names the objects that will be constrained; for a chain, that may be its root
void vn_tellConstrained(int relation);

// Constrains the selected objects to the picked one
void VN_motionSelectConstraint(VN_Event *event, int relation);

// If the new constraint makes an object depend on itself, removes it, tells the user and returns true.
bool vn_refusesNewCycle(__VN_GrafNode *node, __VN_GrafNode *reference, int relation,
                        const vn_ManyFollowers *followers = nullptr);

// Lets the user pick two or three models. The caller's mode always ends afterwards.
void VN_motionSelect2PntsConstr(VN_Event *event, int unused = 0);
void VN_motionSelect3PntsConstr(VN_Event *event, int unused = 0);

int VN_motionRelaxConstraint(); // 1: an object has several constraints, and the user must pick one
