// Cameras and models that follow curves

#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/matter/camera.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/camera.h"
#include "sceneapi/element.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/relation.h"
#include "tests/sceneapi/scenes.h"

namespace
{

// Sets up a straight rail and the scene's camera, and gives tests a way to look behind the
// handles: at the camera's record, at the animation curves and at a model that follows a path.
class Paths : public Scenes
{
  protected:
    void SetUp() override
    {
        Scenes::SetUp();
        VN_Spline *spline = VN_splineAllocate();
        for (int i = 0; i < 2; ++i) {
            // The rail runs along x from 0 to 10.
            const VN_Vector point = {10.0f * i, 0, 0};
            VN_splineAddPoint(spline, i, &point);
        }
        // This call returns 1 when it succeeds, while most others here return 0.
        ASSERT_EQ(1, qln_elemCreateModel(&other, spline, VN_MODELTYPE_SPLINE, &rail));
        // The first element of the chapter of cameras.
        camera = {other.dictIndex, other.chapIds.id[VN_CHAP_CAMERAS], 0, -1, 0};
    }

    // Read anew on each call, so tests see the camera as it is after the last change.
    const VN_Camera &record() const { return *qln_sceneGetCamera(&other); }

    // Finds a curve by its type, by trying the first 100 places of the animation chapter. Returns
    // null if none of them has such a curve, which tests use to check that a curve is gone.
    fcurve *curve(int type)
    {
        for (int i = 0; i < 100; ++i) {
            const QLN_Elem handle = {other.dictIndex, other.chapIds.id[VN_CHAP_ANIMATION], i, -1, 0};
            __VN_Elem *elem;
            fcurve *result = nullptr;
            // Many of the places are empty and the lookup fails there. The filter is raised just
            // for that lookup and set back before anything is returned.
            VN_errorSetFilter(VN_SEVERITY_MODE + 1);
            const int status = fcurveQLN2VN(&handle, &elem, &result);
            VN_errorSetFilter(0);
            if (status == 0 && result->type == type)
                return result;
        }
        return nullptr;
    }

    // Lets a model follow a path.
    int follow(const QLN_Elem &path, const QLN_Elem &follower, __VN_Model **model)
    {
        return qln_inScene(&other, [&] {
            __VN_Elem *elem;
            __VN_Model *pathModel;
            EXPECT_EQ(0, qln_elemGetModel(&other, &path, &elem, &pathModel));
            // The follower's model is stored for the caller before the relation is tried, so a
            // test can look at its path even when the relation is refused.
            EXPECT_EQ(0, qln_elemGetModel(&other, &follower, &elem, model));
            return qln_relationCreatePath(&path, pathModel, &follower, elem, &(*model)->path,
                                          VN_ATTR_MODEL_TRANSLATION, VN_REL_POSITION_CONSTRAINT,
                                          VN_REL_MODEL_PATH, VN_FCV_MODEL_PATH);
        });
    }

