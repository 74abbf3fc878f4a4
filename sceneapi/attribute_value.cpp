// Values between the types of the scene API and those of the core

#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <charconv>
#include <cmath>
#include <iterator>
#include <string>

#include "core/anim/attribute_value.h"
#include "core/database/attdict.h"
#include "core/model/model_types.h"
#include "core/system/errors.h"
#include "sceneapi/element.h"

// Each caller passes its own __LINE__, so the report tells the failed checks apart.
static int internalError(int line)
{
    return VN_error(VN_ERR_INTERNAL, "build/elemattr", line);
}

// ---- Any value as a number

namespace
{
// A value in each type that a target may ask for. Integers that are too large keep their low bits.
struct Number {
    // Worked out separately from `real`, so the two can differ: a real of 3e9 gives INT32_MAX here
    // and stays 3e9 there.
    int32_t integer;
    uint8_t byte; // the lowest one of the value; 255 for a real that doesn't fit into uint32_t
    double real;
};
} // namespace

// 300 gives the byte 44, which is 300 - 256, and -1 gives 255. The double holds an int32_t
// exactly.
static Number fromWhole(int32_t value)
{
    return {value, uint8_t(value), double(value)};
}

static Number fromReal(double value)
{
    const double cut = trunc(value);
    // The ranges are tested before the casts below, because casting a real that the target can't
    // hold is undefined. A NaN fails these comparisons and ends as INT32_MAX and 255.
    const bool fits = cut >= INT32_MIN && cut <= INT32_MAX, unsignedFits = cut >= 0 && cut <= UINT32_MAX;
    // -2.7 gives the integer -2 and, being negative, the byte 255; 300.9 gives 300 and 44. 3e9 is
    // clamped to INT32_MAX but still fits into uint32_t, so its byte is the lowest one, 0.
    return {fits      ? int32_t(cut)
            : cut < 0 ? INT32_MIN
                      : INT32_MAX,
            unsignedFits ? uint8_t(uint32_t(cut)) : uint8_t(255), value};
}

// The number that a text begins with, else 0. The decimal sign is a point in any locale
static Number fromText(const char *text)
{
    if (!text)
        return {};

    double real = 0;
    // Unlike strtol, from_chars doesn't skip white space by itself.
    const char *start = text + strspn(text, " \t\n\v\f\r");
    // from_chars takes no plus sign either, so "+5" is read from the 5. In "+-5" the plus stays,
    // parsing fails and the result is 0, as with strtol.
    start += *start == '+' && start[1] != '-';
    // On failure `real` keeps its 0, also for a number too large for a double, such as "1e999".
    // The texts "inf" and "nan" do parse.
    std::from_chars(start, start + strlen(start), real);
    // A second parse, which stops at the first character after the digits: "2.9" gives 2, and
    // "1e3" gives the integer 1 beside the real 1000.
    const auto integer = int32_t(strtol(text, nullptr, 10));

    return {integer, uint8_t(integer), real};
}

// Must pass before typeNames or coreTypeOf is indexed with the type. Both count on consecutive
// values from boolean to coordinate.
static bool isType(int type)
{
    return type >= QLN_TYPE_BOOLEAN && type <= QLN_TYPE_COORD;
}

static Number numberOf(const QLN_AttributeValue &from)
{
    switch (from.type) {
    case QLN_TYPE_BOOLEAN:
    case QLN_TYPE_SHORT:
        return fromWhole(from.value.h);
    case QLN_TYPE_CHAR:
        return fromWhole(from.value.c);
    case QLN_TYPE_INTEGER:
        return fromWhole(from.value.i);
    case QLN_TYPE_FLOAT:
        return fromReal(from.value.f);
    case QLN_TYPE_DOUBLE:
        return fromReal(from.value.d);
    case QLN_TYPE_COORD:
        return fromReal(from.value.coord.value);
    // Callers have checked the type with isType, so what is left is a string. An unchecked type
    // would have its bytes read as a pointer here.
    default:
        return fromText(from.value.s);
    }
}

// ---- Within the scene API

static const char *const typeNames[] = {"",
                                        "QLN_TYPE_BOOLEAN",
                                        "QLN_TYPE_CHAR",
                                        "QLN_TYPE_SHORT",
                                        "QLN_TYPE_INTEGER",
                                        "QLN_TYPE_FLOAT",
                                        "QLN_TYPE_DOUBLE",
                                        "QLN_TYPE_STRING",
                                        "QLN_TYPE_COORD"};

