#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_CompInfoItem;
struct VN_CompInfoList;
struct VN_Plane;
struct VN_Vector;
struct __VN_Model;
struct fcurve;

// Classic scaling, one of two ways to inherit scalings: a model's matrix is its own times its father's, so what is turned
// below a model that is scaled unevenly is sheared.
//
// Chains are solved and edited in an unscaled frame, which every model keeps: cRot with the position in row 3 and in
// cVec, and cScl, the scalings above it and its own multiplied.
//
// A child that keeps its place while its father changes may need a shear, which scaling, rotation and translation can't
// hold. What they lose stands in its cComp[0] and [1], as deltaY and deltaZ here, and is added whenever the child is placed.
// While the scene is evaluated the shear follows the father's keys.

// Made by VN_savekeyCompensateInfo, freed with the model by VN_classicMdlCompInfoDispose
struct VN_CompInfoList {
    int32_t count;
    VN_CompInfoItem *items; // owned; one for each frame, ascending
};

// From the Y and Z axes of the child's rotation to the way in which its own point: between unit vectors, in the axes of
// that rotation
struct VN_CompInfoItem {
    int32_t frame;
    VN_Vector deltaY;
    VN_Vector deltaZ;
};

// The unscaled frame, from mrot, scal and trans. recurse: later siblings too, and all below
void VN_modelUpdateCScalingInfo(__VN_Model *parent, __VN_Model *model, int recurse);

// Measures the shear. matrix: the child's new local one; its scaling and rotation are taken from it already
void VN_modelCompensateAngle(const float matrix[4][4], __VN_Model *model);
void VN_modelCompensateLocalCoord(__VN_Model *parent, __VN_Model *model); // gmat with the shear

// for the model's children, at the current frame; the curve has a key there
void VN_savekeyCompensateInfo(__VN_Model *model, fcurve *fcv);

// In place of those that it has; in the order of their frames
void vn_classicSetShearKeys(__VN_Model *model, const VN_CompInfoItem *items, int count);
void VN_classicModelCompInfoCopy(__VN_Model *source, __VN_Model *target);
void VN_classicMdlCompInfoDispose(VN_CompInfoList **list); // clears

// New mirrored model. Below uneven scalings it comes with nulls in the place of its ancestors, and *model becomes a new one
// that is built alike: the source of the setup to copy, then the caller disposes of it
__VN_Model *VN_classicModelSymmetry(__VN_Model **model, VN_Plane *plane, int branch);

// The geometry takes the scaling, and a shear. recurse: later siblings too, and all below
void vn_classicFreezeRootScaling(__VN_Model *model, int recurse);

// freezes first alone, second with all below: (envelope, skeleton) from vn_envelopeAttach, (chain,
// envelope) from vn_chainAttach
void vn_envAdjustBeforeSet(__VN_Model *first, __VN_Model *second);
