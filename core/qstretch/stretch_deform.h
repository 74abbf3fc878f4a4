#pragma once

#include "core/qstretch/quick_stretch.h"
#include "core/system/matrix.h"
#include "core/system/vector.h"

// What a motion does to the points of a model. A reference, the model itself or an ancestor, gives the settings and the
// centre that points move about.

struct vn_StretchMotion {
    VN_Vector of[4]; // by VN_QSMotion; the linear ones in the world, the angular ones in the model's axes
    VN_Vector linearControl, angularControl; // in the world; lengthen the velocities
};

// How a model goes along with what deforms its father, in its own axes
struct vn_StretchCarry {
    VN_Vector shift = {};
    float turn[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
};

// Of the centre of the model
vn_StretchCarry vn_stretchPivot(__VN_Model *model, __VN_Model *reference, const VN_RelQSData &settings,
                                const vn_StretchMotion &motion);

// All points of the working geometry. taggedOnly: the others are only carried
void vn_stretchPoints(__VN_Model *model, __VN_Model *reference, const VN_RelQSData &settings,
                      const vn_StretchMotion &motion, bool taggedOnly, const vn_StretchCarry &carry);
