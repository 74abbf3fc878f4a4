// "Save Key": when the scene comes back to the frame, the object must be as it was when it was keyed.

#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "editor/anim/key_view.h"

#include <math.h>

#include <map>

#include "core/anim/element_anim/element_relations.h"
#include "core/anim/fcurve_types.h"
#include "core/deform/fitting.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/kinematics/inverse_kinematics/chain_edit.h"
#include "core/matter/light_types.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/history.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"
#include "core/system/text.h"
#include "core/system/vector_operators.h"
#include "tests/anim/item_scene.h"
#include "tests/matter/material_scene.h"
#include "tests/one_command.h"

namespace
{
using Values = std::map<int, float>; // by f-curve type

// Returns the values of the element's curves at the current frame. Each must have one key.
Values keysOf(VN_ElemDict *dict, const __VN_Elem *elem)
{
    Values values;
    // The callback returns false so that the walk goes on to the next curve. The totals that the
    // tests expect hold only if no curve is skipped. Use this only for an element keyed at a
    // single frame, since a second key in a curve counts as a failure.
    vn_anyCurve(dict, elem, [&](fcurve *fcv) {
        EXPECT_EQ(0u, values.count(fcv->type)) << "two curves of type " << fcv->type;
        EXPECT_EQ(1, fcv->nbKeys) << "type " << fcv->type;
        EXPECT_EQ(VN_frameCurrent, VN_fkeyFrame(fcv->keys)) << "type " << fcv->type;
        values[fcv->type] = fcv->keys[0].value;
        return false;
    });
    return values;
}

// Runs the command and returns what it wrote to the standard error stream, where refusals are
// reported. GoogleTest allows one capture of this stream at a time, so the command must not
// capture it itself.
template <class Command>
std::string toldBy(Command command)
{
    testing::internal::CaptureStderr();
    command();
    return testing::internal::GetCapturedStderr();
}

bool says(const std::string &text, const char *part)
{
    return text.find(part) != std::string::npos;
}

class Looks : public MaterialScene
{
  protected:
    // Frame 12 differs from the frame 1 that TearDown restores. As keysOf() compares the frame of
    // each key with the current one, a key that wrongly went to frame 1 would be noticed.
    void SetUp() override
    {
        MaterialScene::SetUp();
        VN_frameCurrent = 12;
    }
    void TearDown() override
    {
        VN_frameCurrent = 1;
        MaterialScene::TearDown();
    }
};

class Keying : public ItemScene
{
  protected:
    Values keysOfItem(void *item, VN_GrafType type) { return keysOf(dict, elemOfItem(item, type)); }
};

// Compares the number of curves exactly but only some of their values, so a missing or surplus
// curve shows even if the test does not name it. The type is looked up before at() is called,
// because at() throws for a missing one; the message then prints NAN.
void expectKeys(const Values &keys, size_t count, const Values &some, const char *what)
{
    EXPECT_EQ(count, keys.size()) << what;
    for (const auto &[type, value] : some)
        EXPECT_TRUE(keys.count(type) && fabsf(keys.at(type) - value) < 1e-4f)
            << what << ", type " << type << ": " << (keys.count(type) ? keys.at(type) : NAN);
}
} // namespace

// ---- Materials and textures

