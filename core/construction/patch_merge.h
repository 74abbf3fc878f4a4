#pragma once

struct VN_Patch;
struct __VN_Model;

// One new patch from two, in world space, joined at the borders next to two picked lines: directions 0 for U lines, else V;
// lines are numbered as VN_patchHit does. Both borders have the same number of points and are open. B-spline and
// cardinal ones may drop them, or let `overlap` rows of the second go over into the first by `weight`; bezier ones get
// a straight segment in between. Null = they don't fit
VN_Patch *VN_mergeTwoPatchs(__VN_Model **models, int direction1, int line1, int direction2, int line2,
                            int dropBorder, int overlap, float weight);