    QLN_Elem rail, camera;
};

// A new path takes its times from the scene. The camera's position and its interest have separate
// paths, so one can exist without the other and has its own timing.
TEST_F(Paths, LeadFromTheFirstFrameToTheLast)
{
    ASSERT_EQ(0, qln_cameraRelationCreateCamPath(&other, &rail, &camera)) << said();
    EXPECT_TRUE(record().positionPath);
    EXPECT_FALSE(record().interestPath);

    float start = -1, end = -1, first = 0, last = 0;
    // The frames belong to the current scene, so they are read and turned into seconds inside
    // `other`.
    qln_inScene(&other, [&] {
        first = VN_frameToSec(VN_frameStart);
        last = VN_frameToSec(VN_frameEnd);
        return 0;
    });
    EXPECT_EQ(0, QLN_cameraRelationGetCamPathTiming(&other, &rail, &camera, &start, &end)) << said();
    EXPECT_FLOAT_EQ(first, start);
    EXPECT_FLOAT_EQ(last, end);

    // Emptied so that the text below holds nothing but the message of the refused second path.
    said().clear();
    EXPECT_EQ(VN_ERR_ERROR, qln_cameraRelationCreateCamPath(&other, &rail, &camera));
    EXPECT_EQ(
        "4 qln_relationCreatePath(): Object already has Path constraint, destroy that constraint before "
        "creating new one|",
        said());
    // The rail leads only the position so far, so there is no timing for the interest.
    EXPECT_EQ(VN_ERR_ERROR, QLN_cameraRelationGetCamIntPathTiming(&other, &rail, &camera, &start, &end));

    ASSERT_EQ(0, qln_cameraRelationCreateCamIntPath(&other, &rail, &camera)) << said();
    EXPECT_EQ(0, QLN_cameraRelationSetCamIntPathTiming(&other, &rail, &camera, 1, 3)) << said();
    EXPECT_EQ(0, QLN_cameraRelationGetCamIntPathTiming(&other, &rail, &camera, &start, &end)) << said();
    EXPECT_EQ(1, start);
    EXPECT_EQ(3, end);
    // The position path must still end with the last frame, not at 3 like the interest path.
    EXPECT_EQ(0, QLN_cameraRelationGetCamPathTiming(&other, &rail, &camera, &start, &end));
    EXPECT_FLOAT_EQ(last, end);
}

TEST_F(Paths, StretchTheirKeysToNewTimes)
{
    ASSERT_EQ(0, qln_cameraRelationCreateCamPath(&other, &rail, &camera)) << said();
    EXPECT_EQ(0, QLN_cameraRelationSetCamPathTiming(&other, &rail, &camera, 0, 4)) << said();
    fcurve *keys = curve(VN_FCV_CAMERA_PATH);
    ASSERT_TRUE(keys);
    // A third key between the two that a path starts with. Its slope is set so that the test sees
    // whether slopes are stretched along with the times.
    VN_fcurveAddKey(keys, VN_fkeyCreate(1, 50, 10, /*slopeFlags=*/1, VN_INTERP_SPLINE));
    ASSERT_EQ(3, keys->nbKeys);

    // The span grows from 4 to 6 seconds, a factor of 1.5. The middle key goes from 1 to 2 + 1 *
    // 1.5 = 3.5, and its slope is divided by 1.5 because the same rise now takes longer. Values
    // stay, so the last key still has 100.
    EXPECT_EQ(0, QLN_cameraRelationSetCamPathTiming(&other, &rail, &camera, 2, 8));
    EXPECT_FLOAT_EQ(2, keys->keys[0].time);
    EXPECT_FLOAT_EQ(3.5f, keys->keys[1].time);
    EXPECT_FLOAT_EQ(10 / 1.5f, keys->keys[1].leftSlope);
    EXPECT_FLOAT_EQ(8, keys->keys[2].time);
    EXPECT_FLOAT_EQ(100, keys->keys[2].value);
}

// A path can be ended in two ways. After both, the camera must be able to follow a path again.
TEST_F(Paths, EndWithoutATrace)
{
    // The second round also proves that the first left nothing behind, since a camera that still
    // had a path would refuse a new one.
    for (bool byCurve : {false, true}) {
        ASSERT_EQ(0, qln_cameraRelationCreateCamPath(&other, &rail, &camera)) << said();
        // One way destroys only the curve, and the relation must go with it. The other destroys
        // the relation, and the curve must go with it.
        if (byCurve) {
            QLN_Elem handle;
            ASSERT_EQ(0, QLN_fcurveGet(&other, &camera, VN_FCV_CAMERA_PATH, &handle)) << said();
            EXPECT_EQ(0, QLN_fcurveDestroy(&other, &handle)) << said();
        } else
            EXPECT_EQ(0,
                      qln_relationDestroyPath(&other, &rail, &camera, VN_REL_CAMERA_PATH, VN_FCV_CAMERA_PATH))
                << said();

        EXPECT_FALSE(record().positionPath);
        EXPECT_FALSE(curve(VN_FCV_CAMERA_PATH));
        float start, end;
        EXPECT_EQ(VN_ERR_ERROR, QLN_cameraRelationGetCamPathTiming(&other, &rail, &camera, &start, &end));
    }
}

// After a path is deleted, nothing may follow it any more, and the next path must start with its own times.
TEST_F(Paths, LetGoOfTheirFollowersWhenTheyAreDeleted)
{
    VN_Spline *spline = VN_splineAllocate();
    for (int i = 0; i < 4; ++i) {
        const VN_Vector point = {10.0f * i, 0, 0};
        VN_splineAddPoint(spline, i, &point);
    }
    __VN_NurbsCrv *line = VN_spline2NurbsCrvKeepCurve(spline);
    // The conversion leaves the spline alone, so it must be freed here.
    VN_splineDispose(&spline);
    QLN_Elem curved, car;
    ASSERT_EQ(1, qln_elemCreateModel(&other, line, VN_MODELTYPE_NURBS_CURVE, &curved));
    ASSERT_EQ(1, qln_elemCreateModel(&other, nullptr, VN_MODELTYPE_NULL, &car));
    // Both kinds of path are tried with the same camera and the same car, so the second round
    // works only if both were released in the first.
    for (QLN_Elem *path : {&rail, &curved}) {
        ASSERT_EQ(0, qln_cameraRelationCreateCamPath(&other, path, &camera)) << said();
        __VN_Model *model;
        ASSERT_EQ(0, follow(*path, car, &model)) << said();
        ASSERT_TRUE(model->path);
        ASSERT_EQ(0, QLN_cameraRelationSetCamPathTiming(&other, path, &camera, 7, 8)) << said();
        ASSERT_EQ(0, QLN_elementDestroy(&other, path)) << said();

        // Both ends must be clean: the followers no longer point to a path, and the curves that
        // timed them are gone.
        EXPECT_FALSE(record().positionPath);
        EXPECT_FALSE(curve(VN_FCV_CAMERA_PATH));
        EXPECT_FALSE(curve(VN_FCV_MODEL_PATH));
        EXPECT_FALSE(model->path);
    }
}

// Two curves can't follow each other.
TEST_F(Paths, DontGoInCircles)
{
    VN_Spline *spline = VN_splineAllocate();
    const VN_Vector point = {};
    VN_splineAddPoint(spline, 0, &point);
    QLN_Elem second;
    ASSERT_EQ(1, qln_elemCreateModel(&other, spline, VN_MODELTYPE_SPLINE, &second));

    __VN_Model *model;
    // The second curve follows the rail, which is allowed.
    EXPECT_EQ(0, follow(rail, second, &model)) << said();
    EXPECT_TRUE(model->path);
    // Now the rail would follow its own follower. `model` is the rail's model here, and its path
    // must stay empty after the refusal.
    EXPECT_EQ(VN_ERR_ERROR, follow(second, rail, &model));
    EXPECT_FALSE(model->path);
    EXPECT_EQ("4 qln_relationCreatePath(): Path constraint would cause a cycle, not set|", said());
}

TEST_F(Paths, AreCurves)
{
    add(other, VN_modelAllocate("cube"));
    // The cube was added right after the rail, so it has the next index in the same chapter.
    const QLN_Elem cube = {other.dictIndex, rail.chapid, rail.elemid + 1, -1, 0};
    EXPECT_EQ(VN_ERR_ERROR, qln_cameraRelationCreateCamPath(&other, &cube, &camera));
    EXPECT_EQ("4 qln_relationCreatePath(): Path must be Spline or NURBS Curve|", said());
}

} // namespace