TEST_F(Looks, AreKeyedWithAllThatCanBeAnimated)
{
    __VN_Model *model = addModel("ball");
    EXPECT_TRUE(says(toldBy([=] { VN_savekeyMaterial(model); }), "does not have a material"));

    __VN_Material *material = addMaterial("red");
    VN_materialAssociate(model, material, /*force=*/0, /*askProjection=*/0, 4);
    material->ambient = {0.1f, 0.2f, 0.3f, 1};
    material->refraction = 1.5f;
    material->blurDecay = 7;
    // The second pass keys the same frame again and must replace the first keys, since keysOf()
    // accepts one key per curve.
    for (int twice = 0; twice < 2; ++twice)
        VN_savekeyMaterial(model);
    expectKeys(keysOf(dict, elemOfMaterial(material)), 15,
               {{VN_FCV_MATERIAL_AMBIENT_BLUE, 0.3f},
                {VN_FCV_MATERIAL_REFRACTION, 1.5f},
                {VN_FCV_MATERIAL_BLUR_DECAY, 7}},
               "material");

    __VN_LclMap *flat = material->texture2D = VN_textureAllocate();
    const int flatIndex = add(VN_CHAP_TEXTURES2D, "flat", flat);
    // Angles are radians in the texture but degrees in its curves: pi / 2 is expected as 90, and
    // the pi of the support as 180.
    flat->rotation = float(M_PI / 2);
    flat->rot = {0, float(M_PI), 0};
    flat->trans = {1, 2, 3};
    VN_savekeyLTexture(model);
    expectKeys(keysOf(dict, elem(VN_CHAP_TEXTURES2D, flatIndex)), 22,
               {{VN_FCV_TEXTURE2D_ROTATION, 90},
                {VN_FCV_TEXTURE2D_SUPPORT_ROTATION_Y, 180},
                {VN_FCV_TEXTURE2D_SUPPORT_TRANSLATION_Z, 3}},
               "2D texture");

    __VN_Texture3D *solid = material->texture3D = VN_texture3DAllocate();
    const int solidIndex = add(VN_CHAP_TEXTURES3D, "solid", solid);
    solid->colors[1] = {0.1f, 0.2f, 0.3f, 0.4f};
    solid->angle = float(M_PI);
    VN_savekeyLTexture3D(model);
    __VN_Elem *solidElem = elem(VN_CHAP_TEXTURES3D, solidIndex);
    const Values keys = {{VN_FCV_TEXTURE3D_COLOUR2_RED, 0.1f},
                         {VN_FCV_TEXTURE3D_COLOUR2_BLUE, 0.3f},
                         {VN_FCV_TEXTURE3D_COLOUR2_ALPHA, 0.4f},
                         {VN_FCV_TEXTURE3D_ANGLE, 180}};
    expectKeys(keysOf(dict, solidElem), 43, keys, "3D texture");

    // VN_fcurveCheckAdd() returns the curve that exists already, so this deletes the green one and
    // leaves 42. Keying again has to make it anew, while each of the others still has a single
    // key.
    vn_edFcvRemoveCurve(solid, chapter(VN_CHAP_TEXTURES3D),
                        VN_fcurveCheckAdd(solidElem, VN_FCV_TEXTURE3D_COLOUR2_GREEN));
    VN_savekeyLTexture3D(model);
    expectKeys(keysOf(dict, solidElem), 43, keys,
               "a component whose curve was deleted comes back, the others stay");
}

TEST_F(Looks, KeepTheCurvesThatTheyTookOverFromAnotherParameter)
{
    __VN_Material *material = addMaterial("red");
    __VN_Elem *elem = elemOfMaterial(material);
    fcurve *copied = animate(VN_CHAP_MATERIALS, elem->index, VN_FCV_MATERIAL_DIFFUSE_GREEN);
    // Only the type stored in the curve changes; the curve stays tied to the parameter for which
    // it was made. A lookup has to go by that tie: asking for diffuse green gives this curve
    // although it now says ambient green, and asking for ambient green gives a different one.
    copied->type = VN_FCV_MATERIAL_AMBIENT_GREEN;

    EXPECT_EQ(copied, VN_fcurveCheckAdd(elem, VN_FCV_MATERIAL_DIFFUSE_GREEN));
    EXPECT_NE(copied, VN_fcurveCheckAdd(elem, VN_FCV_MATERIAL_AMBIENT_GREEN));
    EXPECT_EQ(nullptr, VN_fcurveCheckAdd(elem, 27)) << "no such type";
}

TEST_F(Looks, AShapeTakesThePointsThatTheUserSees)
{
    __VN_Model *model = addMesh("strip", {0, 0});
    // The index that is refused comes first, so the accepted one also shows that a refusal leaves
    // the model usable.
    EXPECT_EQ(0, vn_modelSetIDefinition(model, 2));
    EXPECT_EQ(1, vn_modelSetIDefinition(model, 1));
    EXPECT_EQ(0, static_cast<VN_Mesh *>(model->data[1])->vertices[3].position.z);
}

// ---- Cameras, lights, setups

