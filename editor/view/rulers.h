#pragma once

struct VN_Ruler;

enum { VN_RULER_HORIZONTAL = 1, VN_RULER_VERTICAL = 2, VN_RULER_DOPESHEET = 3 };

VN_Ruler vn_rulerDefault(int type); // as a new view has it, not shown
