/*
 * Holds one row of fixed properties for each light type and answers which attributes a type has.
 * vn_lightKind finds the row by the type's distance from VN_LIGHT_POINT, so a new type needs its
 * row at the matching place. vn_lightHas doesn't use the table and has to be extended separately.
 */
#include "core/matter/light/kinds.h"

#include <iterator>

#include "core/database/relation_types.h"
#include "core/matter/light_types.h"
#include "core/model/graflist.h"

// In the order of VN_LightType
static constexpr vn_LightKind kinds[] = {{"light", ".point", VN_GRAF_POINT, {0, 0, 0}},
                                         {"spot", ".spot", VN_GRAF_SPOT, {0, 0, 1}},
                                         {"inf_light", ".infinite", VN_GRAF_INFINITE, {1, 1, 1}},
                                         {"sun", ".sun", VN_GRAF_SUN, {1, 1, 1}}};

bool vn_isLightType(int number)
{
    return number >= VN_LIGHT_POINT && number < VN_LIGHT_POINT + int(std::size(kinds));
}

// The fallback to the spot's row keeps the index inside the table for every number.
const vn_LightKind &vn_lightKind(int type)
{
    return kinds[(vn_isLightType(type) ? type : VN_LIGHT_SPOT) - VN_LIGHT_POINT];
}

bool vn_lightHas(int type, int attribute)
{
    switch (attribute) {
    case VN_ATTR_SUN_TIME:
        return type == VN_LIGHT_SUN;
    case VN_REL_LIGHT_INTEREST_PATH:
    case VN_ATTR_LIGHT_INTEREST:
    case VN_ATTR_SPOT_CONE:
    case VN_ATTR_SPOT_SPREAD:
        return type == VN_LIGHT_SPOT;
    case VN_ATTR_LIGHT_START:
    case VN_ATTR_LIGHT_END:
    case VN_ATTR_AREA_ROTATION:
    case VN_ATTR_AREA_SCALING:
        return type == VN_LIGHT_POINT || type == VN_LIGHT_SPOT;
    case VN_REL_LIGHT_PATH:
    case VN_ATTR_LIGHT_POSITION:
        return type != VN_LIGHT_SUN;
    default:
        // Attributes that aren't listed above count as present for every type.
        return true;
    }
}
