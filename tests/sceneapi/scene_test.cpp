/*
 * Checks the handles of scenes and the exchange of settings between them. The current scene's
 * settings are in globals such as VN_defaultControl and VN_frameEnd; a switch puts them away with
 * the old scene and brings in those of the new one. The tests therefore write globals, switch by
 * one of several ways, and then look at the globals or at the stored settings of the scene that
 * isn't current. Stale handles, listing, threads and version texts are covered too.
 */
#include "sceneapi/scene.h"

#include <string.h>

#include <thread>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist.h"
#include "core/system/scaling_method.h"
#include "core/system/text.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/types.h"
#include "tests/sceneapi/scenes.h"

namespace
{

TEST_F(Scenes, ANewOneIsCompleteButNotCurrent)
{
    EXPECT_TRUE(isCurrent(own));
    EXPECT_EQ(&VN_grafLists[own.fcvGrafIndex], VN_scngl);
    EXPECT_EQ(0, qln_sceneVerify(&other));
    EXPECT_EQ(33, VN_elemDicts[other.dictIndex]->nbChapters);
    EXPECT_EQ(1, VN_elemDicts[other.dictIndex]->chapters[other.chapIds.id[VN_CHAP_SCENES]].nbElems);

    // These two defaults serve again further down as the signs of an untouched new scene.
    EXPECT_STREQ("default", qln_sceneGetRenCtrl(&other)->rleprefx);
    EXPECT_EQ(100, qln_sceneGetPlayCtrl(&other)->end);

    ASSERT_TRUE(qln_sceneGetCamera(&other));
    EXPECT_STREQ("Camera1", qln_sceneGetCamera(&other)->name);
}

TEST_F(Scenes, AreSetFromOutsideOneByOne)
{
    // Neither start value is a scaling type, so a getter that writes nothing is noticed.
    int ofOwn = -1, ofOther = -1;
    EXPECT_EQ(0, QLN_sceneSetScalingType(&other, VN_SCALING_CLASSICAL)) << said();
    EXPECT_EQ(0, QLN_sceneGetScalingType(&own, &ofOwn));
    EXPECT_EQ(0, QLN_sceneGetScalingType(&other, &ofOther));
    // The plus makes plain numbers of the constants, so that both pairs have the same type.
    EXPECT_EQ(std::pair(+VN_SCALING_DEFAULT, +VN_SCALING_CLASSICAL), std::pair(ofOwn, ofOther));
}

// Each scene must keep its settings while the other is current, including texts, which the core frees and replaces.
TEST_F(Scenes, KeepTheirOwnSettings)
{
    VN_strSet(&VN_defaultControl.rleprefx, "first");
    VN_frameEnd = 40;
    VN_glbManip.scalingMethod = VN_SCALING_CLASSICAL;
    VN_rightHand = VN_glbSchem.useDefColours = 0; // the first turns surfaces; both are saved

    ASSERT_EQ(0, QLN_sceneSetCurrent(&other));
    EXPECT_TRUE(isCurrent(other));
    EXPECT_EQ(&VN_grafLists[other.fcvGrafIndex], VN_scngl);
    // The second scene must show its defaults here, and none of the values just given to the
    // first.
    EXPECT_STREQ("default", VN_defaultControl.rleprefx);
    EXPECT_EQ(100, VN_frameEnd);
    EXPECT_EQ(0, VN_glbManip.scalingMethod);
    EXPECT_EQ(std::pair(1, 1), std::pair(VN_rightHand, VN_glbSchem.useDefColours));
    VN_strSet(&VN_defaultControl.rleprefx, "second");
    VN_frameEnd = 50;

    // The reset leads back to the host's own scene and must also store what was changed in the
    // second, which the last switch below verifies.
    ASSERT_EQ(0, QLN_sceneReset());
    EXPECT_STREQ("first", VN_defaultControl.rleprefx);
    EXPECT_EQ(40, VN_frameEnd);
    EXPECT_EQ(1, VN_glbManip.scalingMethod);
    EXPECT_EQ(std::pair(0, 0), std::pair(VN_rightHand, VN_glbSchem.useDefColours));
    // The own scene outlives this test, so both flags are turned on again for the tests that
    // follow.
    VN_rightHand = VN_glbSchem.useDefColours = 1;

    ASSERT_EQ(0, QLN_sceneSetCurrent(&other));
    EXPECT_STREQ("second", VN_defaultControl.rleprefx);
    EXPECT_EQ(50, VN_frameEnd);
}

// What is done inside a scene must stay there.
TEST_F(Scenes, AVisitLeavesTheOtherSceneCurrentAndItsWorkBehind)
{
    const int status = qln_inScene(&other, [&] {
        EXPECT_TRUE(isCurrent(other));
        VN_strSet(&VN_defaultControl.rleprefx, "visited");
        // The value returned inside becomes the result of the visit, so callers can pass errors on
        // through it.
        return 17;
    });
    EXPECT_EQ(17, status);
    EXPECT_TRUE(isCurrent(own));
    EXPECT_STREQ("visited", qln_sceneGetRenCtrl(&other)->rleprefx);
}

TEST_F(Scenes, ASwapToTheCurrentOneTouchesNothing)
{
    // No scene has the index -7. If it is still there afterwards, nothing was saved.
    QLN_Scene saved = {-7, -7, -7, {}};
    int swapped = 5;
    EXPECT_EQ(0, QLN_sceneSwap(&own, &saved, &swapped));
    // The 5 must become 0, which tells the caller that there is nothing to swap back.
    EXPECT_EQ(0, swapped);
    EXPECT_EQ(-7, saved.dictIndex);
}

TEST_F(Scenes, RefuseWhatIsNoScene)
{
    // The copy keeps the old indexes, while the destruction sets the index in `other` to -1. The
    // loop thus tries both a stale handle and a cleared one.
    QLN_Scene gone = other, saved;
    int swapped;
    ASSERT_EQ(0, QLN_sceneDestroy(&other));
    EXPECT_EQ(-1, other.dictIndex);

    for (const QLN_Scene *scene : {&gone, &other}) {
        EXPECT_EQ(QLN_ERR_SCENE, QLN_sceneSetCurrent(scene));
        EXPECT_EQ(QLN_ERR_SCENE, QLN_sceneSwap(scene, &saved, &swapped));
        // `swapped` has no start value, so the call must write it even when it fails.
        EXPECT_EQ(0, swapped);
        EXPECT_EQ(VN_ERR_DICTIONARY, QLN_sceneDestroy(&gone));
        EXPECT_EQ(nullptr, qln_sceneGetRenCtrl(scene));
        EXPECT_EQ(nullptr, qln_sceneGetCamera(scene));
    }
    EXPECT_TRUE(isCurrent(own));
    // The own scene can't be destroyed at all, and the error differs from the one for a scene that
    // is merely current.
    EXPECT_EQ(VN_ERR_DICTIONARY, QLN_sceneDestroy(&own));
}

TEST_F(Scenes, TheCurrentOneCannotBeDestroyed)
{
    ASSERT_EQ(0, QLN_sceneSetCurrent(&other));
    EXPECT_EQ(QLN_ERR_SCENE, QLN_sceneDestroy(&other));
    // The message brings its own line break; the handler adds the bar.
    EXPECT_EQ("71 Can't destroy current scene\n|", said());
    EXPECT_EQ(0, qln_sceneVerify(&other));
}

TEST_F(Scenes, AreListedAsFarAsAskedFor)
{
    QLN_Scene third;
    ASSERT_EQ(0, QLN_sceneCreate(&third));
    int count = 0;
    ASSERT_EQ(0, QLN_sceneGetNb(&count));

    // There is room for one more than exist, because the test also asks for too many.
    std::vector<QLN_Scene> scenes(count + 1);
    EXPECT_EQ(0, QLN_sceneGet(count, scenes.data()));
    EXPECT_EQ(own.dictIndex, scenes[0].dictIndex);
    // The bytes are compared, so every member of the listed handle must match, not just the index.
    EXPECT_EQ(0, memcmp(&scenes[count - 1], &third, sizeof third)) << "the handle that the creation gave";

    EXPECT_EQ(QLN_ERR_COUNT, QLN_sceneGet(count + 1, scenes.data()));
    // The surplus entry is marked as no scene, while the call reports the wrong count.
    EXPECT_EQ(-1, scenes[count].dictIndex);
    // Asking for too few is reported as well, yet the first scene is delivered. That overwrites
    // `third`, so the cleanup below uses the list.
    EXPECT_EQ(QLN_ERR_COUNT, QLN_sceneGet(1, &third));
    EXPECT_EQ(own.dictIndex, third.dictIndex);

    QLN_sceneDestroy(&scenes[count - 1]);
}

// Hosts can load on one thread and render on another.
TEST_F(Scenes, AreTheSameForAnotherThread)
{
    // The second scene is still current when the thread starts, so its changed prefix is in the
    // globals and not yet put away.
    ASSERT_EQ(0, QLN_sceneSetCurrent(&other));
    VN_strSet(&VN_defaultControl.rleprefx, "changed");

    std::thread([&] {
        EXPECT_EQ(0, QLN_sceneSetCurrent(&other));
        EXPECT_TRUE(isCurrent(other));
        EXPECT_STREQ("changed", VN_defaultControl.rleprefx);
        // The reset made here has to hold for the first thread too: the current scene belongs to
        // the process. The join keeps the two from running at once.
        EXPECT_EQ(0, QLN_sceneReset());
    }).join();

    QLN_Scene now;
    ASSERT_EQ(0, QLN_sceneGetCurrent(&now));
    EXPECT_EQ(own.dictIndex, now.dictIndex);
    EXPECT_TRUE(isCurrent(own));
}

// After a visit, the current scene gets its playback settings back, except the pause: that of the visited scene stays.
TEST_F(Scenes, LendTheirPlayback)
{
    VN_frameStart = 5;
    VN_frameEnd = 6;
    VN_framePause = 1;
    qln_sceneGetPlayCtrl(&other)->pause = 9;

    EXPECT_EQ(0, qln_playCtrlSwapIn(&other));
    EXPECT_EQ(100, VN_frameEnd);
    VN_frameEnd = 70;
    EXPECT_EQ(0, qln_playCtrlSwapOut(&other));
    // The 70 was written to the global during the visit and must end up with the visited scene,
    // while the 6 returns.
    EXPECT_EQ(70, qln_sceneGetPlayCtrl(&other)->end);
    EXPECT_EQ(5, VN_frameStart);
    EXPECT_EQ(6, VN_frameEnd);
    EXPECT_EQ(9, VN_framePause);
}

TEST_F(Scenes, TellOldReleasesFromNewOnes)
{
    // The result is 0 for release 3.70.2, -1 for older and 1 for newer ones. Parts are compared as
    // numbers: 3.9.9 is older because 9 is less than 70. A missing part makes a title older, an
    // extra one newer, even ".0". Titles without the prefix, and null, count as old; a number too
    // large for an integer counts as new.
    const struct {
        const char *title;
        int result;
    } titles[] = {{"3Dv3.70.2", 0},  {"3Dv3.70", -1}, {"3Dv3.70.3", 1}, {"3Dv3.9.9", -1},
                  {"3Dv4", 1},       {"3.70.2", -1},  {nullptr, -1},    {"3Dv3.70.99999999999999999999", 1},
                  {"3Dv3.70.2.0", 1}};
    for (const auto &release : titles)
        EXPECT_EQ(release.result, QLN_versionCheck(release.title)) << release.title;

    // The system already runs, so the directory that doesn't exist does no harm here.
    EXPECT_EQ(0, QLN_InitInternal("/nowhere", /*loadDatabases=*/0, "SDKv1.70.2"))
        << "a second tool of the same host";
    // A tool made for a later release than the running one is turned away.
    EXPECT_EQ(QLN_ERR_NEW_CLIENT, QLN_InitInternal("rsrc", /*loadDatabases=*/0, "SDKv1.71.2"));
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_Init(nullptr, /*loadDatabases=*/0));
    EXPECT_TRUE(isCurrent(own));
}

} // namespace
