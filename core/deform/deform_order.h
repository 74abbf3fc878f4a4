#pragma once

#include <string>

struct __VN_Model;

// In which order a model's points go through what deforms them, as VN_modelReadjustDefinition does it
enum vn_DeformStage : int {
    VN_DEFORM_ENVELOPE,
    VN_DEFORM_WAVE,
    VN_DEFORM_LATTICE,
    VN_DEFORM_CURVE,
    VN_DEFORM_SURFACE,
    VN_DEFORM_STRETCH,
    VN_DEFORM_CLUSTERS, // that follow other models
    VN_DEFORM_BRANCH_WAVE,
    VN_DEFORM_BRANCH_LATTICE,
    VN_DEFORM_BRANCH_CURVE,
    VN_DEFORM_BRANCH_SURFACE,
    VN_DEFORM_STAGES
};

// What deforms the model before that, as `a lattice`; empty: nothing does. What is frozen earlier than in its turn would
// get points that aren't deformed yet, and make another shape of them
std::string vn_deformedBefore(__VN_Model *model, vn_DeformStage stage);
