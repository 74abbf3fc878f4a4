/*
 * Checks the geometry of cameras, from the matrix and the framing of a box to moves, turns and the
 * shift of a whole scene to the origin. Tests of the arithmetic alone mostly use cameras on the
 * stack from cameraAt; those that need models, curves or a current camera build on the Cameras
 * fixture. The rows of the matrix from VN_camMat are right, up, backward and position, and several
 * tests read the result from there. A test that makes its camera the current one has to clear
 * VN_procData->camera and the list before it frees that camera.
 */
#include <gtest/gtest.h>

#include <math.h>
#include <stdlib.h>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"
#include "editor/matter/camera.h"
#include "tests/anim/animated_scene.h"
#include "tests/editor/dialog_user.h"
#include "tests/near.h"

namespace
{

enum { HDTV = 8 }; // an index of VN_fmtName

VN_Vector row(const float matrix[4][4], int i)
{
    return {matrix[i][0], matrix[i][1], matrix[i][2]};
}

// Gives a perspective camera with default settings apart from its place, interest and roll. The
// roll is in radians and goes into rotation.z.
VN_Camera cameraAt(VN_Vector position, VN_Vector interest, float roll = 0)
{
    VN_Camera camera = {};
    VN_resetCamera(&camera, VN_CAMERA_PERSPECTIVE);
    camera.position = position;
    camera.interest = interest;
    camera.rotation.z = roll;
    return camera;
}

class Cameras : public AnimatedScene
{
  protected:
    void TearDown() override
    {
        VN_glbManip = former;
        AnimatedScene::TearDown();
    }

    // Copied when the fixture is constructed, thus before SetUp and the test itself, so TearDown
    // can write back the modes that a test has changed.
    VN_Manipulation former = VN_glbManip;
};

} // namespace

TEST(Camera, StartsWithThePlaneThatItsFieldOfViewFills)
{
    VN_Camera *camera = VN_newCamera("Camera1", VN_CAMERA_PERSPECTIVE);
    EXPECT_STREQ("Camera1", camera->name);
    EXPECT_NEAR(M_PI / 4, camera->fov, 1e-6);
    // Half of the 45 degrees is 22.5, whose tangent is 0.41421, so the expected value is 41.421.
    // By geometry, that is half of what the field spans at a distance of 100.
    EXPECT_NEAR(100 * tan(M_PI / 8), camera->projPlaneHeight, 1e-4);
    EXPECT_STREQ("Custom aspect", VN_fmtName[camera->pictureFormat]);

    VN_Camera *copy = copyCamera(camera);
    // cameraFree needs the pointer, and disposeCamera sets it to null, so this order can't be
    // turned round. The copy is read only afterwards, which would fail if it shared the name with
    // the original.
    cameraFree(camera);
    disposeCamera(&camera);
    EXPECT_EQ(nullptr, camera);
    EXPECT_STREQ("Camera1", copy->name); // its own string
    cameraFree(copy);
    disposeCamera(&copy);
}

TEST(Camera, TransferTakesTheSettingsAndLeavesWhatBelongsToTheCamera)
{
    VN_Camera from = cameraAt({1, 2, 3}, {4, 5, 6}, 0.5f), to = cameraAt({0, 0, 100}, {0, 0, 0});
    // The names are arrays on the stack, so neither camera may go to cameraFree.
    char fromName[] = "from", toName[] = "to";
    from.name = fromName;
    to.name = toName;
    from.maxCoc = 7;
    from.projPlaneDistance = 8;
    from.blurDepth = from.screenMatrix[2][2] = from.frustum[0] = 9;

    VN_cameraTransfer(&from, &to);
    EXPECT_TRUE(near({4, 5, 6}, to.interest));
    EXPECT_EQ(7, to.maxCoc);
    EXPECT_EQ(8, to.projPlaneDistance);
    EXPECT_STREQ("to", to.name);
    // The fields of the target are still zero. A single 9 taken over from the source would make
    // the sum 9 or more.
    EXPECT_EQ(0, to.blurDepth + to.screenMatrix[2][2] + to.frustum[0]);
}

