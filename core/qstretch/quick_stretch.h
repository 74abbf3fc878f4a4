#pragma once

#include <stdint.h>

struct __VN_Elem;
struct __VN_Model;
struct VN_UpdNode;

// A quick stretch deforms a model by its own motion: the model bends against the motion, gets longer or flatter, and
// its outer parts lag behind. VN_REL_QUICK_STRETCH from the model to itself holds the settings. The same relation leads
// to its controls, without data; these are models whose Y axis adds to the motion.
//
// The motion is measured from frame to frame (__VN_KineInfo). After any other step in time, and after changes of curves
// or places, the two frames before are evaluated, too. If the model has function curves of its velocities and
// accelerations, as plots make them, these are used instead.

enum VN_QSMotion : int32_t {
    VN_QS_LINEAR_VELOCITY,
    VN_QS_LINEAR_ACCEL,
    VN_QS_ANGULAR_VELOCITY,
    VN_QS_ANGULAR_ACCEL
};
enum VN_QSEffectKind : int32_t { VN_QS_FLEXING, VN_QS_STRETCHING, VN_QS_YIELDING };

// Convert between a motion with a kind of effect and the index in VN_RelQSData::effect.
constexpr int vn_qsEffect(int motion, int kind)
{
    return 3 * motion + kind;
}
constexpr int vn_qsMotion(int effect)
{
    return effect / 3;
}

struct VN_QSEffect {
    int32_t mode;          // 1: on; = 1 for the flexing of velocities, else 0
    int32_t option;        // variant of the formula; = 1 for the yielding of angular motions, else 0
    int32_t constraint[3]; // 1 locks an axis
    // Strength of the effect: = 0.005 for velocities, 0.0005 for accelerations; negative: reversed. The function curve
    // VN_FCV_QUICK_STRETCH_SENSITIVITY1 + k has this value divided by 0.005.
    float sensitivity;
    // Limit of the motion's size for this effect: = 100 for velocities, 1000 for accelerations. The function curve
    // VN_FCV_QUICK_STRETCH_DEFORM1 + k has this value times |sensitivity|.
    float maxDeform;

    bool operator==(const VN_QSEffect &) const = default;
};

// The data of VN_REL_QUICK_STRETCH. Allocate with VN_QuickStretchCreateData.
struct VN_RelQSData {
    VN_QSEffect effect[12]; // by vn_qsEffect; in scene files, the order is 0 1 2 6 7 8 3 4 5 9 10 11
    // = 1: if the parent has a quick stretch, too, the model is moved along by it, and adds its own. 0: the model is
    // deformed as a part of its topmost ancestor with a quick stretch, and its own effects are ignored.
    int32_t parentOver;
    int32_t autoSwing;     // 1: only tagged points are deformed
    int32_t windSensitive; // 1: the setup warns when curves of the motion are missing

    bool operator==(const VN_RelQSData &) const = default;
};

int VN_quickStretchActive(__VN_Model *model);

// Returns a new copy of the working geometry as it would be without the stretch. Null: the model has no points of its
// own.
void *vn_modelUnstretched(__VN_Model *model);

// Returns the model's element, its index and the settings, which the relation owns. Null, and *data null: no quick
// stretch.
__VN_Elem *VN_QuickStretchGetElem(__VN_Model *model, int *index, VN_RelQSData **data);
VN_RelQSData *VN_QuickStretchCreateData(const VN_RelQSData *source); // new; source null: defaults

void vn_removeQuickStretch(__VN_Model *model); // with its function curves and controls

// Returns 1 if the model has function curves of all its velocities and accelerations.
int vn_fcurveKinStateCheckAll(__VN_Model *model);

// Deforms the working geometry of the node's model.
void VN_animQuickStretchUpdate(VN_UpdNode *node, float time);
