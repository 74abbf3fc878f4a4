#pragma once

struct VN_Vector;

// In the current matrix
void VN_drawCenter(); // axis marker at the current origin
void VN_drawPolyCenter();
void VN_drawNullObj(int withCentre);
void VN_drawBox(const VN_Vector *min, const VN_Vector *max);
