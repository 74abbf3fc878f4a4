#pragma once

struct __VN_Grafport;
struct VN_Ruler;

// Rulers at the left and bottom edges of views

enum { VN_RULER_HORIZONTAL = 1, VN_RULER_VERTICAL = 2, VN_RULER_DOPESHEET = 3 };

VN_Ruler vn_rulerDefault(int type);                        // the ruler of a new view, hidden
void vn_rulerTransfer(const VN_Ruler *from, VN_Ruler *to); // copies all fields, also the view pointer
void VN_rulerSetActive(VN_Ruler *ruler, int active);       // shows or hides it, and adapts the view
void VN_rulerDraw(VN_Ruler *ruler);
int VN_rulerVertDopeSetView(__VN_Grafport *view); // 1: the caller pops matrix and viewport; 0: no room
