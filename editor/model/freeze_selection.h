#pragma once

#include "core/database/relation_types.h"

// By these a model is made anew from others when they change
inline constexpr VN_RelationType vn_madeFromOthers[] = {
    VN_REL_ANIMATED_BOOLEAN,   VN_REL_EXTRUDED_SURFACE, VN_REL_REVOLVED_SURFACE,  VN_REL_SKINNED_SURFACE,
    VN_REL_FOUR_SIDED_SURFACE, VN_REL_EXTRACTED_CURVE,  VN_REL_TRIM_OR_PROJECTION};
