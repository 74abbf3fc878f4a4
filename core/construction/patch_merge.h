#pragma once

struct VN_Patch;
struct __VN_Model;

// Merges two patches to a new one in world space. They are joined at the borders closest to two picked lines.
// direction1 and direction2: 0 for U lines, else V lines; the lines are numbered as by VN_patchHit. Both borders must
// have the same number of points, and the patches must be open across them. dropBorders: removes the border rows first,
// where the type allows it. B-spline and cardinal patches can blend `overlap` rows of the second patch into the first
// by `weight`. Bezier patches get a straight segment in between. Null: the patches don't fit.
VN_Patch *VN_mergeTwoPatchs(__VN_Model **models, int direction1, int line1, int direction2, int line2,
                            int dropBorders, int overlap, float weight);