TEST_F(Keying, TakesWhatEachKindOfLightHas)
{
    // The second count includes the first, as both calls key the same element. A spot light goes
    // from 8 to 11 curves by all three additions, while the sun gains just one, which must be the
    // visibility because that curve is checked for each kind.
    const struct {
        VN_LightType type;
        size_t shading, all; // with visibility, path and interest path
    } cases[] = {
        {VN_LIGHT_POINT, 6, 8}, {VN_LIGHT_SPOT, 8, 11}, {VN_LIGHT_INFINITE, 4, 6}, {VN_LIGHT_SUN, 5, 6}};
    for (const auto &c : cases) {
        light *lit = VN_newLight(c.type);
        lit->cone = float(M_PI / 4);
        VN_savekeyLightMatter(lit);
        const __VN_Elem *elem = vn_elementOf(lit);
        expectKeys(keysOf(dict, elem), c.shading, {{VN_FCV_LIGHT_UMBRA, lit->umbra}}, "shading");
        if (c.type == VN_LIGHT_SPOT)
            expectKeys(keysOf(dict, elem), c.shading, {{VN_FCV_SPOT_CONE, 45}}, "angle");

        // Without a node to tell whether the light is shown, its visibility is expected as 0. The
        // camera in the next test passes its node and gets 1.
        vn_savekeyLight(lit, /*node=*/nullptr);
        expectKeys(keysOf(dict, elem), c.all, {{VN_FCV_LIGHT_VISIBLE, 0}}, "all");
    }
    EXPECT_TRUE(
        says(toldBy([] { VN_savekeyLit(VN_newLight(VN_LIGHT_POINT), VN_FCV_SPOT_CONE, 10, /*link=*/0); }),
             "Incorrect light type"));
}

TEST_F(Keying, TakesWhatACameraAndTheSetupsHold)
{
    VN_Camera *camera = VN_procData->camera;
    camera->rotation.z = float(M_PI);
    camera->fStop = 8;
    VN_savekeyCamera(camera, nodeOf(camera, VN_GRAF_CAMERA));
    expectKeys(keysOfItem(camera, VN_GRAF_CAMERA), 14,
               {{VN_FCV_CAMERA_ROLL, 180}, {VN_FCV_CAMERA_F_STOP, 8}, {VN_FCV_CAMERA_VISIBLE, 1}}, "camera");

    __VN_Model *model = shown("bent");
    VN_SplFitting inactive = {}, alongCurve = {};
    VN_PtchFitting overSurface = {};
    // Only the two fittings of the branch are active. The calls with branch = 0 concern those of
    // the node, so they must leave the model without curves.
    alongCurve.active = overSurface.active = 1;
    alongCurve.rotation = float(M_PI / 4);
    alongCurve.translation = {1, 2, 3};
    overSurface.scaling = {1, 2, 1};
    model->nodeSplFit = &inactive;
    model->branchSplFit = &alongCurve;
    model->branchPtchFit = &overSurface;
    vn_savekeyFitAll(model, /*branch=*/0);
    vn_savekeyPFitAll(model, /*branch=*/0);
    VN_savekeyModel(model, VN_FCV_NODE_CURVE_FITTING_SCALING_X, 2, /*link=*/0);
    VN_savekeyDynamicSetup(model);
    VN_savekeyPhysicalProps(model);
    expectKeys(keysOfItem(model, VN_GRAF_MODEL), 0, {}, "nothing active");
    vn_savekeyFitAll(model, /*branch=*/1);
    vn_savekeyPFitAll(model, /*branch=*/1);
    // Until here the model had no physical properties, so the first call had nothing to key. The
    // friction of 0.9 expected below comes from the allocation, as the test assigns none.
    model->phyProps = VN_dynamatterAllocate();
    VN_savekeyPhysicalProps(model);
    expectKeys(keysOfItem(model, VN_GRAF_MODEL), 7 + 9 + 3,
               {{VN_FCV_BRANCH_CURVE_FITTING_ROLL, 45},
                {VN_FCV_BRANCH_CURVE_FITTING_TRANSLATION_Z, 3},
                {VN_FCV_BRANCH_SURFACE_FITTING_SCALING_Y, 2},
                {VN_FCV_STATIC_FRICTION, 0.9f}},
               "deformations and matter");
    // The fittings are local variables, so the model must let go of them before the test returns,
    // or it would point to memory that is gone.
    model->nodeSplFit = model->branchSplFit = nullptr;
    model->branchPtchFit = nullptr;

    add(VN_CHAP_SCENES, "scene", nullptr);
    // The control is global. It is changed here only to have known values to key, and the copy is
    // put back at the end so that other tests find it as before.
    const VN_RenControl formerControl = VN_defaultControl;
    VN_defaultControl.fade.fdblue = 0.25f;
    VN_defaultControl.fog.fothick = 12;
    VN_depthFadingSaveKey();
    VN_layerFogSaveKey();
    expectKeys(keysOf(dict, elem(VN_CHAP_SCENES, 0)), 6 + 8,
               {{VN_FCV_FADE_COLOUR_BLUE, 0.25f}, {VN_FCV_FOG_THICKNESS, 12}}, "fog");
    VN_defaultControl = formerControl;
}

