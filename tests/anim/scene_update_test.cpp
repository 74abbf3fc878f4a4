#include <cmath>
#include <fstream>

#include "core/anim/fcurve_types.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/deform/fitting.h"
#include "core/geometry/spline.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/process.h"
#include "core/system/vector_operators.h"
#include "tests/anim/animated_scene.h"
#include "tests/near.h"

class SceneUpdate : public AnimatedScene
{
  protected:
    // Evaluates the scene at this time, in seconds
    static void at(float time) { VN_sceneUpdateItems(time); }

    // A straight spline along X
    __VN_Model *addPath(const char *name, int nbPoints, float spacing, __VN_Model *father = nullptr)
    {
        VN_Spline *spline = VN_splineAllocate();
        for (int i = 0; i < nbPoints; ++i) {
            const VN_Vector point = {spacing * float(i), 0, 0};
            VN_splineAddPoint(spline, i, &point);
        }
        VN_splineUpdateMatrix(spline);
        __VN_Model *path = addModel(name, father);
        VN_modelAddDefinition(path, VN_MODELTYPE_SPLINE, spline);
        return path;
    }

    static void place(__VN_Model *model, VN_Vector translation)
    {
        model->trans = translation;
        VN_modelUpdateSonState(model->father, model, VN_WITH_SUBTREE);
    }
};

// --- models in their hierarchy

TEST_F(SceneUpdate, GivesTheSameAtATimeWhateverCameBefore)
{
    __VN_Model *father = addModel("father"), *son = addModel("son", father),
               *grandson = addModel("grandson", son);
    link(son, father);
    link(grandson, son);
    animate(father, VN_FCV_MODEL_ROTATION_Z, {{0, 0}, {2, 180}});
    animate(father, VN_FCV_MODEL_SCALING_X, {{0, 1}, {2, 3}});
    animate(son, VN_FCV_MODEL_TRANSLATION_X, {{0, 1}, {2, 3}});
    grandson->trans = {0, 0, 1};

    // At 1 s the father has turned by 90 degrees and is twice as wide, and the son is 2 units from it
    auto check = [&] {
        at(1);
        EXPECT_TRUE(near(son->gtrs, {0, 4, 0}));
        EXPECT_TRUE(near(grandson->gtrs, {0, 4, 1}));
    };
    check();
    for (float time : {0.0f, 2.0f, 1.5f, -3.0f, 100.0f}) {
        at(time);
        check();
    }
}

TEST_F(SceneUpdate, ModelsWithoutATurnFollowTheirFather)
{
    __VN_Model *father = newModel("father"), *shown = newModel("shown", father),
               *hidden = newModel("hidden", father);
    VN_graflistAddData(list, father, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    animate(father, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1, 10}});
    for (__VN_Model *son : {shown, hidden})
        animate(son, VN_FCV_MODEL_TRANSLATION_Y, {{0, 0}, {1, 5}});
    auto nodeOf = [this](__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); };
    nodeOf(hidden)->display = VN_SHOW_HIDDEN;

    // The curves of a hidden model aren't evaluated, since nothing shows them.
    at(1);
    EXPECT_TRUE(near(shown->gtrs, {10, 5, 0}));
    EXPECT_TRUE(near(hidden->gtrs, {10, 0, 0}));

    VN_updateSelection = 1;
    nodeOf(father)->selected = VN_SELECTED_NODE;
    at(0.5f);
    VN_updateSelection = 0;
    EXPECT_TRUE(near(shown->gtrs, {5, 5, 0}));
}

TEST_F(SceneUpdate, ACycleIsToldAndTheRestEvaluated)
{
    __VN_Model *free = addModel("free"), *a = addModel("a"), *b = addModel("b");
    animate(free, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1, 10}});
    relate(a, b, VN_REL_POSITION_CONSTRAINT);
    relate(b, a, VN_REL_POSITION_CONSTRAINT);

    const int former = VN_standaloneRenderer;
    VN_standaloneRenderer = 1;
    for (int i = 0; i < 2; ++i) {
        testing::internal::CaptureStderr();
        at(1);
        EXPECT_NE(std::string::npos,
                  testing::internal::GetCapturedStderr().find("makes a cycle"));
    }
    VN_standaloneRenderer = former;
    EXPECT_TRUE(near(free->gtrs, {10, 0, 0}));
}