TEST(Camera, MatrixPlacesIt)
{
    const float half = sqrtf(0.5f);
    // A camera at {100, 0, 0} that looks at the origin has +x behind it, and up {0, 1, 0} crossed
    // with {1, 0, 0} gives right {0, 0, -1}. A roll of a quarter turn takes right to {0, 1, 0} and
    // up to {-1, 0, 0}. If position and interest coincide, the axes of the world are expected and
    // the roll of 1 has no effect.
    const struct {
        VN_Vector position, interest;
        float roll;
        VN_Vector right, up;
    } cases[] = {
        {{0, 0, 100}, {0, 0, 0}, 0, {1, 0, 0}, {0, 1, 0}},
        {{100, 0, 0}, {0, 0, 0}, 0, {0, 0, -1}, {0, 1, 0}},
        {{0.005f, 0, 0}, {0, 0, 0}, 0, {0, 0, -1}, {0, 1, 0}}, // before a jewel in metres
        {{0, 5, 0}, {0, 0, 0}, 0, {1, 0, 0}, {0, 0, -1}},      // straight down
        {{0, 0, 0}, {0, 5, 0}, 0, {1, 0, 0}, {0, 0, 1}},       // straight up
        {{0, 5, 5}, {0, 0, 0}, 0, {1, 0, 0}, {0, half, -half}},
        {{0, 0, 9}, {0, 0, 0}, float(M_PI_2), {0, 1, 0}, {-1, 0, 0}},
        {{3, 4, 5}, {3, 4, 5}, 1, {1, 0, 0}, {0, 1, 0}}, // no direction
    };
    for (const auto &c : cases) {
        VN_Camera camera = cameraAt(c.position, c.interest, c.roll);
        float matrix[4][4];
        VN_camMat(&camera, matrix);
        EXPECT_TRUE(near(c.right, row(matrix, 0)));
        EXPECT_TRUE(near(c.up, row(matrix, 1)));
        // The third axis is derived from the other two, so a mirrored matrix fails here.
        EXPECT_TRUE(near(cross(c.right, c.up), row(matrix, 2))); // backward
        EXPECT_TRUE(near(c.position, row(matrix, 3)));
    }
}

TEST(Camera, FramesABoxByTheAxesOfItsView)
{
    // In the flat views, fov is the height shown, in units of the scene; in perspective it stays
    // an angle, pi / 4. The larger of the box's height and its width divided by the aspect counts.
    // From the right, the box is 18 wide and 6 high, so 18 / 2 = 9 wins; from the top it is 2 wide
    // and 18 high, which gives 18. An empty box still gets 0.2, so the view never shrinks to
    // nothing.
    const struct {
        int view, keepAspect;
        VN_Vector min, max;
        float fov;
    } cases[] = {
        {VN_VIEW_FRONT, 0, {-1, -3, -9}, {1, 3, 9}, 6},
        {VN_VIEW_FRONT, 0, {-8, -3, -9}, {8, 3, 9}, 8}, // as wide as 16 at an aspect of 2
        {VN_VIEW_TOP, 0, {-1, -3, -9}, {1, 3, 9}, 18},
        {VN_VIEW_RIGHT, 0, {-1, -3, -9}, {1, 3, 9}, 9},
        {VN_VIEW_FRONT, 0, {0, 0, 0}, {0, 0, 0}, 0.2f}, // a point
        {VN_VIEW_FCURVES, 1, {0, 0, 0}, {90, 3, 1}, 3},
        {VN_VIEW_PERSPECTIVE, 0, {-1, -3, -9}, {1, 3, 9}, 0.7853982f},
    };
    for (const auto &c : cases) {
        VN_Camera camera = cameraAt({1, 1, 50}, {1, 1, 1});
        camera.viewType = int16_t(c.view);
        camera.aspect = 2;
        // VN_setCamView gets pointers to copies, as the cases are const.
        VN_Vector min = c.min, max = c.max;
        VN_setCamView(&camera, &min, &max, c.keepAspect);

        EXPECT_NEAR(c.fov, camera.fov, 1e-4);
        // The interest goes to the middle of the box and the camera follows with its former
        // offset, 50 - 1 = 49 along z.
        EXPECT_TRUE(near((c.min + c.max) * 0.5f, camera.interest));
        EXPECT_TRUE(near({0, 0, 49}, camera.position - camera.interest)); // the direction is kept
        // With the flag set, the aspect becomes that of the box, 90 / 3 = 30; otherwise the 2 set
        // above remains.
        EXPECT_NEAR(c.keepAspect ? 30 : 2, camera.aspect, 1e-4);
    }
}