// ---- Positions

TEST_F(Keying, PlacesAnItemByAPathOrByItsTranslation)
{
    __VN_Model *father = shown("father"), *son = shown("son", father), *other = shown("other", father);
    // The raised father makes the local and world coordinates of the son differ: a local y of 1
    // lies at 51 in the world. A path that mixed up the two would miss by 50.
    father->trans = {0, 50, 0};
    vn_modelUpdateBranch(nullptr, father);
    light *spot = VN_newLight(VN_LIGHT_SPOT), *second = VN_newLight(VN_LIGHT_SPOT);
    VN_Camera *camera = VN_procData->camera;

    // Only for the son are set and position different vectors. The camera and the spot light occur
    // twice, which shows that a path for the position does not prevent another one for the
    // interest. Where byCurves is null, the last two checks are skipped.
    const struct {
        void *onPath, *byCurves;
        VN_GrafType type;
        int path, firstAxis;
        VN_Vector *set;         // what the user moves
        const VN_Vector *position; // in world space
    } cases[] = {
        {son, other, VN_GRAF_SUBMODEL, VN_FCV_MODEL_PATH, VN_FCV_MODEL_TRANSLATION_X, &son->trans,
         &son->gtrs},
        {camera, nullptr, VN_GRAF_CAMERA, VN_FCV_CAMERA_PATH, VN_FCV_CAMERA_POSITION_X, &camera->position,
         &camera->position},
        {camera, nullptr, VN_GRAF_CAMERA_INTEREST, VN_FCV_INTEREST_PATH, VN_FCV_CAMERA_INTEREST_X,
         &camera->interest, &camera->interest},
        {spot, second, VN_GRAF_SPOT, VN_FCV_LIGHT_PATH, VN_FCV_LIGHT_POSITION_X, &spot->position,
         &spot->position},
        {spot, second, VN_GRAF_SPOT_INTEREST, VN_FCV_LIGHT_INTEREST_PATH, VN_FCV_LIGHT_INTEREST_X,
         &spot->interest, &spot->interest},
    };
    // The 3 matters only to the curve of an axis. A path key has to take the place of the item
    // itself, or the three positions below could not come back.
    const auto key = [](void *item, VN_GrafType type, int fcvType) {
        if (type == VN_GRAF_SUBMODEL)
            VN_savekeyModel(static_cast<__VN_Model *>(item), fcvType, 3, /*link=*/0);
        else if (type == VN_GRAF_CAMERA || type == VN_GRAF_CAMERA_INTEREST)
            VN_savekeySingleCam(static_cast<VN_Camera *>(item), fcvType, 3, /*link=*/0);
        else
            VN_savekeyLit(static_cast<light *>(item), fcvType, 3, /*link=*/0);
    };

    for (const auto &c : cases) {
        SCOPED_TRACE(c.path);
        VN_Vector positions[3];
        for (int i = 0; i < 3; ++i) {
            // The user's places are (0, 0, 4), (1, 1, 4) and (2, 4, 4) at frames 10, 20 and 30.
            // They are not on one line, so a path that merely joined its ends would pass (1, 2, 4)
            // and miss the middle one.
            VN_frameCurrent = 10 * (i + 1);
            *c.set = {float(i), float(i * i), 4};
            // Brings the world position of the son up to date; otherwise gtrs would still be that
            // of the previous pose when it is read.
            vn_modelUpdateBranch(nullptr, father);
            positions[i] = *c.position;
            key(c.onPath, c.type, c.path);
        }
        for (int i = 0; i < 3; ++i) {
            at(float(10 * (i + 1)));
            EXPECT_NEAR(0, length(*c.position - positions[i]), 1e-3) << "frame " << 10 * (i + 1);
        }

        EXPECT_TRUE(says(toldBy([&] { key(c.onPath, c.type, c.firstAxis); }), "already has a path"));
        if (!c.byCurves)
            continue;
        // The types of the three axes follow one another, so + 2 is Z. A key on this one axis must
        // be enough to refuse a path.
        key(c.byCurves, c.type, c.firstAxis + 2);
        EXPECT_TRUE(says(toldBy([&] { key(c.byCurves, c.type, c.path); }), "already has explicit"));
    }
}

