// Converts values of any type to numbers.

#include "core/anim/attribute_value.h"

#include <algorithm>
#include <limits>

// A double holds the values of all types without loss.
double VN_getAttrValInDouble(const VN_AttributeValue *value)
{
    // An enumeration, text, double, char, short, node or color ends in the default, even where its
    // member holds a number.
    switch (value->type) {
    case VN_TYP_FLOAT:
        return value->value.f;
    case VN_TYP_INTEGER:
        return value->value.i;
    case VN_TYP_COORD:
        return value->value.coord.value;
    case VN_TYP_BOOLEAN:
        return value->value.h;
    default:
        return 0.0;
    }
}

// Whole numbers beyond 24 bits are rounded here: 16777217 becomes 16777216.
float VN_getAttrValInFloat(const VN_AttributeValue *value)
{
    return float(VN_getAttrValInDouble(value));
}

int VN_getAttrValInInt(const VN_AttributeValue *value)
{
    using Limits = std::numeric_limits<int>;
    const double number = VN_getAttrValInDouble(value);
    // NaN differs from itself and gives 0. The clamp comes before the cast, since casting a number
    // outside the range of int is undefined: 3e9 gives 2147483647, and -2.7 gives -2.
    return number == number ? int(std::clamp(number, double(Limits::min()), double(Limits::max()))) : 0;
}

int VN_getAttrValInBoolean(const VN_AttributeValue *value)
{
    const bool isWhole = value->type == VN_TYP_INTEGER || value->type == VN_TYP_BOOLEAN;
    // A whole 2 stays 2, while a float counts only as zero or not, so 0.5 gives 1 instead of being
    // cut to 0.
    return isWhole ? int16_t(VN_getAttrValInInt(value)) : VN_getAttrValInDouble(value) != 0.0;
}
