#pragma once

// What a lens shows sharply. Its focal length, f-stop, and the distance that it is set to; lengths in one unit

struct vn_LensFocus {
    float near, far;        // what is sharp between; far beyond all: 32000
    float outOfFocus;       // from where all is blurred
    float largestConfusion; // circle of confusion that can be reached
};

// The circle of confusion that still counts as sharp is VN_DOF_COC inches in the environment, else a thousandth.
vn_LensFocus vn_lensFocus(float millimetres, float stop, float feet); // in feet
