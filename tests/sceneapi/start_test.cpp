#include <string.h>
#include <unistd.h>

#include <filesystem>

#include "core/geometry/mesh.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "sceneapi/types.h"
#include "tests/sceneapi/scenes.h"

namespace
{

using Start = Scenes;

// Clients compare these numbers. Each name is the last of a consecutive row, so that a number that was inserted shows.
TEST(ErrorNumbers, StayAsClientsKnowThem)
{
    const std::pair<int, int> numbers[] = {
        {64, VN_ERR_DYNAMIC_OBJECTS},   {70, VN_ERR_MEMORY},         {76, QLN_ERR_LIGHT_TYPE},
        {84, QLN_ERR_NO_MODEL_TEXTURE}, {90, VN_ERR_NO_GOAL},        {106, VN_ERR_CHAIN_ROOT_TURNED_ALONE},
        {116, QLN_ERR_NEW_CLIENT},      {121, VN_ERR_SHADER_METHOD}, {123, QLN_ERR_NO_CLUSTER_KEYS}};
    for (const auto &[expected, number] : numbers)
        EXPECT_EQ(expected, number);
}

TEST_F(Start, BringsTheCoreUp)
{
    EXPECT_EQ(1, VN_standaloneRenderer);
    EXPECT_STREQ("rsrc", VN_resdir);
    EXPECT_EQ(std::filesystem::current_path(), VN_cwd);

    ASSERT_TRUE(VN_procData->camera);
    EXPECT_TRUE(VN_findGlData(&VN_grafLists[own.grafIndex], VN_procData->camera, VN_GRAF_CAMERA));
}

// Views draw these icons at each light and camera.
TEST_F(Start, ReadsTheIconsOfLightsAndCameras)
{
    for (const __VN_Model *icon : {VN_lightIcon, VN_bulbIcon, VN_cameraIcon}) {
        ASSERT_TRUE(icon);
        ASSERT_EQ(VN_MODELTYPE_MESH, icon->type);
        const VN_Mesh *mesh = static_cast<const VN_Mesh *>(icon->definition);
        EXPECT_GT(mesh->nbPolygons, 10);
        EXPECT_LT(icon->radius, 3) << "a small thing beside the scene";
    }
}

// After a failed start, a host may try again with another resource folder, here the one of an installation. Numbers of
// scenes continue from the failed start.
bool startsAfterAFailure()
{
    if (QLN_Init("/nowhere", /*loadDatabases=*/0) != VN_ERR_ERROR ||
        QLN_Init("rsrc/res/qlnRsrc", /*loadDatabases=*/0) != 0)
        return false;

    QLN_Scene own, created, listed[2];
    return QLN_sceneGetCurrent(&own) == 0 && QLN_sceneCreate(&created) == 0 && QLN_sceneGet(2, listed) == 0 &&
           memcmp(&own, &listed[0], sizeof own) == 0 && memcmp(&created, &listed[1], sizeof created) == 0 &&
           QLN_sceneSetCurrent(&created) == 0 && QLN_sceneReset() == 0;
}

TEST(StartDeathTest, MaySucceedAfterOneThatFailed)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // runs in a process of its own
    EXPECT_EXIT(_exit(startsAfterAFailure() ? 0 : 1), testing::ExitedWithCode(0),
                "Cannot read Relation resources in /nowhere/Relations.rsrc");
}

} // namespace