int QLN_attributeValueConvert(int type, QLN_AttributeValue *value)
{
    if (!value)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_attributeValueConvert():attval:");
    // Comes before the switch, so a string asked for as a string succeeds, while other types asked
    // for as a string fail below.
    if (type == value->type)
        return 0;
    if (!isType(type) || !isType(value->type))
        return internalError(__LINE__);

    // Read out completely before the switch, since the result goes into the same union as the
    // source.
    const Number number = numberOf(*value);
    switch (type) {
    case QLN_TYPE_BOOLEAN:
    case QLN_TYPE_SHORT:
        // Keeps the low 16 bits: 70000 gives 4464. A boolean isn't reduced to 0 or 1, so 2 stays
        // 2.
        value->value.h = int16_t(number.integer);
        break;
    case QLN_TYPE_CHAR:
        value->value.c = number.byte;
        break;
    case QLN_TYPE_INTEGER:
        value->value.i = number.integer;
        break;
    case QLN_TYPE_FLOAT:
        value->value.f = float(number.real);
        break;
    case QLN_TYPE_DOUBLE:
        value->value.d = number.real;
        break;
    case QLN_TYPE_COORD:
        value->value.coord.value = float(number.real);
        break;
    default:
        return VN_error(VN_ERR_ERROR, (std::string("QLN_attributeValueConvert(): Can't convert ") +
                                       typeNames[value->type] + " to QLN_TYPE_STRING")
                                          .c_str());
    }
    return 0;
}

// ---- From the core

int qln_attributeValueVN2QLN(const VN_AttributeValue *from, QLN_AttributeValue *to)
{
    // Indexed by the core's type, so the order must follow those numbers. A 0 marks a type without
    // a counterpart here, such as a node.
    static constexpr int types[] = {0,
                                    QLN_TYPE_FLOAT,
                                    QLN_TYPE_BOOLEAN,
                                    QLN_TYPE_INTEGER, // an enumeration
                                    QLN_TYPE_INTEGER,
                                    QLN_TYPE_STRING,
                                    QLN_TYPE_DOUBLE,
                                    QLN_TYPE_CHAR,
                                    QLN_TYPE_SHORT,
                                    QLN_TYPE_COORD,
                                    0,
                                    QLN_TYPE_INTEGER}; // a colour
    // Types outside the table are treated like those marked 0, and `to` is left untouched.
    const int type = from->type >= 0 && from->type < int(std::size(types)) ? types[from->type] : 0;
    if (!type)
        return internalError(__LINE__);

    to->type = type;
    // The assertion compares sizes only; that the members lie in the same places has to be kept by
    // hand.
    static_assert(sizeof to->value == sizeof from->value, "their members lie in the same places");
    // For a string this copies the pointer, so both values share one text.
    memcpy(&to->value, &from->value, sizeof to->value);
    // Has to follow the copy, which it partly overwrites: an enumeration is a pair of its
    // enumeration type and the choice, and clients get just the choice.
    if (from->type == VN_TYP_ENUMERATED)
        to->value.i = from->value.pair[1];

    return 0;
}

// ---- To the core

static const char *const coreTypeNames[] = {"",
                                            "VN_TYP_FLOAT",
                                            "VN_TYP_BOOLEAN",
                                            "VN_TYP_ENUMERATED",
                                            "VN_TYP_INTEGER",
                                            "VN_TYP_STRING",
                                            "VN_TYP_DOUBLE",
                                            "VN_TYP_CHAR",
                                            "VN_TYP_SHORT",
                                            "VN_TYP_COORD",
                                            "VN_TYP_NODE",
                                            "VN_TYP_COLOR"};

// Does no range check, so isType must have passed. It never yields an enumeration or a colour;
// those targets come from the attribute dictionary.
static int coreTypeOf(int type)
{
    static const int types[] = {0,
                                VN_TYP_BOOLEAN,
                                VN_TYP_CHAR,
                                VN_TYP_SHORT,
                                VN_TYP_INTEGER,
                                VN_TYP_FLOAT,
                                VN_TYP_DOUBLE,
                                VN_TYP_STRING,
                                VN_TYP_COORD};
    return types[type];
}

