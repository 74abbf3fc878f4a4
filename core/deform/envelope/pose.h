#pragma once

#include <stdint.h>

struct __VN_Model;

enum VN_PoseReset : int32_t {
    VN_POSE_REST,           // for good; assignment bounds too
    VN_POSE_REST_MEANWHILE, // what it leaves is kept in the joint records
    VN_POSE_BACK            // to that
};

// The local values of a skeleton's models; bring the hierarchy up to date afterwards. straight: joints without any turn
void VN_envelopSkelPosReset(__VN_Model *model, VN_PoseReset mode, int straight, int siblings);

// The same for all that drives an envelope, brought up to date
void VN_envelopTmpReset(__VN_Model *envelope, VN_PoseReset mode);
