#pragma once

#include <stdint.h>

// The graph types are 8, 6 with interest 7, 19 and 20; any other kind has 6
enum VN_LightType : int32_t { VN_LIGHT_POINT = 1, VN_LIGHT_SPOT, VN_LIGHT_INFINITE, VN_LIGHT_SUN };

// Shadow maps are for spots only
enum VN_ShadowType : int32_t { VN_SHADOW_NONE = 1, VN_SHADOW_TRACED, VN_SHADOW_MAP, VN_SHADOW_FILTERED_MAP };
enum VN_AreaType : int32_t { VN_AREA_RECTANGLE, VN_AREA_SPHERE, VN_AREA_DISK, VN_AREA_NOT_CHOSEN };
