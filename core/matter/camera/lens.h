#pragma once

// The range in which a lens is sharp, from its focal length, f-stop, and the distance that it is focused on. All
// lengths have the same unit

struct vn_LensFocus {
    float near, far;        // limits of the sharp range; far is 32000 if everything behind is sharp
    float outOfFocus;       // from this distance on everything is fully blurred
    float largestConfusion; // the largest circle of confusion
};

// VN_DOF_COC in the environment is the largest circle of confusion that counts as sharp, in inches; by default 0.001.
vn_LensFocus vn_lensFocus(float millimetres, float stop, float feet); // distances in feet
