#pragma once

struct __VN_Model;
struct VN_Vector;

void VN_dynaCdmDraw(__VN_Model *model);

void VN_dynaConstraintDraw(__VN_Model *icon);

// before scaling; untouched for other roles
void VN_dynaConstraintBounding(__VN_Model *icon, VN_Vector *min, VN_Vector *max);