TEST(Camera, APictureFormatFromADamagedFileIsTheCustomOne)
{
    VN_Camera camera = cameraAt({0, 0, 1}, {0, 0, 0});
    // The result tells whether the format has changed: 1 the first time, 0 when the same one is
    // set again.
    EXPECT_EQ(1, VN_camAspSet(&camera, HDTV));
    EXPECT_FLOAT_EQ(1.777778f, camera.aspect);
    EXPECT_EQ(0, VN_camAspSet(&camera, HDTV));
    // Such numbers must not be used as an index of the table; the custom aspect takes their place.
    for (int format : {-1, 15, 1 << 30}) {
        VN_camAspSet(&camera, format);
        EXPECT_EQ(VN_fmtAspect[VN_FORMAT_CUSTOM_ASPECT], camera.aspect);
    }
}

TEST(Camera, ResetOfAPerspectiveViewKeepsItsPictureFormat)
{
    VN_Camera defaults = cameraAt({0, 0, 70}, {0, 0, 0});
    defaults.viewType = VN_VIEW_PERSPECTIVE;
    VN_Camera camera = cameraAt({1, 2, 3}, {9, 9, 9}, /*roll=*/1);
    camera.viewType = VN_VIEW_PERSPECTIVE;
    camera.pictureFormat = HDTV;
    camera.aspect = 1.777778f;
    camera.customAspect = 1.5f;
    camera.customWidth = 3;
    camera.customHeight = 2;

    VN_camReset(&camera, &defaults);
    EXPECT_TRUE(near({0, 0, 70}, camera.position));
    EXPECT_EQ(0, camera.rotation.z);
    EXPECT_EQ(HDTV, camera.pictureFormat);
    EXPECT_FLOAT_EQ(1.5f, camera.customAspect);
    EXPECT_EQ(3, camera.customWidth);
    EXPECT_EQ(2, camera.customHeight);
    // The width of the plane has to follow the aspect that was kept, not the one of the defaults.
    EXPECT_FLOAT_EQ(camera.projPlaneHeight * 1.777778f, camera.projPlaneWidth);

    camera.viewType = VN_VIEW_SCHEMATIC; // such views keep what they show
    camera.position = {5, 5, 5};
    VN_camReset(&camera, &defaults);
    EXPECT_TRUE(near({5, 5, 5}, camera.position));
}

TEST_F(Cameras, MoveAndTurnInTheirOwnAxesOrTheWorlds)
{
    const VN_Vector ahead = {0, 0, -10}, left = {0, float(M_PI_2), 0};
    VN_Camera camera = cameraAt({100, 0, 0}, {0, 0, 0});

    VN_glbManip.translateMode = VN_MANIP_LCL;
    VN_addCamTrans(&camera, &ahead);
    // The camera looks along -x, so 10 ahead in its own axes takes x from 100 to 90.
    EXPECT_TRUE(near({90, 0, 0}, camera.position));
    VN_glbManip.translateMode = VN_MANIP_GBL;
    VN_addCitTrans(&camera, &ahead);
    // In the axes of the world, the same step goes along -z. The result also shows that the move
    // before left the interest at the origin.
    EXPECT_TRUE(near(ahead, camera.interest));

    for (int mode : {VN_MANIP_LCL, VN_MANIP_GBL}) {
        VN_glbManip.rotateMode = mode;
        camera = cameraAt({100, 0, 0}, {0, 0, 0});
        VN_addCamRot(&camera, &left);
        // Left of a view along -x is +z, so the interest swings from the origin to {100, 0, 100},
        // still 100 away. Both modes agree because the camera stands upright and its own y axis is
        // that of the world.
        EXPECT_TRUE(near({100, 0, 100}, camera.interest, 0.01f));
        EXPECT_NEAR(0, camera.rotation.z, 1e-4);
    }
}

