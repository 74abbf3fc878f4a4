#pragma once

#include <stdint.h>

// Their nodes are VN_GRAF_POINT, VN_GRAF_SPOT with a VN_GRAF_SPOT_INTEREST, VN_GRAF_INFINITE and VN_GRAF_SUN; any other
// kind has VN_GRAF_SPOT
enum VN_LightType : int32_t { VN_LIGHT_POINT = 1, VN_LIGHT_SPOT, VN_LIGHT_INFINITE, VN_LIGHT_SUN };

// Shadow maps are for spots only
enum VN_ShadowType : int32_t { VN_SHADOW_NONE = 1, VN_SHADOW_TRACED, VN_SHADOW_MAP, VN_SHADOW_FILTERED_MAP };
enum VN_AreaType : int32_t { VN_AREA_RECTANGLE, VN_AREA_SPHERE, VN_AREA_DISK, VN_AREA_NOT_CHOSEN };
