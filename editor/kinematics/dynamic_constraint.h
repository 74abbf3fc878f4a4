#pragma once

struct __VN_Model;
struct VN_Event;

void vn_doGetDynamicConstraint(int entry); // 0 gravity, 1 force, 2 wind, 3 fan, 4 nail

// 7 controls, 9 obstacles; 0 sphere, -1 plane, 1 box
void vn_doDynamicControlLink(VN_Event *event, int linkKind, int obstacleKind);
int vn_doDynamicControlShow(int obstacles);   // number of links
void vn_doDynamicControlRelax(int obstacles); // only when links were shown

int vn_dynamicEnvelopPrepare(__VN_Model *model); // 0 cancelled; needs chnVars
