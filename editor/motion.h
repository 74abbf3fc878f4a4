#pragma once

struct VN_Event;

void vn_tellConstrained(); // names the selected ones, which the next one constrains: of a chain it may be the root

// the node picked becomes the reference for all selected ones
void VN_motionSelectConstraint(VN_Event *event, int relation);

// The user picks two or three models; the caller's mode always ends after it.
void VN_motionSelect2PntsConstr(VN_Event *event, int unused);
void VN_motionSelect3PntsConstr(VN_Event *event, int unused);
int VN_motionRelaxConstraint(); // 1 several on one item: let the user pick; takes nothing
