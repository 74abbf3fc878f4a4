#pragma once

#include <stdint.h>

struct VN_QSEffect;
struct VN_RelQSData;
struct VN_UpdNode;
struct __VN_Elem;
struct __VN_Model;

struct VN_QSEffect {
    int32_t mode;          // = 1 for k = 0 and 6; else 0: on or off
    int32_t option;        // = 1 for k = 8 and 11; else 0: variant of the formula
    int32_t constraint[3]; // 1 locks an axis
    // = 0.005 for velocities, 0.0005 for accelerations; VN_FCV_QUICK_STRETCH_SENSITIVITY1 + k shows it divided by
    // 0.005
    float sensitivity;
    float maxDeform; // = 100 and 1000; VN_FCV_QUICK_STRETCH_DEFORM1 + k shows it times |sensitivity|
};

// data of VN_REL_QUICK_STRETCH. VN_QuickStretchCreateData
struct VN_RelQSData {
    // k = 3 motion + effect; motion 0 linear velocity, 1 linear acceleration, 2 angular velocity, 3
    // angular acceleration; effect 0 flexing, 1 stretching, 2 yielding. The scene file lists k = 0 1
    // 2 6 7 8 3 4 5 9 10 11
    VN_QSEffect effect[12];
    int32_t parentOver; // = 1
    int32_t autoSwing;
    int32_t windSensitive;
};

int VN_quickStretchActive(__VN_Model *model);

// null and *data null: none; data borrowed
__VN_Elem *VN_QuickStretchGetElem(__VN_Model *model, int *index, VN_RelQSData **data);
VN_RelQSData *VN_QuickStretchCreateData(const VN_RelQSData *source); // new; null: defaults
void VN_animQuickStretchUpdate(VN_UpdNode *node, float time);
void VN_dialogQuickStretchSetup(); // commands
void VN_QuickStretchGetControl();
void VN_QuickStretchRelax();
