// Functions for one kind of record must refuse handles of another kind, even if the client has switched off all
// verification.

#include <functional>

#include "core/anim/fcurve_types.h"
#include "core/database/chapters.h"
#include "core/matter/light_types.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/graphic.h"
#include "sceneapi/light.h"
#include "sceneapi/material.h"
#include "sceneapi/texture.h"
#include "tests/sceneapi/models.h"

TEST_F(Models, AreTakenForNothingElse)
{
    qln_verifyFlagClear(-1);
    const QLN_Scene &scene = other;
    VN_GraphicProps *props = nullptr;
    ASSERT_EQ(0, QLN_gpropsAlloc(&props));
    QLN_Elem light, material, texture, gone = cube();
    const QLN_Elem model = cube();
    ASSERT_EQ(0, QLN_lightCreate(&scene, VN_LIGHT_POINT, &light));
    ASSERT_EQ(0, QLN_materialCreate(&scene, &material));
    ASSERT_EQ(0, QLN_texture2DCreate(&scene, &texture));
    const QLN_Elem camera = {scene.dictIndex, scene.chapIds.id[VN_CHAP_CAMERAS], 0, -1, 0};
    const QLN_Elem stale = gone;
    ASSERT_EQ(0, QLN_elementDestroy(&scene, &gone)) << said();
    QLN_Elem nowhere = model, ofOtherScene = model;
    nowhere.ed = 1000;
    ofOtherScene.ed = own.dictIndex;

    const struct {
        const char *name;
        const QLN_Elem *accepted; // a handle of the right kind
        std::function<int(const QLN_Elem *)> call;
    } functions[] = {
        {"QLN_modelTouch", &model, [](const QLN_Elem *el) { return QLN_modelTouch(el); }},
        {"QLN_sceneDraw", &camera, [&](const QLN_Elem *el) { return QLN_sceneDraw(&scene, el, props); }},
        {"QLN_texture2DSetPicName", &texture,
         [&](const QLN_Elem *el) { return QLN_texture2DSetPicName(&scene, el, "wall"); }},
        {"QLN_texture2DSetMasking", &texture,
         [&](const QLN_Elem *el) { return QLN_texture2DSetMasking(&scene, el, 1); }},
        {"QLN_texture2DGetMasking", &texture,
         [&](const QLN_Elem *el) {
             int masking;
             return QLN_texture2DGetMasking(&scene, el, &masking);
         }},
        {"QLN_fcurveCreate", nullptr,
         [&](const QLN_Elem *el) {
             QLN_Elem curve;
             return el->ed == scene.dictIndex
                        ? 1
                        : QLN_fcurveCreate(&scene, el, VN_FCV_MODEL_TRANSLATION_X, &curve);
         }},
    };
    const QLN_Elem *const handles[] = {&model,  &light, &material, &texture,
                                       &camera, &stale, &nowhere,  &ofOtherScene};
    for (const auto &function : functions)
        for (const QLN_Elem *handle : handles)
            if (handle != function.accepted) {
                EXPECT_NE(0, function.call(handle)) << function.name << " of chapter " << handle->chapid;
            }
    QLN_gpropsDispose(&props);
}
