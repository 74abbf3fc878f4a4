#pragma once

#include <fstream>

#include "core/anim/fcurve_types.h"
#include "core/database/shown_moment.h"
#include "tests/render/rendered_scene.h"

// A scene to render with each way of sampling
class SampledScene : public RenderedScene
{
  protected:
    // Adds a floor, a ball and a mirror, lit by a lamp that casts shadows.
    void fillScene()
    {
        __VN_Material *floor = addMaterial("floor"), *ball = addMaterial("ball"),
                      *mirror = addMaterial("mirror");
        ball->diffuse = {0.9f, 0.2f, 0.1f, 0};
        mirror->reflect = 0.8f;
        addSurface("floor", floor, {{-20, -1, 20}, {20, -1, 20}, {20, -1, -20}, {-20, -1, -20}},
                   {{0, 1, 2, 3}});
        addSphere("ball", ball, {-1, 0, 0}, 1, 24);
        addSphere("mirror", mirror, {1.2f, 0, -1}, 1, 24);
        addLight(VN_LIGHT_POINT, {5, 8, 6})->shadowType = VN_SHADOW_TRACED;
    }

    // Adds a moving square above the others.
    void addMovingSquare()
    {
        __VN_Model *moving = addSquare("moving", paint("red", 1, 0, 0), 0.3f, 0);
        animate(moving, VN_FCV_MODEL_TRANSLATION_Y, {{0, 3.5f}});
        animate(moving, VN_FCV_MODEL_TRANSLATION_X,
                {{0, -3}, {1 / VN_frameRate, -3}, {2 / VN_frameRate, -2}});
    }

    // Ways of sampling for which a picture rendered in parts must equal the whole
    struct SamplingMode {
        const char *what;
        int sampling, adaptive, focus;
    };
    static constexpr SamplingMode modes[] = {{"one", 1, 0, 0},
                                             {"filtered", 3, 0, 0},
                                             {"adaptive", 1, 1, 0},
                                             {"filtered blur", 2, 0, 2},
                                             {"adaptive blur", 1, 1, 2}};

    void focusOn(float near, float far, float blurred, float largest)
    {
        camera.dofType = VN_DOF_EXPLICIT;
        camera.nearFocus = near, camera.farFocus = far, camera.outOfFocus = blurred;
        camera.maxCoc = largest;
    }

    void sampleBy(const SamplingMode &mode)
    {
        VN_defaultControl.sampling = int16_t(mode.sampling);
        VN_defaultControl.antalias = int16_t(mode.adaptive);
        focusOn(8, 10, 14, 6);
        camera.dofType = mode.focus;
    }

    std::string bytes(const std::string &name) const
    {
        std::ifstream stream(path(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }
};