// At another rate, keys lie between the frames. If the user corrects the pose at the frame of a key, the former pose
// must go.
TEST_F(Keying, CorrectsAPoseAtAnotherFrameRate)
{
    __VN_Model *onPath = shown("on_path"), *byCurves = shown("by_curves");
    // The scene is evaluated before the pose is set, since evaluating afterwards would replace the
    // pose by what the existing keys give. The x goes both into the translation, for the path, and
    // into the argument, for the curve.
    const auto key = [](__VN_Model *model, int curve, int frame, float x) {
        VN_frameCurrent = frame;
        at(float(frame));
        model->trans = {x, 0, 0};
        VN_savekeyModel(model, curve, x, /*link=*/0);
    };
    for (const auto &[model, curve] :
         {std::pair(onPath, VN_FCV_MODEL_PATH), {byCurves, VN_FCV_MODEL_TRANSLATION_X}}) {
        // Set for each model, because the previous round leaves the rate at 30.
        VN_frameRate = 24;
        for (const auto &[frame, x] : {std::pair(1, 0.0f), {7, 10.0f}, {13, 20.0f}})
            key(model, curve, frame, x);
        // Keys keep their time, not their frame: frame 7 at 24 per second is 7 / 24 s, which is
        // 8.75 at 30 per second. The correction at frame 9 therefore has to replace a key that is
        // a quarter of a frame away.
        VN_frameRate = 30;
        key(model, curve, 9, 12); // the second key is at 8.75
        // Without the former key, straight lines through 0 at 1.25, 12 at 9 and 20 at 16.25 give
        // about 10.5 at frame 8 and 13.1 at frame 10. The limits leave room for rounder curves,
        // but not for a jump beside the corrected key.
        for (const auto &[frame, least, most] :
             {std::tuple(8, 9.0f, 12.0f), {9, 11.99f, 12.01f}, {10, 12.0f, 14.0f}}) {
            at(float(frame));
            EXPECT_TRUE(least <= model->trans.x && model->trans.x <= most)
                << model->name << " at frame " << frame << ": " << model->trans.x;
        }
    }
}

// Cameras and spot lights have an element for their interest, which has the curves for both positions.
TEST_F(Keying, IsUndoneWithThePathThatItMade)
{
    light *spot = VN_newLight(VN_LIGHT_SPOT);
    VN_Camera *camera = VN_procData->camera;
    const struct {
        void *item;
        VN_GrafType type;
        int path;
    } cases[] = {{camera, VN_GRAF_CAMERA, VN_FCV_CAMERA_PATH},
                 {camera, VN_GRAF_CAMERA_INTEREST, VN_FCV_INTEREST_PATH},
                 {spot, VN_GRAF_SPOT, VN_FCV_LIGHT_PATH},
                 {spot, VN_GRAF_SPOT_INTEREST, VN_FCV_LIGHT_INTEREST_PATH}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.path);
        inOneCommand([&] {
            if (c.item == camera)
                VN_savekeySingleCam(camera, c.path, 0, /*link=*/0);
            else
                VN_savekeyLit(spot, c.path, 0, /*link=*/0);
        });
        // 0 undoes and 1 redoes. The curves are counted before each step: one after keying, none
        // after the undo, one again after the redo. The check behind the loop covers the last
        // undo.
        for (const int redo : {0, 1, 0}) {
            EXPECT_EQ(keysOfItem(c.item, c.type).size(), redo ? 0u : 1u);
            EXPECT_EQ(VN_historyUndoRedo(redo), 1);
        }
        EXPECT_TRUE(keysOfItem(c.item, c.type).empty());
    }
    VN_historyDispose();
}

// The dialog before the keys of a sun sets its place and time, which are stored outside the light.
TEST_F(Keying, IsUndoneWithThePlaceAndTimeOfTheSun)
{
    // The reference is used again after undo and redo, so these have to restore the members in
    // place. With a new VN_SunData in the light, it would no longer show the light's state.
    VN_SunData &sun = *VN_newLight(VN_LIGHT_SUN)->sun;
    const int64_t time = sun.time;
    // The function changes the members directly and records nothing itself, so running it as a
    // command has to preserve the former state. That includes the text of the location, which lies
    // outside the struct: a copied pointer alone would not be enough.
    inOneCommand([&] {
        VN_strSet(&sun.location, "Oslo");
        sun.latitude = 59 * 60;
        sun.time += 3600;
    });
    ASSERT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_STREQ(sun.location, "Location");
    EXPECT_EQ(sun.time, time);
    ASSERT_EQ(VN_historyUndoRedo(VN_REDO), 1);
    EXPECT_STREQ(sun.location, "Oslo");
    EXPECT_EQ(sun.latitude, 59 * 60);
    VN_historyDispose();
}

