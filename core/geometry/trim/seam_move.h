#pragma once

struct VN_NurbsSrf;

// A closed direction begins `spans` later: trims and projected curves stay where they are on the surface, and are cut at the
// new seam and joined at the old one. To be called before the knots turn. 0 without memory: some curves may be as they were
int vn_moveSeam(VN_NurbsSrf *srf, int inV, int spans);
