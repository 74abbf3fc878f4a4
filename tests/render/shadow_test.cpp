/*
 * Traces one shadow ray through sheets of different opacity, colour and selection and compares the
 * light that gets through with a table. Each row is a Shadow, whose sheets become large triangles
 * in a Frame with a point light 10 units along the ray. The frame must be prepared and its
 * triangles binned in cells before the trace. Each row runs twice, with the boxes of the database
 * and without them, and must give the same light.
 */
#include <gtest/gtest.h>

#include "core/matter/light.h"
#include "core/render/ray.h"
#include "core/render/ray/space_tree.h"
#include "core/render/render_flags.h"
#include "core/render/shading/surface.h"
#include "tests/render/frame.h"

// Sheets across a ray from the origin towards +x. The light is at a distance of 10.
struct Sheet {
    float x;
    float opacity; // 1: opaque
    VN_RGBA diffuse;
    bool selected = true; // lit by a selective light
    uint32_t flags = 0;
};

struct Shadow {
    const char *what;
    std::vector<Sheet> sheets;
    bool selective;
    VN_RGBA passed; // with a light that leaves a quarter in the shadow
};

constexpr VN_RGBA red = {1, 0, 0, 0}, grey = {0.5f, 0.5f, 0.5f, 0};
constexpr float inShadow = 0.25f;

class Shadows : public testing::TestWithParam<Shadow>
{
};

TEST_P(Shadows, LetThroughWhatTheirSurfacesDo)
{
    const Shadow &shadow = GetParam();
    for (const bool withBoxes : {true, false}) {
        Frame frame;
        light &source = frame.pointLight({10, 0, 0});
        source.umbra = inShadow;
        source.selective = shadow.selective;
        // Entry 0 is off and entry 1 is on. The sheets below get elemIndex 1 if they are selected
        // and 0 if not.
        int32_t selected[] = {0, 1};
        source.selectiveList = selected;
        source.selectiveCount = 2;

        for (const Sheet &sheet : shadow.sheets) {
            __VN_Material &material = frame.material(VN_SHADING_LAMBERT, sheet.diffuse);
            material.work.opacity = sheet.opacity;
            // The ray runs along y = z = 0, which is inside this triangle: its long side lies on y
            // + z = 4.
            tn &triangle = frame.triangle({sheet.x, -5, -5}, {sheet.x, -5, 9}, {sheet.x, 9, -5}, material);
            triangle.renderFlags = sheet.flags;
            if (sheet.opacity < 1)
                triangle.renderFlags |= VN_RENDER_TRANSPARENT;
            triangle.elemIndex = sheet.selected;
        }
        // Triangles beside the ray, so that the space between 6 and 8 is divided into cells
        for (int i = 0; i < 30; ++i) {
            const float x = i % 2 ? 4 : 12;
            frame.triangle({x, -4, -4}, {x, -3.9f, -4}, {x, -4, -3.9f}, frame.material(VN_SHADING_CONSTANT));
        }
        frame.prepare();
        vn_binInCells();
        if (!withBoxes)
            VN_database.boxes = nullptr;

        VN_Ray ray = {};
        ray.direction = {1, 0, 0};
        ray.cell = vn_search(ray.origin, VN_database.bspRoot);
        const VN_RGBA passed = vn_sTrace(&ray, nullptr, 10, &source);
        // The list is a local array declared after the frame, so it is gone before the frame is
        // destroyed. The light must not point to it any longer.
        source.selectiveList = nullptr;
        EXPECT_NEAR(shadow.passed.red, passed.red, 1e-5) << withBoxes;
        EXPECT_NEAR(shadow.passed.green, passed.green, 1e-5) << withBoxes;
        EXPECT_NEAR(shadow.passed.blue, passed.blue, 1e-5) << withBoxes;
    }
}

INSTANTIATE_TEST_SUITE_P(
    Table, Shadows,
    testing::Values(
        Shadow{"Nothing", {}, false, {1, 1, 1, 0}},
        Shadow{"Solid", {{3, 1, grey}}, false, {inShadow, inShadow, inShadow, 0}},
        Shadow{"HalfRed", {{3, 0.5f, red}}, false, {1, inShadow, inShadow, 0}},
        Shadow{"Clear", {{3, 0, red}}, false, {1, 1, 1, 0}},
        Shadow{"SolidBehindClear", {{3, 0, red}, {5, 1, grey}}, false, {inShadow, inShadow, inShadow, 0}},
        Shadow{"TwoHalfGreys", {{3, 0.5f, grey}, {5, 0.5f, grey}}, false, {0.4375f, 0.4375f, 0.4375f, 0}},
        Shadow{"AtTheLight", {{10, 1, grey}}, false, {1, 1, 1, 0}},
        Shadow{"BehindTheOrigin", {{-1, 1, grey}}, false, {1, 1, 1, 0}},
        Shadow{"ShadowOnly",
               {{3, 1, grey, true, VN_RENDER_HIDDEN_FROM_RAYS}},
               false,
               {inShadow, inShadow, inShadow, 0}},
        Shadow{"Selected", {{3, 1, grey}}, true, {inShadow, inShadow, inShadow, 0}},
        Shadow{"Unselected", {{3, 1, grey, false}}, true, {1, 1, 1, 0}},
        Shadow{"HiddenByUnselected", {{6, 1, grey, false}, {6.5f, 1, grey}}, true, {1, 1, 1, 0}},
        Shadow{
            "BeyondItsCell", {{1, 1, grey, false}, {8, 1, grey}}, true, {inShadow, inShadow, inShadow, 0}}),
    [](const auto &info) { return info.param.what; });