TEST_F(SceneUpdate, OneModelIsEvaluatedWithWhatItNeeds)
{
    __VN_Model *a = addModel("a"), *b = addModel("b"), *other = addModel("other");
    animate(b, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1, 10}});
    animate(other, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1, 10}});
    relate(a, b, VN_REL_POSITION_CONSTRAINT);

    VN_modelUpdate(a, 1);
    EXPECT_TRUE(near(a->gtrs, {10, 0, 0}));
    EXPECT_TRUE(near(other->gtrs, {0, 0, 0}));

    vn_enableEvaluation(0);
    VN_sceneFrameUpdate(30);
    vn_enableEvaluation(1);
    EXPECT_TRUE(near(other->gtrs, {0, 0, 0})) << "switched off";
    VN_sceneFrameUpdate(15);
    EXPECT_TRUE(near(other->gtrs, {5, 0, 0}));
}

// --- switching on and off

TEST(ActivationCurve, StandsStillSinceItWasSwitched)
{
    struct {
        std::vector<std::pair<float, float>> keys;
        float time;
        int on;
        float switched;
        const char *what;
    } cases[] = {
        {{{0, 1}, {1, 0}, {2, 0}}, 1.5f, 0, 1, "off since the second key"},
        {{{0, 1}, {1, 0}, {2, 0}}, 2.5f, 0, 2, "behind the last key"},
        {{{0, 0}, {1, 0}, {2, 1}}, 1.5f, 0, 0, "equal keys are one"},
        {{{0, 0.5f}, {1, 0}}, -1, 1, 0, "half is on"},
        {{{0, 0.0001f}, {1, 1}}, 0.5f, 0, 0, "next to nothing is off"},
        {{}, 3, 0, 3, "no keys"},
    };

    for (const auto &c : cases) {
        fcurve *fcv = VN_fcurveAllocate(VN_FCV_ACTIVATION_CURVE, nullptr);
        for (auto [time, value] : c.keys)
            VN_fcurveAddKeyAfter(fcv, vn_newKey(time, value, VN_INTERP_CONSTANT));
        float switched;
        EXPECT_EQ(c.on, VN_activationFcvCheckTime(fcv, c.time, &switched)) << c.what;
        EXPECT_EQ(c.switched, switched) << c.what;
        VN_fcurveDispose(&fcv);
    }
}

TEST_F(SceneUpdate, PositionConstraintsMeetInTheMiddle)
{
    __VN_Model *held = addModel("held"), *a = addModel("a"), *b = addModel("b"), *c = addModel("c");
    place(a, {0, 0, 0});
    place(b, {6, 0, 0});
    place(c, {0, 12, 0});
    relate(held, a, VN_REL_POSITION_CONSTRAINT);
    relate(held, b, VN_REL_POSITION_CONSTRAINT);
    VN_ARelation *third = relate(held, c, VN_REL_POSITION_CONSTRAINT);
    at(0);
    EXPECT_TRUE(near(held->gtrs, {2, 4, 0}));

    // After 1 s the third constraint is off.
    fcurve *fcv = fill(VN_fcurveAllocate(VN_FCV_ACTIVATION_CURVE, nullptr), {{0, 1}, {1, 0}});
    third->fcvElem = add(VN_CHAP_ANIMATION, "switch", fcv);
    elem(VN_CHAP_ANIMATION, third->fcvElem)->hierLevel = 1;
    VN_elemdictUpdListSetDirty(dict);
    at(2);
    EXPECT_TRUE(near(held->gtrs, {3, 0, 0}));
    at(0);
    EXPECT_TRUE(near(held->gtrs, {2, 4, 0}));
}

