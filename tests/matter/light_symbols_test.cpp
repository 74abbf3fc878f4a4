/*
 * Records the graphics calls that draw the symbol of a light and compares them as text. The helper
 * makes a light, records its symbol and disposes of the light, with the graphics state reset
 * before and after, so that the tests stay independent.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "draw/icons.h"
#include "platform/gl/gl_test.h"

namespace
{

using Calls = std::vector<std::string>;

Calls drawing(int kind, VN_Vector position)
{
    light *lamp = VN_lightAllocate(kind);
    lamp->position = position;
    gl::resetAll();
    gl::canvas(20, 20);
    const Calls calls = gl::record([&] { kind == VN_LIGHT_SUN ? VN_drawSun(lamp) : VN_drawInfLight(lamp); });
    VN_lightDispose(lamp);
    gl::resetAll();
    return calls;
}

long count(const Calls &calls, const std::string &name)
{
    // The bracket keeps longer names with the same beginning from being counted.
    return std::count_if(calls.begin(), calls.end(),
                         [&](const std::string &call) { return call.starts_with(name + "("); });
}

} // namespace

TEST(LightSymbols, InfiniteLightPointsFromItsDirection)
{
    const Calls calls = drawing(VN_LIGHT_INFINITE, {-10, 0, 5});
    // After the line to the light, three short ones run from the origin to points near a fifth of
    // the position, (-2, 0, 1), each with a different coordinate 0.2 farther from zero.
    const Calls lines = {"pushmatrix()",     "move(0, 0, 0)",    "draw(-10, 0, 5)",
                         "move(0, 0, 0)",    "draw(-2.2, 0, 1)", "move(0, 0, 0)",
                         "draw(-2, 0.2, 1)", "move(0, 0, 0)",    "draw(-2, 0, 1.2)"};
    ASSERT_GE(calls.size(), lines.size());
    EXPECT_EQ(lines, Calls(calls.begin(), calls.begin() + long(lines.size())));
    EXPECT_EQ(7, count(calls, "draw"));
    EXPECT_EQ(7, count(calls, "circ"));
    // An unmatched push would leave its transformation in force for whatever is drawn next.
    EXPECT_EQ(count(calls, "pushmatrix"), count(calls, "popmatrix"));
}

TEST(LightSymbols, SunHasThirtyRaysAboutItsGlobe)
{
    const Calls calls = drawing(VN_LIGHT_SUN, {1, 2, 3});
    EXPECT_EQ("translate(1, 2, 3)", calls[1]);
    EXPECT_EQ(30, count(calls, "draw"));
    EXPECT_EQ(7, count(calls, "circ"));
    EXPECT_EQ(count(calls, "pushmatrix"), count(calls, "popmatrix"));
}
