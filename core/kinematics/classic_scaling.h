#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_CompInfoItem;
struct VN_CompInfoList;
struct VN_Plane;
struct VN_Vector;
struct __VN_Model;
struct fcurve;

// Classic scaling, one of two ways to inherit scalings: a child below a model that is scaled unevenly is sheared. The
// angles here make up for the shear where a model's own scaling, rotation and translation can't hold it.

// differences kept for each key of the parent. Made by VN_savekeyCompensateInfo, freed with the
// model by VN_classicMdlCompInfoDispose
struct VN_CompInfoList {
    int32_t count;
    VN_CompInfoItem *items; // owned
};

struct VN_CompInfoItem {
    int32_t frame;
    VN_Vector deltaY;
    VN_Vector deltaZ;
};

// recurse: later siblings too
void VN_modelUpdateCScalingInfo(__VN_Model *parent, __VN_Model *model, int recurse);

// matrix: the child's new local one, with its shear
void VN_modelCompensateAngle(const float matrix[4][4], __VN_Model *model);
void VN_modelCompensateLocalCoord(__VN_Model *parent, __VN_Model *model);

// for the model's children, at the current frame
void VN_savekeyCompensateInfo(__VN_Model *model, fcurve *fcv);
void VN_classicModelCompInfoCopy(__VN_Model *source, __VN_Model *target);
void VN_classicMdlCompInfoDispose(VN_CompInfoList **list); // clears

// new mirrored model; *model may become another one: the source of the setup to copy
__VN_Model *VN_classicModelSymmetry(__VN_Model **model, VN_Plane *plane, int branch);
void vn_classicFreezeRootScaling(__VN_Model *model, int recurse); // recurse: later siblings too

// freezes first alone, second with all below: (envelope, skeleton) from vn_envelopeAttach, (chain,
// envelope) from vn_chainAttach
void vn_envAdjustBeforeSet(__VN_Model *first, __VN_Model *second);
