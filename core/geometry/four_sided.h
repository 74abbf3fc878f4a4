#pragma once

#include <stdint.h>

struct VN_UpdNode;
struct __VN_FourSidedData;
struct __VN_Model;

// VN_REL_FOUR_SIDED_SURFACE, null for a patch. VN_fourSidedDataAllocate
struct __VN_FourSidedData {
    // = 0 uniform, 1 chord length, 2 centripetal, 3 non uniform; uniformity 0, 3, 4, 2. Key
    // "PARAMETRIZATION"
    int32_t parametrization;
};

extern int32_t vn_fourSidedParametrization, vn_fourSidedAccepted; // = 3, 1

__VN_FourSidedData *VN_fourSidedDataAllocate();
void VN_fourSidedUpdate(VN_UpdNode *node, float time); // VN_REL_FOUR_SIDED_SURFACE

// 1 = built; *model null: a new one; 0: why, in message
int vn_createFourSidedPatch(__VN_Model **curves, __VN_Model **model, char *message);

// the same as a NURBS surface; interactive: asks, *data new
int vn_createFourSidedNurbs(__VN_Model **curves, __VN_Model **model, char *message, int interactive,
                            __VN_FourSidedData **data);
