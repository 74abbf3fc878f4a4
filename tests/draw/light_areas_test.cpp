/*
 * Draws the area of a spot light in three shapes and checks that something is drawn while the
 * current colour and the matrix stack stay as they were.
 */
#include <algorithm>

#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "draw/icons.h"
#include "tests/gl/screen.h"

using LightAreas = Screen;

TEST_F(LightAreas, LeaveTheViewAsItWas)
{
    light *spot = VN_lightAllocate(VN_LIGHT_SPOT);
    spot->area = 1;
    for (const int type : {VN_AREA_RECTANGLE, VN_AREA_SPHERE, VN_AREA_DISK}) {
        spot->areaType = type;
        // Flips from shape to shape, so that selected and unselected areas both get drawn.
        spot->areaSelected ^= 1;
        const int colour = gl::getcolor();
        const std::vector<std::string> calls = gl::record([&] { vn_drawLightArea(spot); });
        EXPECT_EQ(colour, gl::getcolor());
        const auto count = [&](const char *name) {
            return std::count_if(calls.begin(), calls.end(),
                                 [=](const std::string &call) { return call.starts_with(name); });
        };
        EXPECT_EQ(1, count("pushmatrix"));
        EXPECT_EQ(1, count("popmatrix"));
        // Shapes may consist of circles or of single vertices.
        EXPECT_LT(0, count("circ") + count("v3f"));
    }
    VN_lightDispose(spot);
}
