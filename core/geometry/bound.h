#pragma once

struct VN_Bound;

// define it alike
struct VN_Bound {
    float xMin, xMax, yMin, yMax, zMin, zMax;
};
