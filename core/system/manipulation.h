#pragma once

#include <stdint.h>

struct __VN_GrafNode;

// How the mouse and the panel transform selected objects: the user's settings, changed by the mode box, the preferences
// menu and the setup file. They also apply to angles that are taken from a matrix.

enum VN_InputKind : int32_t {
    VN_INPUT_STEP_UP,
    VN_INPUT_STEP_DOWN,
    VN_INPUT_MOUSE,
    VN_INPUT_TYPED,
    VN_INPUT_DRAG
};

// The modes and the target are values of VN_ManipMode (core/model/model_types.h).
struct VN_Manipulation {
    int32_t scalingMethod; // VN_ScalingMethod
    int32_t scaleMode;
    int32_t rotateMode;    // = VN_MANIP_ADD
    int32_t translateMode; // = VN_MANIP_DRG
    int32_t target;
    int32_t inputKind;            // VN_InputKind, = VN_INPUT_DRAG
    __VN_GrafNode *refNode;       // reference object of the REF modes
    int32_t multiNode;            // in multiple selection, a branch is selected node by node
    int32_t hierarchyManip;       // selected children follow a transformed parent
    int32_t continuousRotation;   // = 1
    int32_t modellingRelation;    // results of modelling commands keep following their sources
    int32_t interactiveUpdate;    // = 1; preferences item 3
    int32_t interactiveFcvUpdate; // = 1; 0 when VN_NO_INTERACTIVE_FCV_UPD is set
    int32_t autoClusterCtr;       // kept for the dialog that sets clusters
    int32_t scalingChanged;       // the scene's scaling method isn't the current one
    int32_t oldJointRoll;         // 1 when VN_IK_OLD_JOINT_ROLL is set
};

extern const VN_Manipulation vn_manipulationStart;
extern VN_Manipulation VN_glbManip;
