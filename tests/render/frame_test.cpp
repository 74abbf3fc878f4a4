#include "tests/render/rendered_scene.h"

class RenderedFrame : public RenderedScene
{
};

TEST_F(RenderedFrame, ShowsSurfacesWhereTheCameraSeesThem)
{
    addSquare("sheet", paint("red", 1, 0, 0), 1, 0);
    const VN_Picture &frame = render();
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 32, 32));
    EXPECT_EQ(std::vector<int>({0, 0, 0, 0}), at(frame, 2, 2));

    // 2 units wide at a distance of 10, where the picture covers 2 x 10 x tan(pi / 8)
    int width = 0;
    for (int x = 0; x < frame.width; ++x)
        width += at(frame, x, 32)[0] == 255;
    EXPECT_NEAR(64 / (10 * tan(M_PI / 8)), width, 1);
}

TEST_F(RenderedFrame, DISABLED_Looks)
{
    VN_RenControl &control = VN_defaultControl;
    control.xres = 640;
    control.yres = 480;
    control.antalias = 0;
    control.sampling = 2;
    control.rtdepth = 3;
    camera.position = {3, 4, 10};
    camera.interest = {0, 1, 0};
    __VN_Material *floor = addMaterial("floor"), *ball = addMaterial("ball"), *mirror = addMaterial("mirror"),
                  *glass = addMaterial("glass");
    floor->diffuse = {0.7f, 0.7f, 0.6f, 0};
    floor->ambient = {0.2f, 0.2f, 0.2f, 0};
    floor->specular = {};
    ball->diffuse = {0.9f, 0.2f, 0.1f, 0};
    ball->ambient = {0.3f, 0.1f, 0, 0};
    mirror->reflect = 0.8f;
    mirror->diffuse = mirror->ambient = {0.1f, 0.1f, 0.1f, 0};
    glass->transp = 0.9f;
    glass->refraction = 1.3f;
    glass->diffuse = glass->ambient = {0.05f, 0.1f, 0.05f, 0};
    addSurface("floor", floor, {{-20, 0, 20}, {20, 0, 20}, {20, 0, -20}, {-20, 0, -20}}, {{0, 1, 2, 3}});
    addSphere("ball", ball, {0, 1, 0}, 1);
    addSphere("mirror", mirror, {-2.5f, 1.2f, -1}, 1.2f);
    addSphere("glass", glass, {2.2f, 0.8f, 1}, 0.8f);
    light *lamp = addLight(VN_LIGHT_POINT, {5, 8, 6});
    lamp->shadowType = VN_SHADOW_TRACED;
    lamp->umbra = 0.2f;
    render();
}
