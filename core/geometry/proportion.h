#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_ModelType : int32_t;
struct VN_ProporTag;
struct VN_Proportion;
struct VN_Vector;
struct __VN_Grafport;
struct __VN_Model;

extern int32_t VN_editProp; // proportional editing is on
// (proportion.h): of a point. vn_proportionAllocate; the tag or the point drag owns the array
struct VN_Proportion {
    float distance;
    float weight;   // = 1
    uint16_t flags; // 0x1 visited, 0x10 affected, 0x20 to 0x100 symmetry copy
};

// (proportion.h): of a selected model. VN_propTagAllocate; the transform owns the array
struct VN_ProporTag {
    int32_t active;  // 1 = has tagged points
    VN_Vector total; // the transform since the drag began
    VN_ModelType type;
    void *saved;               // owned copy of the geometry before it
    VN_Proportion *proportion; // owned
};

VN_ProporTag *VN_propTagAllocate(int count);
void VN_propTagInit(__VN_Model *model, VN_ProporTag *tags, int index); // fills one
void VN_applyProportion(VN_Proportion *records, VN_ModelType type, void *geometry, VN_Vector from,
                        VN_Vector to);

// radians; the model's gmat
void VN_applyProportionRot(__VN_Grafport *view, VN_Proportion *records, VN_ModelType type, void *geometry,
                           VN_Vector angles, const float matrix[4][4]);
void VN_applyProportionScl(VN_Proportion *records, VN_ModelType type, void *geometry, VN_Vector scale);
void vn_proportionalToggle(); // menu
void vn_dialogProportional(); // menu
