/*
 * Holds the settings for manipulating objects that the program starts with, and the current ones
 * that begin as their copy.
 */
#include "core/system/manipulation.h"

#include "core/system/scaling_method.h"

// C++ wants these names in the order of the struct's fields. A field left out here would become 0
// without an error.
const VN_Manipulation vn_manipulationStart = {.scalingMethod = VN_SCALING_DEFAULT,
                                              .scaleMode = 0,
                                              .rotateMode = 2,    // VN_MANIP_ADD
                                              .translateMode = 4, // VN_MANIP_DRG
                                              .target = 0,
                                              .inputKind = VN_INPUT_DRAG,
                                              .refNode = nullptr,
                                              .multiNode = 0,
                                              .hierarchyManip = 0,
                                              .continuousRotation = 1,
                                              .modellingRelation = 0,
                                              .interactiveUpdate = 1,
                                              .interactiveFcvUpdate = 1,
                                              .autoClusterCtr = 0,
                                              .scalingChanged = 0,
                                              .oldJointRoll = 0};

// A separate copy, so changing a setting leaves the start values intact for going back to them.
VN_Manipulation VN_glbManip = vn_manipulationStart;
