#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_GrafType : int32_t;

// What tells the kinds of light apart, beside how they shine
struct vn_LightKind {
    const char *name;   // that a new one gets, or one like it
    const char *symbol; // by which effects ask for such lights
    VN_GrafType node;   // by which it is shown
    VN_Vector place;    // of a new one; where one shines from everywhere, the direction
};
bool vn_isLightType(int number);
const vn_LightKind &vn_lightKind(int type); // VN_LightType; any other is shown as a spot

// attribute: an animated one, or the relation with a path (core/database/relation_types.h)
bool vn_lightHas(int type, int attribute);
