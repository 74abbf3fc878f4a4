// The camera of a scene

#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/matter/camera.h"
#include "core/model/model.h"
#include "sceneapi/camera.h"
#include "sceneapi/element.h"
#include "sceneapi/types.h"
#include "tests/sceneapi/scenes.h"

namespace
{

TEST_F(Scenes, BeginWithAHiddenCamera)
{
    const VN_Camera *camera = qln_sceneGetCamera(&other);
    ASSERT_TRUE(camera);
    EXPECT_STREQ("Camera1", camera->name);
    EXPECT_EQ(VN_VIEW_PERSPECTIVE, camera->viewType);

    const int cameras = other.chapIds.id[VN_CHAP_CAMERAS];
    // The chapter has two elements for one camera, and both point to the same data. The tests
    // below use element 0 as the camera and element 1 as its interest.
    const VN_ElemList &list = VN_elemDicts[other.dictIndex]->chapters[cameras];
    ASSERT_EQ(2, list.nbElems);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(camera, list.elems[i]->data) << i;
        EXPECT_EQ(VN_SHOW_HIDDEN, list.elems[i]->grafNode->display) << i;
    }
}

TEST_F(Scenes, BringTheirCameraAndCurvesWithThem)
{
    // `other` comes twice, so that returning to a scene is checked as well as entering it for the
    // first time.
    for (const QLN_Scene &scene : {other, own, other}) {
        ASSERT_EQ(0, QLN_sceneSetCurrent(&scene));
        EXPECT_EQ(qln_sceneGetCamera(&scene), VN_procData->camera);
        QLN_Scene now = {};
        ASSERT_EQ(0, QLN_sceneGetCurrent(&now));
        EXPECT_EQ(scene.fcvGrafIndex, now.fcvGrafIndex);
    }
}

TEST_F(Scenes, KeepTheAspectRatioThatTheirCameraIsGiven)
{
    const QLN_Elem camera = {other.dictIndex, other.chapIds.id[VN_CHAP_CAMERAS], 0, -1, 0};
    float aspect = 0;
    // With two different ratios, a value that was merely the default or was never replaced cannot
    // pass.
    for (float wanted : {1.5f, 0.75f}) {
        EXPECT_EQ(0, QLN_cameraSetAspectRatio(&other, &camera, wanted));
        EXPECT_EQ(0, QLN_cameraGetAspectRatio(&other, &camera, &aspect));
        EXPECT_FLOAT_EQ(wanted, aspect);
    }
    // The calls above name `other`, but the scene that was current must still be current after
    // them.
    EXPECT_TRUE(isCurrent(own));

    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_cameraGetAspectRatio(&other, &camera, nullptr));
    EXPECT_EQ("16 QLN_cameraGetAspectRatio(): cmaspr: Null or Invalid argument|", said());
}

TEST_F(Scenes, TellCamerasFromOtherElementsIfAsked)
{
    // With all the flags off, even a model passes as a camera.
    qln_verifyFlagClear(/*bits=*/-1);
    add(other, VN_modelAllocate("cube"));
    const QLN_Elem model = {other.dictIndex, other.chapIds.id[VN_CHAP_MODELS], 0, -1, 0};
    const QLN_Elem interest = {other.dictIndex, other.chapIds.id[VN_CHAP_CAMERAS], 1, -1, 0};
    EXPECT_EQ(0, qln_cameraVerify(&other, &model));

    qln_verifyFlagSet(QLN_VERIFY_CAMERAS);
    // The interest passes too, because it is an element of the camera chapter.
    EXPECT_EQ(0, qln_cameraVerify(&other, &interest));
    EXPECT_EQ(QLN_ERR_ELEMENT_KIND, qln_cameraVerify(&other, &model));
    EXPECT_EQ(0, qln_verifyFlagGet(QLN_VERIFY_ELEMENTS));
    // The flags are set without naming a scene, so this one is taken back before the test ends.
    qln_verifyFlagClear(QLN_VERIFY_CAMERAS);
    EXPECT_EQ("73 Element is not a Camera|", said());
}

} // namespace