TEST_F(SceneUpdate, ConstraintsTurnScaleAndAim)
{
    __VN_Model *held = addModel("held"), *leader = addModel("leader");
    leader->scal = {2, 2, 2};
    leader->vrot = {0, 0, 0.5f};
    place(leader, {0, 0, -5});
    for (int id : {VN_REL_ORIENTATION_CONSTRAINT, VN_REL_SCALING_CONSTRAINT})
        relate(held, leader, id);
    at(0);
    EXPECT_TRUE(near(held->vrot, {0, 0, 0.5f}));
    EXPECT_TRUE(near(held->gscl, {2, 2, 2}));

    __VN_Model *aimed = addModel("aimed"), *between = addModel("between"), *far = addModel("far");
    place(far, {4, 0, 0});
    relate(aimed, leader, VN_REL_DIRECTION_CONSTRAINT);
    relate(between, leader, VN_REL_TWO_POINT_CONSTRAINT);
    relate(between, far, VN_REL_TWO_POINT_CONSTRAINT);
    at(0);
    const VN_Vector axis = {aimed->grot[0][0], aimed->grot[0][1], aimed->grot[0][2]};
    EXPECT_TRUE(near(axis, {0, 0, -1}));
    EXPECT_TRUE(near(between->gtrs, {2, 0, -2.5f}));
}

// --- paths

TEST_F(SceneUpdate, PathsLeadOutsideTheTimeOfTranslationCurves)
{
    __VN_Model *model = addModel("model"), *path = addPath("path", 3, 5);
    place(path, {0, 0, 7});
    model->path = path;
    relate(model, path, VN_REL_MODEL_PATH);
    relate(model, path, VN_REL_MODEL_PATH, /*rule=*/2);
    animate(model, VN_FCV_MODEL_PATH, {{0, 0}, {10, 100}});
    at(5);
    EXPECT_TRUE(near(model->gtrs, {5, 0, 7}, 0.01f));

    animate(model, VN_FCV_MODEL_TRANSLATION_Y, {{2, 3}, {4, 3}});
    at(0);
    EXPECT_TRUE(near(model->gtrs, {0, 0, 7}, 0.01f));
    at(3);
    EXPECT_NEAR(3, model->gtrs.y, 1e-4f);
    at(10);
    EXPECT_TRUE(near(model->gtrs, {10, 0, 7}, 0.01f));
}

// A path that is turned in a stretched group isn't sheared, but a point with the same local position is.
TEST_F(SceneUpdate, PathsLeadModelsInTheSameStretchedGroup)
{
    __VN_Model *group = addModel("group");
    __VN_Model *path = addPath("path", 3, 5, group), *model = addModel("model", group);
    group->scal = {2, 1, 1};
    path->vrot.z = float(M_PI / 4);
    place(path, {1, 0, 0});
    place(group, {0, 0, 7});
    model->path = path;
    relate(model, path, VN_REL_MODEL_PATH);
    relate(model, path, VN_REL_MODEL_PATH, /*rule=*/2);
    animate(model, VN_FCV_MODEL_PATH, {{0, 0}, {10, 100}});
    at(10);
    const VN_Vector tip = {10, 0, 0};
    VN_Vector end;
    VN_vectorMultiplyMatrix(&tip, path->gmat, &end, 1);
    EXPECT_TRUE(near(model->gtrs, end, 0.01f));
    EXPECT_TRUE(near(vn_modelPositionOnPath(model, path), tip, 0.01f));
}

