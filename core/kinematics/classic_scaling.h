#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct vn_CopiedBranch;
struct VN_CompInfoItem;
struct VN_CompInfoList;
struct VN_Plane;
struct VN_Vector;
struct __VN_Model;
struct fcurve;

// Classic scaling, one of two ways to inherit scaling: a model's matrix is multiplied by that of its parent. So a
// rotated model below an unevenly scaled one is sheared.
//
// Chains are solved and edited in an unscaled frame, which every model stores: cRot has the rotation, with the position
// in row 3 and in cVec, and cScl the product of its own scaling and all those above.
//
// A child that keeps its place while its parent changes may need a shear, which scaling, rotation and translation can't
// represent. The missing part is stored in the child's cComp[0] and [1], as deltaY and deltaZ here, and is added
// whenever the child is placed. During the evaluation of a scene, the shear comes from keys at the frames of the
// parent's keys.

// The keys of a model's shear. VN_savekeyCompensateInfo creates it, VN_classicMdlCompInfoDispose frees it with the
// model
struct VN_CompInfoList {
    int32_t count;
    VN_CompInfoItem *items; // owned; one for each frame, in ascending order
};

// The shear at a frame: how far the true directions of the child's Y and Z axes differ from its rotation. Differences
// of unit vectors, in the axes of that rotation
struct VN_CompInfoItem {
    int32_t frame;
    VN_Vector deltaY;
    VN_Vector deltaZ;
};

// Updates the unscaled frame from mrot, scal and trans. recurse 1: also for all models below and for later siblings
void VN_modelUpdateCScalingInfo(__VN_Model *parent, __VN_Model *model, int recurse);

// Computes the shear. matrix: the child's new local matrix, from which its scaling and rotation have already been taken
void VN_modelCompensateAngle(const float matrix[4][4], __VN_Model *model);
void VN_modelCompensateLocalCoord(__VN_Model *parent, __VN_Model *model); // computes gmat, with the shear

// Stores keys for the shear of the model's children at the current frame, where `fcv` has a key
void VN_savekeyCompensateInfo(__VN_Model *model, fcurve *fcv);

// Replaces the keys of the shear. `items` must be in order of frames
void vn_classicSetShearKeys(__VN_Model *model, const VN_CompInfoItem *items, int count);
void VN_classicModelCompInfoCopy(__VN_Model *source, __VN_Model *target);
void VN_classicMdlCompInfoDispose(VN_CompInfoList **list); // sets *list to null

// Returns a new mirrored model. Below uneven scalings, the copy has null models in place of its ancestors. *model is
// then replaced by a similar new model, from which the caller copies the setup, and which it must free
__VN_Model *VN_classicModelSymmetry(__VN_Model **model, VN_Plane *plane, int branch);
__VN_Model *VN_classicModelSymmetry(__VN_Model **model, VN_Plane *plane, int branch,
                                    const vn_CopiedBranch &copied);

// Applies the scaling and the shear to the geometry. recurse 1: also for all models below and for later siblings
void vn_classicFreezeRootScaling(__VN_Model *model, int recurse);

// Freezes the scaling of `first` alone, and of `second` with all models below. Called with (envelope, skeleton) by
// vn_envelopeAttach, and with (chain, envelope) by vn_chainAttach
void vn_envAdjustBeforeSet(__VN_Model *first, __VN_Model *second);