TEST_F(Cameras, HoldTheirHeadTowardsAModel)
{
    VN_Camera *camera = VN_procData->camera = VN_newCamera("cam", VN_CAMERA_PERSPECTIVE);
    VN_graflistAddData(list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    __VN_Model *model = addModel("up");
    const int cameraElem = vn_elementOf(camera)->index;
    VN_elemdictAddUnCompleteRelation(dict, &VN_RD, chapter(VN_CHAP_CAMERAS), chapter(VN_CHAP_MODELS),
                                     cameraElem, vn_elementOf(model)->index, VN_REL_CAMERA_UP_VECTOR, 1, 0,
                                     nullptr, /*active=*/1);

    float matrix[4][4];
    for (const VN_Vector position : {VN_Vector{50, 0, 40}, VN_Vector{-50, 50, 40}}) {
        model->gtrs = position;
        VN_camMat(camera, matrix); // the roll takes effect from the next call on
        VN_camMat(camera, matrix);
        // The right axis is at right angles to the way to the model, and the up axis points to its
        // side, so the model is straight above in the picture. The second position, left of the
        // centre, needs a roll the other way.
        EXPECT_NEAR(0, dot(row(matrix, 0), position), 0.001);
        EXPECT_GT(dot(row(matrix, 1), position), 0);
    }

    const float roll = camera->rotation.z;
    model->gtrs = {0, 0, 20}; // in the line of sight
    VN_camMat(camera, matrix);
    // From this place no upward direction can be derived, so the last roll has to stay, to the
    // bit.
    EXPECT_EQ(roll, camera->rotation.z);

    VN_procData->camera = nullptr;
    VN_graflistClear(list);
    cameraFree(camera);
    disposeCamera(&camera);
}

TEST_F(Cameras, GoToTheOriginWithTheWholeScene)
{
    VN_glbManip.translateMode = VN_MANIP_GBL;
    VN_Camera *camera = VN_procData->camera = VN_newCamera("cam", VN_CAMERA_PERSPECTIVE);
    camera->position = {10, 20, 30};
    VN_graflistAddData(list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);

    __VN_Model *root = newModel("root"), *son = newModel("son", root);
    VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    light *lamp = VN_newLight(VN_LIGHT_POINT), *sky = VN_newLight(VN_LIGHT_INFINITE);
    lamp->position = {1, 1, 1};

    // A single key with the value 100 holds the curve at 100 at all times, so each expected value
    // below starts from 100.
    const auto keyed = [&](fcurve *curve) {
        VN_fcurveAddKey(curve, VN_fkeyCreate(0, 100, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
        return curve;
    };
    const fcurve *rootY = keyed(animate(root, VN_FCV_MODEL_TRANSLATION_Y)),
                 *sonY = keyed(animate(son, VN_FCV_MODEL_TRANSLATION_Y));
    const fcurve *lampZ = keyed(animate(VN_CHAP_LIGHTS, vn_elementOf(lamp)->index, VN_FCV_LIGHT_POSITION_Z));
    const fcurve *skyZ = keyed(animate(VN_CHAP_LIGHTS, vn_elementOf(sky)->index, VN_FCV_LIGHT_POSITION_Z));
    const fcurve *fogBase = keyed(animate(VN_CHAP_SCENES, 0, VN_FCV_FOG_BASE));

    VN_sceneFrameUpdate(VN_frameCurrent); // as at the end of a load

    // Objects that follow a curve are moved together with it.
    PresentUser user;
    user.answers = {0};
    VN_camAndScnToOrigin();
    EXPECT_TRUE(near({0, 0, 0}, camera->position));
    // Whatever has a place in the world moves by {-10, -20, -30}. The root goes from {0, 100, 0}
    // to {-10, 80, -30}, and the lamp from {1, 1, 100} to {-9, -19, 70}.
    EXPECT_TRUE(near({-10, -20, -30}, camera->interest));
    EXPECT_TRUE(near({-10, 80, -30}, root->gtrs));
    EXPECT_TRUE(near({0, 100, 0}, son->trans));
    EXPECT_TRUE(near({-9, -19, 70}, lamp->position));
    EXPECT_TRUE(near({1, 1, 100}, sky->position)); // a direction

    // The keys have to move too, or the next evaluation would put the objects back where they
    // were.
    EXPECT_EQ(80, rootY->keys[0].value);
    EXPECT_EQ(100, sonY->keys[0].value); // moves with its father
    EXPECT_EQ(70, lampZ->keys[0].value);
    EXPECT_EQ(100, skyZ->keys[0].value);
    EXPECT_EQ(80, fogBase->keys[0].value); // a height
    EXPECT_EQ(80, VN_defaultControl.fog.fobase);

    VN_procData->camera = nullptr;
    VN_graflistClear(list);
    cameraFree(camera);
    disposeCamera(&camera);
    VN_lightDispose(lamp);
    VN_lightDispose(sky);
}

// The end of a held chain has a position in world space, even if the leg is too short to reach it at the current frame.
TEST_F(Cameras, GoToTheOriginWithHeldChains)
{
    VN_glbManip.translateMode = VN_MANIP_GBL;
    VN_Camera *camera = VN_procData->camera = VN_newCamera("cam", VN_CAMERA_PERSPECTIVE);
    VN_graflistAddData(list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    __VN_Model *hips = VN_chainCreate({}, {}),
               *knee = VN_chainAddJoint(hips, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, -1.2f}, 4,
                                        VN_IKCNS_UP_VECTOR),
               *foot =
                   VN_chainAddJoint(knee, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, -0.8f}, 4, VN_IKCNS_NONE);
    models.push_back(hips);
    // The hips go 12 units along x while two bones of 4 reach 8 at most, so the foot can't stay
    // where it is held.
    animate(hips, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1, 12}});

    constexpr int last = 25; // the leg is stretched there
    // Evaluates the frames in ascending order and stores three positions for each: hips, father of
    // the foot, foot. Entry i thus belongs to frame i / 3 + 1 and part i % 3.
    const auto film = [=] {
        std::vector<VN_Vector> positions;
        for (int frame = 1; frame <= last; ++frame) {
            VN_frameCurrent = frame;
            VN_sceneUpdate(VN_frameToSec(frame));
            for (const __VN_Model *model : {hips, foot->father, foot})
                positions.push_back(model->gtrs);
        }
        return positions;
    };
    // The move is made once while the leg still reaches its hold and once while it is stretched.
    // In the second case the foot is not where the chain is held, so an offset taken from the foot
    // alone would show in the earlier frames.
    for (const int frame : {1, last}) {
        SCOPED_TRACE(frame);
        const std::vector<VN_Vector> before = film();
        // The last foot position against that of frame 1: a shift of more than 1 proves that the
        // leg was really dragged along.
        ASSERT_GT(length(before.back() - before[2]), 1);
        VN_frameCurrent = frame;
        // film has left the scene at the last frame, so the frame under test is evaluated again
        // before the move.
        VN_sceneUpdate(VN_frameToSec(frame));
        // Set in each pass, because the move takes the camera back to the origin.
        const VN_Vector offset = camera->position = {10, 20, 30};
        PresentUser user;
        user.answers = {0};
        VN_camAndScnToOrigin();
        const std::vector<VN_Vector> after = film();
        for (size_t i = 0; i < before.size(); ++i)
            ASSERT_TRUE(near(before[i] - offset, after[i], 0.02f))
                << "frame " << i / 3 + 1 << ", part " << i % 3;
    }

    VN_procData->camera = nullptr;
    VN_graflistClear(list);
    cameraFree(camera);
    disposeCamera(&camera);
}

