/*
 * Checks how values change their type, both in place and on the way between the scene interface
 * and the core. valueOf() stores a number in the union member that belongs to a type and
 * numberIn() reads it back, so that cases can be written as plain numbers. The conversion in place
 * rewrites the union but not the type field, so its caller has to remember the new type. The
 * conversion to the core takes its type from an attribute if there is one, and the tests convert
 * the result back to see that the number survived. Refused and doubtful conversions are recognised
 * by their status and message.
 */
#include "core/anim/attribute_value.h"
#include "core/database/attdict.h"
#include "core/system/errors.h"
#include "sceneapi/element.h"
#include "tests/sceneapi/scenes.h"

namespace
{

using Values = Scenes;

// Booleans and shorts share the 16-bit member of the default case. The number must fit the type,
// because casting a double that is out of range is undefined in C++; this is why the huge cases
// start as QLN_TYPE_DOUBLE. Texts have no case here, so their tests fill in the pointer
// themselves.
QLN_AttributeValue valueOf(int type, double number)
{
    QLN_AttributeValue value = {type, {}};
    switch (type) {
    case QLN_TYPE_CHAR:
        value.value.c = uint8_t(number);
        break;
    case QLN_TYPE_INTEGER:
        value.value.i = int32_t(number);
        break;
    case QLN_TYPE_FLOAT:
        value.value.f = float(number);
        break;
    case QLN_TYPE_DOUBLE:
        value.value.d = number;
        break;
    case QLN_TYPE_COORD:
        value.value.coord = {1, float(number)};
        break;
    default:
        value.value.h = int16_t(number);
    }
    return value;
}

// The type is passed separately because value.type still names the old type after a conversion in
// place.
double numberIn(int type, const QLN_AttributeValue &value)
{
    switch (type) {
    case QLN_TYPE_CHAR:
        return value.value.c;
    case QLN_TYPE_INTEGER:
        return value.value.i;
    case QLN_TYPE_FLOAT:
        return value.value.f;
    case QLN_TYPE_DOUBLE:
        return value.value.d;
    case QLN_TYPE_COORD:
        return value.value.coord.value;
    default:
        return value.value.h;
    }
}

// Integers that are too large keep their low bits; real numbers are rounded towards 0.
TEST_F(Values, ChangeTheirType)
{
    // 70000 as a short is 70000 - 65536 = 4464. 300.9 is first cut to 300, and 300 - 256 = 44
    // remains in a char. 1e20 stops at the largest integer, 2147483647, whose low 8 bits are 255.
    const struct {
        int from;
        double given;
        int to;
        double result;
    } cases[] = {
        {QLN_TYPE_INTEGER, 70000, QLN_TYPE_SHORT, 4464},
        {QLN_TYPE_INTEGER, -1, QLN_TYPE_CHAR, 255},
        {QLN_TYPE_INTEGER, 7, QLN_TYPE_FLOAT, 7},
        {QLN_TYPE_INTEGER, 2147483647, QLN_TYPE_DOUBLE, 2147483647},
        {QLN_TYPE_CHAR, 200, QLN_TYPE_SHORT, 200},
        {QLN_TYPE_SHORT, -3, QLN_TYPE_INTEGER, -3},
        {QLN_TYPE_FLOAT, -3.5, QLN_TYPE_CHAR, 255},
        {QLN_TYPE_FLOAT, -3.5, QLN_TYPE_SHORT, -3},
        {QLN_TYPE_FLOAT, -3.5, QLN_TYPE_INTEGER, -3},
        {QLN_TYPE_DOUBLE, 300.9, QLN_TYPE_CHAR, 44},
        {QLN_TYPE_DOUBLE, 1e20, QLN_TYPE_CHAR, 255},
        {QLN_TYPE_DOUBLE, 1e20, QLN_TYPE_INTEGER, 2147483647},
        {QLN_TYPE_DOUBLE, -1e20, QLN_TYPE_INTEGER, -2147483648.0},
        {QLN_TYPE_COORD, 2.5, QLN_TYPE_BOOLEAN, 2},
        {QLN_TYPE_COORD, 2.5, QLN_TYPE_FLOAT, 2.5},
        {QLN_TYPE_BOOLEAN, 1, QLN_TYPE_COORD, 1},
    };
    for (const auto &c : cases) {
        QLN_AttributeValue value = valueOf(c.from, c.given);
        EXPECT_EQ(0, QLN_attributeValueConvert(c.to, &value));
        EXPECT_EQ(c.result, numberIn(c.to, value)) << c.given << ": " << c.from << " to " << c.to;
        // The type field must still hold the source type, although the union now holds the
        // converted number.
        EXPECT_EQ(c.from, value.type);
    }
}

TEST_F(Values, AreReadFromTexts)
{
    // Reading skips leading spaces and stops at the first character that doesn't fit. "  -2.5e1 m"
    // is thus -2 as an integer, which ends at the point, but -25 as a real number, which includes
    // the exponent. Texts without a number, and null, give 0 without an error.
    const struct {
        const char *text;
        int integer;
        double real;
    } texts[] = {{"12", 12, 12}, {"  -2.5e1 m", -2, -25}, {"+4", 4, 4}, {"x", 0, 0},
                 {"", 0, 0},     {nullptr, 0, 0}};
    for (const auto &c : texts) {
        // Two values are needed, because the converted number overwrites the text pointer in the
        // union.
        QLN_AttributeValue integer = {QLN_TYPE_STRING, {}}, real = integer;
        integer.value.s = real.value.s = c.text;
        EXPECT_EQ(0, QLN_attributeValueConvert(QLN_TYPE_INTEGER, &integer));
        EXPECT_EQ(c.integer, integer.value.i) << c.text;
        EXPECT_EQ(0, QLN_attributeValueConvert(QLN_TYPE_DOUBLE, &real));
        EXPECT_EQ(c.real, real.value.d) << c.text;
    }
}

TEST_F(Values, BecomeNoTexts)
{
    QLN_AttributeValue value = valueOf(QLN_TYPE_INTEGER, 5);
    EXPECT_EQ(VN_ERR_ERROR, QLN_attributeValueConvert(QLN_TYPE_STRING, &value));
    EXPECT_EQ("4 QLN_attributeValueConvert(): Can't convert QLN_TYPE_INTEGER to QLN_TYPE_STRING|", said());
    // A refused conversion must leave the number as it was.
    EXPECT_EQ(5, value.value.i);

    EXPECT_EQ(VN_ERR_INTERNAL, QLN_attributeValueConvert(9, &value));
}

// Without an attribute, the core's type depends on the value's type. Converted back, the value must be the same.
TEST_F(Values, GoToTheCoreAndBack)
{
    // Indexed by the QLN_TYPE number, so the entries must stay in the order of those constants.
    // The leading 0 fills the place before QLN_TYPE_BOOLEAN.
    const int coreTypes[] = {0,
                             VN_TYP_BOOLEAN,
                             VN_TYP_CHAR,
                             VN_TYP_SHORT,
                             VN_TYP_INTEGER,
                             VN_TYP_FLOAT,
                             VN_TYP_DOUBLE,
                             VN_TYP_STRING,
                             VN_TYP_COORD};
    for (int type = QLN_TYPE_BOOLEAN; type <= QLN_TYPE_COORD; ++type) {
        // valueOf() and numberIn() would treat a text as a 16-bit number.
        if (type == QLN_TYPE_STRING)
            continue;
        const QLN_AttributeValue value = valueOf(type, 5);
        VN_AttributeValue core = {};
        EXPECT_EQ(0, qln_attributeValueQLN2VN(&value, nullptr, &core));
        EXPECT_EQ(coreTypes[type], core.type);

        QLN_AttributeValue back = {};
        EXPECT_EQ(0, qln_attributeValueVN2QLN(&core, &back));
        EXPECT_EQ(type, back.type);
        EXPECT_EQ(5, numberIn(type, back));
    }

    // An enumerated value is a pair, of which only the second number comes back: 3 and 8 become
    // the integer 8.
    VN_AttributeValue choice = {VN_TYP_ENUMERATED, {}};
    choice.value.pair[0] = 3;
    choice.value.pair[1] = 8;
    QLN_AttributeValue value;
    EXPECT_EQ(0, qln_attributeValueVN2QLN(&choice, &value));
    EXPECT_EQ(QLN_TYPE_INTEGER, value.type);
    EXPECT_EQ(8, value.value.i);
    // A node has no counterpart among the scene interface's types, so it is refused.
    choice.type = VN_TYP_NODE;
    EXPECT_EQ(VN_ERR_INTERNAL, qln_attributeValueVN2QLN(&choice, &value));
}

// The attribute decides the core's type. Conversions that are probably a mistake are done, but reported.
TEST_F(Values, TakeTheTypeOfTheirAttribute)
{
    const struct {
        const char *attribute;
        int type;
        int status;
    } cases[] = {
        {"RenderTextures2D", QLN_TYPE_BOOLEAN, 0},
        {"RenderTextures2D", QLN_TYPE_FLOAT, VN_ERR_WARNING},
        {"RenderOutput", QLN_TYPE_INTEGER, 0},
        {"RenderOutput", QLN_TYPE_BOOLEAN, VN_ERR_WARNING},
        {"RenderXRes", QLN_TYPE_FLOAT, 0},
        {"PixelRatio", QLN_TYPE_INTEGER, 0},
        {"PixelRatio", QLN_TYPE_BOOLEAN, VN_ERR_WARNING},
    };
    for (const auto &c : cases) {
        const VN_Attribute *attribute = VN_attdictAttributeGetByName(&VN_ATD, c.attribute);
        ASSERT_TRUE(attribute) << c.attribute;
        // The number is 2 even for booleans, and it must come back as 2 and not as 1. The warning
        // cases must deliver it as well.
        const QLN_AttributeValue value = valueOf(c.type, 2);
        VN_AttributeValue core = {};
        EXPECT_EQ(c.status, qln_attributeValueQLN2VN(&value, &attribute->index, &core)) << c.attribute;
        EXPECT_EQ(attribute->type, core.type);

        QLN_AttributeValue back;
        ASSERT_EQ(0, qln_attributeValueVN2QLN(&core, &back));
        EXPECT_EQ(2, numberIn(back.type, back)) << c.attribute;
    }
    // Only the start is compared, since the later cases add warnings of their own. The first one
    // comes from the second case.
    EXPECT_TRUE(
        said().starts_with("3 qln_attributeValueQLN2VN(): Converted QLN_TYPE_FLOAT to VN_TYP_BOOLEAN|"))
        << said();
}

} // namespace