// The seconds since 1970 are more than a float can tell apart.
TEST_F(Keying, BringsTheSunBackToItsHourAndMovesItInEachFrame)
{
    light *sun = VN_newLight(VN_LIGHT_SUN);
    constexpr int64_t start = 1782054000; // 21 June 2026, 15:00 UTC
    // The keys are 120 frames and 120 * 30 = 3600 s apart, so the sun advances by 30 s per frame.
    for (const int frame : {1, 121}) {
        VN_frameCurrent = frame;
        sun->sun->time = start + (frame - 1) * 30;
        // Near this value, neighbouring floats are 128 apart: start becomes 1782054016, 16 s too
        // late. So the key cannot rely on the argument and needs the integer in the light. The
        // next line checks that keying does not write the rounded time back.
        VN_savekeyLit(sun, VN_FCV_SUN_TIME, float(sun->sun->time), /*link=*/0);
        EXPECT_EQ(start + (frame - 1) * 30, sun->sun->time);
    }
    VN_Vector former = {};
    for (int frame = 1; frame <= 121; ++frame) {
        at(float(frame));
        EXPECT_EQ(start + (frame - 1) * 30, sun->sun->time) << frame;
        // If the time were rounded to 128 s, the sun would stand still for about four frames and
        // then jump. The least distance rules that out. The first frame is compared with the
        // origin.
        EXPECT_GT(length(sun->position - former), 0.01f) << frame;
        former = sun->position;
    }
}

TEST_F(Keying, LeavesAPathAloneThatMovesByItself)
{
    __VN_Model *model = shown("model");
    VN_savekeyModel(model, VN_FCV_MODEL_PATH, 0, /*link=*/0);
    auto *shape = static_cast<VN_Spline *>(model->path->definition);
    // With a second shape, the path can change its form during the animation. The copy gives that
    // shape a spline of its own instead of sharing the first one.
    VN_modelAddDefinition(model->path, VN_MODELTYPE_SPLINE, VN_splineCopy(shape));

    VN_frameCurrent = 20;
    // The model is put elsewhere at a later frame, which for a path of fixed shape would call for
    // a second key. Here the count must stay at 1.
    model->gtrs = {1, 2, 3};
    VN_savekeyModel(model, VN_FCV_MODEL_PATH, 0, /*link=*/0);
    EXPECT_EQ(1, curveOf(model, VN_GRAF_MODEL)->nbKeys);
}

TEST_F(Keying, BringsABranchBackToWhereItWas)
{
    __VN_Model *root = shown("root"), *arm = shown("arm", root), *hand = shown("hand", arm);
    const auto pose = [&](float turn) {
        root->trans = {turn, 0, 0};
        arm->vrot = {0, turn, 0.1f};
        arm->trans = {0, 5 + turn, 0};
        hand->trans = {0, 5, turn};
        hand->scal = {1, 1 + turn, 1};
        // The rotation is held both as angles and as a matrix. Setting the angles alone would
        // leave the matrix of the former pose.
        for (__VN_Model *model : {root, arm, hand})
            VN_matrixXyzRotation(&model->vrot, model->mrot);
        vn_modelUpdateBranch(nullptr, root);
    };

    VN_Vector positions[2];
    VN_frameCurrent = 1;
    vn_keyPlacement(arm, VN_ATTR_MODEL_TRANSLATION); // so it gets no path
    for (int i = 0; i < 2; ++i) {
        VN_frameCurrent = 1 + 20 * i;
        pose(float(i));
        positions[i] = hand->gtrs;
        // The message is expected in the second pass only. Even then the hand has to come back to
        // both places, as the checks below demand.
        const std::string told = toldBy([=] { vn_savekeyBranchAll(root); });
        EXPECT_EQ(i > 0, says(told, "Cannot save translation of a path in branch mode.")) << told;
    }
    for (int i = 0; i < 2; ++i) {
        at(float(1 + 20 * i));
        EXPECT_NEAR(0, length(hand->gtrs - positions[i]), 1e-3) << i;
        EXPECT_NEAR(1 + i, hand->scal.y, 1e-5);
    }

    // The hand is hidden, but the branch is keyed from the arm. Each model must get its own state,
    // not that of the top of the branch.
    nodeOf(hand)->display = VN_SHOW_HIDDEN;
    vn_savekeyBranchHidden(arm, nodeOf(arm));
    EXPECT_EQ(1, VN_edFindFcv(vn_elementOf(arm), VN_RELGR_PARAM, VN_ATTR_NODE_VISIBLE)->keys[0].value);
    EXPECT_EQ(0, VN_edFindFcv(vn_elementOf(hand), VN_RELGR_PARAM, VN_ATTR_NODE_VISIBLE)->keys[0].value);
}

