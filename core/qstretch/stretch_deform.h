#pragma once

#include "core/qstretch/quick_stretch.h"
#include "core/system/matrix.h"
#include "core/system/vector.h"

// Deforms the points of a model by its motion. The reference, which is the model itself or an ancestor, gives the
// settings and the centre of the deformation.

struct vn_StretchMotion {
    VN_Vector byMotion[4]; // by VN_QSMotion; linear: in world axes, angular: in the model's axes
    VN_Vector linearControl, angularControl; // in world axes; lengthen the velocities
};

// How a model moves with the deformation of its parent, in the model's own axes
struct vn_StretchCarry {
    VN_Vector shift = {};
    float turn[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
};

// Returns how the deformation of the reference moves the centre of the model.
vn_StretchCarry vn_stretchCarry(__VN_Model *model, __VN_Model *reference, const VN_RelQSData &settings,
                                const vn_StretchMotion &motion);

// Deforms all points of the working geometry. taggedOnly: the other points only move with the parent.
void vn_stretchPoints(__VN_Model *model, __VN_Model *reference, const VN_RelQSData &settings,
                      const vn_StretchMotion &motion, bool taggedOnly, const vn_StretchCarry &carry);