// Conversions that the caller is told about, since they are hardly meant: from a text, and from a real number to a
// choice or a switch
static bool isDoubtful(int from, int to)
{
    const bool choice = to == VN_TYP_ENUMERATED || to == VN_TYP_COLOR;
    switch (from) {
    case QLN_TYPE_BOOLEAN:
        // A switch turned into a real number is reported too, while boolean to short, char or
        // integer passes silently.
        return choice || to == VN_TYP_FLOAT || to == VN_TYP_DOUBLE || to == VN_TYP_COORD;
    case QLN_TYPE_FLOAT:
    case QLN_TYPE_DOUBLE:
    case QLN_TYPE_COORD:
        return choice || to == VN_TYP_BOOLEAN;
    case QLN_TYPE_STRING:
        return to != VN_TYP_STRING;
    // Char, short and integer are never doubtful, not even as an enumeration or a colour.
    default:
        return false;
    }
}

static int convertToCore(const QLN_AttributeValue &from, VN_AttributeValue *to)
{
    const Number number = numberOf(from);
    // Tested as a float even for wider targets, so a double of 1e39 is refused for VN_TYP_DOUBLE
    // as well. String targets are exempt, or a text such as "inf" couldn't be passed on.
    if (to->type != VN_TYP_STRING && !std::isfinite(float(number.real)))
        return VN_error(VN_ERR_BAD_ARGUMENT, "attval: infinite");

    switch (to->type) {
    case VN_TYP_FLOAT:
        to->value.f = float(number.real);
        return 0;
    case VN_TYP_BOOLEAN:
    case VN_TYP_SHORT:
        to->value.h = int16_t(number.integer);
        return 0;
    case VN_TYP_ENUMERATED:
        // The other half of the pair, the enumeration type, was filled in by the caller.
        to->value.pair[1] = number.integer;
        return 0;
    case VN_TYP_INTEGER:
    case VN_TYP_COLOR:
        to->value.i = number.integer;
        return 0;
    case VN_TYP_STRING:
        if (from.type != QLN_TYPE_STRING)
            return VN_error(VN_ERR_ERROR, (std::string("qln_attributeValueQLN2VN(): Can't convert ") +
                                           typeNames[from.type] + " to VN_TYP_STRING")
                                              .c_str());
        // Shares the text with the source, which must live as long as `to` is used.
        to->value.s = from.value.s;
        return 0;
    case VN_TYP_DOUBLE:
        to->value.d = number.real;
        return 0;
    case VN_TYP_CHAR:
        to->value.c = number.byte;
        return 0;
    case VN_TYP_COORD:
        // Other sources have no coordinate system, so the global one that the caller has set
        // remains.
        if (from.type == QLN_TYPE_COORD)
            to->value.coord.system = from.value.coord.system;
        to->value.coord.value = float(number.real);
        return 0;
    default:
        return internalError(__LINE__);
    }
}

int qln_attributeValueQLN2VN(const QLN_AttributeValue *from, const VN_AttGrpIndex *index,
                             VN_AttributeValue *to)
{
    if (!isType(from->type))
        return internalError(__LINE__);

    const VN_Attribute *attribute = index ? VN_attdictAttributeGetByIndex(&VN_ATD, index) : nullptr;
    if (index && !attribute)
        return internalError(__LINE__);

    // Set before convertToCore, which picks the conversion by it. Without an index, the value
    // keeps the core's counterpart of its own type.
    to->type = attribute ? attribute->type : coreTypeOf(from->type);
    // `attribute` can't be null here, as coreTypeOf never gives an enumeration.
    if (to->type == VN_TYP_ENUMERATED)
        to->value.pair[0] = attribute->enumType;
    if (to->type == VN_TYP_COORD)
        to->value.coord.system = QLN_COORDSYS_GLOBAL;

    if (const int status = convertToCore(*from, to))
        return status;
    if (!isDoubtful(from->type, to->type))
        return 0;

    // The value is already stored at this point, so callers can use `to` after VN_ERR_WARNING,
    // unlike after the errors above.
    return VN_error(VN_ERR_WARNING, (std::string("qln_attributeValueQLN2VN(): Converted ") +
                                     typeNames[from->type] + " to " + coreTypeNames[to->type])
                                        .c_str());
}