TEST_F(SceneUpdate, ExplicitPathsHaveAPointForEachFrame)
{
    __VN_Model *model = addModel("model"), *path = addPath("path", 4, 2);
    auto *firstFrame = static_cast<int32_t *>(VN_malloc(sizeof(int32_t)));
    *firstFrame = 10;
    relate(VN_CHAP_MODELS, vn_elementOf(model)->index, VN_CHAP_MODELS, vn_elementOf(path)->index,
           VN_REL_EXPLICIT_PATH, 1, firstFrame);

    const struct {
        float frame, x;
    } cases[] = {{10, 0}, {12, 4}, {12.5f, 5}, {5, 0}, {50, 6}};
    for (const auto &c : cases) {
        at(c.frame / VN_frameRate);
        EXPECT_NEAR(c.x, model->gtrs.x, 1e-3f) << c.frame;
    }

    // Only one path counts.
    __VN_Model *second = addPath("second", 4, 5);
    vn_explicitPathConnect(model, second, 10);
    at(12 / VN_frameRate);
    EXPECT_NEAR(10, model->gtrs.x, 1e-3f);
    EXPECT_EQ("160 second", relations(vn_elementOf(model)));
    vn_explicitPathConnect(model, path, 10);
    at(50 / VN_frameRate);

    // The relation may name a model that is no curve any more.
    VN_modelDeleteIDefinition(path, 0);
    at(0);
    EXPECT_NEAR(6, model->gtrs.x, 1e-3f);
}

// --- geometry

TEST_F(SceneUpdate, EachModelFinishesItsOwnGeometry)
{
    __VN_Model *a = addModel("a"), *b = addModel("b");
    const int wave = add(VN_CHAP_WAVES, "wave", nullptr);
    for (__VN_Model *model : {a, b})
        relate(VN_CHAP_MODELS, vn_elementOf(model)->index, VN_CHAP_WAVES, wave, VN_REL_NODE_WAVE);
    relate(a, b, VN_REL_NODE_CURVE_FITTING); // bends a along b; b is evaluated after the wave on a

    a->changed = b->changed = 0;
    at(0);
    EXPECT_EQ(uint32_t(VN_CHANGED_GEOMETRY), a->changed);
    EXPECT_EQ(uint32_t(VN_CHANGED_GEOMETRY), b->changed);
}

TEST_F(SceneUpdate, ShapesBlendByTheirCurve)
{
    __VN_Model *model = addModel("model");
    for (float x : {0.0f, 1.0f, 2.0f, 4.0f}) { // of the working shape, then of the keys
        VN_Spline *spline = VN_splineAllocate();
        const VN_Vector point = {x, 0, 0};
        VN_splineAddPoint(spline, 0, &point);
        VN_modelAddDefinition(model, VN_MODELTYPE_SPLINE, spline);
    }
    VN_edAddShape(model);
    fill(animate(VN_CHAP_SHAPES, VN_edGetElemFromShape(model, nullptr)->index, VN_FCV_SHAPE_INTERPOLATION),
         {{0, -0.5f}, {1, 0}, {2, 1.5f}, {3, 2}, {4, 7}});

    const float expected[] = {0.5f, 1, 3, 4, 4};
    for (int second = 0; second < 5; ++second) {
        at(float(second));
        EXPECT_FLOAT_EQ(expected[second], static_cast<VN_Spline *>(model->data[0])->keys[0].position.x)
            << second;
    }
}

// --- cameras, lights, appearance: one node at a time

namespace
{
// An update node whose inputs are curves without keys, each with a constant value
class NodeOf
{
  public:
    NodeOf(int relation, void *object) : node{}
    {
        node.relation = relation, node.object = object, node.active = 1;
    }
    ~NodeOf()
    {
        for (fcurve *fcv : curves)
            VN_fcurveDispose(&fcv);
    }
    NodeOf &with(int type, float value)
    {
        curves.push_back(VN_fcurveAllocate(type, nullptr));
        VN_fcurveAddKeyAfter(curves.back(), vn_newKey(0, value, VN_INTERP_CONSTANT));
        inputs.push_back(
            {chapters::animation, 0, 0, 1, curves.back(), nullptr, vn_curveTarget(node.relation, type)});
        node.chapter = VN_fcvGetChapidFromType(type);
        node.inputs = inputs.data();
        node.nbInputs = int(inputs.size());
        return *this;
    }
    void run(void (*handler)(VN_UpdNode *, float) = vn_animCurvesUpdate) { handler(&node, 0); }

  private:
    VN_UpdNode node;
    std::vector<VN_UpdElem> inputs;
    std::vector<fcurve *> curves;
};
} // namespace

