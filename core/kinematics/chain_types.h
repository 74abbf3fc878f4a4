#pragma once

#include <stdint.h>

// Joints of planar chains bend only about their Z axes; joints of spatial chains turn about all axes.
enum VN_ChainType : int32_t {
    VN_CHAIN_ONE_JOINT = 10, // a planar chain, too
    VN_CHAIN_TWO_JOINTS = 20,
    VN_CHAIN_PLANAR = 30,
    VN_CHAIN_SPATIAL = 40 // any number of joints
};