// The model is moved, turned and stretched: the direction of the polygon in world space counts.
TEST_F(Cameras, LookStraightAtAPolygon)
{
    VN_Camera *camera = VN_procData->camera = VN_newCamera("cam", VN_CAMERA_PERSPECTIVE);
    camera->position = {0, 0, 7};
    camera->interest = {0, 0, 0};
    __VN_Model *model = newModel("roof");
    VN_Mesh *mesh = VN_meshCube({1, 1, 1}, {-1, -1, -1}); // faces outwards
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
    const VN_Vector wide = {4, 1, 1}, turned = {0, 0, 0.5f}, position = {10, 0, 0};
    VN_modelSetState(model, &wide, &turned, &position);
    // The node is added unselected, so it is entered as the last selected one by hand before
    // vn_arbitraryView is called.
    list->lastSelected = VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);

    for (int i = 0; i < mesh->nbPolygons; ++i) {
        mesh->polygons[i].flags |= VN_POLYGON_SELECTED;
        vn_arbitraryView();
        const VN_Vector sight = camera->interest - camera->position;
        // The camera began 7 away from its interest and isn't reset between polygons, so each view
        // has to keep the distance of the one before.
        EXPECT_NEAR(7, length(sight), 1e-4f);
        VN_Vector centre = {};
        for (int corner = 0; corner < 4; ++corner) {
            VN_Vector point;
            VN_vectorMultiplyMatrix(&mesh->vertices[mesh->polygons[i].nodes[corner].vertex].position,
                                    model->gmat, &point, 1);
            // If this holds for all four corners, the interest lies in the plane of the polygon
            // and the line of sight is perpendicular to it.
            EXPECT_NEAR(0, dot(sight, point - camera->interest), 1e-4f) << "polygon " << i;
            centre += point * 0.25f;
        }
        // centre - position points from the origin of the model out through the face. The sight
        // has to run against it; a positive product would mean a view from behind.
        EXPECT_LT(dot(sight, centre - position), 0) << "from outside";
        // Cleared so that the next pass finds exactly one selected polygon.
        mesh->polygons[i].flags = 0;
    }

    VN_procData->camera = nullptr;
    VN_graflistClear(list);
    cameraFree(camera);
    disposeCamera(&camera);
}
