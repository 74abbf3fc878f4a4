#pragma once

#include <stdint.h>

struct __VN_Elem;
struct __VN_Model;
struct VN_UpdNode;

// A model with a quick stretch gives way to its own motion: it bends back against it, is drawn long or pressed flat,
// and its outer parts follow late. VN_REL_QUICK_STRETCH from the model to itself holds the settings; the same relation
// to its controls, models whose Y axis adds to the motion, holds none.
//
// How a model moves is measured from frame to frame (__VN_KineInfo); after any other step in time, and when curves or places
// were changed, the two frames before are evaluated too. Curves of its velocities and accelerations, which plots make, take the
// place of that.

enum VN_QSMotion : int32_t {
    VN_QS_LINEAR_VELOCITY,
    VN_QS_LINEAR_ACCEL,
    VN_QS_ANGULAR_VELOCITY,
    VN_QS_ANGULAR_ACCEL
};
enum VN_QSEffectKind : int32_t { VN_QS_FLEXING, VN_QS_STRETCHING, VN_QS_YIELDING };

// Where an effect of a motion stands in VN_RelQSData, and back
constexpr int vn_qsEffect(int motion, int kind)
{
    return 3 * motion + kind;
}
constexpr int vn_qsMotion(int effect)
{
    return effect / 3;
}

struct VN_QSEffect {
    int32_t mode;          // = 1 for the flexing of velocities, else 0: on or off
    int32_t option;        // = 1 for the yielding of angular motions, else 0: variant of the formula
    int32_t constraint[3]; // 1 locks an axis
    // How strong the answer is: = 0.005 for velocities, 0.0005 for accelerations. Negative ones turn it round.
    // VN_FCV_QUICK_STRETCH_SENSITIVITY1 + k shows it divided by 0.005
    float sensitivity;
    // A faster motion counts as this fast: = 100 and 1000. VN_FCV_QUICK_STRETCH_DEFORM1 + k shows it times |sensitivity|
    float maxDeform;

    bool operator==(const VN_QSEffect &) const = default;
};

// data of VN_REL_QUICK_STRETCH. VN_QuickStretchCreateData
struct VN_RelQSData {
    VN_QSEffect effect[12]; // vn_qsEffect; the scene file lists 0 1 2 6 7 8 3 4 5 9 10 11
    // = 1: with a father that has a quick stretch too, the model is carried along by that one and has its own. 0: it is
    // a part of its topmost ancestor with one, and its own settings rest
    int32_t parentOver;
    int32_t autoSwing;     // 1: only tagged points are deformed
    int32_t windSensitive; // 1: the setup warns when curves of the motion are missing

    bool operator==(const VN_RelQSData &) const = default;
};

int VN_quickStretchActive(__VN_Model *model);

// new: the working copy as it would be without the stretch; null: the model has no points of its own
void *vn_modelUnstretched(__VN_Model *model);

// null and *data null: none; data borrowed
__VN_Elem *VN_QuickStretchGetElem(__VN_Model *model, int *index, VN_RelQSData **data);
VN_RelQSData *VN_QuickStretchCreateData(const VN_RelQSData *source); // new; null: defaults

void vn_removeQuickStretch(__VN_Model *model); // with its curves and controls

// 1: the model has curves of all its velocities and accelerations
int vn_fcurveKinStateCheckAll(__VN_Model *model);

// Deforms definition
void VN_animQuickStretchUpdate(VN_UpdNode *node, float time);