TEST_F(SceneUpdate, CameraSettingsStayUsable)
{
    VN_Camera camera = {};
    camera.projPlaneHeight = 2;
    NodeOf(VN_ATTR_FIELD_OF_VIEW, &camera).with(VN_FCV_FIELD_OF_VIEW, 90).run();
    EXPECT_NEAR(1.5707963f, camera.fov, 1e-6f);
    EXPECT_NEAR(1, camera.projPlaneDistance, 1e-5f);
    NodeOf(VN_ATTR_FIELD_OF_VIEW, &camera).with(VN_FCV_FIELD_OF_VIEW, -0.000001f).run();
    EXPECT_FLOAT_EQ(-0.0001f, camera.fov);

    camera.projPlaneDistance = 1;
    NodeOf(VN_ATTR_PLANE_SIZE, &camera).with(VN_FCV_PLANE_SIZE_X, 3).with(VN_FCV_PLANE_SIZE_Y, 0).run();
    EXPECT_EQ(3, camera.projPlaneWidth);
    EXPECT_FLOAT_EQ(0.0001f, camera.projPlaneHeight);
    EXPECT_NEAR(0.0001f, camera.fov, 1e-8f);

    camera.position = {1, 2, 3};
    NodeOf(VN_ATTR_CAMERA_POSITION, &camera).with(VN_FCV_CAMERA_POSITION_Y, 5).run();
    EXPECT_TRUE(near(camera.position, {1, 5, 3}));
}

