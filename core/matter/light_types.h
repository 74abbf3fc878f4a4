#pragma once

#include <stdint.h>

// A new kind of light needs
// - a number in VN_LightType, and its line in `ENUM LightType` of rsrc/Relations.rsrc;
// - a row in light/kinds.cpp, which names the type of its node. vn_lightHas below it tells which attributes each kind
//   has;
// - for a new type of node, its names in core/model/graflist/node_kind.cpp; without them the build fails;
// - for attributes of its own, a SUBELEMENT in rsrc/Relations.rsrc and a row in core/database/attdict.cpp.
// Search for VN_LIGHT_SUN and VN_LIGHT_SPOT to find other code that depends on the kind of light: the dialog, drawing,
// files, renders. Search for VN_GRAF_SUN and VN_GRAF_INFINITE to find the code that adds lights to the scene, selects,
// moves and constrains them. For a light with a position, search for VN_GRAF_POINT, too.

// Lights have nodes of the types VN_GRAF_POINT, VN_GRAF_SPOT with a VN_GRAF_SPOT_INTEREST, VN_GRAF_INFINITE and
// VN_GRAF_SUN. A light of an unknown type has VN_GRAF_SPOT
enum VN_LightType : int32_t { VN_LIGHT_POINT = 1, VN_LIGHT_SPOT, VN_LIGHT_INFINITE, VN_LIGHT_SUN };

// Shadow maps are for spots only
enum VN_ShadowType : int32_t { VN_SHADOW_NONE = 1, VN_SHADOW_TRACED, VN_SHADOW_MAP, VN_SHADOW_FILTERED_MAP };
enum VN_AreaType : int32_t { VN_AREA_RECTANGLE, VN_AREA_SPHERE, VN_AREA_DISK, VN_AREA_NOT_CHOSEN };
