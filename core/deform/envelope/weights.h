#pragma once

#include <stdint.h>

struct __VN_Model;

enum VN_WeightEdit : int32_t {
    VN_WEIGHT_SET,
    VN_WEIGHT_ADD,
    VN_WEIGHT_SCALE // by so many percent more or less
};

// Weights that fall with the distance from the bone
struct vn_WeightReach {
    float distance, factor; // the weight is multiplied by what is left of the distance, and by the factor
};

// A joint's share of a point, in percent, kept between 0 and 100; the other joints give way. joint null: no joint holds
// the point any more. reach null: everywhere the same
void VN_envelopVertWeightUpdate(__VN_Model *envelope, __VN_Model *root, __VN_Model *joint, int point,
                                float weight, VN_WeightEdit edit, const vn_WeightReach *reach);

// of a whole rigid envelope
void VN_envelopWeightUpdate(__VN_Model *envelope, __VN_Model *root, __VN_Model *joint, float weight,
                            VN_WeightEdit edit);

// Widens a range by the point's distance from the joint's bone
void VN_envelopVertDistMinMaxCompute(__VN_Model *envelope, __VN_Model *joint, int point, float *min,
                                     float *max);
