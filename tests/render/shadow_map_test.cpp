#include "tests/render/rendered_scene.h"

class ShadowMaps : public RenderedScene
{
};

// A spot beside the camera, and a small sheet before a wall: its shadow falls to the left, where the camera sees it.
TEST_F(ShadowMaps, DarkenWhatLiesBehindTheFirstSurface)
{
    __VN_Material *white = addMaterial("white");
    white->shadingModel = VN_SHADING_LAMBERT;
    white->diffuse = {1, 1, 1, 0};
    white->ambient = {};
    addSquare("wall", white, 20, -4);
    addSquare("sheet", white, 0.5f, 0);
    light *spot = addLight(VN_LIGHT_SPOT, {8, 0, 8});
    spot->cone = 1;
    spot->umbra = 0;

    // The middle of the shadow lies at (-4, 0, -4): 14 before the camera
    const int column = int(32 - 4 / (14 * tanf(float(M_PI / 8))) * 32);
    for (const int type : {VN_SHADOW_NONE, VN_SHADOW_MAP, VN_SHADOW_FILTERED_MAP}) {
        spot->shadowType = int16_t(type);
        const VN_Picture &frame = render();
        EXPECT_GT(at(frame, column, 12)[0], 100) << type; // beside it
        EXPECT_EQ(type == VN_SHADOW_NONE, at(frame, column, 32)[0] > 20) << type;
    }

    // Four gigabytes of it would show nothing more.
    spot->mapResolution = 32640;
    spot->filterSize = 650; // as wide as that of the small map
    spot->filterStep = 1;
    const VN_Picture &frame = render();
    EXPECT_GT(at(frame, column, 12)[0], 100);
    EXPECT_GT(20, at(frame, column, 32)[0]);
    EXPECT_GE(1 << 22, VN_stats.shadowWords);
    EXPECT_EQ(32640, spot->mapResolution) << "the scene keeps its own number";
}
