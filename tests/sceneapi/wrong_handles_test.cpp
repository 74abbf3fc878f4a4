// Functions for one kind of record must refuse handles of another kind, even if the client has switched off all
// verification.

#include <dlfcn.h>
#include <string.h>

#include <functional>
#include <memory>
#include <set>
#include <string_view>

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
    // All bits are set in -1, so every flag is cleared before the first handle is passed. The
    // refusals below can't come from the optional verification.
    qln_verifyFlagClear(-1);
    const QLN_Scene &scene = other;
    VN_GraphicProps *props = nullptr;
    ASSERT_EQ(0, QLN_gpropsAlloc(&props));
    QLN_Elem light, material, texture, gone = cube();
    const QLN_Elem model = cube();
    ASSERT_EQ(0, QLN_lightCreate(&scene, VN_LIGHT_POINT, &light));
    ASSERT_EQ(0, QLN_materialCreate(&scene, &material));
    ASSERT_EQ(0, QLN_texture2DCreate(&scene, &texture));
    // This handle is put together by hand from the scene's index and its chapter of cameras, where
    // the others come from creating functions.
    const QLN_Elem camera = {scene.dictIndex, scene.chapIds.id[VN_CHAP_CAMERAS], 0, -1, 0};
    // The copy is taken before the destruction, which gets a handle it may change. So stale keeps
    // the values of an element that did exist.
    const QLN_Elem stale = gone;
    ASSERT_EQ(0, QLN_elementDestroy(&scene, &gone)) << said();
    QLN_Elem nowhere = model, ofOtherScene = model;
    // Both copies differ from a valid model handle in ed alone, which holds the index of a scene.
    // All their other values are right, so a check of the chapter wouldn't be enough to refuse
    // them.
    nowhere.ed = 1000;
    ofOtherScene.ed = own.dictIndex;

    const struct {
        const char *name;
        // The loop below compares this pointer by address, so it must point to one of the
        // variables listed in handles. Null means that no handle is accepted.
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
             // A handle whose ed is this scene's counts as refused without a call.
             // QLN_fcurveCreate is tried only with handles that name another scene, such as
             // nowhere and ofOtherScene.
             QLN_Elem curve;
             return el->ed == scene.dictIndex
                        ? 1
                        : QLN_fcurveCreate(&scene, el, VN_FCV_MODEL_TRANSLATION_X, &curve);
         }},
    };
    const QLN_Elem *const handles[] = {&model,  &light, &material, &texture,
                                       &camera, &stale, &nowhere,  &ofOtherScene};
    // There are eight handles: the first five functions each skip their accepted one and get
    // seven, and QLN_fcurveCreate goes through all eight.
    for (const auto &function : functions)
        for (const QLN_Elem *handle : handles)
            if (handle != function.accepted) {
                EXPECT_NE(0, function.call(handle)) << function.name << " of chapter " << handle->chapid;
            }
    QLN_gpropsDispose(&props);
}

// Calls every function that takes a scene without any argument, and then with a scene alone. The message must name the
// function, so that the author of a program finds the call.
TEST_F(Models, RefusalsNameTheFunction)
{
    // These have names of other functions or older names in their messages.
    static const std::set<std::string> differing = {"QLN_cameraVerify",
                                                    "QLN_effectorGetRotationFlag",
                                                    "QLN_effectorSetRotationFlag",
                                                    "QLN_faceCreate",
                                                    "QLN_modelVerify",
                                                    "QLN_nurbsCurveCreate",
                                                    "QLN_nurbsSurfaceUnhighlightSurfaceCurves",
                                                    "QLN_relationFcurveCreateActivation",
                                                    "QLN_relationFcurveGetActivation",
                                                    "QLN_sceneSwap",
                                                    "QLN_splineCreate",
                                                    "QLN_texture2DSetPicName"};
    // The address of one known function leads to the path of the library that contains it, so the
    // listing below is taken from the library this test really runs with.
    Dl_info library = {};
    ASSERT_TRUE(dladdr(reinterpret_cast<void *>(&QLN_modelTouch), &library));
    // The pointer closes the pipe with pclose on every way out, also when an assertion ends the
    // test early.
    const std::unique_ptr<FILE, int (*)(FILE *)> symbols(
        popen(("nm -D --defined-only " + std::string(library.dli_fname)).c_str(), "r"), pclose);
    ASSERT_TRUE(symbols);
    int count = 0;
    char symbol[500];
    // Each line of nm holds an address, a type letter and the symbol. The first two are skipped,
    // and 499 characters leave room for the terminating zero.
    while (fscanf(symbols.get(), "%*s %*s %499s", symbol) == 1) {
        // Before the name stands its length, and behind it the types of the arguments.
        int length = 0, start = 0;
        // A symbol beginning with _Z14QLN_modelTouch gives length 14 and start 4, so the name is
        // the 14 characters from the fifth on. %n doesn't count as a conversion, hence the
        // comparison with 1.
        if (sscanf(symbol, "_Z%d%n", &length, &start) != 1)
            continue;
        std::string name(symbol + start, size_t(length));
        // PK9QLN_Scene is the mangled form of const QLN_Scene *. Only functions whose first
        // argument has this type go on to be called.
        const std::string_view scene = "PK9QLN_Scene", types = symbol + start + length;
        if (!name.starts_with("QLN_") || !types.starts_with(scene) || differing.contains(name))
            continue;
        using None = void *;
        // One signature serves for all these functions: the scene and then eleven null pointers in
        // place of whatever arguments follow.
        const auto function =
            reinterpret_cast<int (*)(const QLN_Scene *, None, None, None, None, None, None, None, None, None,
                                     None, None)>(dlsym(RTLD_DEFAULT, symbol));
        const auto refusal = [&](const QLN_Scene *given) {
            // The old text is cleared first, so what is returned was said during this call. The
            // call must also return something other than 0.
            said().clear();
            EXPECT_NE(0, function(given, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                  nullptr, nullptr, nullptr, nullptr))
                << name;
            return said();
        };
        // Functions that end in Length are expected to report the name without that ending, so its
        // six characters are cut off before the search.
        if (name.ends_with("Length"))
            name.resize(name.size() - strlen("Length"));
        const std::string withoutScene = refusal(nullptr);
        // The blank before the name keeps the search from matching in the middle of a longer word.
        EXPECT_NE(withoutScene.npos, withoutScene.find(" " + name)) << withoutScene;
        ++count;

        // Render settings may be empty texts.
        const bool takesPointer = types.size() > scene.size() && strchr("PS", types[scene.size()]);
        if (takesPointer && name.find("SetRenCtrl") == name.npos) {
            const std::string withScene = refusal(&other);
            EXPECT_NE(withScene.npos, withScene.find(" " + name)) << withScene;
        }
    }
    // Without a lower limit the test would pass when the listing is empty or no symbol matches the
    // pattern.
    EXPECT_GT(count, 800);
}
