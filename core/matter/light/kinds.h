#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_GrafType : int32_t;

// Properties of a kind of light that don't concern its shading
struct vn_LightKind {
    const char *name;   // default name of new lights
    const char *symbol; // name by which effects ask for such lights
    VN_GrafType node;   // type of the graph node that shows it
    VN_Vector position; // of a new light; for infinite lights and the sun, its direction
};
bool vn_isLightType(int number);
const vn_LightKind &vn_lightKind(int type); // VN_LightType; any other counts as a spot

// Whether lights of a type have an attribute: an animated one, or the relation with a path
// (core/database/relation_types.h)
bool vn_lightHas(int type, int attribute);
