/*
 * Checks how a typed attribute value is converted to a double, a float, an integer and a boolean.
 */
#include "core/anim/attribute_value.h"

#include <gtest/gtest.h>

TEST(AttributeValue, IsReadAsAnyNumber)
{
    VN_AttributeValue values[6] = {};
    values[0].type = VN_TYP_FLOAT, values[0].value.f = -2.9f;
    values[1].type = VN_TYP_COORD, values[1].value.coord = {1, 7.5f};
    values[2].type = VN_TYP_INTEGER, values[2].value.i = 5;
    values[3].type = VN_TYP_BOOLEAN, values[3].value.h = -3;
    values[4].type = VN_TYP_SHORT, values[4].value.h = -3;
    values[5].type = VN_TYP_FLOAT, values[5].value.f = 1e30f;

    // Fractions are cut towards zero, and 1e30 is held at the largest integer. Floats give the
    // boolean 1, integers keep their number, and a short reads as 0.
    const struct {
        double number;
        int integer, boolean;
    } expected[] = {{-2.9f, -2, 1}, {7.5, 7, 1}, {5, 5, 5}, {-3, -3, -3}, {0, 0, 0}, {1e30f, 2147483647, 1}};
    for (int i = 0; i < 6; ++i) {
        EXPECT_EQ(expected[i].number, VN_getAttrValInDouble(&values[i])) << i;
        EXPECT_EQ(float(expected[i].number), VN_getAttrValInFloat(&values[i])) << i;
        EXPECT_EQ(expected[i].integer, VN_getAttrValInInt(&values[i])) << i;
        EXPECT_EQ(expected[i].boolean, VN_getAttrValInBoolean(&values[i])) << i;
    }
}
