/*
 * Checks how patches are drawn in two ways. The first test records the graphics calls and counts
 * them, so it depends on how lines are split but not on pixels. The others draw into a view
 * through the fixture and probe single pixels, clearing the canvas before each case.
 */
#include <algorithm>

#include "core/database/settings.h"
#include "draw/geometry.h"
#include "platform/gl/gl_test.h"
#include "tests/draw/view_of_curves.h"
#include "tests/geometry/sample_patch.h"

TEST(PatchDisplay, DrawsTheLinesOrOnlyWhatHasChanged)
{
    PatchPtr patch = makePatch({VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BEZIER, 4, 4, false, false});
    // Matches by prefix, since recorded calls carry their arguments, as in "loadname(4)".
    const auto count = [](const std::vector<std::string> &calls, const std::string &name) {
        return std::count_if(calls.begin(), calls.end(),
                             [&](const std::string &call) { return call.starts_with(name); });
    };
    const auto all = gl::record([&] { VN_patchDraw(patch.get()); });
    EXPECT_EQ(count(all, "bgnline"), 5); // three along U, two along V
    EXPECT_EQ(count(all, "v3f"), 3 * 5 + 2 * 4);

    std::fill_n(patch->uLineFlags, 15, 0);
    std::fill_n(patch->vLineFlags, 8, 0);
    // Each U line has five flags, so 4 ends the first line and 5 starts the second: neighbours
    // here, but never joined. The runs give 2 + 1 + 2 vertices.
    for (const int marked : {1, 2, 4, 5, 6}) // this marks two runs on the first line and one on the second
        patch->uLineFlags[marked] = 1;
    const auto changed = gl::record([&] { VN_patchDrawModif(patch.get()); });
    EXPECT_EQ(count(changed, "bgnline"), 3);
    EXPECT_EQ(count(changed, "v3f"), 5);

    const auto named = gl::record([&] { VN_patchHit(patch.get()); });
    EXPECT_EQ(std::count(named.begin(), named.end(), "loadname(4)"), 1);
}

struct PatchView : ViewOfCurves {
};

TEST_F(PatchView, ShowsControlPointsAndNormals)
{
    // A surface from 96 to 104 in x, seen from its edge at 10 pixels a unit. Its normals point up or down.
    camera.fov = 20;
    const PatchPtr patch =
        makePatch({VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_LINEAR, 3, 2, false, false}, [](int u, int v) {
            return VN_Vector{96 + 4.0f * u, 100, 4.0f * v};
        });
    for (const int rightHand : {1, 0}) {
        // clear() fills with the current colour, so black must be set before it and white after
        // it.
        gl::cpack(BLACK);
        gl::clear();
        gl::cpack(WHITE);
        VN_rightHand = rightHand;
        show([&] { VN_patchDrawNormal(patch.get()); });
        // The spans meet at pixel 100, so 80 and 120 are their middles, x = 98 and 102.
        for (const int x : {80, 120}) {
            EXPECT_EQ(isDrawnAt(x, 107), bool(rightHand));
            EXPECT_EQ(isDrawnAt(x, 93), !rightHand);
        }
    }
    // The loop ends with 0, and this global outlives the test.
    VN_rightHand = 1;

    for (const bool closed : {false, true}) {
        gl::cpack(BLACK);
        gl::clear();
        gl::cpack(WHITE);
        const PatchPtr net =
            makePatch({VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_LINEAR, 4, 2, closed, false}, [](int u, int v) {
                const float reach = v ? 8.0f : 4.0f;
                return VN_Vector{100 + reach * (u == 0 || u == 3 ? -1.0f : 1.0f),
                                 100 + reach * (u < 2 ? -1.0f : 1.0f), 0};
            });
        show([&] { VN_patchDrawControlMesh(net.get()); });
        EXPECT_TRUE(isDrawnAt(100, 20) && isDrawnAt(140, 100) && isDrawnAt(40, 40));
        // The outer row's left side, at x = 92, joins the last point to the first.
        EXPECT_EQ(isDrawnAt(20, 100), closed);
    }
}
