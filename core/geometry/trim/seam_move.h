#pragma once

struct VN_NurbsSrf;

// Moves the start of a closed direction by `spans` spans. Trims and projected curves stay in place on the surface; they
// are cut at the new seam and joined at the old one. Call it before rotating the knots. False: no memory, and some
// curves may be unchanged
bool vn_moveSeam(VN_NurbsSrf *srf, bool inV, int spans);
