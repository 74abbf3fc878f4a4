#include "tests/render/rendered_scene.h"

class ShadowMaps : public RenderedScene
{
};

// A spot beside the camera lights a small sheet in front of a wall. The shadow falls to the left, in view of the
// camera.
TEST_F(ShadowMaps, DarkenWhatLiesBehindTheFirstSurface)
{
    __VN_Material *white = addMaterial("white");
    white->shadingModel = VN_SHADING_LAMBERT;
    white->diffuse = {1, 1, 1, 0};
    white->ambient = {};
    addSquare("wall", white, 20, -4);
    addSurface("sheet", white, {{-0.5f, 2.5f, 0}, {0.5f, 2.5f, 0}, {0.5f, 3.5f, 0}, {-0.5f, 3.5f, 0}},
               {{0, 1, 2, 3}});
    light *spot = addLight(VN_LIGHT_SPOT, {8, 0, 8});
    spot->interest = {0, 3, 0};
    spot->cone = 0.3f; // its map doesn't reach the origin
    spot->spread = 0.05f;
    spot->umbra = 0;

    // The middle of the shadow is at (-4, 4.5, -4), 14 in front of the camera.
    const float pixelsPerUnit = 32 / (14 * tanf(float(M_PI / 8)));
    const int column = int(32 - 4 * pixelsPerUnit), row = int(32 - 4.5f * pixelsPerUnit),
              below = int(32 - 3.2f * pixelsPerUnit);
    for (const int type : {VN_SHADOW_NONE, VN_SHADOW_MAP, VN_SHADOW_FILTERED_MAP}) {
        spot->shadowType = int16_t(type);
        const VN_Picture &frame = render();
        EXPECT_GT(at(frame, column, below)[0], 100) << type;
        EXPECT_EQ(type == VN_SHADOW_NONE, at(frame, column, row)[0] > 20) << type;
    }

    // A map of this resolution would take 4 GB without showing more, so a smaller one is used.
    spot->mapResolution = 32640;
    spot->filterSize = 650; // as wide as in the small map
    spot->filterStep = 1;
    const VN_Picture &frame = render();
    EXPECT_GT(at(frame, column, below)[0], 100);
    EXPECT_GT(20, at(frame, column, row)[0]);
    EXPECT_GE(1 << 22, VN_stats.shadowWords);
    EXPECT_EQ(32640, spot->mapResolution) << "the scene keeps its own number";
}

// The lamp is only a few hundredths of a unit away from what it lights.
TEST_F(ShadowMaps, DarkenSmallScenesToo)
{
    __VN_Material *white = addMaterial("white");
    white->shadingModel = VN_SHADING_LAMBERT;
    white->diffuse = {1, 1, 1, 0};
    white->ambient = {};
    addSquare("wall", white, 0.1f, -0.02f);
    addSquare("sheet", white, 0.0025f, 0);
    camera.position = {0, 0, 0.05f};
    camera.nearPlane = 0.001f;
    light *spot = addLight(VN_LIGHT_SPOT, {0.04f, 0, 0.04f});
    spot->cone = 1;
    spot->umbra = 0;
    spot->shadowType = VN_SHADOW_MAP;

    const int column = int(32 - 0.02 / (0.07 * tanf(float(M_PI / 8))) * 32);
    const VN_Picture &frame = render();
    EXPECT_GT(at(frame, column, 12)[0], 100) << "beside the shadow";
    EXPECT_GT(20, at(frame, column, 32)[0]);
}