TEST_F(SceneUpdate, CamerasAreHeldAndHiddenWithTheirInterest)
{
    VN_Camera *camera = VN_procData->camera = VN_newCamera("camera", VN_CAMERA_PERSPECTIVE);
    VN_graflistAddData(list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    const int interest = vn_elementOf(camera)->index;
    __VN_Model *a = addModel("a"), *b = addModel("b");
    place(b, {0, 4, 0});
    for (__VN_Model *model : {a, b})
        relate(VN_CHAP_CAMERAS, interest, VN_CHAP_MODELS, vn_elementOf(model)->index,
               VN_REL_CAMERA_CONSTRAINT);
    at(0);
    EXPECT_TRUE(near(camera->position, {0, 2, 0}));

    fill(animate(VN_CHAP_CAMERAS, interest, VN_FCV_CAMERA_VISIBLE), {{0, 1}, {1, 0}});
    for (float time : {1.0f, 0.0f}) {
        at(time);
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (node->data == camera) {
                EXPECT_EQ(time == 0 ? VN_SHOW_VISIBLE : VN_SHOW_HIDDEN, node->display);
            }
    }

    // VN_sceneUpdateItems copies the animated camera into that of the renderer.
    VN_Camera render = {};
    VN_sceneUpdateItems(0, /*unused=*/1, &render, /*copyBack=*/1);
    EXPECT_TRUE(near(render.position, {0, 2, 0}));
    VN_graflistClear(list);
    free(camera->name);
    free(camera);
    VN_procData->camera = nullptr;
}

TEST_F(SceneUpdate, LightsTurnTheirAreaByWhatTheCurvesSay)
{
    light lit = {};
    VN_matrixCopy(VN_identite, lit.areaMatrix);
    lit.areaRotation = {0, 2, 0};
    VN_matrixXyzRotation(&lit.areaRotation, lit.areaMatrix);

    // Rotations beyond 90 degrees have other angles for the same matrix. A curve for one angle must not change the
    // other two.
    NodeOf(VN_ATTR_AREA_ROTATION, &lit).with(VN_FCV_AREA_ROTATION_Y, 2.1f).run(vn_animAreaRotationUpdate);
    EXPECT_TRUE(near(lit.areaRotation, {0, 2.1f, 0}));

    lit.colour = {0.1f, 0.2f, 0.3f, 0.4f};
    NodeOf(VN_ATTR_LIGHT_COLOUR, &lit).with(VN_FCV_LIGHT_COLOUR_BLUE, 0.9f).run();
    EXPECT_EQ(0.2f, lit.colour.green);
    EXPECT_EQ(0.9f, lit.colour.blue);
    EXPECT_EQ(0.4f, lit.colour.alpha);
    NodeOf(VN_ATTR_SPOT_CONE, &lit).with(VN_FCV_SPOT_CONE, 60).run();
    EXPECT_FLOAT_EQ(60 * 0.0174532925f, lit.cone);
}

TEST_F(SceneUpdate, AreasStandWhereTheirLightsDo)
{
    light *lamp = VN_newLight(VN_LIGHT_POINT);
    lamp->position = {0, 0, 0};
    lamp->area = 1;
    ASSERT_EQ(0, VN_lightValidateAreaLight(lamp));
    const int index = vn_elementOf(lamp)->index;
    fill(animate(VN_CHAP_LIGHTS, index, VN_FCV_AREA_SCALING_X), {{0, 1}, {1, 2}});
    fill(animate(VN_CHAP_LIGHTS, index, VN_FCV_LIGHT_POSITION_X), {{0, 0}, {1, 5}});
    at(1);
    EXPECT_FLOAT_EQ(3, lamp->areaShape[0]);
    EXPECT_FLOAT_EQ(7, lamp->areaShape[6]);
    VN_graflistClear(list);
    VN_lightDispose(lamp);
}

TEST_F(SceneUpdate, AppearanceStaysInItsRange)
{
    __VN_Material material = {};
    material.refraction = 1;
    NodeOf(VN_ATTR_MATERIAL_EXPONENT, &material).with(VN_FCV_MATERIAL_EXPONENT, -3).run();
    NodeOf(VN_ATTR_MATERIAL_REFRACTION, &material).with(VN_FCV_MATERIAL_REFRACTION, -1).run();
    NodeOf(VN_ATTR_MATERIAL_REFLECTION_BLUR, &material).with(VN_FCV_MATERIAL_REFLECTION_BLUR, 2).run();
    NodeOf(VN_ATTR_MATERIAL_DIFFUSE, &material).with(VN_FCV_MATERIAL_DIFFUSE_GREEN, 0.5f).run();
    EXPECT_EQ(0, material.exponent);
    EXPECT_EQ(0, material.refraction);
    EXPECT_EQ(2, material.reflectBlur.amount);
    EXPECT_EQ(0.5f, material.diffuse.green);

    __VN_Texture3D *solid = VN_texture3DAllocate();
    NodeOf(VN_ATTR_TEXTURE3D_RAMP1, solid).with(VN_FCV_TEXTURE3D_RAMP1, -0.1f).run();
    NodeOf(VN_ATTR_TEXTURE3D_RAMP3, solid).with(VN_FCV_TEXTURE3D_RAMP3, 1.2f).run();
    NodeOf(VN_ATTR_TEXTURE3D_REFLECTION, solid).with(VN_FCV_TEXTURE3D_REFLECTION, -7).run();
    NodeOf(VN_ATTR_TEXTURE3D_COLOUR4, solid)
        .with(VN_FCV_TEXTURE3D_COLOUR4_RED, 0.3f)
        .with(VN_FCV_TEXTURE3D_COLOUR4_ALPHA, -1)
        .run();
    EXPECT_EQ(0, solid->fct1);
    EXPECT_EQ(1, solid->fct3);
    EXPECT_EQ(-1, solid->reflection);
    EXPECT_EQ(0.3f, solid->colors[3].red);
    EXPECT_EQ(0, solid->colors[3].alpha);
    VN_txt3dFree(nullptr, solid);

    __VN_LclMap map = {};
    map.rot = {1, 2, 3};
    NodeOf(VN_ATTR_TEXTURE2D_SUPPORT_ROTATION, &map).with(VN_FCV_TEXTURE2D_SUPPORT_ROTATION_Y, 90).run();
    EXPECT_TRUE(near(map.rot, {1, 1.5707963f, 3}));
    EXPECT_TRUE(map.glUpdate & VN_UPDATE_COORDINATES);
}

TEST_F(SceneUpdate, CurvesWriteTheParameterOfTheirRelation)
{
    // A curve that was copied from another colour still has the type of that colour, but drives the one that it belongs
    // to.
    __VN_Material material = {};
    NodeOf(VN_ATTR_MATERIAL_DIFFUSE, &material).with(VN_FCV_MATERIAL_AMBIENT_GREEN, 0.5f).run();
    EXPECT_EQ(0, material.ambient.green);
    EXPECT_EQ(0.5f, material.diffuse.green);

    // Only attributes that can be animated have a target, and a curve for a part that the model lacks is ignored.
    EXPECT_EQ(nullptr, vn_curveTarget(relationOf(VN_FCV_CAMERA_ASPECT), VN_FCV_CAMERA_ASPECT));
    __VN_Model *model = addModel("model");
    NodeOf(VN_ATTR_MODEL_ELASTICITY, model).with(VN_FCV_MODEL_ELASTICITY, 0.5f).run();
    EXPECT_EQ(nullptr, model->phyProps);
}

TEST_F(SceneUpdate, ScalingCurvesWithoutKeysLeaveTheSize)
{
    __VN_Model *model = addModel("model");
    model->scal = {3, 3, 3};
    animate(model, VN_FCV_MODEL_SCALING_Y);
    animate(model, VN_FCV_MODEL_SCALING_Z, {{0, 2}});
    at(0);
    EXPECT_TRUE(near(model->scal, {3, 3, 2}));
}

TEST_F(SceneUpdate, FogReachesTheRenderUnderWay)
{
    VN_defaultControl.fog.fodens = VN_ren.fog.fodens = 0;
    vn_renderPass = 0;
    NodeOf(VN_ATTR_FOG_DENSITY, &VN_defaultControl).with(VN_FCV_FOG_DENSITY, 0.5f).run(vn_animSettingsUpdate);
    EXPECT_EQ(0.5f, VN_defaultControl.fog.fodens);
    EXPECT_EQ(0, VN_ren.fog.fodens);
    vn_renderPass = 1;
    NodeOf(VN_ATTR_FOG_DENSITY, &VN_defaultControl).with(VN_FCV_FOG_DENSITY, 0.7f).run(vn_animSettingsUpdate);
    EXPECT_EQ(0.7f, VN_ren.fog.fodens);
    vn_renderPass = 0;
}

TEST_F(SceneUpdate, TexturesGoThroughTheirPictureList)
{
    const std::string path = testing::TempDir() + "moving_pictures.txt";
    std::ofstream(path) << "one\ntwo\n";
    __VN_LclMap texture = {};
    texture.anim = VN_T2D_SCRIPT;
    texture.picName = const_cast<char *>(path.c_str());
    add(VN_CHAP_TEXTURES2D, "texture", &texture);

    at(2 / VN_frameRate);
    EXPECT_STREQ("two", texture.frameName);
    EXPECT_TRUE(texture.glUpdate & VN_UPDATE_PICTURE && texture.glUpdate & VN_UPDATE_DEFINITION);
    free(texture.frameName);
    remove(path.c_str());
}

TEST(PictureList, HasALineForEachFrame)
{
    const std::string path = testing::TempDir() + "pictures.txt";
    std::ofstream(path) << "one.pic\n  two.pic \n" << std::string(5000, 'x') << "\nfour";
    __VN_LclMap texture = {};
    texture.anim = VN_T2D_SCRIPT;
    texture.picName = const_cast<char *>(path.c_str());

    const std::string none = std::string(VN_resdir ? VN_resdir : "") + "/noIcon";
    const std::pair<int, std::string> frames[] = {{2, "two"}, {4, "four"}, {5, none}, {0, none}, {1, "one"}};
    for (const auto &[frame, name] : frames) {
        vn_texture2DPictureListUpdate(&texture, frame);
        EXPECT_EQ(name, texture.frameName) << frame;
    }
    EXPECT_EQ(1, vn_texture2DPictureListUpdate(&texture, 1)) << "the same again";
    EXPECT_EQ(0, vn_texture2DPictureListUpdate(&texture, 2));
    free(texture.frameName);
    remove(path.c_str());
}
