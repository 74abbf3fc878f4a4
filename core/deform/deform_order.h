#pragma once

#include <string>

struct __VN_Model;

// The order in which deformers act on the points of a model, as in VN_modelReadjustDefinition
enum vn_DeformStage : int {
    VN_DEFORM_ENVELOPE,
    VN_DEFORM_WAVE,
    VN_DEFORM_LATTICE,
    VN_DEFORM_CURVE,
    VN_DEFORM_SURFACE,
    VN_DEFORM_STRETCH,
    VN_DEFORM_CLUSTERS, // clusters whose centres follow other models
    VN_DEFORM_BRANCH_WAVE,
    VN_DEFORM_BRANCH_LATTICE,
    VN_DEFORM_BRANCH_CURVE,
    VN_DEFORM_BRANCH_SURFACE,
    VN_DEFORM_STAGES
};

// The deformer that acts on the model before this stage, such as "a lattice"; empty: none. A deformer must not be
// frozen while others act before it: it would get points that aren't deformed yet, and give another shape
std::string vn_deformedBefore(__VN_Model *model, vn_DeformStage stage);

bool vn_hasHeldClusters(__VN_Model *model); // whether other models hold points of this one
