#pragma once

struct VN_NurbsSrf;

// Moves the start of a closed direction by `spans` spans. Trims and projected curves stay in place on the surface; they
// are cut at the new seam and joined at the old one. Call it before rotating the knots. 0: no memory, and some curves
// may be unchanged
int vn_moveSeam(VN_NurbsSrf *srf, int inV, int spans);