// At the second frame, the knee still has the goal of its first key, although it has moved along with the hip.
TEST_F(Keying, BringsAMovedChainBackToItsPose)
{
    // foot starts as the hip and becomes the new end with each joint, so after two joints its
    // father is the knee.
    __VN_Model *hip = VN_chainCreate({}, {}), *foot = hip;
    for (const float bend : {0.5f, 0.5f})
        foot = VN_chainAddJoint(foot, /*is3D=*/0, VN_BONE_BY_ANGLES, {0, 0, bend}, 2, VN_IKCNS_NONE);
    const __VN_Model *knee = foot->father;
    VN_Vector positions[2];
    for (int i = 0; i < 2; ++i) {
        VN_sceneFrameUpdate(VN_frameCurrent = 1 + 20 * i);
        const VN_Vector position = {2 * float(i), 0, 0};
        inOneCommand([&] { VN_modelSetTranslation(hip, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW); });
        positions[i] = knee->gtrs;
        inOneCommand(VN_sceneRefresh); // as after any other command
        vn_savekeyBranchAll(hip);
    }
    // Makes sure that the knee moved along with the hip. If both positions were alike, the
    // comparison below could pass without useful keys.
    ASSERT_GT(length(positions[1] - positions[0]), 1);
    for (int i = 0; i < 2; ++i) {
        at(float(1 + 20 * i));
        EXPECT_NEAR(0, length(knee->gtrs - positions[i]), 1e-3) << i;
    }
}

TEST_F(Keying, LeavesOutWhatSomethingElseMoves)
{
    __VN_Model *aimed = shown("aimed"), *target = shown("target"), *chain = shown("chain"),
               *end = shown("end");
    // The target decides where the model points, which leaves it only the roll. The X curve takes
    // this from pathParam[0], so pi / 2 gives 90; neither vrot.x nor the argument 5 counts. The Y
    // curve gets 0 although vrot.y is 2.
    relate(aimed, target, VN_REL_DIRECTION_CONSTRAINT);
    aimed->vrot = {1, 2, 3};
    aimed->pathParam[0] = float(M_PI / 2);
    VN_savekeyModel(aimed, VN_FCV_MODEL_ROTATION_X, 5, /*link=*/0);
    VN_savekeyModel(aimed, VN_FCV_MODEL_ROTATION_Y, 5, /*link=*/0);
    expectKeys(keysOfItem(aimed, VN_GRAF_MODEL), 2,
               {{VN_FCV_MODEL_ROTATION_X, 90}, {VN_FCV_MODEL_ROTATION_Y, 0}}, "only its roll is its own");

    chain->role = VN_ALGO_DYN_CHAIN;
    end->role = VN_ALGO_DYN_EFFECTOR;
    VN_savekeyModel(chain, VN_FCV_MODEL_ROTATION_X, 5, /*link=*/0);
    // The effector must refuse both ways of keying its place, by a path and by an axis. The last
    // check makes sure that a refusal leaves no empty curve behind.
    for (const int type : {VN_FCV_MODEL_PATH, VN_FCV_MODEL_TRANSLATION_X})
        EXPECT_TRUE(says(toldBy([=] { VN_savekeyModel(end, type, 5, /*link=*/0); }),
                         "cannot have a translation path"));
    EXPECT_TRUE(says(toldBy([=] { VN_savekeyModel(end, VN_FCV_SHAPE_INTERPOLATION, 0, /*link=*/0); }),
                     "Invalid selection for shape animation"));
    EXPECT_TRUE(keysOfItem(chain, VN_GRAF_MODEL).empty() && keysOfItem(end, VN_GRAF_MODEL).empty());
}
